import { Fragment, Slice, type Node, type ResolvedPos } from '@tiptap/pm/model'
import { OWN_COPY } from '@/ui/html/copiedMarkup'
import { isSourceLayout } from '@/ui/html/links'
import { outsideMedia } from '@/ui/html/outsideMedia'
import { textNodes } from '@/ui/html/textNodes'
import { readOfficeMarkup, readSingleCell } from './officeMarkup'
import { isBlock, toEditorForm } from './storedForm'

/** What a style says that has an element of its own: word processors write bold text this way. */
const MEANINGS: [tag: string, isMeant: (style: CSSStyleDeclaration) => boolean][] = [
  ['strong', ({ fontWeight }) => fontWeight === 'bold' || Number(fontWeight) >= 600],
  ['em', ({ fontStyle }) => fontStyle === 'italic'],
  ['u', ({ textDecoration, textDecorationLine }) => /underline/.test(textDecorationLine || textDecoration)],
  ['s', ({ textDecoration, textDecorationLine }) => /line-through/.test(textDecorationLine || textDecoration)],
  ['sub', ({ verticalAlign }) => verticalAlign === 'sub'],
  ['sup', ({ verticalAlign }) => verticalAlign === 'super'],
]

const unwrap = (element: Element) => element.replaceWith(...element.childNodes)

function keepMeaning(element: HTMLElement) {
  const { style } = element
  // Some writers wrap everything in a bold element that isn't bold.
  if (/^(b|strong)$/.test(element.localName) && /^(normal|400)$/.test(style.fontWeight)) return unwrap(element)
  if (!/^(span|font|td)$/.test(element.localName)) return
  // A link looks underlined without being marked so.
  const isLink = element.closest('a') ?? element.querySelector('a')
  for (const [tag, isMeant] of MEANINGS) {
    if (!isMeant(style) || (tag === 'u' && isLink)) continue
    const meaning = document.createElement(tag)
    meaning.append(...element.childNodes)
    element.append(meaning)
  }
}

const WORD_LIST = /mso-list:\s*(?!ignore)[^\s:;]+\s+level(\d+)/i
const levelOf = (element: Element | null) => Number(WORD_LIST.exec(element?.getAttribute('style') ?? '')?.[1] ?? 0)

const markerOf = (point: Element) =>
  Array.from(point.querySelectorAll('[style*="mso-list" i]')).find((part) =>
    /ignore/i.test(part.getAttribute('style')!),
  )

/** Numbers that no list of ours can count: "2.1", "§ 3". */
const OWN_NUMBER = /\d\.\d|^\S+\s+\d/

/** Numbered headings and sections stay what they are, with their number as text: the text refers to them by it. */
function writeOutNumbers(content: ParentNode) {
  for (const point of content.querySelectorAll('[style*="mso-list" i]')) {
    const marker = levelOf(point) ? markerOf(point) : undefined
    const number = marker?.textContent.trim() ?? ''
    if (!marker || !(/^h\d$/.test(point.localName) || OWN_NUMBER.test(number))) continue
    marker.replaceWith(`${number} `)
    point.removeAttribute('style')
  }
}

const ROMAN = 'i ii iii iv v vi vii viii ix x xi xii xiii xiv xv xvi xvii xviii xix xx'.split(' ')

/** A list counts as its first point does: Word goes on counting after a paragraph between two points. */
function countFrom(list: Element, number: string) {
  const letters = number.toLowerCase()
  const isRoman = ROMAN.includes(letters) && (letters === 'i' || letters.length > 1)
  if (/^\d+$/.test(number)) return list.setAttribute('start', number)
  if (!isRoman && !/^[a-z]$/.test(letters)) return
  const type = isRoman ? 'i' : 'a'
  list.setAttribute('type', number === letters ? type : type.toUpperCase())
  list.setAttribute('start', String(1 + (isRoman ? ROMAN.indexOf(letters) : letters.charCodeAt(0) - 'a'.charCodeAt(0))))
}

