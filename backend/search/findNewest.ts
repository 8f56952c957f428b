import { pauses } from '../frame/inSlices'
import type { Iso, Ms, Multilingual } from '@/shell/records'
import { getTextWithoutHtmlTags, withBlanksAtBreaks } from '@/ui/utilities/htmlText'
import { finderOf, searchable } from '@/ui/utilities/findText'

type Text = Multilingual | string | null | undefined

/** A picture inside a text. */
const MARK = /\{###-[^{}]*-###\}/g
const MOST = 30

/** What people read of a rich text. In names, titles and answers a "<" is a sign like any other. */
export const wordsIn = (html = '') => getTextWithoutHtmlTags(withBlanksAtBreaks(html.replace(MARK, ' ')))

/**
 * Finds records that have each word of what was typed, in any of their own plain texts: the newest first, and no more than a
 * list holds.
 */
export function newestFinderOf(typed: string) {
  const isFound = finderOf(typed)
  const pause = pauses()

  return async <T>(records: T[], dateOf: (record: T) => Iso | Ms | undefined, textsOf: (record: T) => Text[]) => {
    const found: T[] = []
    if (!typed.trim()) return found
    const newestFirst = records.toSorted((a, b) => {
      const [date, other] = [dateOf(a) ?? '', dateOf(b) ?? '']
      return date === other ? 0 : date < other ? 1 : -1
    })
    for (const record of newestFirst) {
      if (found.length === MOST) break
      await pause()
      const texts = textsOf(record).flatMap((text) => (typeof text === 'string' ? text : Object.values(text ?? {})))
      if (isFound(searchable(...texts))) found.push(record)
    }
    return found
  }
}
export type FindNewest = ReturnType<typeof newestFinderOf>
