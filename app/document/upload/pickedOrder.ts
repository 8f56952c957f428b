import type { Id } from '@/shell/records'

/** Where an id belongs among others, whenever it has arrived: before the first of those that come after it in `order`. */
export function placeFor(id: Id, ids: Id[], order: Id[]) {
  const later = order.slice(order.indexOf(id) + 1)
  const at = ids.findIndex((other) => later.includes(other))
  return at < 0 ? ids.length : at
}
