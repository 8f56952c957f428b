import { dayjs } from '@/shell/languages/dates'

/** The time of a day that was just chosen: a full hour that is still to come, at the latest the end of the day. */
export function withFirstTime(day: Date, now = new Date()): Date {
  const hour = dayjs(now).add(75, 'minutes').hour()
  const date = dayjs(day).startOf('day').hour(hour)
  return (date.isAfter(now) ? date : date.hour(23).minute(59)).toDate()
}
