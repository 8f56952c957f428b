/*
 * Keeps a tenant's kinds of personal documents, the batches sent under each kind and the entries
 * in a batch, one entry for a file. A batch points to its kind by dispatchDefinitionId, and a
 * file's owner keys lead back through kind, batch and entry, which is how reading rights are
 * found. Nothing here checks who is calling: callers ask maySend first. Deleting goes from the
 * outside in, because files and badges are let go entry by entry.
 */
import type {
  DocumentDispatchDefinition,
  DocumentDispatchMapping,
  DocumentDispatchMappingEntry,
} from '@/dispatch/data/Dispatch'
import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { addPlaces, type DocumentPlace } from '../document/documents'
import { dropFile, fileOf } from '../document/files'
import { NEVER, noteEdit } from '../frame/edits'
import { onForgotten } from '../frame/forgotten'
import { addWins, isIn, isNamed, letDeletedGo } from '../frame/rights'
import { LargeMap } from '../frame/store/large'
import { ownRecords, type Tenant } from '../frame/tenant'
import { forgetTop, listTops, withdrawBadge } from '../notification/badges'
import { fieldNamed, NO_FIELD, onDeletedField } from '../user/profile'
import { userFor } from '../user/users'

/**
 * Whether a kind is a favourite differs from person to person, so definitionFor adds it for the
 * one who asks.
 */
export type StoredDefinition = Omit<DocumentDispatchDefinition, 'favorite'>
/**
 * Names are looked up in entryRecord for each answer, so they follow the person's profile.
 */
export type StoredEntry = Omit<DocumentDispatchMappingEntry, 'firstName' | 'lastName'>
/**
 * A stored batch. Who may send it is only written in the definition, so that a sender who is taken off there loses all
 * batches.
 */
export interface Batch extends Omit<DocumentDispatchMapping, 'ownerRestriction' | 'customFieldNames' | 'stats'> {
  entries: LargeMap<StoredEntry>
}

export const dispatchOf = ownRecords('dispatch', () => ({
  definitions: new Map<Id, StoredDefinition>(),
  /** Favourites as "dd1 u3". */
  favorites: new Set<string>(),
  batches: new Map<Id, Batch>(),
}))

export const maySend = (tenant: Tenant, user: User, definitionId: Id) =>
  isIn(tenant, dispatchOf(tenant).definitions.get(definitionId)?.ownerRestriction, user)

export const allDefinitions = (tenant: Tenant) =>
  [...dispatchOf(tenant).definitions.values()].sort((a, b) => a.position - b.position)

/**
 * NEVER comes before the spread, so a definition that has its own lastModified keeps it.
 */
export const definitionFor = (tenant: Tenant, user: User, definition: StoredDefinition) => ({
  lastModified: NEVER,
  ...definition,
  favorite: dispatchOf(tenant).favorites.has(`${definition.id} ${user.id}`),
})

/**
 * Needs the batch's kind to exist still, or reading ownerRestriction throws; dropDefinition
 * therefore removes the batches first. With three entries of which two are delivered, stats are
 * totalCount 3 and deliveredCount 2.
 */
export function batchRecord(tenant: Tenant, { entries, ...batch }: Batch): DocumentDispatchMapping {
  const field = fieldNamed(tenant, batch.customFieldId)
  const deliveredCount = [...entries.values()].filter(({ state }) => state === 'DELIVERED').length
  return {
    lastModified: NEVER,
    ...batch,
    ownerRestriction: dispatchOf(tenant).definitions.get(batch.dispatchDefinitionId)!.ownerRestriction,
    customFieldNames: field?.names,
    stats: { totalCount: entries.size, deliveredCount },
  }
}

/**
 * An entry whose person isn't found goes out without names, and one whose file is gone without a
 * gallery id, whatever the stored entry says.
 */
export function entryRecord(tenant: Tenant, me: User, entry: StoredEntry): DocumentDispatchMappingEntry {
  const user = tenant.users.get(entry.userId ?? '')
  const seen = user && userFor(tenant, me, user)
  const documentGalleryId = fileOf(tenant, entry.documentGalleryId ?? '')?.galleryId
  // Some people have only the name that they have chosen.
  return { ...entry, documentGalleryId, firstName: seen?.firstname, lastName: seen?.lastname || seen?.alias }
}