/** Word writes the points of a list as paragraphs that begin with the sign or number. */
function buildWordLists(content: ParentNode) {
  writeOutNumbers(content)
  for (const first of content.querySelectorAll('[style*="mso-list" i]')) {
    if (!first.isConnected || !levelOf(first) || first.closest('li')) continue
    const open: { list: Element; level: number }[] = []
    let point: Element | null = first
    const place = document.createComment('')
    first.before(place)
    while (point && levelOf(point)) {
      const next: Element | null = point.nextElementSibling
      addPoint(open, point, place)
      point = next
    }
    place.remove()
  }
}

function addPoint(open: { list: Element; level: number }[], point: Element, place: Comment) {
  const level = levelOf(point)
  const marker = markerOf(point)
  // A letter without a dot or bracket is no number but a sign: "o".
  const number = /^\s*\(?(\d+|[a-z]{1,5}(?=[.)]))/i.exec(marker?.textContent ?? '')?.[1]
  const name = number ? 'ol' : 'ul'
  marker?.remove()
  while (open.length && open.at(-1)!.level > level) open.pop()
  let current = open.at(-1)
  if (!current || current.level < level || current.list.localName !== name) {
    if (current?.level === level) open.pop()
    const list = document.createElement(name)
    if (number) countFrom(list, number)
    const parent = open.at(-1)?.list.lastElementChild
    if (parent) parent.append(list)
    else place.before(list)
    current = { list, level }
    open.push(current)
  }
  const item = document.createElement('li')
  item.append(...point.childNodes)
  current.list.append(item)
  point.remove()
}

const KEEPS_LINES = /white-space(?:-collapse)?:\s*(?:pre|break-spaces)/i

/** Keeps lines and indents of code, plain mails and messages of other apps, which show them by a style: that goes. */
function keepLines(content: HTMLElement) {
  for (const line of content.querySelectorAll('[style*="white-space: pre;"] > div')) {
    if (line.previousSibling) line.before(document.createElement('br'))
    unwrap(line)
  }
  for (const text of textNodes(content)) {
    const box = text.parentElement!.closest('pre, [style*="white-space" i]')
    if (!box || box.closest('pre') || !KEEPS_LINES.test(box.getAttribute('style')!) || isSourceLayout(text)) continue
    const lines = text.data.replace(/\t| (?= )/g, (blank) => '\u00a0'.repeat(blank === '\t' ? 4 : 1)).split('\n')
    text.replaceWith(...lines.flatMap((line, index) => (index ? [document.createElement('br'), line] : [line])))
  }
}

/**
 * Nothing to read: neither are pictures of one pixel, which only tell their host who reads. Columns of tables only have widths,
 * which the editor would give to each cell for itself: a long list would take it half a minute.
 */
const UNREADABLE =
  'style, script, noscript, meta, link, title, xml, template, svg, colgroup, img:is([width="0"], [width="1"]), .Apple-interchange-newline'
const HIDDEN = /display:\s*none|mso-hide:\s*all/i

/** Chats and mails of other programs draw their emojis as pictures. A number alone is none. */
const EMOJI = /^(?!\d+$)[\p{Extended_Pictographic}\p{Emoji_Component}]+$/u
/** So wide are a website's little signs. The place of a picture to come would be larger than their whole paragraph. */
const SIGN_WIDTH = /^(?:[123]?\d(?:\.\d+)?(?:px)?|[12]?(?:\.\d+)?r?em)$/
const isSign = (image: HTMLImageElement) =>
  EMOJI.test(image.alt) ||
  (outsideMedia.isOutside(image.src) && SIGN_WIDTH.test(image.style.width || (image.getAttribute('width') ?? '')))

