import type { Ms, ServerDate } from '@/shell/records'
import { now } from './tenant'

const MINUTE = 60_000

/** A moment before the start: "3 09:12" is three days ago at 9:12, "45" is 45 minutes ago. */
export function moment(text: string): Ms {
  const [days, time] = text.split(' ')
  if (!time) return now() - Number(days) * MINUTE
  const date = new Date(now())
  const [hours, minutes] = time.split(':').map(Number)
  date.setDate(date.getDate() - Number(days))
  date.setHours(hours!, minutes!, 0, 0)
  return date.getTime()
}

export const isoMoment = (text: string) => new Date(moment(text)).toISOString()

/** A day so many days after the start; with a time such as "18:30" or for the whole day. */
export function day(days: number, time?: string): ServerDate {
  const date = new Date(now())
  date.setDate(date.getDate() + days)
  const [hour, minute] = time?.split(':').map(Number) ?? []
  const day = { year: date.getFullYear(), month: date.getMonth(), day: date.getDate() }
  return hour === undefined ? day : { ...day, hour, minute }
}
