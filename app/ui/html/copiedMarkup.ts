import { isForeign } from '../keyboard/foreignFocus'
import { linkedText } from './links'

/** What stays around words of which only a part was marked. */
const AROUND = 'a, b, code, em, i, ol, pre, s, strong, sub, sup, table, tbody, thead, tr, u, ul'
/** What is more than a box or a line outside the texts of people, too. */
const MEANINGFUL = 'b, br, em, h1, h2, h3, h4, strong, table, tbody, td, th, thead, tr'
/** By it the app's own editor knows that whatever looks the text has were chosen by its writer. */
export const OWN_COPY = 'zv-copy'
const NO_WORDS = 'audio, iframe, input:not(.todo-list input), select, svg, textarea, video, .zv-avatar'

function markedPart(text: Text, { startContainer, startOffset, endContainer, endOffset }: Range) {
  const end = text === endContainer ? endOffset : undefined
  const part = text.data.slice(text === startContainer ? startOffset : 0, end)
  // Plain texts have their lines by a style, which stays here.
  const { whiteSpace } = getComputedStyle(text.parentElement!)
  return whiteSpace.startsWith('pre-') && !text.parentElement!.closest('a, pre') ? linkedText(part) : new Text(part)
}

/** What people wrote keeps its elements, of the app's own only their order stays. */
function elementFor(element: HTMLElement, isInline: boolean) {
  const isWritten = element.parentElement?.closest('.zv-user-text')
  if (isWritten || element instanceof HTMLImageElement) return element.cloneNode() as HTMLElement
  if (element.matches(MEANINGFUL)) return document.createElement(element.localName)
  return document.createElement(isInline ? 'span' : 'div')
}

function copyOf(node: Node, range: Range): Node | undefined {
  if (!range.intersectsNode(node)) return undefined
  if (node instanceof Text) return markedPart(node, range)
  if (!(node instanceof HTMLElement) || node.matches(NO_WORDS)) return undefined
  const { display, userSelect, webkitUserSelect } = getComputedStyle(node) // the last one is Safari's
  if ([display, userSelect, webkitUserSelect].includes('none')) return undefined
  const copy = elementFor(node, display.startsWith('inline'))
  copy.append(...copiesIn(node, range))
  if (copy.matches('div:empty, p:empty, span:empty')) return undefined
  if (node.role === 'article') copy.append(document.createElement('br')) // the next message stands apart
  if (copy instanceof HTMLTableElement) copy.border = '1'
  if (copy instanceof HTMLAnchorElement) copy.href = (node as HTMLAnchorElement).href // elsewhere it needs its whole address
  if (copy instanceof HTMLImageElement) copy.width = (node as HTMLImageElement).width
  return copy
}
const copiesIn = (node: Node, range: Range) => [...node.childNodes].flatMap((child) => copyOf(child, range) ?? [])

function markupOf(range: Range) {
  let top = range.commonAncestorContainer
  for (
    let around = top instanceof Element ? top : top.parentElement;
    around?.matches(AROUND);
    around = top.parentElement
  )
    top = around
  const box = document.createElement('div')
  const isWhole = top instanceof Text || (top as Element).matches(AROUND)
  box.append(...(isWhole ? [copyOf(top, range) ?? ''] : copiesIn(top, range)))
  const end = box.lastElementChild?.lastChild
  if (end instanceof HTMLBRElement) end.remove() // no message follows
  return box.innerHTML
}

function copied(event: ClipboardEvent) {
  const selection = getSelection()
  const [target] = event.composedPath() as HTMLElement[]
  const isOther =
    target!.isContentEditable || target!.matches?.('input, textarea') || isForeign(event.target as Element)
  if (event.defaultPrevented || isOther || !selection?.rangeCount || selection.isCollapsed) return
  // Browsers put empty lines around each paragraph, and hard blanks before indented code, which wouldn't run.
  const text = selection
    .toString()
    .replaceAll('\u00a0', ' ')
    .replace(/\n(?: *\n){2,}/g, '\n\n')
  event.clipboardData!.setData('text/plain', text.replace(/^\n+|\n\s*$/g, ''))
  event.clipboardData!.setData('text/html', `<meta name="${OWN_COPY}">${markupOf(selection.getRangeAt(0))}`)
  event.preventDefault()
}

/**
 * What is marked and copied arrives in mails and documents as text. Browsers would take the looks of the page along: dark
 * boxes, light words, the pictures of people.
 */
export const copiedMarkup = { start: () => document.addEventListener('copy', copied) }
