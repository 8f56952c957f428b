import type { Iso, Ms, ServerDate } from '@/shell/records'
import { dateIn, momentIn } from '@/ui/date-choice/zoneClock'
import { isRecord, refuse, textOf } from './call'
import type { Tenant } from './tenant'

/** Known until the present work is done: lists of records ask for it once a record. */
const zones = new Map<Tenant, string>()

/**
 * The time zone that most people of an organisation have. This machine can stand anywhere: its own clock counts only while
 * nobody has told theirs.
 */
export function usualZone(tenant: Tenant): string {
  if (!zones.size) queueMicrotask(() => zones.clear())
  const zone = zones.get(tenant) ?? countZones(tenant)
  zones.set(tenant, zone)
  return zone
}

function countZones({ users }: Tenant) {
  const counts = new Map<string, number>()
  for (const { timezone } of users.values()) if (timezone) counts.set(timezone, (counts.get(timezone) ?? 0) + 1)
  const [most] = [...counts].sort(([, one], [, other]) => other - one)
  return most?.[0] ?? Intl.DateTimeFormat().resolvedOptions().timeZone
}

/** When clocks show a time: those of whoever has written it, or else those that most people of the organisation read. */
export const momentOf = (tenant: Tenant, date: ServerDate, timeZone = usualZone(tenant)): Ms => momentIn(date, timeZone)

/** The date that most people of the organisation read at a moment. */
export function dateAt(tenant: Tenant, moment: Ms): ServerDate {
  const { year, month, day } = dateIn(moment, usualZone(tenant))
  return { year, month, day }
}

/** The day of a moment, for what nobody may know of somebody: the minute could tell who it was. */
export const onlyDayOf = (tenant: Tenant, at: Iso): Iso =>
  new Date(momentOf(tenant, dateAt(tenant, Date.parse(at)))).toISOString()

/** The same for what is shown as a date alone: at noon nearly all the world reads the same one, at midnight half of it doesn't. */
export const shownDayOf = (tenant: Tenant, at: Iso): Iso =>
  new Date(momentOf(tenant, { ...dateAt(tenant, Date.parse(at)), hour: 12 })).toISOString()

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
