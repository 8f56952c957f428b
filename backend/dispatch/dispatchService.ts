/*
 * Answers the calls by which administrators set up kinds of personal documents and senders fill,
 * deliver and delete batches of them. A call first finds its kind or batch and checks the caller's
 * right, then changes the stored records and answers with a record built anew for the client.
 * Files arrive one by one in a batch and are matched to people by file name; delivery is a
 * separate, later call. Creating calls carry a cmId, so that a repeated one finds what it made
 * before instead of making a second.
 */
import { Hono } from 'hono'
import type { Dated, Id, Whole } from '@/shell/records'
import { takeUpload, tenantLimit } from '../document/documentService'
import {
  bodyOf,
  flagsOf,
  refuse,
  restrictionOf,
  signedIn,
  signedInAdmin,
  textOf,
  textsByLanguage,
  type Call,
  type CallEnv,
  type Sent,
} from '../frame/call'
import { edit, noteEdit, orderCall } from '../frame/edits'
import { createdByClients } from '../frame/sentBefore'
import { LargeMap } from '../frame/store/large'
import { choose, newId, type Tenant } from '../frame/tenant'
import { fieldNamed } from '../user/profile'
import { assign, assignAnew, deliver } from './delivery'
import {
  allDefinitions,
  batchRecord,
  definitionFor,
  dispatchOf,
  dropBatch,
  dropDefinition,
  dropEntry,
  entryRecord,
  maySend,
  type Batch,
  type StoredDefinition,
} from './dispatch'

/** Kinds of personal documents, and their batches. */
const calls = new Hono<CallEnv>()
/**
 * Maps the cmId that a client sends to the id of what was created, for kinds and batches alike.
 */
const created = createdByClients('dispatch')

/* Kinds: for administrators, and as far as they use them for their senders */

calls.get('/definition', (call) => {
  const { tenant, me } = signedIn(call)
  const own = allDefinitions(tenant).filter(({ id }) => maySend(tenant, me, id))
  return call.json(own.map((definition) => definitionFor(tenant, me, definition)))
})

calls.get('/definition/admin', (call) => {
  const { tenant, me } = signedInAdmin(call)
  return call.json(allDefinitions(tenant).map((definition) => definitionFor(tenant, me, definition)))
})

/** What people write about a kind or a batch. */
const textsIn = ({ title, description, documentMarker }: Sent) => ({
  title: textsByLanguage(title),
  description: textsByLanguage(description),
  documentMarker: textOf(documentMarker),
})

/** The field by whose value files name their people: a wrong one would bring them to others. */
function fieldIn(tenant: Tenant, { customFieldId, fieldCreatedAt }: Sent) {
  // With fieldCreatedAt, the id and the moment of creation must both belong to the same field, so
  // an id that now stands for another field is refused.
  if (fieldCreatedAt && !fieldNamed(tenant, customFieldId, fieldCreatedAt)) refuse(404, 'no such field')
  // Kept as text, since the clean-up after a deleted field compares strings: 7 is stored as '7'.
  return customFieldId ? String(customFieldId) : undefined
}

/**
 * Has neither id nor position, so assigning the result to a stored kind keeps both. A
 * customFieldId that wasn't sent comes out as undefined and still overwrites the old one.
 */
const settingsIn = (
  tenant: Tenant,
  sent: Sent,
): Whole<Omit<StoredDefinition, 'cmId' | 'fieldCreatedAt' | 'id' | 'position' | keyof Dated>> => ({
  ...textsIn(sent),
  customFieldId: fieldIn(tenant, sent),
  important: sent.important === true,
  notification: flagsOf(sent.notification, ['push', 'email', 'badge']),
  ownerRestriction: restrictionOf(sent.ownerRestriction),
})

const definitionOfCall = (call: Call) =>
  dispatchOf(call.get('tenant')).definitions.get(call.req.param('definitionId') ?? '') ??
  refuse(404, 'no such kind of documents')

