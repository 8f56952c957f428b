/** People write "www.example.org"; a link needs the rest. */
export const withProtocol = (text: string) =>
  /^[\p{L}\d-]+(\.[\p{L}\d-]+)+([/?#:]|$)/u.test(text) ? `https://${text}` : text
