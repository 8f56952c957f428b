import { is } from 'quasar'
import { saveMerged } from '@/ui/modal/saveMerged'

type Ids = unknown[]
const without = (ids: Ids, id: unknown) => ids.filter((other) => other !== id)

/** The ids that have moved: the one, or, after several moves, all whose place has changed. */
function movedIn(before: Ids, now: Ids) {
  const changed = now.filter((id, at) => id !== before[at])
  const one = [changed[0], changed.at(-1)].find((id) => is.deepEqual(without(before, id), without(now, id)))
  return one === undefined ? changed : [one]
}

/**
 * The newest order, with what somebody has moved from `before` to `now` behind the same neighbour as there. Where it stands
 * there already, the move was meant to bring it before the next one.
 */
function replayMoves(before: Ids, now: Ids, newest: Ids) {
  const isUnchanged: boolean = is.deepEqual(before, newest)
  if (isUnchanged) return now
  let order = newest
  for (const id of movedIn(before, now)) {
    if (!order.includes(id)) continue // somebody else has deleted it
    const others = without(order, id)
    const at = now.indexOf(id)
    const previous = now.slice(0, at).findLast((other) => others.includes(other))
    const next = now.slice(at + 1).find((other) => others.includes(other))
    const behind = others.indexOf(previous) + 1
    const beforeNext = next === undefined ? behind : others.indexOf(next)
    order = others.toSpliced(behind === order.indexOf(id) ? Math.min(behind, beforeNext) : behind, 0, id)
  }
  return order
}

interface Moves<T> {
  /** The order that was loaded or saved last. */
  known: Ids
  /** As the user has put them. */
  items: T[]
  idOf(item: T): unknown
  load(): Promise<T[]>
  reorder(items: T[]): Promise<unknown>
}

/** Saves what the user has moved, and gives the order as it is then: that of others holds for the rest. */
export const saveMoves = <T>({ known, items, idOf, load, reorder }: Moves<T>) =>
  saveMerged<T[], T[]>({
    edited: items,
    isReplacing: false,
    load,
    merge(_before, _edited, newest) {
      const byId = new Map(newest.map((item) => [idOf(item), item]))
      return replayMoves(known, items.map(idOf), [...byId.keys()]).flatMap((id) => byId.get(id) ?? [])
    },
    send: (order) => reorder(order).then(() => order),
  })
