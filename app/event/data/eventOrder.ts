import type { EventWrapper } from './Event'

const compare = (a = '', b = '') => (a < b ? -1 : a > b ? 1 : 0)

/** Orders events by date; of two at once the scheduled one comes before the poll. */
const inOrder =
  (newestFirst: boolean) =>
  ({ event: a }: EventWrapper, { event: b }: EventWrapper) =>
    (newestFirst ? compare(b.sortDate, a.sortDate) : compare(a.sortDate, b.sortDate)) ||
    compare(a.state, b.state) ||
    compare(a.id, b.id)

/** For events of all times: the coming ones first, the nearest at the top, and then the last ones that are over. */
export const comingFirst = (list: EventWrapper[]) => [
  ...list.filter(({ event }) => !event.archived).toSorted(inOrder(false)),
  ...list.filter(({ event }) => event.archived).toSorted(inOrder(true)),
]

/** An ordered copy of a list. Each wrapper gets what the headings between the events need to know. */
export function arrange(
  list: EventWrapper[],
  newestFirst = false,
  mark: 'isFirstEventInMonth' | 'isFirstEventInMonthAcrossGroups' = 'isFirstEventInMonth',
) {
  const thisYear = new Date().getFullYear()
  let before: string | undefined
  return list.toSorted(inOrder(newestFirst)).map((wrapper) => {
    const date = new Date(wrapper.event.sortDate!)
    const month = `${date.getFullYear()} ${date.getMonth()}`
    wrapper.thisYear = date.getFullYear() === thisYear
    wrapper[mark] = month !== before
    before = month
    return wrapper
  })
}
