import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import { between, timesOf } from '@/ui/date-choice/calendarDays'
import type { CalendarEntryWrapper } from '../data/Calendar'

const { format, formatDate } = ZvDateFormatService

export const daysOf = ({ start, end, isSingleDay }: CalendarEntryWrapper) =>
  isSingleDay ? formatDate(start) : between(formatDate(start), formatDate(end))

/** Days and times in one line. */
export function periodOf(wrapper: CalendarEntryWrapper) {
  const { isAllDay, start, end, isSingleDay } = wrapper
  /** A date that doesn't break: on phones the line ends between two days, not within one. */
  const whole = (date: Date, pattern: string) => format(date, pattern).replaceAll(' ', '\u00A0')
  const days = (pattern: string) => between(whole(start, pattern), whole(end, pattern))
  if (isAllDay) return `${isSingleDay ? format(start, 'll') : days('ll')} ${timesOf(wrapper)}`
  return isSingleDay ? between(format(start, 'llll'), format(end, 'LT')) : days('lll')
}
