import type { Dated, Id } from '@/shell/records'

/** For `saveMerged`: an entry as its record has it, with the date by which the server knows what its editor has seen. */
export function newestEntry<Entry extends { entryId: Id }>(
  record: (Dated & { entries: Entry[] }) | undefined,
  entryId: Id,
): (Entry & Dated) | undefined {
  const entry = record?.entries.find((other) => other.entryId === entryId)
  return entry && { ...entry, lastModified: record!.lastModified }
}
