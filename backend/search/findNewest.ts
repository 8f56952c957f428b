import { pauses } from '../frame/inSlices'
import type { Tenant } from '../frame/tenant'
import type { Id, Iso, Ms, Multilingual } from '@/shell/records'
import { getTextWithoutHtmlTags, withBlanksAtBreaks } from '@/ui/utilities/htmlText'
import { searchable, termsOf } from '@/ui/utilities/findText'

type Text = Multilingual | string | null | undefined

/** A picture inside a text. */
const MARK = /\{###-[^{}]*-###\}/g
const MOST = 30

/** What people read of a rich text. In names, titles and answers a "<" is a sign like any other. */
export const wordsIn = (html = '') => getTextWithoutHtmlTags(withBlanksAtBreaks(html.replace(MARK, ' ')))

/** How people name somebody whose words they look for. */
export function namesOfPerson(tenant: Tenant, userId: Id | undefined) {
  const { firstname, lastname, alias } = tenant.users.get(userId ?? '') ?? {}
  return [firstname, lastname, alias]
}

const plain = (texts: Text[]) =>
  searchable(...texts.flatMap((text) => (typeof text === 'string' ? text : Object.values(text ?? {}))))

/**
 * Finds records that have each word of what was typed, in any of their own plain texts: the newest first, and no more than a
 * list holds. Some of the words can name who wrote it, or where, which `namesOf` gives.
 */
export function newestFinderOf(typed: string) {
  const terms = termsOf(typed)
  const isIn = (text: string) => (spellings: string[]) => spellings.some((word) => text.includes(word))
  const pause = pauses()

  return async <T>(
    records: T[],
    dateOf: (record: T) => Iso | Ms | undefined,
    textsOf: (record: T) => Text[],
    namesOf: (record: T) => Text[] = () => [],
  ) => {
    const found: T[] = []
    if (!terms.length) return found
    const newestFirst = records.toSorted((a, b) => {
      const [date, other] = [dateOf(a) ?? '', dateOf(b) ?? '']
      return date === other ? 0 : date < other ? 1 : -1
    })
    for (const record of newestFirst) {
      if (found.length === MOST) break
      await pause()
      const text = plain(textsOf(record))
      const missing = terms.filter((term) => !isIn(text)(term))
      if (missing.length === terms.length) continue
      const isNamed = missing.length ? isIn(plain(namesOf(record))) : undefined
      // Who types nothing but a name looks for that person.
      if (!isNamed || (missing.every(isNamed) && !terms.every(isNamed))) found.push(record)
    }
    return found
  }
}
export type FindNewest = ReturnType<typeof newestFinderOf>
