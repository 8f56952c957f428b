import type { ServerDate } from '@/shell/records'
import { createRealDate, isAllDay } from '@/ui/date-choice/serverDates'
import { knownZone, momentIn } from '@/ui/date-choice/zoneClock'

/** The moment that the clock of another time zone means; nothing where clocks here show the same. */
export function timeHere(date: ServerDate, timeZone?: string) {
  const zone = timeZone && !isAllDay(date) && knownZone(timeZone)
  const moment = zone ? momentIn(date, zone) : undefined
  return moment === undefined || moment === createRealDate(date).getTime() ? undefined : new Date(moment)
}
