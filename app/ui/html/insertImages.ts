/*
 * Swaps the marks that embeddedImages finds in text nodes for img elements, inside the fragment it
 * is given. Classes and styles pass their filters first. No src is set here: the address and ids
 * travel in the attribute that markAsOwn writes.
 */
import { allowedClasses, allowedStyles } from './allowedStyles'
import { embeddedImages, type ImageMark } from './embeddedImages'
import { markAsOwn } from './ownElements'
import { textNodes } from './textNodes'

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
    // Marks must come in text order and without overlap. With one from 3 to 10 in twelve
    // characters, the slices are 0 to 3 and, after the loop, 10 to 12.
    let end = 0
    for (const mark of marks) {
      parts.append(text.data.slice(end, mark.start), createImage(mark))
      end = mark.end
    }
    parts.append(text.data.slice(end))
    text.replaceWith(parts)
  }
}
