import type { Id, Iso } from '@/shell/records'
import { BaseUrl } from '@/shell/config'
import { http } from '@/shell/http/http'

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
  return (await http.get<{ imageMetadata?: ImageMetadata[] }>(address + query)).data.imageMetadata
}

export const GalleryDataService = { findGroupGalleryMetadata }
