import type { ServerDate } from '@/shell/records'
import { completeEnd, isAllDay } from '@/ui/date-choice/serverDates'
import { dateIn } from '@/ui/date-choice/zoneClock'
import { isRecord, recordOf, refuse } from '../frame/call'
import { isReal } from '../frame/wallClock'

/** The time from a start until an end. A date without an hour is a whole day, and an end names the last one. */
export interface Span {
  date: ServerDate
  end: ServerDate
}

const DAY = 24 * 3_600_000

/** What a clock shows as a number, to reckon with: where that clock hangs is another question. */
export const clockTime = ({ year, month, day, hour = 0, minute = 0 }: ServerDate) =>
  Date.UTC(year, month, day, hour, minute)

/** The time at which a date is over: of a whole day the midnight after it. */
export const endOf = (date: ServerDate) => (isAllDay(date) ? dateIn(clockTime(date) + DAY, 'UTC') : date)

function dateFrom(value: unknown): ServerDate | undefined {
  if (!isRecord(value)) return undefined
  const [year, month, day] = [Number(value.year), Number(value.month), Number(value.day)]
  const hasTime = value.hour !== undefined && value.hour !== null
  const time = hasTime ? { hour: Number(value.hour), minute: Number(value.minute ?? 0) } : {}
  const date = { year, month, day, ...time }
  return Object.values(date).every(Number.isInteger) && isReal(date) ? date : undefined
}

/** Reads a start and an end. Without an end it takes an hour, or the whole day. */
export function spanFrom(value: unknown): Span {
  const { date: start, end: last } = recordOf(value)
  const date = dateFrom(start) ?? refuse(400, 'a date is missing')
  const end = completeEnd(date, last ? (dateFrom(last) ?? refuse(400, 'the end is no date')) : undefined)
  return clockTime(endOf(end)) < clockTime(date) ? refuse(400, 'it ends before it begins') : { date, end }
}
