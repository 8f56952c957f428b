import { mergeRecords } from '@/tenant/mergeChanges'

/** The server takes an entry as a whole: it gets the newest one with what was edited, so that others' changes hold. */
export async function mergeEntry<Entry extends object>(
  cache: { reload(): Promise<unknown> },
  findNewest: () => Entry | undefined,
  { before, edited }: { before: Entry; edited: Entry },
): Promise<Entry> {
  await cache.reload()
  const newest = findNewest()
  return newest ? mergeRecords(before, edited, newest) : edited // the save itself tells of one that is gone
}
