import { pauses } from '../frame/inSlices'
import type { Iso, Ms, Multilingual } from '@/shell/records'
import { getTextWithoutHtmlTags, withBlanksAtBreaks } from '@/ui/utilities/htmlText'
import { searchForm } from '@/ui/utilities/normalForm'

type Text = Multilingual | string | null | undefined

/** A picture inside a text. */
const MARK = /\{###-[^{}]*-###\}/g
const MOST = 30

/** What people read of a rich text. In names, titles and answers a "<" is a sign like any other. */
export const wordsIn = (html = '') => getTextWithoutHtmlTags(withBlanksAtBreaks(html.replace(MARK, ' ')))

/** A text in the form in which texts are compared. */
const plain = (text: string) => searchForm(text).replace(/\s+/g, ' ').trim()

/** Finds records that contain a text, in any of their own plain texts: the newest first, and no more than a list holds. */
export function finderOf(text: string) {
  const wanted = plain(text)
  const contains = (entry: Text): boolean =>
    typeof entry === 'string' ? plain(entry).includes(wanted) : Object.values(entry ?? {}).some(contains)

  const pause = pauses()

  return async <T>(records: T[], dateOf: (record: T) => Iso | Ms | undefined, textsOf: (record: T) => Text[]) => {
    const found: T[] = []
    if (!wanted) return found
    const newestFirst = records.toSorted((a, b) => {
      const [date, other] = [dateOf(a) ?? '', dateOf(b) ?? '']
      return date === other ? 0 : date < other ? 1 : -1
    })
    for (const record of newestFirst) {
      if (found.length === MOST) break
      await pause()
      if (textsOf(record).some(contains)) found.push(record)
    }
    return found
  }
}
export type FindNewest = ReturnType<typeof finderOf>
