import type { Id, Iso } from '@/shell/records'
import { dayjs } from '@/shell/languages/dates'
import type { ImageMetadata } from './GalleryDataService'

/** One picture of a group's gallery. */
export interface GalleryItem {
  galleryId: Id
  /** In pixels. */
  w: number
  h: number
  uploadByUserId: Id
  uploadDate: Iso
  /** A heading with the month stands over it. */
  isFirstImageInMonth: boolean
  year: number
  /** The place in its list, from 0. */
  index: number
}

const monthOf = ({ uploadDate }: GalleryItem) => dayjs(uploadDate).format('YYYY-MM')

/** Derives what depends on the picture before. */
export function arrangeItems(items: readonly GalleryItem[]): GalleryItem[] {
  let last = ''
  return items.map((item, index) => {
    const month = monthOf(item)
    const isFirstImageInMonth = month !== last
    last = month
    return { ...item, index, isFirstImageInMonth }
  })
}

const toItem = ({ galleryId, width, height, userId, uploadAt }: ImageMetadata): GalleryItem => ({
  galleryId,
  w: width,
  h: height,
  uploadByUserId: userId,
  uploadDate: uploadAt,
  isFirstImageInMonth: false,
  year: dayjs(uploadAt).year(),
  index: 0,
})

/** The pictures of the list with new ones, in the order in which they were uploaded. */
export function addImages(items: readonly GalleryItem[], images: ImageMetadata[]) {
  const known = new Set(items.map(({ galleryId }) => galleryId))
  const added = images.filter(({ galleryId }) => !known.has(galleryId)).map(toItem)
  const byUpload = added.sort((a, b) => Date.parse(a.uploadDate) - Date.parse(b.uploadDate))
  return arrangeItems([...items, ...byUpload])
}
