import { textInOneLine } from '@/ui/utilities/htmlText'
import { searchForm } from '@/ui/utilities/normalForm'
import { withFewMarks } from '@/ui/utilities/withFewMarks'

const LONGEST = 240
/** So much of a long text stands before the found words. */
const BEFORE = 60

/** The part of a text in which the searched words stand, as plain text. */
export function excerpt(html: string, wanted: string) {
  const text = withFewMarks(textInOneLine(html)).normalize()
  if (text.length <= LONGEST) return text
  const place = searchForm(text).indexOf(searchForm(wanted.replace(/\s+/g, ' ').trim()))
  const blank = text.indexOf(' ', place - BEFORE)
  const start = place <= LONGEST - BEFORE ? 0 : blank < place && blank > 0 ? blank + 1 : place
  const end = start + LONGEST
  const shown = text.slice(start, end).replace(/[\uD800-\uDBFF]$/, '')
  return `${start ? '… ' : ''}${shown}${end < text.length ? '…' : ''}`
}
