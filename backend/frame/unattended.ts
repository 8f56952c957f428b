import type { Id } from '@/shell/records'
import { ownFollowers } from './tenant'
import { errorForTerminal, forTerminal } from './terminal'

/** Does what no call waits for. Nobody could answer for its failure, and it must end neither the server nor what follows. */
export function unattended(work: () => void, recordId = '') {
  try {
    work()
  } catch (error) {
    const at = recordId && ` with ${forTerminal(recordId)}`
    console.error(`Something that goes on by itself failed${at}:`, errorForTerminal(error))
  }
}

/** The same for each of many records: a broken one costs only itself, and the log names it. */
export function eachAlone<T extends { id: Id } | { galleryId: Id }>(records: Iterable<T>, work: (record: T) => void) {
  for (const record of records) unattended(() => work(record), 'id' in record ? record.id : record.galleryId)
}

/** To be told after a change that nobody's call has made: it is kept at once then, as the others are. */
export const changedByItself = ownFollowers<[]>()
