/** Texts in the URL-safe alphabet of RFC 4648. */
export const ZvBase64UrlService = {
  encode(text: string) {
    const bytes = Array.from(new TextEncoder().encode(text), (byte) => String.fromCharCode(byte))
    return btoa(bytes.join('')).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')
  },

  /** Fails on anything else than an encoded text; "=" at the end may be missing. */
  decode(encoded: string) {
    if (!/^[\w-]*={0,2}$/.test(encoded)) throw new Error('not base64url')
    const bytes = atob(encoded.replace(/=+$/, '').replaceAll('-', '+').replaceAll('_', '/'))
    return new TextDecoder('utf-8', { fatal: true }).decode(Uint8Array.from(bytes, (byte) => byte.charCodeAt(0)))
  },
}
