import { DOMParser as TextParser, DOMSerializer, type Node, type Schema } from '@tiptap/pm/model'
import { isInternalAppLink } from '@/ui/utilities/ownLinks'
import { paletteColors } from './palette'
import { hardenSpaces, softenSpaces } from './spaces'

/** The editor's own markup and the stored one differ a little: lists of things to do, tables, single paragraphs. */

const isPlain = (element: Element | null): element is HTMLParagraphElement =>
  element?.localName === 'p' && !element.attributes.length

/** A point or cell with one plain paragraph, and lists below it at most, needs no paragraph. */
function unwrap(box: Element) {
  const [first, ...others] = box.children
  if (!isPlain(first ?? null)) return
  if (others.every((other) => box.localName === 'li' && /^[uo]l$/.test(other.localName))) {
    first!.replaceWith(...first!.childNodes)
  }
}

/** A point that is one aligned paragraph is aligned itself. */
function writeAlignment(item: HTMLElement) {
  const { children } = item.querySelector(':scope > div') ?? item
  const first = children[0]
  if (children.length !== 1 || first?.localName !== 'p' || first.attributes.length !== 1) return
  const { style } = first as HTMLParagraphElement
  if (style.length !== 1 || !style.textAlign) return
  item.style.textAlign = style.textAlign
  first.removeAttribute('style')
}

function writeTask(item: Element) {
  const text = document.createElement('span')
  text.className = 'todo-list__label__description'
  const [first, ...others] = item.querySelector(':scope > div')!.children
  text.append(...(isPlain(first ?? null) ? first!.childNodes : [first!]))
  const box = item.querySelector('input')!
  box.disabled = true
  const label = document.createElement('label')
  label.className = 'todo-list__label'
  label.append(box, text)
  item.replaceChildren(label, ...others)
  for (const name of ['data-type', 'data-checked']) item.removeAttribute(name)
}

