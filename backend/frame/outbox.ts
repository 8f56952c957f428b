import type { Iso } from '@/shell/records'
import { now, ownParts, type Tenant } from './tenant'
import { keysOf } from './tenantKeys'
import { forTerminal } from './terminal'

export interface SentText {
  /** A mail address or phone number. */
  to: string
  subject: string
  /** A code for the app, and the link that carries it. */
  code?: string
  link?: string
  sentAt: Iso
}

/** What would have left by mail or text message. */
export const outboxOf = ownParts<SentText[]>(() => [])

let address = ''
/** Links in the terminal begin with the address of the app, so that they can be followed from there. */
export const printLinksFrom = (origin: string) => void (address = origin)

/** Nothing leaves this machine: the terminal shows what the person would have received. */
export function send(tenant: Tenant, to: string, subject: string, code?: string, route?: string) {
  const link = code && route ? `/#${route}?code=${code}&tenantKey=${keysOf(tenant).tenantKey}` : undefined
  outboxOf(tenant).push({ to, subject, code, link, sentAt: new Date(now()).toISOString() })
  console.log(forTerminal(`To ${to}: ${subject}${code ? `, code ${code}` : ''}${link ? `, ${address}${link}` : ''}`))
}
