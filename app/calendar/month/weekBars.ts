import { lastDayOf, startOfDay } from '@/ui/date-choice/calendarDays'
import type { CalendarEntryWrapper } from '../data/Calendar'

const DAY = 24 * 3_600_000

/** An entry as far as it lies in one week. */
export interface Bar {
  wrapper: CalendarEntryWrapper
  /** The day on which the bar begins, from 0 for Monday. */
  first: number
  last: number
  /** The place of the bar in its days, from 0 for the uppermost. */
  lane: number
}

/** How many days lie between two; rounded, since one of them can have 23 hours. */
const daysBetween = (monday: Date, date: Date) => Math.round((Number(startOfDay(date)) - Number(monday)) / DAY)
const lengthOf = (wrapper: CalendarEntryWrapper) => daysBetween(startOfDay(wrapper.start), lastDayOf(wrapper))

/** Those that take place on some days from a midnight on. A calendar may hold thousands: what is cheap to ask comes first. */
function during(wrappers: CalendarEntryWrapper[], midnight: Date, days: number) {
  const after = startOfDay(midnight, days)
  return wrappers.filter(
    (wrapper) => wrapper.start < after && wrapper.end >= midnight && lastDayOf(wrapper) >= midnight,
  )
}

/** The bars of a week. Long entries come first, so that they keep their lane from week to week. */
export function barsOf(wrappers: CalendarEntryWrapper[], monday: Date): Bar[] {
  const bars: Bar[] = []
  const inWeek = during(wrappers, monday, 7)
    .map((wrapper) => ({
      wrapper,
      first: daysBetween(monday, wrapper.start),
      last: daysBetween(monday, lastDayOf(wrapper)),
    }))
    .toSorted((a, b) => lengthOf(b.wrapper) - lengthOf(a.wrapper) || Number(a.wrapper.start) - Number(b.wrapper.start))
  for (const { wrapper, first: start, last: end } of inWeek) {
    const [first, last] = [Math.max(start, 0), Math.min(end, 6)]
    const taken = new Set(bars.filter((bar) => bar.first <= last && bar.last >= first).map(({ lane }) => lane))
    let lane = 0
    while (taken.has(lane)) lane++
    bars.push({ wrapper, first, last, lane })
  }
  return bars
}

/** The entries of a day, by the time at which they begin. */
export const entriesOn = (wrappers: CalendarEntryWrapper[], day: Date) =>
  during(wrappers, startOfDay(day), 1).toSorted(
    (a, b) => Number(b.isAllDay) - Number(a.isAllDay) || Number(a.start) - Number(b.start),
  )
