/** People write "www.example.org", or copy it with a blank; a link needs the rest. */
export const withProtocol = (text: string) =>
  /^\s*[\p{L}\d-]+(\.[\p{L}\d-]+)+([/?#:]|\s*$)/u.test(text) ? `https://${text.trim()}` : text
