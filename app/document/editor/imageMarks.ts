import { BaseUrl } from '@/shell/config'
import type { ImageMark } from '@/ui/html/embeddedImages'

/** Who owns the pictures of a text: this decides their addresses and their marks. */
export type EmbeddedType = 'embedded-type-channel' | 'embedded-type-campaign-or-survey' | 'embedded-type-form-template'

/** Where the pictures of an owner lie. Their marks have the same ids. */
const CHANNEL = 'channel/channelId/article'
const TEMPLATE = 'template/templateId'
const FORM = 'template/templateId/form/formId'
const ID_NAME = /\w+Id/g

/** Campaigns and surveys begin with the text of their template. */
const owners: Partial<Record<string, string[]>> = {
  'embedded-type-channel': [CHANNEL],
  'embedded-type-campaign-or-survey': [FORM, TEMPLATE],
  'embedded-type-form-template': [TEMPLATE],
}

const ID = '([A-Za-z0-9]+)'

function marksOf(owner: string, text: string, isPublicArea: boolean): ImageMark[] {
  const names = owner.match(ID_NAME)!
  const ids = names.map((name) => ` ${name}-${ID}`).join('')
  const mark = new RegExp(`\\{###-galleryId-${ID}${ids}(?: class="([^"]*)")?(?: style="([^"]*)")?\\s*-###\\}`, 'g')
  // Visitors have an address of their own, but none for what is written in forms.
  const end = isPublicArea && owner !== FORM ? '/public' : ''
  return Array.from(text.matchAll(mark), (match) => {
    const [all, galleryId = '', ...values] = match
    const [className, style] = values.slice(names.length)
    const place = names.reduce((path, name, index) => path.replace(name, values[index]!), owner)
    const url = `${BaseUrl.document}${place}/gallery/${galleryId}${end}`
    return { start: match.index, end: match.index + all.length, url, galleryId, entityId: values[0]!, className, style }
  })
}

/** The marks in a text. Those of other types are just text. */
export function findMarks(text: string, embeddedType: string, isPublicArea: boolean): ImageMark[] {
  if (!text.includes('{###-')) return []
  const marks = owners[embeddedType]?.flatMap((owner) => marksOf(owner, text, isPublicArea)) ?? []
  return marks.sort((a, b) => a.start - b.start)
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
  const source = image.getAttribute('src') ?? ''
  const prefix = new URL(BaseUrl.document, location.href).href
  const address = URL.canParse(source, location.href) ? new URL(source, location.href).href : ''
  if (!address.startsWith(prefix)) return undefined
  for (const owner of owners[embeddedType] ?? []) {
    const path = new RegExp(`^${owner.replace(ID_NAME, ID)}/gallery/${ID}(?:[/?#]|$)`)
    const ids = path.exec(address.slice(prefix.length))
    if (!ids) continue
    const galleryId = ids.at(-1)!
    const names = owner.match(ID_NAME)!.map((name, index) => ` ${name}-${ids[index + 1]}`)
    return { galleryId, text: `{###-galleryId-${galleryId}${names.join('')}${presentation(image)}-###}` }
  }
  return undefined
}

/** Stored texts have a blank after a class that no style follows. */
function presentation(image: Element) {
  const [className, style] = ['class', 'style'].map((name) => image.getAttribute(name)?.replaceAll('"', "'"))
  return (className ? ` class="${className}"${style ? '' : ' '}` : '') + (style ? ` style="${style}"` : '')
}
