import type { User } from '@/user/data/User'
import { fileOf } from '../document/files'
import { send } from '../frame/outbox'
import { now, type Tenant } from '../frame/tenant'
import { raiseBadge } from '../notification/badges'
import type { Batch, StoredEntry } from './dispatch'

/** What a file's name says about its person: the text behind the last marker, without the ending. */
export function identifierIn(documentName: string, marker: string) {
  const name = documentName.replace(/\.[^.]*$/, '')
  const place = name.lastIndexOf(marker)
  return place < 0 ? '' : name.slice(marker ? place + marker.length : 0)
}

/** The person's own value; without a profile field the id. */
const valueOf = (user: User, { customFieldId }: Batch) =>
  customFieldId ? (user as unknown as Record<string, unknown>)[`custom${customFieldId}`] : user.id

/** Whom a file is for. When several people have the same value, it is for nobody: a wrong person must never get it. */
export function assign(
  tenant: Tenant,
  batch: Batch,
  documentName: string,
): Partial<StoredEntry> & Pick<StoredEntry, 'state'> {
  const identifier = identifierIn(documentName, batch.documentMarker)
  const people = [...tenant.users.values()].filter(
    (user) => user.state !== 'DELETED' && identifier && valueOf(user, batch) === identifier,
  )
  // Senders see by the value what is wrong with it.
  const customFieldValue = batch.customFieldId ? identifier : undefined
  if (people.length !== 1) return { state: 'ERROR', customFieldValue }
  return { state: 'NEW', userId: people[0]!.id, customFieldValue }
}

/** Hands over what waits. A second call finds nothing any more, so that everybody gets each document and notice once. */
export function deliver(tenant: Tenant, batch: Batch, sender: User) {
  const delivered = new Date(now()).toISOString()
  for (const entry of batch.entries.values()) {
    if (entry.state !== 'NEW') continue
    const person = tenant.users.get(entry.userId ?? '')
    const file = fileOf(tenant, entry.documentGalleryId ?? '')
    if (!person || person.state === 'DELETED' || !file) {
      Object.assign(entry, { state: 'ERROR', userId: undefined })
      continue
    }
    Object.assign(entry, { state: 'DELIVERED', delivered })
    Object.assign(file, { uploadAt: delivered, reads: [], details: { ...file.details, important: batch.important } })
    announce(tenant, batch, entry, person, sender)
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
  if (notification.email && to.username) send(tenant, to.username, Object.values(title)[0] ?? '')
}
