import type { Call } from './call'

export const originOf = (call: Call) => new URL(call.req.url).origin

/*
 * The back end's own addresses are stored without its origin, since the next start may have another port. Clients get
 * them whole, and send them back so.
 */
export const full = (origin: string, address: string | undefined) =>
  address?.startsWith('/') ? origin + address : address
export const short = (origin: string, address: string) =>
  address.startsWith(`${origin}/`) ? address.slice(origin.length) : address
