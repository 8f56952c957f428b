import { textInOneLine } from '@/ui/utilities/htmlText'

const LONGEST = 240
/** So much of a long text stands before the found words. */
const BEFORE = 60

/** The part of a text in which the searched words stand, as plain text. */
export function excerpt(html: string, wanted: string) {
  const text = textInOneLine(html)
  if (text.length <= LONGEST) return text
  const place = text.toLowerCase().indexOf(wanted.replace(/\s+/g, ' ').trim().toLowerCase())
  const blank = text.indexOf(' ', place - BEFORE)
  const start = place <= LONGEST - BEFORE ? 0 : blank < place && blank > 0 ? blank + 1 : place
  const end = start + LONGEST
  const shown = text.slice(start, end).replace(/[\uD800-\uDBFF]$/, '')
  return `${start ? '… ' : ''}${shown}${end < text.length ? '…' : ''}`
}
