import { t } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import { startOfDay } from '@/ui/date-choice/calendarDays'
import type { CalendarEntryWrapper } from '../data/Calendar'

const { format, formatDate, formatTime } = ZvDateFormatService
const allDay = () => t('events.calendarpanel.text.all_day')
const between = (from: string, to: string) => `${from} – ${to}`

/** The last day of an entry. Who works until midnight isn't there on the next one. */
export const lastDayOf = ({ entry, start, end }: CalendarEntryWrapper) =>
  startOfDay(entry.isAllDay || end <= start ? end : new Date(Number(end) - 1))

/** When an entry takes place on one of its days. */
export function timeOn(wrapper: CalendarEntryWrapper, day: Date) {
  const { entry, start, end } = wrapper
  const isOn = (date: Date) => date.toDateString() === day.toDateString()
  if (entry.isAllDay) return allDay()
  if (isOn(start) && isOn(lastDayOf(wrapper))) return between(formatTime(start), formatTime(end))
  if (isOn(start)) return t('events.calendarpanel.text.starts_at', { time: formatTime(start) })
  return isOn(end) ? t('events.calendarpanel.text.ends_at', { time: formatTime(end) }) : allDay()
}

export const daysOf = ({ start, end, isSingleDay }: CalendarEntryWrapper) =>
  isSingleDay ? formatDate(start) : between(formatDate(start), formatDate(end))
export const timesOf = ({ entry, start, end }: CalendarEntryWrapper) =>
  entry.isAllDay ? allDay() : between(formatTime(start), formatTime(end))

/** Days and times in one line. */
export function periodOf({ entry, start, end, isSingleDay }: CalendarEntryWrapper) {
  /** A date that doesn't break: on phones the line ends between two days, not within one. */
  const whole = (date: Date, pattern: string) => format(date, pattern).replaceAll(' ', '\u00A0')
  const days = (pattern: string) => between(whole(start, pattern), whole(end, pattern))
  if (entry.isAllDay) return `${isSingleDay ? format(start, 'll') : days('ll')} ${allDay()}`
  return isSingleDay ? between(format(start, 'llll'), format(end, 'LT')) : days('lll')
}