function writeLink(link: HTMLAnchorElement) {
  const href = link.getAttribute('href') ?? ''
  for (const name of ['target', 'rel']) link.removeAttribute(name)
  if (link.className === 'mention' || !/^(?:https?:)?\/\//i.test(href) || isInternalAppLink(href)) return
  link.target = '_blank'
  link.rel = 'noopener noreferrer'
}

function writeHead(body: Element) {
  const head = document.createElement('thead')
  while (body.firstElementChild && !body.firstElementChild.querySelector(':scope > td'))
    head.append(body.firstElementChild)
  if (!head.hasChildNodes()) return
  body.before(head)
  if (!body.hasChildNodes()) body.remove()
}

function toStored(content: DocumentFragment) {
  for (const block of content.querySelectorAll('[dir]')) block.removeAttribute('dir')
  for (const image of content.querySelectorAll('img')) {
    // A picture that is still on its way stays out: the text is reported again when it has arrived.
    if (!image.getAttribute('src') || image.src.startsWith('blob:')) (image.closest('figure') ?? image).remove()
  }
  for (const caption of content.querySelectorAll('figcaption:empty')) caption.remove()
  for (const item of content.querySelectorAll('li')) writeAlignment(item)
  // Inner lists come first, since a list can hold another one.
  for (const item of [...content.querySelectorAll('li[data-type]')].toReversed()) writeTask(item)
  for (const list of content.querySelectorAll('ul[data-type]')) {
    list.removeAttribute('data-type')
    list.className = 'todo-list'
  }
  for (const box of content.querySelectorAll('li, td, th')) unwrap(box)
  for (const empty of content.querySelectorAll(':is(p, h2, h3, h4, li, td, th):empty')) empty.textContent = '\u00a0'
  for (const body of content.querySelectorAll('tbody')) writeHead(body)
  for (const link of content.querySelectorAll('a')) writeLink(link)
  for (const element of content.querySelectorAll('[style*="rgb("]')) {
    element.setAttribute('style', paletteColors(element.getAttribute('style')!))
  }
}

/** A document without a window, in which nothing loads. */
const still = document.implementation.createHTMLDocument()

/** Blocks never change: one that stayed the same since the last time is not written anew. */
export type Written = WeakMap<Node, string>

function writeBlock(block: Node, written: Written) {
  const known = written.get(block)
  if (known !== undefined) return known
  const box = still.createElement('div')
  const content = still.createDocumentFragment()
  content.append(DOMSerializer.fromSchema(block.type.schema).serializeNode(hardenSpaces(block), { document: still }))
  toStored(content)
  box.append(content)
  written.set(block, box.innerHTML)
  return box.innerHTML
}

const isEmpty = (block: Node | null | undefined) => block?.type.name === 'paragraph' && !block.content.size

/** The text as it is stored, but for its pictures; a title goes apart. */
export function writeStored(text: Node, written: Written = new WeakMap()) {
  const blocks: Node[] = []
  text.forEach((block) => void blocks.push(block))
  const title = blocks[0]?.type.name === 'title' ? blocks.shift()!.textContent : undefined
  // The last line is left out when it only lets people write on below a table or picture.
  if (isEmpty(blocks.at(-1)) && (blocks.length === 1 || blocks.at(-2)?.type.name !== 'paragraph')) blocks.pop()
  return { title, html: blocks.map((block) => writeBlock(block, written)).join('') }
}

function readTask(item: Element) {
  const label = item.querySelector(':scope > label')
  const text = label?.querySelector('.todo-list__label__description')
  const content = document.createElement('div')
  content.append(...((text ?? label)?.childNodes ?? []))
  item.setAttribute('data-type', 'taskItem')
  item.setAttribute('data-checked', String(Boolean(item.querySelector('input')?.hasAttribute('checked'))))
  label?.remove()
  content.append(...item.childNodes)
  for (const box of content.querySelectorAll(':scope > input')) box.remove()
  item.replaceChildren(content)
}

const TEXTS = 'p, h2, h3, h4'
export const isBlock = (node: ChildNode) => /^(?:p|h\d|[uo]l|div|figure|table|blockquote|pre|hr)$/i.test(node.nodeName)

/** In the editor the paragraphs of a point are aligned, also those of the lists below it. */
function readAlignment(item: HTMLElement) {
  const { textAlign } = item.style
  if (!textAlign) return
  item.style.textAlign = ''
  const box = item.querySelector(':scope > div') ?? item
  const nodes = [...box.childNodes]
  const end = nodes.findIndex(isBlock)
  const line = document.createElement('p')
  line.append(...nodes.slice(0, end < 0 ? nodes.length : end))
  if (line.textContent.trim() || line.children.length) box.prepend(line)
  for (const text of item.querySelectorAll<HTMLElement>(`li, ${TEXTS}`)) text.style.textAlign ||= textAlign
}

function rename(element: Element, name: string) {
  const renamed = document.createElement(name)
  for (const { name: attribute, value } of element.attributes) renamed.setAttribute(attribute, value)
  renamed.append(...element.childNodes)
  element.replaceWith(renamed)
}

/** Stored or foreign markup in the form that the editor reads. */
export function toEditorForm(content: ParentNode, hasTitle = false) {
  for (const item of [...content.querySelectorAll('ul.todo-list > li')].toReversed()) readTask(item)
  for (const list of content.querySelectorAll('ul.todo-list')) list.setAttribute('data-type', 'taskList')
  for (const item of content.querySelectorAll('li')) readAlignment(item)
  const title = hasTitle && content.firstElementChild?.localName === 'h1' ? content.firstElementChild : undefined
  const headings = [...content.querySelectorAll('h1, h2, h3, h4, h5, h6')].filter((heading) => heading !== title)
  // The largest is that of the page: where a text has it, sections stay below their chapter.
  const step = headings.some(({ localName }) => localName === 'h1') ? 1 : 0
  for (const heading of headings) {
    const name = `h${Math.min(Number(heading.localName[1]) + step, 4)}`
    if (name !== heading.localName) rename(heading, name)
  }
}

export function readStored(html: string, schema: Schema): Node {
  const hasTitle = Boolean(schema.nodes.title)
  const { body } = new DOMParser().parseFromString(`<body>${html}`, 'text/html')
  toEditorForm(body, hasTitle)
  const text = softenSpaces(TextParser.fromSchema(schema).parse(body))
  if (text.lastChild?.type.name === 'paragraph') return text
  return text.copy(text.content.addToEnd(schema.nodes.paragraph!.create()))
}
