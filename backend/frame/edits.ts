import type { Dated, Id, Iso } from '@/shell/records'
import { bodyOf, isRecord, refuse, signedInAdmin, textOf, type Call, type Sent } from './call'
import { touch, type Tenant } from './tenant'

/** Of records that nobody has changed since they began to have a date. */
export const NEVER: Iso = new Date(0).toISOString()

/**
 * The last edit of each record, as far as this run knows, and what its editor has sent. Votes, likes and readers make records
 * newer, too, but change nothing that editors send.
 */
const edits = new WeakMap<object, { record: Dated; at: Iso; sent?: string }>()

/** An edit that couldn't be kept was taken back, and nobody can have seen it: the record is older than that then. */
function editedAt(part: object) {
  const last = edits.get(part)
  const changedAt = last?.record.lastModified
  return last && changedAt && last.at < changedAt ? last.at : changedAt
}

/** The last edit, or of records that none is known of the last change. */
export const lastEditOf = (record: Dated, part: object = record) => editedAt(part) ?? record.lastModified

/** Ends the call of somebody who hasn't seen the newest edit: the client merges both, and sends the record again. */
export function refuseLate(record: object, { lastModified }: Sent) {
  const at = editedAt(record)
  if (at && textOf(lastModified) && textOf(lastModified) < at) refuse(409, 'edited since', { lastModified: at })
}

/** To be called after each change of what editors hold: of a record, or of a part that has an editor of its own. */
export function noteEdit(record: Dated, part: object = record, sent?: string) {
  touch(record)
  edits.set(part, { record, at: record.lastModified, sent })
}

/** To be called when a record gives its place to its next version. */
export function passEdits(record: object, next: object) {
  const last = edits.get(record)
  if (last) edits.set(next, last)
}

/**
 * The way of every edited record: what somebody else has saved since its editor has seen it isn't undone. Tells whether the
 * edit is news: a client that got no answer sends it again.
 */
export function edit(record: Dated, body: Sent, write: () => unknown) {
  const sent = JSON.stringify(body)
  const last = edits.get(record)
  const isRepeated = last?.sent === sent // it hasn't missed anybody's edit but its own
  if (!isRepeated) refuseLate(record, body)
  const isNews = !isRepeated || editedAt(record) !== last.at // the first one can have been taken back
  write()
  noteEdit(record, record, sent)
  return isNews
}

interface Placed extends Dated {
  position: number
}

/** Puts records into a new order, each by its place and as the client has seen it. */
export function arrange(order: unknown, idField: string, find: (id: Id) => Placed | undefined) {
  if (!Array.isArray(order)) refuse(400, 'an order is expected')
  const moved = order.filter(isRecord).flatMap((sent) => {
    const [record, position] = [find(String(sent[idField])), Number(sent.position)]
    const isMoved = record && Number.isInteger(position) && position > 0 && position !== record.position
    return isMoved ? [{ record, position, sent }] : []
  })
  for (const { record, sent } of moved) refuseLate(record, sent)
  for (const { record, position } of moved) {
    record.position = position
    noteEdit(record)
  }
}

/** The call by which administrators put records into a new order. */
export const orderCall =
  (listField: string, idField: string, find: (tenant: Tenant, id: Id) => Placed | undefined) => async (call: Call) => {
    const body = await bodyOf(call)
    const { tenant } = signedInAdmin(call)
    arrange(body[listField], idField, (id) => find(tenant, id))
    return call.body(null, 204)
  }