/** A file is for the senders, and once it was delivered for the one person whom its entry names. */
function placeOf(tenant: Tenant, id: Id): DocumentPlace | undefined {
  const definition = dispatchOf(tenant).definitions.get(id)
  if (!definition || !isInUse(tenant)) return undefined
  const batchOf = (batchId: Id | undefined) => dispatchOf(tenant).batches.get(batchId ?? '')
  // The owner's second key is the batch and the third the entry. State and person must both match,
  // so somebody who is assigned but not yet delivered to can't read the file.
  const isFor: DocumentPlace['mayRead'] = (user, { owner }) => {
    const entry = batchOf(owner?.secondLevelKey)?.entries.get(owner?.thirdLevelKey ?? '')
    return entry?.state === 'DELIVERED' && entry.userId === user.id
  }
  return {
    name: definition.title,
    // Senders may read every file of their kind, even before delivery, but isListed leaves them
    // out unless the file was delivered to them.
    mayRead: (user, file) => isFor(user, file) || maySend(tenant, user, id),
    isListed: isFor,
    partOf: ({ owner }) => ({
      secondLevelKey: owner?.secondLevelKey,
      secondLevelName: batchOf(owner?.secondLevelKey)?.title,
    }),
  }
}

const hasReceived = (tenant: Tenant, user: User, definitionId: Id) =>
  [...dispatchOf(tenant).batches.values()].some(
    ({ dispatchDefinitionId, entries }) =>
      dispatchDefinitionId === definitionId &&
      [...entries.values()].some(({ state, userId }) => state === 'DELIVERED' && userId === user.id),
  )

const isInUse = ({ properties }: Tenant) => Boolean(properties.documentDispatchEnabled)

export function startDispatch(tenant: Tenant) {
  letDeletedGo(tenant, dispatchOf(tenant).definitions)
  listTops(tenant, 'dispatch', undefined, () => isInUse(tenant))
  // True as soon as one kind is closed to the first person while the other is named among its
  // senders or has received something of it. Somebody who may send all kinds gets false.
  addWins(tenant, (me, other) =>
    allDefinitions(tenant).some(
      ({ id, ownerRestriction }) =>
        !maySend(tenant, me, id) && (isNamed(tenant, ownerRestriction, other) || hasReceived(tenant, other, id)),
    ),
  )
  onDeletedField(tenant, (fieldId, options) => {
    if (options) return
    const { definitions, batches } = dispatchOf(tenant)
    // Batches hold their own copy of the field id, so changing the definitions alone would leave
    // them pointing to the deleted field.
    for (const record of [...definitions.values(), ...batches.values()]) {
      if (record.customFieldId !== String(fieldId)) continue
      record.customFieldId = String(NO_FIELD) // without any, files would name people by their ids
      noteEdit(record)
    }
  })
  addPlaces(tenant, 'dispatch', (id) => placeOf(tenant, id))
  // What wasn't delivered stays with its sender: it is for whoever has the number by then.
  onForgotten(tenant, (gone) => {
    for (const batch of dispatchOf(tenant).batches.values())
      for (const entry of batch.entries.values())
        if (entry.state === 'DELIVERED' && gone.has(entry.userId ?? '')) dropEntry(tenant, batch, entry)
  })
}

/** Deletes a file of a batch. Its person loses the document as well. */
export function dropEntry(tenant: Tenant, batch: Batch, { id, documentGalleryId }: StoredEntry) {
  batch.entries.delete(id)
  if (documentGalleryId) dropFile(tenant, documentGalleryId)
  withdrawBadge(tenant, 'dispatch', batch.id, id)
}

export function dropBatch(tenant: Tenant, batch: Batch) {
  for (const entry of batch.entries.values()) dropEntry(tenant, batch, entry)
  dispatchOf(tenant).batches.delete(batch.id)
  forgetTop(tenant, 'dispatch', batch.id)
}

export function dropDefinition(tenant: Tenant, definitionId: Id) {
  const { definitions, batches } = dispatchOf(tenant)
  // Removing the current batch from the Map during the loop is fine: a Map's iterator goes on with
  // those that are left.
  for (const batch of batches.values()) if (batch.dispatchDefinitionId === definitionId) dropBatch(tenant, batch)
  definitions.delete(definitionId)
}