calls.post('/definition', async (call) => {
  const { tenant, me } = signedInAdmin(call)
  const sent = await bodyOf(call)
  const { definitions } = dispatchOf(tenant)
  const sentBefore = definitions.get(created.find(tenant, me, sent.cmId) ?? '')
  // A late repeat must not undo an edit that was made since, so the stored kind is answered as it
  // is.
  if (sentBefore && created.isEdited(tenant, me, sent.cmId, sentBefore))
    return call.json(definitionFor(tenant, me, sentBefore))
  // A repeat keeps its id and place in the order. With three kinds stored, a new one gets position
  // 4.
  const { id, position } = sentBefore ?? { id: newId('dd'), position: definitions.size + 1 }
  const definition: StoredDefinition = { ...settingsIn(tenant, sent), id, position }
  definitions.set(id, definition)
  created.note(tenant, me, sent.cmId, id, definition)
  return call.json(definitionFor(tenant, me, definition))
})

// Has to be registered before the route with :definitionId: Hono tries routes in order, and
// 'order' would be taken for an id.
calls.put(
  '/definition/order',
  orderCall('dispatchDefinitionOrders', 'dispatchDefinitionId', (tenant, id) => dispatchOf(tenant).definitions.get(id)),
)

calls.put('/definition/:definitionId', async (call) => {
  const { tenant, me } = signedInAdmin(call)
  const sent = await bodyOf(call)
  // Looked up after the body has been awaited, so a kind that was deleted meanwhile gives 404
  // instead of being edited.
  const definition = definitionOfCall(call)
  edit(definition, sent, () => Object.assign(definition, settingsIn(tenant, sent)))
  // Batches that are prepared follow: their files could find nobody by what the kind had before. Of one that was delivered
  // those that are left, as of somebody who has left, would find others.
  const { id, customFieldId, important, notification } = definition
  // Only these three settings are passed on; title, description and marker stay as the batch has
  // them. A batch of five with one delivered is left alone.
  for (const batch of dispatchOf(tenant).batches.values())
    if (batch.dispatchDefinitionId === id && !batchRecord(tenant, batch).stats.deliveredCount)
      noteEdit(Object.assign(batch, { customFieldId, important, notification }))
  return call.json(definitionFor(tenant, me, definition))
})

calls.delete('/definition/:definitionId', (call) => {
  const { tenant } = signedInAdmin(call)
  dropDefinition(tenant, definitionOfCall(call).id)
  return call.body(null, 204)
})

/** The caller, who must be one of the senders; for everybody else there is no such kind. */
function senderOf(call: Call, definitionId: Id) {
  const { tenant, me } = signedIn(call)
  return maySend(tenant, me, definitionId) ? { tenant, me } : refuse(404, 'no such documents')
}

calls.put('/definition/:definitionId/favorite', async (call) => {
  const { favorite } = await bodyOf(call)
  const definition = definitionOfCall(call)
  const { tenant, me } = senderOf(call, definition.id)
  // Kept per person, as in 'dd1 u3'. Any value but true takes the favourite away.
  choose(dispatchOf(tenant).favorites, `${definition.id} ${me.id}`, favorite === true)
  return call.json(definitionFor(tenant, me, definition))
})

/* Batches */

calls.get('/definition/:definitionId/mapping', (call) => {
  const { id } = definitionOfCall(call)
  const { tenant } = senderOf(call, id)
  const batches = [...dispatchOf(tenant).batches.values()].filter((batch) => batch.dispatchDefinitionId === id)
  // A Map yields its values in the order they were added, so reversing puts the newest batch
  // first. The filter has made a new array, which may be turned in place.
  return call.json(batches.reverse().map((batch) => batchRecord(tenant, batch)))
})

