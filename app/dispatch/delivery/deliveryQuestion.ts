/*
 * Turns the rows of a batch into the sentences shown before a delivery. NEW rows are counted as
 * files and as distinct people, ERROR rows as files only, and DELIVERED rows not at all. Sentences
 * with a count of zero are empty and get filtered out.
 */
import { countText } from '@/shell/languages/countText'
import { counted } from '@/shell/languages/counted'
import { t } from '@/shell/languages/texts'
import type { EntryRow } from './entryRows'

/** Nothing when there are none. */
const sentence = (name: 'documents_for_one' | 'several' | 'out_of_reach' | 'nobody', count: number) =>
  count ? counted(`document-dispatch-delivery.question.${name}`, count) : ''

/** What a delivery does, and whom it leaves without a document. */
export function effectOf(rows: readonly EntryRow[]) {
  const waiting = rows.filter(({ state }) => state === 'NEW')
  // The set counts a person once: three files for two people give 2.
  const peopleIn = (files: EntryRow[]) => new Set(files.map(({ userId }) => userId)).size
  const people = peopleIn(waiting)
  return [
    people === 1
      ? sentence('documents_for_one', waiting.length)
      : t('document-dispatch-delivery.question.documents', {
          count: countText(waiting.length),
          people: countText(people),
        }),
    sentence('several', peopleIn(waiting.filter(({ isOneOfSeveral }) => isOneOfSeveral))),
    sentence('out_of_reach', peopleIn(waiting.filter(({ isOutOfReach }) => isOutOfReach))),
    sentence('nobody', rows.filter(({ state }) => state === 'ERROR').length),
  ].filter(Boolean)
}
