import type { EventWrapper } from './Event'

const compare = (a = '', b = '') => (a < b ? -1 : a > b ? 1 : 0)

/** Orders events by date; of two at once the scheduled one comes before the poll. */
export const inOrder =
  (newestFirst = false) =>
  ({ event: a }: EventWrapper, { event: b }: EventWrapper) =>
    (newestFirst ? compare(b.sortDate, a.sortDate) : compare(a.sortDate, b.sortDate)) ||
    compare(a.state, b.state) ||
    compare(a.id, b.id)

/** For events of all times: the coming ones first, the nearest at the top, and then the last ones that are over. */
export const comingFirst = (list: EventWrapper[]) => [
  ...list.filter(({ event }) => !event.archived).toSorted(inOrder()),
  ...list.filter(({ event }) => event.archived).toSorted(inOrder(true)),
]
