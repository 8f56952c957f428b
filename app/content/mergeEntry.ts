import type { Multilingual } from '@/shell/records'
import { isReplacing, mergeRecords } from '@/tenant/mergeChanges'
import { askToReplaceText } from '@/ui/modal/askToReplaceText'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'

/** The texts that are given: an empty one is none. */
const given = (texts: Multilingual) => Object.fromEntries(Object.entries(texts).filter(([, text]) => text))

/**
 * The server takes an entry as a whole: it gets the newest one with what was edited, so that others' changes hold. Nothing when
 * the user doesn't want to write over the description of somebody else.
 */
export async function mergeEntry<Entry extends object>(
  cache: { reload(): Promise<unknown> },
  findNewest: () => Entry | undefined,
  { before, edited }: { before: Entry; edited: Entry },
  descriptionsOf: (entry: Entry) => Multilingual,
): Promise<Entry | undefined> {
  await cache.reload()
  const newest = findNewest()
  if (!newest) return edited // the save itself tells of it
  if (isReplacing(given(descriptionsOf(before)), given(descriptionsOf(edited)), given(descriptionsOf(newest)))) {
    NotificationFactory.hide() // the spinner lies over the question
    if (!(await askToReplaceText())) return undefined
  }
  return mergeRecords(before, edited, newest)
}
