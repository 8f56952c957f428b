import type { Dated, Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { recordCache } from './recordCache'

interface Ordered extends Dated {
  id: Id
  favorite: boolean
  /** From 1. */
  position: number
}
type Kind<Entity extends Ordered, Wrapper extends object> = Parameters<typeof recordCache<Entity, Wrapper>>[0]

/** The cache of records that administrators put in order. */
export function orderedCache<Entity extends Ordered, Wrapper extends object>({
  sendOrder,
  ...kind
}: Kind<Entity, Wrapper> & { sendOrder(records: Entity[]): Promise<unknown> }) {
  const cache = recordCache<Entity, Wrapper>(kind)
  /** Those without a position stand last. */
  const inOrder = (a: Entity, b: Entity) => (a.position ?? Infinity) - (b.position ?? Infinity) || 0

  const loadAll = async (tell = false) => (await cache.loadAll(tell)).toSorted(inOrder)

  /** Gives the records the order of the list. */
  function reorder(records: Entity[]) {
    records.forEach((record, index) => (record.position = index + 1))
    return cache.write(sendOrder(records), 'reordering them', UserService.hasRoleAdmin)
  }

  return {
    ...cache,
    list: () => cache.list().toSorted((a, b) => inOrder(kind.recordOf(a), kind.recordOf(b))),
    loadAll,
    reorder,
    /** Creates a record, as the last one. */
    async create(record: Omit<Entity, 'id' | 'position'>) {
      const others = await loadAll(true)
      return cache.create({ ...record, position: others.length + 1 } as Omit<Entity, 'id'>)
    },
    async remove(record: Pick<Entity, 'id'>) {
      await cache.remove(record)
      if (!UserService.hasRoleAdmin()) return
      // It is deleted all the same, also when the others can't be numbered anew.
      await loadAll()
        .then(reorder)
        .catch(() => undefined)
    },
  }
}
