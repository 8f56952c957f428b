import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { byName } from '@/document/list/arrange'
import * as attachedFiles from '@/document/upload/attachedFiles'
import { GalleryCacheService } from '@/group/gallery/GalleryCacheService'
import type { Id } from '@/shell/records'
import type { CachedMessage, CachedQuote } from '../data/CachedMessage'

const isPicture = ({ isImage }: DocumentMetadata) => Boolean(isImage)
const isVideo = ({ category }: DocumentMetadata) => category === 'video'

/** The files of a message that show themselves, also while their records are on the way, and all others. */
export function filesOf(message: CachedMessage | CachedQuote) {
  const { messageType, content, imageUrl, addedDocuments = [], imageEmbeddedGalleryIds = [] } = message
  if (messageType === 'IMAGE') return { media: [pictureOf(content, imageUrl)], files: [] }
  if (messageType !== 'TEXT') return { media: [], files: [] }
  const pictures = [...new Set(imageEmbeddedGalleryIds)].flatMap((id) => {
    const record = addedDocuments.find(({ galleryId }) => galleryId === id)
    return record?.fileAlreadyDeleted ? [] : pictureOf(id, record?.imageUrl, record)
  })
  const others = addedDocuments
    .filter(({ galleryId }) => !imageEmbeddedGalleryIds.includes(galleryId))
    .map(attachedFiles.shown)
  // While some are on their way they stand as they were picked, whichever arrives first.
  const waiting = others.filter(isPicture)
  const placeOf = ({ galleryId }: DocumentMetadata) =>
    addedDocuments.findIndex((file) => galleryId === (file.galleryId || file.keptAs))
  const inOrder = waiting.length ? [...pictures, ...waiting].toSorted((a, b) => placeOf(a) - placeOf(b)) : pictures
  return {
    media: [...others.filter(isVideo), ...inOrder],
    files: byName(others.filter((file) => !isVideo(file) && !isPicture(file) && !file.fileAlreadyDeleted)),
  }
}

/** A picture with its size, as far as its upload or the gallery has told it: its room is kept before it has loaded. */
function pictureOf(galleryId: Id, imageUrl?: string, record?: DocumentMetadata): DocumentMetadata {
  const { w, h } = GalleryCacheService.getImagesForActiveGroup()?.find((item) => item.galleryId === galleryId) ?? {}
  return { galleryId, isImage: true, imageUrl, width: record?.width ?? w, height: record?.height ?? h }
}
