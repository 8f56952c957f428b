import { identifierIn } from '@/dispatch/data/identifierIn'
import { mayOwnersWrite } from '@/tenant/mayOwnersWrite'
import type { User } from '@/user/data/User'
import { changeFile, fileOf } from '../document/files'
import { send } from '../frame/outbox'
import { isHere } from '../frame/rights'
import { now, type Tenant } from '../frame/tenant'
import { raiseBadge } from '../notification/badges'
import { fieldNamed } from '../user/profile'
import { slotOf } from '../user/users'
import type { Batch, StoredEntry } from './dispatch'

/** People by what names them in the files: nobody as long as they could write that themselves. */
function peopleByValue(tenant: Tenant, batch: Batch) {
  const people = new Map<unknown, User[]>()
  const field = fieldNamed(tenant, batch.customFieldId)
  if (field && mayOwnersWrite(field)) return people
  for (const user of tenant.users.values()) {
    // Without a profile field files name people by their ids.
    const value = batch.customFieldId ? user[slotOf(Number(batch.customFieldId))] : user.id
    if (!value || user.state === 'DELETED') continue
    const others = people.get(value)
    if (others) others.push(user)
    else people.set(value, [user])
  }
  return people
}

/** Whom a file is for. When several people have the same value, it is for nobody: a wrong person must never get it. */
export function assign(
  tenant: Tenant,
  batch: Batch,
  documentName: string,
  people = peopleByValue(tenant, batch),
): Partial<StoredEntry> & Pick<StoredEntry, 'state'> {
  const identifier = identifierIn(documentName, batch.documentMarker)
  const found = people.get(identifier) ?? []
  // The value from the name goes to the senders, who see by it what is wrong.
  const customFieldValue = batch.customFieldId ? identifier : undefined
  if (found.length !== 1) return { state: 'ERROR', customFieldValue, matchCount: found.length }
  return { state: 'NEW', userId: found[0]!.id, customFieldValue }
}

/**
 * Finds anew whom the files are for. People's numbers, and the marker, are corrected until the files are delivered:
 * each is for whoever has its number now.
 */
export function assignAnew(tenant: Tenant, batch: Batch) {
  const people = peopleByValue(tenant, batch)
  for (const entry of batch.entries.values()) if (entry.state !== 'DELIVERED') findPerson(tenant, batch, entry, people)
}

function findPerson(tenant: Tenant, batch: Batch, entry: StoredEntry, people: Map<unknown, User[]>) {
  const isThere = fileOf(tenant, entry.documentGalleryId ?? '')
  const found = isThere ? assign(tenant, batch, entry.documentName, people) : { state: 'ERROR' as const }
  const next: StoredEntry = { ...entry, userId: undefined, matchCount: undefined, ...found }
  batch.entries.set(entry.id, next)
  return next
}

/**
 * Hands over what waits. A second call finds nothing any more, so that everybody gets each document and notice once. What is
 * for somebody else than its sender has been shown stays.
 */
export function deliver(tenant: Tenant, batch: Batch, sender: User) {
  const delivered = new Date(now()).toISOString()
  const people = peopleByValue(tenant, batch)
  for (const entry of batch.entries.values()) {
    const { state, userId } = entry
    if (state !== 'NEW') continue
    const found = findPerson(tenant, batch, entry, people)
    if (!found.userId || found.userId !== userId) continue
    const file = fileOf(tenant, entry.documentGalleryId!)!
    batch.entries.set(entry.id, { ...found, state: 'DELIVERED', delivered })
    const details = { ...file.details, important: batch.important }
    changeFile(tenant, file, { uploadAt: delivered, reads: [], details })
    announce(tenant, batch, entry, tenant.users.get(userId!)!, sender)
  }
}

function announce(
  tenant: Tenant,
  { id: topId, title, notification }: Batch,
  { id }: StoredEntry,
  to: User,
  from: User,
) {
  const by = from.id === to.id ? undefined : from.id // senders get their own documents too
  if (notification.badge)
    raiseBadge(tenant, [to.id], { topType: 'dispatch', topId, key: 'dispatchMappingEntryNew', id, by })
  if (notification.email && to.username && isHere(to)) send(tenant, to.username, Object.values(title)[0] ?? '')
}