calls.post('/mapping', async (call) => {
  const sent = await bodyOf(call)
  const dispatchDefinitionId = textOf(sent.dispatchDefinitionId)
  const { tenant, me } = senderOf(call, dispatchDefinitionId)
  const sentBefore = dispatchOf(tenant).batches.get(created.find(tenant, me, sent.cmId) ?? '')
  if (sentBefore) {
    // The batch found by cmId may belong to another kind than the body names, so the right is
    // checked for that kind as well.
    senderOf(call, sentBefore.dispatchDefinitionId)
    if (!created.isEdited(tenant, me, sent.cmId, sentBefore)) Object.assign(sentBefore, textsIn(sent))
    return call.json(batchRecord(tenant, sentBefore))
  }
  const definition = dispatchOf(tenant).definitions.get(dispatchDefinitionId)!
  // The sender list is left out on purpose: batchRecord reads it from the definition, and a copy
  // here would go stale.
  const { ownerRestriction: _senders, position: _position, ...settings } = definition
  // The batch's own texts and id come after the kind's settings and so replace the kind's title,
  // description, marker and id.
  const batch: Batch = { ...settings, ...textsIn(sent), id: newId('dm'), dispatchDefinitionId, entries: new LargeMap() }
  dispatchOf(tenant).batches.set(batch.id, batch)
  created.note(tenant, me, sent.cmId, batch.id, batch)
  return call.json(batchRecord(tenant, batch))
})

/**
 * The id comes from the path unless one is given, as for delivery, where it is in the body. An
 * unknown batch and one of other senders give the same 404.
 */
function batchOf(call: Call, batchId: unknown = call.req.param('batchId')) {
  const batch = dispatchOf(call.get('tenant')).batches.get(textOf(batchId)) ?? refuse(404, 'no such documents')
  return { ...senderOf(call, batch.dispatchDefinitionId), batch }
}

// Stands before the other PUT on /mapping, whose :batchId would also match 'delivery'.
calls.put('/mapping/delivery', async (call) => {
  const { dispatchMappingId } = await bodyOf(call)
  const { tenant, me, batch } = batchOf(call, dispatchMappingId)
  deliver(tenant, batch, me)
  return call.json(batchRecord(tenant, batch))
})

calls.get('/mapping/:batchId', (call) => {
  const { tenant, me, batch } = batchOf(call)
  // Runs before the entries are read, so the answer already shows what it has changed.
  assignAnew(tenant, batch)
  return call.json({ entries: [...batch.entries.values()].map((entry) => entryRecord(tenant, me, entry)) })
})

calls.put('/mapping/:batchId', async (call) => {
  const sent = await bodyOf(call)
  const { tenant, batch } = batchOf(call)
  edit(batch, sent, () => Object.assign(batch, textsIn(sent)))
  return call.json(batchRecord(tenant, batch))
})

calls.delete('/mapping/:batchId', (call) => {
  const { tenant, batch } = batchOf(call)
  dropBatch(tenant, batch)
  return call.body(null, 204)
})

calls.delete('/mapping/:batchId/entry/:entryId', (call) => {
  const { tenant, batch } = batchOf(call)
  // The entry is looked up before dropEntry starts, so an unknown id is refused with nothing
  // deleted.
  dropEntry(tenant, batch, batch.entries.get(call.req.param('entryId')) ?? refuse(404, 'no such document'))
  return call.body(null, 204)
})

/** A file joins its batch, and finds its person by its name. */
calls.post('/mapping/:batchId/document', (call) => {
  // Made before the file is stored, because the file's owner keys contain it. The entry below must
  // be stored under the same id, or its person could not be found from the file.
  const id = newId('de')
  const place = () => {
    const { batch } = batchOf(call)
    const keys = { firstLevelKey: batch.dispatchDefinitionId, secondLevelKey: batch.id, thirdLevelKey: id }
    return { owner: { type: 'dispatch_mapping' as const, ...keys } }
  }
  return takeUpload(call, tenantLimit(call.get('tenant')), place, ({ galleryId, filename, mimeType }) => {
    // Looked up again rather than kept from place, since the batch or the caller's right may have
    // gone in the meantime.
    const { tenant, batch } = batchOf(call)
    const entry = { id, documentGalleryId: galleryId, documentName: filename, mimeType }
    batch.entries.set(id, { ...entry, ...assign(tenant, batch, filename) })
  })
})

/** The calls lie below the address of the forms' service. */
export const dispatchService = new Hono<CallEnv>().route('/dispatch', calls)
