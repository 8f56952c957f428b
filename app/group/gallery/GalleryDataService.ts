import type { Id, Iso } from '@/shell/records'
import { BaseUrl } from '@/shell/config'
import { get } from '@/shell/http/answers'

/** A picture of a chat as the server describes it. */
export interface ImageMetadata {
  galleryId: Id
  width: number
  height: number
  userId: Id
  uploadAt: Iso
  takenAt?: Iso
}

/** The pictures of a group; with an id only those that came after that one. */
async function findGroupGalleryMetadata(groupId: Id, galleryId?: Id) {
  const address = `${BaseUrl.image}group/${encodeURIComponent(groupId)}/gallery/metadata`
  const query = galleryId ? `?galleryId=${encodeURIComponent(galleryId)}` : ''
  return (await get<{ imageMetadata?: ImageMetadata[] }>(address + query)).imageMetadata
}

export const GalleryDataService = { findGroupGalleryMetadata }
