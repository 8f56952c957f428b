import type { Id } from './records'

/** Remembers what the user is leaving or deleting: nobody need tell then that it has gone. */
export function createUnwanted() {
  const ids = new Set<Id>()
  async function during<Result>(id: Id, work: () => Promise<Result>): Promise<Result> {
    ids.add(id)
    try {
      return await work()
    } finally {
      ids.delete(id)
    }
  }
  return { has: (id: Id) => ids.has(id), during }
}
