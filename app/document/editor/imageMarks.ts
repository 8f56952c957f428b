import { BaseUrl } from '@/shell/config'
import type { ImageMark } from '@/ui/html/embeddedImages'

/** Who owns the pictures of a text: this decides their addresses and their marks. */
export type EmbeddedType =
  | 'embedded-type-channel'
  | 'embedded-type-campaign-or-survey'
  | 'embedded-type-form-template'
  | 'embedded-type-document-dispatch'

interface Layout {
  /** The ids of a mark after its gallery id; the first one names the record that owns the picture. */
  ids: string[]
  path(ids: string[], galleryId: string): string
  /** Visitors have an address of their own. */
  isPublic: boolean
}

const layouts: Partial<Record<string, Layout>> = {
  'embedded-type-channel': {
    ids: ['channelId'],
    path: ([channel], gallery) => `channel/${channel}/article/gallery/${gallery}`,
    isPublic: true,
  },
  'embedded-type-campaign-or-survey': {
    ids: ['templateId', 'formId'],
    path: ([template, form], gallery) => `template/${template}/form/${form}/gallery/${gallery}`,
    isPublic: false,
  },
  'embedded-type-form-template': {
    ids: ['templateId'],
    path: ([template], gallery) => `template/${template}/gallery/${gallery}`,
    isPublic: true,
  },
}

const ID = '([A-Za-z0-9]+)'

/** The marks in a text. Those of other types are just text. */
export function findMarks(text: string, embeddedType: string, isPublicArea: boolean): ImageMark[] {
  const layout = layouts[embeddedType]
  if (!layout || !text.includes('{###-')) return []
  const owner = layout.ids.map((name) => ` ${name}-${ID}`).join('')
  const mark = new RegExp(`\\{###-galleryId-${ID}${owner}(?: class="([^"]*)")?(?: style="([^"]*)")?\\s*-###\\}`, 'g')
  return Array.from(text.matchAll(mark), (match) => {
    const [all, galleryId = '', ...values] = match
    const ids = values.slice(0, layout.ids.length)
    const [className, style] = values.slice(layout.ids.length)
    const url = BaseUrl.document + layout.path(ids, galleryId) + (isPublicArea && layout.isPublic ? '/public' : '')
    return { start: match.index, end: match.index + all.length, url, galleryId, entityId: ids[0]!, className, style }
  })
}

/** For teasers: the text without its pictures, and the address of the first one. */
export function removeEmbeddedPlaceholderImages(html: string, embeddedType: EmbeddedType = 'embedded-type-channel') {
  const marks = html ? findMarks(html, embeddedType, false) : []
  const htmlWithoutImagePlaceholder = marks.length
    ? [...marks, undefined].map((mark, index) => html.slice(marks[index - 1]?.end ?? 0, mark?.start)).join('')
    : html
  return { htmlWithoutImagePlaceholder, firstEmbeddedDocumentImageUrl: marks[0]?.url }
}

/** The mark of a picture in the editor; nothing when its address is none of this type. */
export function markOf(image: Element, embeddedType: string) {
  const layout = layouts[embeddedType]
  const source = image.getAttribute('src') ?? ''
  if (!layout || !URL.canParse(source, location.href)) return undefined
  const path = layout.path(
    layout.ids.map(() => ID),
    ID,
  )
  const prefix = new URL(BaseUrl.document, location.href).href
  const { href } = new URL(source, location.href)
  const ids = href.startsWith(prefix) && new RegExp(`^${path}(?:[/?#]|$)`).exec(href.slice(prefix.length))
  if (!ids) return undefined
  const galleryId = ids.at(-1)!
  const owner = layout.ids.map((name, index) => ` ${name}-${ids[index + 1]}`).join('')
  return { galleryId, text: `{###-galleryId-${galleryId}${owner}${presentation(image)}-###}` }
}

/** Stored texts have a blank after a class that no style follows. */
function presentation(image: Element) {
  const [className, style] = ['class', 'style'].map((name) => image.getAttribute(name)?.replaceAll('"', "'"))
  return (className ? ` class="${className}"${style ? '' : ' '}` : '') + (style ? ` style="${style}"` : '')
}
