import { insertImages } from './insertImages'
import { linkContent } from './links'
import { sanitize } from './sanitize'
import { withoutCredentials } from './withoutCredentials'

export interface EmbeddedTypes {
  embeddedType?: string
  embeddedTypeAdditionalForDisplay?: string
  isPublicArea?: boolean
}

/** A stored rich text as elements that can be shown as they are. */
export function richContent(html: string, types: EmbeddedTypes = {}) {
  const content = sanitize(withoutCredentials(html))
  content.normalize()
  for (const type of [types.embeddedType, types.embeddedTypeAdditionalForDisplay]) {
    if (type) insertImages(content, type, types.isPublicArea ?? false)
  }
  linkContent(content)
  return content
}

/**
 * The display form of a stored rich text, for screens that shorten it before they show it.
 * Nothing for a missing text.
 */
function doLinkifyHtmlAndReplaceImagePlaceholder(
  html: string | null | undefined,
  embeddedType?: string,
  embeddedTypeAdditionalForDisplay?: string,
  isPublicArea?: boolean,
) {
  if (html === undefined || html === null) return undefined
  const content = richContent(html, { embeddedType, embeddedTypeAdditionalForDisplay, isPublicArea })
  // It stays in the document in which it was parsed: the page's own would load all pictures, also those that are cut off
  // next, and Chromium would keep them with the whole text.
  const box = content.ownerDocument.createElement('div')
  box.append(content)
  return box.innerHTML
}

export const ZvLinkifyService = { doLinkifyHtmlAndReplaceImagePlaceholder }
