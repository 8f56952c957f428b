import type { CalendarEntry } from '@/device/calendar'
import { t } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'

/** When something takes place. Whole days end with the last one. */
export interface Span {
  isAllDay: boolean
  start: Date
  end: Date
}

export const startOfDay = (date: Date, days = 0) => new Date(date.getFullYear(), date.getMonth(), date.getDate() + days)

/** The last day of something. Who works until midnight isn't there on the next one. */
export const lastDayOf = ({ isAllDay, start, end }: Span) =>
  startOfDay(isAllDay || end <= start ? end : new Date(Number(end) - 1))

const allDay = () => t('events.calendarpanel.text.all_day')
export const between = (from: string, to: string) => `${from} – ${to}`
export const timesOf = ({ isAllDay, start, end }: Span) =>
  isAllDay ? allDay() : between(ZvDateFormatService.formatTime(start), ZvDateFormatService.formatTime(end))

/** When something takes place on one of its days. */
export function timeOn(span: Span, day: Date) {
  const { formatTime } = ZvDateFormatService
  const isOn = (date: Date) => date.toDateString() === day.toDateString()
  if (span.isAllDay || (isOn(span.start) && isOn(lastDayOf(span)))) return timesOf(span)
  if (isOn(span.start)) return t('events.calendarpanel.text.starts_at', { time: formatTime(span.start) })
  return isOn(span.end) ? t('events.calendarpanel.text.ends_at', { time: formatTime(span.end) }) : allDay()
}

/** For records that let whole days end at the midnight after the last one. */
export const spanOf = (isAllDay: boolean, { start, end }: Pick<Span, 'start' | 'end'>): Span => ({
  isAllDay,
  start,
  end: isAllDay ? lastDayOf({ isAllDay: false, start, end }) : end,
})

const clock = (date: Date) => date.toTimeString().slice(0, 8)
/** Not every device marks entries of whole days, and some let them end a second too early. */
export const isWholeDay = ({ isAllDay, start, end }: CalendarEntry) =>
  isAllDay || (end > start && clock(start) === '00:00:00' && ['00:00:00', '23:59:59'].includes(clock(end)))

/** The days from `from` on that something touches, until `to`. */
export function daysOf(span: Span, from: Date, to: Date) {
  const last = Math.min(Number(lastDayOf(span)), Number(to))
  const days: Date[] = []
  let day = startOfDay(span.start > from ? span.start : from)
  while (Number(day) <= last) {
    days.push(day)
    day = startOfDay(day, 1)
  }
  return days
}
