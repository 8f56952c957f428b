import { countText } from '@/shell/languages/countText'
import { t, type KeyUnder } from '@/shell/languages/texts'
import type { EntryRow } from './entryRows'

type Counted<Key> = Key extends `${infer Name}_singular` ? Name : never

/** A sentence with a number in it; nothing when there are none. */
const sentence = (name: Counted<KeyUnder<'document-dispatch-delivery.question'>>, count: number, more?: object) =>
  count
    ? t(`document-dispatch-delivery.question.${name}_${count === 1 ? 'singular' : 'plural'}`, {
        count: countText(count),
        ...more,
      })
    : ''

/** What a delivery does, and whom it leaves without a document. */
export function effectOf(rows: readonly EntryRow[]) {
  const waiting = rows.filter(({ state }) => state === 'NEW')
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
