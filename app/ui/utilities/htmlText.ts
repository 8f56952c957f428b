import { shortened } from './shortened'

const references: Record<string, string> = { '&amp;': '&', '&lt;': '<', '&gt;': '>', '&quot;': '"', '&#39;': "'" }

/** "1. Mai" becomes a numbered list while it is typed. Alone, or before lines such as "8. Mai", it gets its number back. */
export const withLoneNumbers = (html: string) =>
  html.replace(
    /<ol><li>((?:(?!<(?:\/li|p|[uo]l|figure|table)\b).|<\/li><li>(?=\d+\.\s))*)<\/li><\/ol>(?!<\/li>)/gs,
    (list, lines: string) =>
      /^\d+\.\s.*<li>/s.test(lines) ? list : `<p>1. ${lines.replaceAll('</li><li>', '</p><p>')}</p>`,
  )

/** Whether there is more to a text than empty markup. */
export const hasText = (html = '') => !/^(?:\s|&nbsp;|<(?!img\b)[^>]*>)*$/i.test(html)

/** The plain text of a piece of HTML. It can hold angle brackets again, so it must never be shown as markup. */
export function getTextWithoutHtmlTags<T extends string | undefined>(html: T): T {
  if (!html) return html
  return withLoneNumbers(html)
    .replace(/<\/(h[1-6]|p|ol|ul|li)>/gi, ' ')
    .replace(/<[^>]*(>|$)/g, '')
    .replace(/&nbsp;/gi, ' ')
    .replace(/&(amp|lt|gt|quot|#39);/g, (reference) => references[reference]!) as T
}

/** What stands on lines and in table cells of its own doesn't become one word when the markup goes. */
export const withBlanksAtBreaks = (html: string) =>
  html.replace(/<(br|[ou]l|t[dh]|figure|\/(figure|table|pre))\b/gi, ' $&')

/** The text for one line of a list. `apart` stands between headings, points and table cells and what follows them. */
export const textInOneLine = (html: string, apart = ' ') =>
  getTextWithoutHtmlTags(withBlanksAtBreaks(html.replace(/<\/(?:h\d|li|t[dh])>/gi, '\f$&')))
    .trim()
    .replace(/\s+/g, (blanks) => (blanks.includes('\f') ? apart : ' '))

/** The beginning of that line. A message of 100 pages isn't read to its end for it. */
export function beginningInOneLine(html: string, longest: number, apart?: string, end?: string) {
  const begun = textInOneLine(html.slice(0, longest * 10), apart)
  return shortened(begun.length > longest ? begun : textInOneLine(html, apart), longest, end)
}
