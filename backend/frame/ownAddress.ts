import type { Call } from './call'

/** What the proxy in front has added to a header, as the last part. Anybody can send one: it counts with BEHIND_PROXY only. */
export const toldByProxy = (call: Call, header: string) =>
  process.env.BEHIND_PROXY ? call.req.header(header)?.split(',').at(-1)?.trim() : undefined

/** The address at which the sender has opened the app. HTTPS ends at the proxy. */
export function originOf(call: Call) {
  const { origin, host } = new URL(call.req.url)
  return toldByProxy(call, 'X-Forwarded-Proto') === 'https' ? new URL(`https://${host}`).origin : origin
}

/*
 * The back end's own addresses are stored without its origin, since the next start may have another port. Clients get
 * them whole, and send them back so.
 */
export const full = (origin: string, address: string | undefined) =>
  address?.startsWith('/') ? origin + address : address
export const short = (origin: string, address: string) =>
  address.startsWith(`${origin}/`) ? address.slice(origin.length) : address