/** Foreign markup without its looks: paragraphs, lists, tables, links and bold text stay, colours, fonts and sizes go. */
export function cleanPastedHtml(html: string, keepImage: (image: HTMLImageElement) => string | undefined) {
  const page = new DOMParser().parseFromString(html, 'text/html')
  const { body } = page
  // Copied here: what was moved within the app stays as it is.
  if (body.querySelector('[data-pm-slice]')) return html
  const isOwnCopy = page.querySelector(`meta[name="${OWN_COPY}"]`)
  readOfficeMarkup(page)
  for (const element of body.querySelectorAll(UNREADABLE)) element.remove()
  for (const image of body.querySelectorAll('img')) if (isSign(image)) image.replaceWith(image.alt)
  buildWordLists(body)
  keepLines(body)
  for (const element of isOwnCopy ? [] : body.querySelectorAll<HTMLElement>('[style]')) {
    if (HIDDEN.test(element.getAttribute('style')!)) element.remove()
    else keepMeaning(element)
    element.removeAttribute('style')
  }
  for (const element of body.querySelectorAll('*')) {
    // Word's own elements, "o:p" for example.
    if (element.localName.includes(':')) unwrap(element)
  }
  for (const paragraph of body.querySelectorAll('p')) {
    if (!/[^\s\u00a0]/.test(paragraph.textContent) && !paragraph.querySelector('img')) paragraph.replaceChildren()
  }
  for (const line of body.querySelectorAll('br')) {
    // A break between paragraphs is an empty one, and so is one that is alone in a line of a mail.
    const isAlone = line.parentElement?.localName === 'div' && line.parentElement.childNodes.length === 1
    if (isAlone || (line.previousSibling && isBlock(line.previousSibling)))
      line.replaceWith(document.createElement('p'))
  }
  // Tables of contents and footnotes lead to places that the text no longer names, and a changed number would call the old one.
  for (const link of body.querySelectorAll('a[href^="#"]:not([href^="#/"], [href^="#!/"]), .zv-phone')) unwrap(link)
  // Browsers copy the blanks between elements as hard ones.
  for (const blank of body.querySelectorAll('span')) if (blank.textContent === '\u00a0') blank.replaceWith(' ')
  for (const image of body.querySelectorAll('img')) {
    const source = keepImage(image)
    if (source) image.setAttribute('src', source)
    else image.remove()
  }
  readSingleCell(body)
  toEditorForm(body)
  return body.innerHTML
}

/** The blanks around copied words, which markup loses: two clicks on a word also mark the one behind it in Windows. */
export function withOuterBlanks(slice: Slice, text: string) {
  const { content } = slice
  if (!content.firstChild?.isInline || text.includes('\n')) return slice
  const blank = Fragment.from(content.firstChild.type.schema.text(' '))
  const start = /^\s/.test(text) ? blank.append(content) : content
  return new Slice(/\s$/.test(text) ? start.append(blank) : start, 0, 0)
}

/** Plain text: an empty line begins a new paragraph, every other line only a new line. A title has only one of them. */
export function plainTextSlice(text: string, { parent }: ResolvedPos) {
  const { schema, name } = parent.type
  const { paragraph, hardBreak } = schema.nodes
  const parts = name === 'title' ? text.replace(/\r?\n/, '\n\n') : text
  const paragraphs = parts.split(/(?:\r?\n){2,}/).map((part) => {
    const content: Node[] = []
    part.split(/\r?\n/).forEach((line, index) => {
      if (index) content.push(hardBreak!.create())
      if (line) content.push(schema.text(line.replaceAll('\t', '    ')))
    })
    return paragraph!.create(null, content)
  })
  return new Slice(Fragment.from(paragraphs), 1, 1)
}

const ADDRESS = "[\\w.~:/[\\]@!$&'()*+,;=%-]"
const IMAGE_ADDRESS = new RegExp(
  `^(?:https?://)?[\\w-]+\\.${ADDRESS}+\\.(?:jpe?g|png|gif|ico|webp|JPE?G|PNG|GIF|ICO|WEBP)(?:\\?${ADDRESS}*)?(?:#${ADDRESS}*)?$`,
)
export const isImageAddress = (text: string) => text.length < 4000 && IMAGE_ADDRESS.test(text)
