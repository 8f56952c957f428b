import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Dated, Id } from '@/shell/records'
import { tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import type { EntryType } from './ContentRecord'

interface Cache<Entity> {
  change(request: () => Promise<Entity>): Promise<Entity>
  reload(): Promise<unknown>
  report(error: unknown, failure: string, tell: boolean): void
}

interface Entry {
  entryId: Id
  typeId?: Id
}

/** Whether an entry can have its type: somebody can have deleted that since it was chosen. */
function hasType(record: { types: EntryType[]; entries: Entry[] } | undefined, { entryId, typeId }: Partial<Entry>) {
  const before = record?.entries.find((entry) => entry.entryId === entryId)
  return !record || before?.typeId === typeId || record.types.some((type) => type.typeId === typeId)
}

/** What people do with the entries of the records in a cache. */
export const entryWrites = <Entity extends Dated & { types: EntryType[]; entries: Entry[] }>(
  cache: Cache<Entity>,
  find: (id: Id) => Entity | undefined,
  mayWrite: (id: Id) => boolean,
) => ({
  /**
   * Changes the entries of a record, and gives the record as it is then. Tells the user when it fails, also when that is because
   * they may write there no more, or because the type of what they have `written` is gone, and fails then.
   */
  async change(
    id: Id,
    request: () => Promise<Entity>,
    failure: string,
    /** Nothing when an entry is deleted. */ written?: Partial<Entry>,
  ) {
    try {
      return await cache.change(request)
    } catch (error) {
      const isImpossible =
        (await tellIfImpossible(error, async () => (await cache.reload(), mayWrite(id)))) ||
        (await tellIfImpossible(
          error,
          () => !written || hasType(find(id), written),
          'common.popup.body.not_possible_anymore.type_deleted',
        ))
      const now = find(id)
      if (!written && !isImpossible && now && ServerErrorService.notFound(error)) return now // somebody else has deleted it
      cache.report(error, failure, !isImpossible)
      throw error
    }
  },

  /** For `saveMerged`: an entry as it is now, with the date by which the server knows what its editor has seen. */
  async loadNewest(id: Id, entryId: Id): Promise<(Entity['entries'][number] & Dated) | undefined> {
    await cache.reload()
    const record = find(id)
    const entry = record?.entries.find((other) => other.entryId === entryId)
    return entry && { ...entry, lastModified: record!.lastModified }
  },
})
