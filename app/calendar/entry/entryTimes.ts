import { dayjs } from '@/shell/languages/dates'
import { t } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { CalendarEntryWrapper } from '../data/Calendar'

const { formatDate, formatTime } = ZvDateFormatService
const allDay = () => t('events.calendarpanel.text.all_day')
const between = (from: string, to: string) => `${from} – ${to}`

/** When an entry takes place on one of its days. */
export function timeOn({ entry, start, end, isSingleDay }: CalendarEntryWrapper, day: Date) {
  const isOn = (date: Date) => date.toDateString() === day.toDateString()
  if (entry.isAllDay) return allDay()
  if (isSingleDay) return between(formatTime(start), formatTime(end))
  if (isOn(start)) return `${t('events.calendarpanel.text.starts_at')} ${formatTime(start)}`
  return isOn(end) ? `${t('events.calendarpanel.text.ends_at')} ${formatTime(end)}` : allDay()
}

export const daysOf = ({ start, end, isSingleDay }: CalendarEntryWrapper) =>
  isSingleDay ? formatDate(start) : between(formatDate(start), formatDate(end))
export const timesOf = ({ entry, start, end }: CalendarEntryWrapper) =>
  entry.isAllDay ? allDay() : between(formatTime(start), formatTime(end))

/** Days and times in one line. */
export function periodOf({ entry, start, end, isSingleDay }: CalendarEntryWrapper) {
  const text = (date: Date, format: string) => dayjs(date).locale(ZvLanguageService.getLanguage()).format(format)
  /** A date that doesn't break: on phones the line ends between two days, not within one. */
  const whole = (date: Date, format: string) => text(date, format).replaceAll(' ', '\u00A0')
  const days = (format: string) => between(whole(start, format), whole(end, format))
  if (entry.isAllDay) return `${isSingleDay ? text(start, 'll') : days('ll')} ${allDay()}`
  return isSingleDay ? between(text(start, 'llll'), text(end, 'LT')) : days('lll')
}
