import { withLoneNumbers } from '@/ui/utilities/htmlText'

/** Breaks, the ends of blocks that others follow, and the words of a point above its own list. */
const LINE_ENDS =
  /<br\s*\/?>|<\/(?:p|li|h\d|blockquote|pre|tr)>(?!(?:<\/[uo]l>)?<\/(?:li|t[dh])>)|(?<!^|<\/?(?:p|li|h\d|[uo]l|blockquote|pre|figure|t[dh]|div)\b[^>]*>)(?=<[uo]l\b)/gi

/**
 * The stretch that ends a text. A pattern with "$" would run to the end of a long text from each place where one can begin:
 * this finds them all, and the last counts.
 */
function endOf(text: string, stretches: RegExp) {
  let last: RegExpExecArray | undefined
  for (const stretch of text.matchAll(stretches)) last = stretch
  return last && last.index + last[0].length === text.length ? last : undefined
}

/**
 * The text of stored markup, line by line. Parsed apart from the page, so that nothing loads or runs. `complete` can write
 * into it what readers see without its being text.
 */
export function plainTextOf(html: string, complete?: (body: HTMLElement) => void) {
  const end = endOf(html, /(?:\s|<\/\w+>)+/g)?.index ?? html.length
  const lines = html.slice(0, end).replace(LINE_ENDS, '$&\n') + html.slice(end)
  const { body } = new DOMParser().parseFromString(`<body>${lines}`, 'text/html')
  complete?.(body)
  return body.textContent
}

const signs: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '\n': '<br>' }

/** A plain text as markup in which every character counts as text. */
export const htmlOf = (text: string) => text.replace(/[&<>\n]/g, (sign) => signs[sign]!)

/** Whether a reader would see anything. */
export const hasContent = (html: string) =>
  /<(?:img|hr|table|iframe)|class="media"/i.test(html) || plainTextOf(html).trim() !== ''

/**
 * Drops empty lines at the end: on phones people press Enter once more before they send. In a list that begins another
 * point; several are for others to fill in.
 */
export function withoutEmptyEnd(html: string) {
  const kept = html.slice(0, endOf(html, /(?:<p>(?:\s|&nbsp;|<br>)*<\/p>)+/g)?.index)
  const emptyPoint = /(?<!<li>(?:\s|&nbsp;|<br>)*)<\/li><li>(?:\s|&nbsp;|<br>)*(<\/li>(?:<\/(?:[uo]l|li)>)*)/g
  const [point, closing] = endOf(kept, emptyPoint) ?? []
  return point ? kept.slice(0, -point.length) + closing : kept
}

/** What is sent of a draft. */
export const messageOf = (html: string) => (hasContent(html) ? withLoneNumbers(withoutEmptyEnd(html)) : '')
