import type { Id } from '@/shell/records'
import { refuse, type Call } from './call'
import { now, ownParts, type Tenant } from './tenant'
import { senderOf } from './tries'

const MB = 1024 * 1024
const DAY = 24 * 3600_000

/** What visitors write and upload takes this much room at most until they send it: of one sender, and of all. */
const OF_SENDER = 500 * MB
const OF_ALL = 4000 * MB
/** What is begun has at least the texts of its template. */
const LEAST = 20_000
/** Their words live in an open page. After a long weekend nobody sends them any more. */
const KEPT = 4 * DAY

/** By the id of the form or file. */
const roomOf = ownParts(() => new Map<Id, { sender: string; bytes: number }>())

/** Ends the call of a visitor when there is no room left. */
export function checkRoom(call: Call) {
  const sender = senderOf(call)
  const taken = [...roomOf(call.get('tenant')).values()]
  const sum = (list: typeof taken) => list.reduce((total, { bytes }) => total + bytes, 0)
  if (sum(taken) > OF_ALL || sum(taken.filter((each) => each.sender === sender)) > OF_SENDER) refuse(429, 'no room')
}

export const takeRoom = (call: Call, id: Id, bytes: number) =>
  void roomOf(call.get('tenant')).set(id, { sender: senderOf(call), bytes: Math.max(bytes, LEAST) })
/** To be called when a form or file is sent, or gone. */
export const freeRoom = (tenant: Tenant, id: Id) => void roomOf(tenant).delete(id)

/** Whether it is so long ago that a visitor won't send it any more. */
export const isForgotten = (begunAt: string) => Date.parse(begunAt) < now() - KEPT
