import type { CalendarEntry } from '@/device/calendar'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import type { CalendarDisplayEntry } from './deviceCalendar'

export const startOfDay = (date: Date, days = 0) => new Date(date.getFullYear(), date.getMonth(), date.getDate() + days)
const isSameDay = (a: Date, b: Date) => a.toDateString() === b.toDateString()

const clock = (date: Date) => date.toTimeString().slice(0, 8)
/** Not every calendar marks entries of whole days, and some let them end a second too early. */
const isWholeDay = ({ isAllDay, start, end }: CalendarEntry) =>
  isAllDay || (end > start && clock(start) === '00:00:00' && ['00:00:00', '23:59:59'].includes(clock(end)))

/** An end at midnight belongs to the day before. */
const lastMoment = ({ start, end }: CalendarEntry) => (end > start ? new Date(Number(end) - 1) : start)

/** The days from `from` on that an entry touches, until `to`. */
export function daysOf(entry: CalendarEntry, from: Date, to: Date) {
  const last = Math.min(Number(lastMoment(entry)), Number(to))
  const days: Date[] = []
  let day = startOfDay(entry.start > from ? entry.start : from)
  while (Number(day) <= last) {
    days.push(day)
    day = startOfDay(day, 1)
  }
  return days
}

export const inOrder = (a: CalendarEntry, b: CalendarEntry) =>
  Number(a.start) - Number(b.start) || a.title.localeCompare(b.title)

/** An entry as it is shown for one day. */
export function displayEntry(entry: CalendarEntry, day: Date, calendar?: string): CalendarDisplayEntry {
  const { id, title, location, start, end } = entry
  const { formatDate, formatTime } = ZvDateFormatService
  const isAllDayEvent = isWholeDay(entry)
  const last = lastMoment(entry)
  const [startsForCurrentDate, endsForCurrentDate] = [isSameDay(start, day), isSameDay(last, day)]
  const isLonger = !isAllDayEvent && !(startsForCurrentDate && endsForCurrentDate)
  return {
    id,
    title,
    calendar,
    location,
    isAllDayEvent,
    startDate: formatDate(start),
    endDate: formatDate(last),
    startTime: formatTime(start),
    endTime: formatTime(end),
    ...(isLonger && { moreThanOneDayEventInfos: { startsForCurrentDate, endsForCurrentDate } }),
  }
}
