/*
 * Provides the calls that add, change and delete single entries of a record, and reads the entry
 * types that a client sends. POST and PUT share `write`, which differs only in how it finds an
 * earlier entry: by the client's `cmId` or by the id in the path. A repeated POST thus updates the
 * entry it made before instead of adding a second one.
 */
import type { Hono } from 'hono'
import type { Id, Whole } from '@/shell/records'
import type { EntryType, RecordWithEntries } from '@/content/ContentRecord'
import { bodyOf, recordsIn, refuse, textOf, type Call, type CallEnv, type Sent } from '../frame/call'
import { namesFrom, type recordCalls } from './recordCalls'
import { noteEdit, refuseLate } from '../frame/edits'
import { createdByClients } from '../frame/sentBefore'
import type { Shared } from '../frame/rights'
import { newId, touch } from '../frame/tenant'

interface Entry {
  entryId: Id
  typeId?: Id
}

/** The kinds of entries that a client has sent; new ones get their id here. */
export function typesFrom(value: unknown, before: EntryType[] = []): Whole<Omit<EntryType, 'tempId'>>[] {
  return recordsIn(value).map((type) => {
    const color = textOf(type.color)
    if (!/^#[0-9a-f]{6}$/i.test(color)) refuse(400, 'a colour is not complete')
    // An id counts only if the record already had it; any other is replaced by a fresh one, so
    // clients can't choose ids.
    const isKnown = before.some(({ typeId }) => typeId === type.typeId)
    return { typeId: isKnown ? textOf(type.typeId) : newId('t'), color, names: namesFrom(type.names) }
  })
}

/** Adds the calls that change single entries. Each answers with the whole record, so that nobody loses what others add. */
export function addEntryCalls<E extends Entry, T extends RecordWithEntries<EntryType, E> & Shared>(
  calls: Hono<CallEnv>,
  writableRecordOfCall: ReturnType<typeof recordCalls<T>>['writableRecordOfCall'],
  read: (body: Sent) => Whole<Omit<E, keyof Entry>>,
) {
  const created = createdByClients('entries')

  async function write(call: Call, isNew: boolean) {
    const body = await bodyOf(call)
    // Fetched after the body has arrived: from here on nothing is awaited, so no other call can
    // change the record before the entry is written.
    const { tenant, me, record, answer } = writableRecordOfCall(call)
    const sentId = created.find(tenant, me, body.cmId)
    const before = isNew ? record.entries.find(({ entryId }) => entryId === sentId) : entryOfCall(call)
    // A late repeat must not undo what was edited since, so it just gets the record as it stands.
    if (isNew && before && created.isEdited(tenant, me, body.cmId, record, before)) return answer()
    const typeId = textOf(body.typeId)
    // The type of an older entry can be gone.
    const isKnown = typeId === before?.typeId || record.types.some((type) => type.typeId === typeId)
    if (!isKnown) refuse(400, 'no such type')
    const entry = { entryId: before?.entryId ?? newId('n'), typeId, ...read(body) } as unknown as E
    // Comes before the record is touched, so that a refusal leaves it as it was.
    if (before) refuseLate(before, body)
    // Replaces the entry in its old place, found by identity.
    if (before) record.entries = record.entries.map((held) => (held === before ? entry : held))
    else record.entries.push(entry)
    noteEdit(record, entry)
    created.note(tenant, me, body.cmId, entry.entryId, record, entry)
    return answer()
  }

  const entryOfCall = (call: Call) =>
    writableRecordOfCall(call).record.entries.find(({ entryId }) => entryId === call.req.param('entryId')) ??
    refuse(404, 'no such entry')

  calls.post('/:id/entry', (call) => write(call, true))
  calls.put('/:id/entry/:entryId', (call) => write(call, false))
  calls.delete('/:id/entry/:entryId', (call) => {
    // Deleting a second time ends here with 404.
    const gone = entryOfCall(call)
    const { record, answer } = writableRecordOfCall(call)
    record.entries = record.entries.filter((entry) => entry !== gone)
    touch(record)
    return answer()
  })
}
