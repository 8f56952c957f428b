import { tellIfImpossible } from '@/ui/modal/tellIfImpossible'

interface Cache<Entity> {
  change(request: () => Promise<Entity>): Promise<Entity>
  reload(): Promise<unknown>
  report(error: unknown, failure: string, tell: boolean): void
}

/**
 * Changes the entries of a record, and gives the record as it is then. Tells the user when it fails, also when that is because
 * they may write there no more, and fails then.
 */
export async function changeEntries<Entity>(
  cache: Cache<Entity>,
  mayWrite: () => boolean,
  request: () => Promise<Entity>,
  failure: string,
) {
  try {
    return await cache.change(request)
  } catch (error) {
    const isImpossible = await tellIfImpossible(error, async () => (await cache.reload(), mayWrite()))
    cache.report(error, failure, !isImpossible)
    throw error
  }
}
