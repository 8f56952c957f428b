import type { Id } from '@/shell/records'
import { changeFile, findFile, trashFile } from '../document/files'
import type { Tenant } from '../frame/tenant'
import type { StoredEvent } from './events'

/** The files among these ids that were uploaded for this event; others are left out. */
export function documentsFrom(tenant: Tenant, groupId: Id, ids: Id[], eventId?: Id) {
  return [...new Set(ids)].filter((id) => {
    const owner = findFile(tenant, groupId, id)?.owner
    return owner?.type === 'event' && (!owner.secondLevelKey || owner.secondLevelKey === eventId)
  })
}

/** Writes on the files of an event what they belong to, and whether everybody may see them. */
export function labelDocuments(tenant: Tenant, { id, groupId, name, published, documentGalleryIds }: StoredEvent) {
  for (const galleryId of documentGalleryIds) {
    const file = findFile(tenant, groupId, galleryId)
    if (!file?.owner) continue
    const { secondLevelKey, secondLevelName } = file.owner
    if (secondLevelKey === id && secondLevelName?.en === name && file.isDraft === !published) continue
    const owner = { ...file.owner, secondLevelKey: id, secondLevelName: { de: name, en: name } }
    changeFile(tenant, file, { owner, isDraft: !published })
  }
}

/** Deletes the files of an event, but for those that it keeps. */
export function trashDocuments(tenant: Tenant, { groupId, documentGalleryIds }: StoredEvent, kept: Id[] = []) {
  for (const galleryId of documentGalleryIds) if (!kept.includes(galleryId)) trashFile(tenant, groupId, galleryId)
}
