import { insertImages } from './insertImages'
import { linkContent } from './links'
import { sanitize } from './sanitize'
import { withoutCredentials } from './withoutCredentials'

export interface EmbeddedPictures {
  /** Whose pictures the text holds. */
  embeddedType?: string
  isPublicArea?: boolean
}

/** A stored rich text as elements that can be shown as they are. */
export function richContent(html: string, { embeddedType, isPublicArea = false }: EmbeddedPictures = {}) {
  const content = sanitize(withoutCredentials(html))
  content.normalize()
  if (embeddedType) insertImages(content, embeddedType, isPublicArea)
  linkContent(content)
  return content
}

/** The display form of a stored rich text, for screens that shorten it before they show it. */
function doLinkifyHtmlAndReplaceImagePlaceholder(html: string, pictures?: EmbeddedPictures) {
  const content = richContent(html, pictures)
  // It stays in the document in which it was parsed: the page's own would load all pictures, also those that are cut off
  // next, and Chromium would keep them with the whole text.
  const box = content.ownerDocument.createElement('div')
  box.append(content)
  return box.innerHTML
}

export const ZvLinkifyService = { doLinkifyHtmlAndReplaceImagePlaceholder }
