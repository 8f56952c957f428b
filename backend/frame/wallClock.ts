import type { Iso, Ms, ServerDate } from '@/shell/records'
import { isRecord, refuse, textOf } from './call'
import type { Tenant } from './tenant'

/** Making one takes longer than all else here. */
const formats = new Map<string | undefined, Intl.DateTimeFormat>()
function formatIn(timeZone?: string) {
  // Swedish dates are written as in ISO texts.
  const format =
    formats.get(timeZone) ?? new Intl.DateTimeFormat('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'medium' })
  formats.set(timeZone, format)
  return format
}

/** What the clocks of a zone show at a moment, as if it were UTC. */
function clockAt(moment: Ms, timeZone?: string): Ms {
  const [year, month, ...rest] = formatIn(timeZone).format(moment).split(/\D/).map(Number)
  return Date.UTC(year!, month! - 1, ...rest)
}

const aheadAt = (moment: Ms, timeZone?: string) => clockAt(moment, timeZone) - moment

/**
 * The time zone that most people of an organisation have. This machine can stand anywhere: its own clock counts only while
 * nobody has told theirs.
 */
function usualZone({ users }: Tenant) {
  const counts = new Map<string, number>()
  for (const { timezone } of users.values()) if (timezone) counts.set(timezone, (counts.get(timezone) ?? 0) + 1)
  return [...counts].sort(([, one], [, other]) => other - one)[0]?.[0]
}

/** When clocks show a time: those of whoever has written it, or else those that most people of the organisation read. */
export function momentOf(
  tenant: Tenant,
  { year, month, day, hour = 0, minute = 0 }: ServerDate,
  timeZone = usualZone(tenant),
): Ms {
  const time = Date.UTC(year, month, day, hour, minute)
  return time - aheadAt(time - aheadAt(time, timeZone), timeZone)
}

/** The date that most people of the organisation read at a moment. */
export function dateAt(tenant: Tenant, moment: Ms) {
  const clock = new Date(clockAt(moment, usualZone(tenant)))
  return { year: clock.getUTCFullYear(), month: clock.getUTCMonth(), day: clock.getUTCDate() }
}

/** The day of a moment, for what nobody may know of somebody: the minute could tell who it was. */
export const onlyDayOf = (tenant: Tenant, at: Iso): Iso =>
  new Date(momentOf(tenant, dateAt(tenant, Date.parse(at)))).toISOString()

/** The same for what is shown as a date alone: at noon nearly all the world reads the same one, at midnight half of it doesn't. */
export const shownDayOf = (tenant: Tenant, at: Iso): Iso =>
  new Date(momentOf(tenant, { ...dateAt(tenant, Date.parse(at)), hour: 12 })).toISOString()

/** The zone's name if there is such a zone. */
export function knownZone(name: string) {
  try {
    return new Intl.DateTimeFormat('en', { timeZone: name }).resolvedOptions().timeZone
  } catch {
    return undefined
  }
}

/** Beyond these years programs reckon with dates in different ways, or not at all. */
const isUsual = (time: Ms) => time >= Date.UTC(1000) && time < Date.UTC(10_000)

/** Whether calendars and clocks show such a time. */
export function isReal({ year, month, day, hour = 0, minute = 0 }: ServerDate) {
  const [time, date] = [Date.UTC(year, month, day), new Date(Date.UTC(year, month, day))]
  const isDay = isUsual(time) && date.getUTCMonth() === month && date.getUTCDate() === day
  return isDay && hour >= 0 && hour < 24 && minute >= 0 && minute < 60
}

/** Reads a wall-clock time that a client has sent. */
export function serverDateFrom(value: unknown): ServerDate | undefined {
  if (!isRecord(value)) return undefined
  const { year, month, day, hour, minute } = value
  const date = { year, month, day, hour: hour ?? 0, minute: minute ?? 0 } as ServerDate
  if (!Object.values(date).every(Number.isInteger)) return undefined
  return isReal(date) ? date : refuse(400, 'there is no such date')
}

/** Reads a moment that a client has sent. It is in UTC, even when its text doesn't say so. */
export function momentFrom(value: unknown): Iso | undefined {
  const text = textOf(value)
  if (!text) return undefined
  const moment = new Date(/(Z|[+-]\d\d:?\d\d)$/.test(text) ? text : `${text}Z`)
  return isUsual(moment.getTime()) ? moment.toISOString() : refuse(400, 'there is no such time')
}
