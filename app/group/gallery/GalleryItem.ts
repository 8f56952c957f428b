import type { Id, Iso } from '@/shell/records'
import type { ImageMetadata } from './GalleryDataService'

/** One picture of a group's gallery. */
export interface GalleryItem {
  galleryId: Id
  /** In pixels. */
  w: number
  h: number
  uploadByUserId: Id
  uploadDate: Iso
}

const toItem = ({ galleryId, width, height, userId, uploadAt }: ImageMetadata): GalleryItem => ({
  galleryId,
  w: width,
  h: height,
  uploadByUserId: userId,
  uploadDate: uploadAt,
})

/** The pictures of the list with new ones, in the order in which they were uploaded. */
export function addImages(items: readonly GalleryItem[], images: ImageMetadata[]) {
  const known = new Set(items.map(({ galleryId }) => galleryId))
  const added = images.filter(({ galleryId }) => !known.has(galleryId)).map(toItem)
  const byUpload = added.sort((a, b) => Date.parse(a.uploadDate) - Date.parse(b.uploadDate))
  return [...items, ...byUpload]
}
