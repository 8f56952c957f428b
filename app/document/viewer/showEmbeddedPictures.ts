import type { Id } from '@/shell/records'
import { findMarks, type EmbeddedType } from '../editor/imageMarks'
import { FullscreenService } from './FullscreenService'

/** Shows the pictures inside a text over the whole page, beginning with the one that was tapped. */
export function showEmbeddedPictures(text: string, type: EmbeddedType, galleryId: Id, isPublicArea = false) {
  const marks = findMarks(text, type, isPublicArea)
  const index = marks.findIndex((mark) => mark.galleryId === galleryId)
  return FullscreenService.show(
    marks.map(({ url }) => ({ imageUrl: url, smallImageUrl: url })),
    Math.max(index, 0),
  )
}
