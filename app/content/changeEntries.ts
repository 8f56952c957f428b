import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import type { EntryType } from './ContentRecord'

interface Cache<Entity> {
  change(request: () => Promise<Entity>): Promise<Entity>
  reload(): Promise<unknown>
  report(error: unknown, failure: string, tell: boolean): void
}

interface Written {
  entryId?: Id
  typeId?: Id
}

interface Place<Entity> {
  mayWrite(): boolean
  /** The record whose entries these are; live. */
  record(): Entity | undefined
}

/** Whether an entry can have its type: somebody can have deleted that since it was chosen. */
function hasType(record: { types: EntryType[]; entries: Written[] } | undefined, { entryId, typeId }: Written) {
  const before = record?.entries.find((entry) => entry.entryId === entryId)
  return !record || before?.typeId === typeId || record.types.some((type) => type.typeId === typeId)
}

/**
 * Changes the entries of a record, and gives the record as it is then. Tells the user when it fails, also when that is because
 * they may write there no more, or because the type of what they have `written` is gone, and fails then.
 */
export async function changeEntries<Entity extends { types: EntryType[]; entries: Written[] }>(
  cache: Cache<Entity>,
  { mayWrite, record }: Place<Entity>,
  request: () => Promise<Entity>,
  failure: string,
  /** Nothing when an entry is deleted. */
  written?: Written,
) {
  try {
    return await cache.change(request)
  } catch (error) {
    const isImpossible =
      (await tellIfImpossible(error, async () => (await cache.reload(), mayWrite()))) ||
      (await tellIfImpossible(
        error,
        () => !written || hasType(record(), written),
        'common.popup.body.not_possible_anymore.type_deleted',
      ))
    const now = record()
    if (!written && !isImpossible && now && ServerErrorService.notFound(error)) return now // somebody else has deleted it
    cache.report(error, failure, !isImpossible)
    throw error
  }
}
