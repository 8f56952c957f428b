import { is } from 'quasar'

type Ids = unknown[]
const without = (ids: Ids, id: unknown) => ids.filter((other) => other !== id)

/** The ids that have moved: the one, or, after several moves, all whose place has changed. */
function movedIn(before: Ids, now: Ids) {
  const changed = now.filter((id, at) => id !== before[at])
  const one = [changed[0], changed.at(-1)].find((id) => is.deepEqual(without(before, id), without(now, id)))
  return one === undefined ? changed : [one]
}

/** The newest order, with what somebody has moved from `before` to `now` behind the same neighbour as there. */
export function replayMoves(before: Ids, now: Ids, newest: Ids) {
  const isUnchanged: boolean = is.deepEqual(before, newest)
  if (isUnchanged) return now
  let order = newest
  for (const id of movedIn(before, now)) {
    if (!order.includes(id)) continue // somebody else has deleted it
    const others = without(order, id)
    const neighbour = now.slice(0, now.indexOf(id)).findLast((previous) => others.includes(previous))
    order = others.toSpliced(neighbour === undefined ? 0 : others.indexOf(neighbour) + 1, 0, id)
  }
  return order
}
