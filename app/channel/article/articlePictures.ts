import { findMarks } from '@/document/editor/imageMarks'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { FullscreenService, type FullscreenImage } from '@/document/viewer/FullscreenService'
import { ZvPhotoSwipeService } from '@/document/viewer/ZvPhotoSwipeService'
import type { Id } from '@/shell/records'

const show = async (images: FullscreenImage[], index = 0) =>
  ZvPhotoSwipeService.show(await FullscreenService.showFullscreenImage(images), index)

/** Shows the pictures of a post over the whole page. */
export const articlePictures = {
  /** Shows the teaser picture, followed by those that are attached. */
  showTeaser(imageUrl: string, documents: DocumentMetadata[], thumbnail?: HTMLElement) {
    const attached = documents.filter(({ isImage, imageUrl: url }) => isImage && url)
    return show([
      { imageUrl, thumbnail },
      ...attached.map((picture) => ({
        imageUrl: (picture.imageUrlLarge ?? picture.imageUrl)!,
        smallImageUrl: picture.imageUrl,
        width: picture.width,
        height: picture.height,
        filename: picture.filename,
        comment: picture.comment,
      })),
    ])
  },
  /** Shows the pictures inside the text, beginning with the one that was tapped. */
  showEmbedded(text: string, galleryId: Id, isPublicArea: boolean) {
    const marks = findMarks(text, 'embedded-type-channel', isPublicArea)
    const index = marks.findIndex((mark) => mark.galleryId === galleryId)
    return show(
      marks.map(({ url }) => ({ imageUrl: url, smallImageUrl: url })),
      Math.max(0, index),
    )
  },
}
