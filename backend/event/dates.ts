import type { ServerDate } from '@/shell/records'
import { isRecord, refuse } from '../frame/call'

/** The time from a start until an end. A date without an hour is a whole day, and an end names the last one. */
export interface Span {
  date: ServerDate
  end: ServerDate
}

const isAllDay = ({ hour }: ServerDate) => hour === undefined

/** The moment of a date on this machine's clock, since the dates of events have no time zone. */
export const momentOf = ({ year, month, day, hour = 0, minute = 0 }: ServerDate) =>
  new Date(year, month, day, hour, minute)

export const dayOf = (date: Date): ServerDate => ({
  year: date.getFullYear(),
  month: date.getMonth(),
  day: date.getDate(),
})
export const timeOf = (date: Date): ServerDate => ({
  ...dayOf(date),
  hour: date.getHours(),
  minute: date.getMinutes(),
})

/** The moment at which a date is over: of a whole day the midnight after it. */
export function endOf({ year, month, day, ...time }: ServerDate) {
  return time.hour === undefined ? new Date(year, month, day + 1) : momentOf({ year, month, day, ...time })
}

function dateFrom(value: unknown): ServerDate | undefined {
  if (!isRecord(value)) return undefined
  const [year, month, day] = [Number(value.year), Number(value.month), Number(value.day)]
  const date = new Date(year, month, day)
  const isReal = date.getFullYear() === year && date.getMonth() === month && date.getDate() === day
  if (!isReal) return undefined
  if (value.hour === undefined || value.hour === null) return { year, month, day }
  const [hour, minute] = [Number(value.hour), Number(value.minute ?? 0)]
  const isTime =
    Number.isInteger(hour) && Number.isInteger(minute) && hour >= 0 && hour < 24 && minute >= 0 && minute < 60
  return isTime ? { year, month, day, hour, minute } : undefined
}

/** Reads a start and an end. Without an end it takes an hour, or the whole day. */
export function spanFrom(value: unknown): Span {
  const { date: start, end: last } = isRecord(value) ? value : {}
  const date = dateFrom(start) ?? refuse(400, 'a date is missing')
  const end = last ? (dateFrom(last) ?? refuse(400, 'the end is no date')) : defaultEnd(date)
  const { year, month, day } = end
  const span = { date, end: isAllDay(date) ? { year, month, day } : end }
  return endOf(span.end) < momentOf(date) ? refuse(400, 'it ends before it begins') : span
}

const defaultEnd = (date: ServerDate) =>
  isAllDay(date) ? date : timeOf(new Date(momentOf(date).getTime() + 3_600_000))
