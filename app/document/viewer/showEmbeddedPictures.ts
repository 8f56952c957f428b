import type { Id } from '@/shell/records'
import { findMarks, type EmbeddedType } from '../editor/imageMarks'
import { FullscreenService } from './FullscreenService'

/** Shows the pictures inside a text over the whole page, beginning with the one that was tapped. `types` are those that it shows. */
export function showEmbeddedPictures(text: string, types: EmbeddedType[], galleryId: Id, isPublicArea = false) {
  const marks = types.flatMap((type) => findMarks(text, type, isPublicArea)).toSorted((a, b) => a.start - b.start)
  const index = marks.findIndex((mark) => mark.galleryId === galleryId)
  return FullscreenService.show(
    marks.map(({ url }) => ({ imageUrl: url, smallImageUrl: url })),
    Math.max(index, 0),
  )
}
