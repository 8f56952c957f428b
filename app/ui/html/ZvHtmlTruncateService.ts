import { t } from '@/shell/languages/texts'
import { markAsOwn } from './ownElements'

const CHARACTERS_OF_AN_IMAGE = 200
const LINES = 'blockquote,div,figcaption,figure,h1,h2,h3,h4,h5,h6,li,p,pre'

/** The first characters of a text; a pair that forms one sign stays whole. */
const firstCharacters = (text: string, length: number) => text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '')

/** Cuts after the given number of characters and lines. Answers whether anything is gone. */
function clip(body: HTMLElement, maxLength: number, maxLines: number, indicator: Node) {
  const walker = body.ownerDocument.createTreeWalker(body, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT)
  let left = maxLength
  let line = 1
  let block: Element | null | undefined
  let cell = null as Element | null
  /** Cells of a row stand side by side: all begin at its top, and the next row below the longest. */
  let top = line
  let lowest = line
  let lastShown: Node | undefined

  while (walker.nextNode()) {
    const node = walker.currentNode
    const isImage = node.nodeName === 'IMG'
    if (node.nodeName === 'BR') line++
    // White space between the elements takes no room.
    if (!isImage && !(node instanceof Text && /[^ \t\r\n]/.test(node.data))) continue

    const ownBlock = node.parentElement!.closest(LINES)
    const ownCell: Element | null = node.parentElement!.closest('td,th')
    if (ownCell !== cell) {
      lowest = Math.max(lowest, line)
      if (ownCell?.parentElement !== cell?.parentElement) top = block === undefined ? lowest : lowest + 1
      line = top
      cell = ownCell
    } else if (block !== undefined && ownBlock !== block) line++
    block = ownBlock
    const length = isImage ? CHARACTERS_OF_AN_IMAGE : node.nodeValue!.length
    if (line <= maxLines && length <= left) {
      left -= length
      lastShown = node
      continue
    }
    const isPart = !isImage && line <= maxLines && left > 0
    cutAfter(body, isPart ? node : lastShown, indicator, isPart && left)
    return true
  }
  return false
}

/** Of the last text only the first characters stay when their number is given. */
function cutAfter(body: HTMLElement, lastShown: Node | undefined, indicator: Node, length: number | false) {
  if (!lastShown) return body.replaceChildren(indicator)
  // In a link a tap on the indicator would open the link.
  const place = lastShown.parentElement!.closest('a') ?? (lastShown as ChildNode)
  // The cells of a wide table lie out of sight: the rest of it would seem to be all.
  const table = place.parentElement!.closest('figure.table') ?? place.parentElement!.closest('table')
  const whole = table?.textContent.trimEnd()
  if (length) lastShown.nodeValue = firstCharacters(lastShown.nodeValue!, length)
  const rest = body.ownerDocument.createRange()
  rest.setStartAfter(lastShown)
  rest.setEnd(body, body.childNodes.length)
  rest.deleteContents()
  // A price at the end of a whole table would seem to go on.
  if (table?.textContent.trimEnd() !== whole) place.after('…')
  ;(table ?? place).after(indicator)
}

/** In a parsed document of its own nothing loads or runs. */
const parse = (html: string) => new DOMParser().parseFromString(html, 'text/html').body

/**
 * Shortens markup without breaking it. The indicator stands where something was cut; the suffix, when asked for, ends the
 * text.
 */
async function truncate(
  html: string,
  maxLength: number,
  maxLines: number,
  indicator: string,
  appendSuffix = false,
  suffix = '',
) {
  const body = parse(html)
  const mark = document.createDocumentFragment()
  mark.append(...parse(indicator).childNodes)
  const isCut = clip(body, maxLength, maxLines, mark)
  return (isCut ? body.innerHTML : html) + (appendSuffix ? suffix : '')
}

function control(kind: 'showMore' | 'showLess', text: string) {
  const element = document.createElement('span')
  element.className = 'articleEnd'
  element.textContent = text
  markAsOwn(element, { kind })
  return element.outerHTML
}

export const ZvHtmlTruncateService = {
  truncate,
  /** The controls of a shortened text. `UserText` tells its screen when they are tapped. */
  showMoreControl: () => control('showMore', t('common.label.show_more')),
  showLessControl: () => control('showLess', t('common.label.show_less')),
}
