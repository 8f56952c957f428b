import type { Ms } from '@/shell/records'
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
