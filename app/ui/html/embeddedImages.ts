import { allowedClasses, allowedStyles } from './allowedStyles'
import { markAsOwn } from './ownElements'
import { textNodes } from './textNodes'

/** Stored texts hold a mark in place of each uploaded picture. */
export interface ImageMark {
  /** Where the mark stands in the text. */
  start: number
  end: number
  url: string
  galleryId: string
  /** The channel or form template that owns the picture. */
  entityId: string
  className?: string
  style?: string
}

/** Filled in at the start by the services that know the marks and load pictures with the sign-in. */
export const embeddedImages = {
  findMarks: (_text: string, _embeddedType: string, _isPublicArea: boolean): ImageMark[] => [],
  /** The returned function ends it. */
  load(image: HTMLImageElement, url: string): () => void {
    image.src = url
    return () => undefined
  },
}

function createImage({ url, galleryId, entityId, className = '', style = '' }: ImageMark) {
  const image = document.createElement('img')
  image.className = `cur-p ${allowedClasses(className)}`.trim()
  const styles = allowedStyles(style)
  if (styles) image.setAttribute('style', styles)
  markAsOwn(image, { kind: 'image', url, galleryId, entityId })
  return image
}

/** Puts pictures in the place of their marks. */
export function insertImages(content: DocumentFragment, embeddedType: string, isPublicArea: boolean) {
  for (const text of textNodes(content)) {
    const marks = embeddedImages.findMarks(text.data, embeddedType, isPublicArea)
    if (!marks.length) continue
    const parts = document.createDocumentFragment()
    let end = 0
    for (const mark of marks) {
      parts.append(text.data.slice(end, mark.start), createImage(mark))
      end = mark.end
    }
    parts.append(text.data.slice(end))
    text.replaceWith(parts)
  }
}
