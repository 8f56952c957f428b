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
/** Those of members can lie in a draft, or on a phone without a line. */
const KEPT_FOR_MEMBERS = 60 * DAY

/** What one member, or all visitors at one address, can send in a day. Uploads lie on the disk, all else in memory, too. */
const OF_DAY = {
  upload: { member: 5000 * MB, visitors: 1000 * MB, status: 409 },
  record: { member: 500 * MB, visitors: 200 * MB, status: 429 },
} as const

/** A record takes so much memory, however little is sent for it. */
const OF_RECORD = 2000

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

/** Whether it is so long ago that nobody will send it any more. */
export const isForgotten = (begunAt: string, isMembers = false) =>
  Date.parse(begunAt) < now() - (isMembers ? KEPT_FOR_MEMBERS : KEPT)

const sentOf = ownParts(() => ({ day: 0, bytes: new Map<string, number>() }))

/** Counts what somebody sends, or refuses it when that is enough for a day: all share one disk and memory. */
export function countSent(call: Call, kind: keyof typeof OF_DAY, bytes: number) {
  const [sent, me, day] = [sentOf(call.get('tenant')), call.get('me'), Math.floor(now() / DAY)]
  if (sent.day !== day) Object.assign(sent, { day, bytes: new Map() })
  const sender = `${kind} ${me?.id ?? senderOf(call)}`
  const sum = (sent.bytes.get(sender) ?? 0) + Math.max(bytes, OF_RECORD)
  const { member, visitors, status } = OF_DAY[kind]
  if (sum > (me ? member : visitors)) refuse(status, 'enough for today')
  sent.bytes.set(sender, sum)
}
