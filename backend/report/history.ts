import type { Id, Iso, Ms } from '@/shell/records'
import { dateIn } from '@/ui/date-choice/zoneClock'
import type { Act } from '../frame/acts'
import { LargeMap } from '../frame/store/large'
import { now, ownParts, ownRecords, type Tenant } from '../frame/tenant'
import { dateAt, momentOf } from '../frame/wallClock'
import { standingOf, type Standing } from './standing'

const DAY = 24 * 3600 * 1000

/** The number of a day, as the organisation's people count days: the first of 1970 is 0. */
export function dayOf(tenant: Tenant, moment: Iso | Ms = now()) {
  const { year, month, day } = dateAt(tenant, new Date(moment).getTime())
  return Date.UTC(year, month, day) / DAY
}
const beginOf = (tenant: Tenant, day: number) => momentOf(tenant, dateIn(day * DAY, 'UTC'))
export const dateOf = (day: number) => new Date(day * DAY).toISOString().slice(0, 10)
export const dayNamed = (date: string) => Date.parse(date) / DAY

/** In an organisation with fewer people the past is as short as the demo tells it. */
const MANY = 10

/** The moment from which things count when they really happen; where there are many people, the demo makes up what was before. */
export const startOf = ownRecords('reportStart', (tenant): Ms => (tenant.users.size < MANY ? 0 : now()))

export type DayActs = Partial<Record<Act | 'activeCount', number>>

/** What was counted from day to day. When a day is over, its numbers stay, whatever is deleted or changed later. */
export const historyOf = ownRecords('history', () => ({
  firstDay: 0,
  /** The day that goes on. */
  lastDay: 0,
  /** What was done, by the number of the day. */
  acts: new LargeMap<DayActs>(),
  /** What there was at the end of each day that is over. */
  standing: {} as Partial<Record<keyof Standing, number[]>>,
  /** The days on which somebody was active, as the bits of one number: there can be thousands of people. */
  activeDays: new LargeMap<bigint>(),
}))

function add(tenant: Tenant, act: Act | 'activeCount', day: number, times: number) {
  const { acts } = historyOf(tenant)
  const before = acts.get(String(day))
  acts.set(String(day), { ...before, [act]: (before?.[act] ?? 0) + times })
}

/** Counts what somebody does, or has done on an earlier day. */
export function count(tenant: Tenant, by?: Id, act?: Act, times = 1, day = historyOf(tenant).lastDay) {
  const { firstDay, activeDays } = historyOf(tenant)
  if (day < firstDay) return
  if (act && times) add(tenant, act, day, times)
  if (!by) return
  const before = activeDays.get(by) ?? 0n
  const after = before | (1n << BigInt(day - firstDay))
  if (after === before) return
  activeDays.set(by, after)
  add(tenant, 'activeCount', day, 1)
}

/** How many different people were active from one day to another. */
export function countActive(tenant: Tenant, from: number, to: number) {
  const { firstDay, activeDays } = historyOf(tenant)
  const period = ((1n << BigInt(to - from + 1)) - 1n) << BigInt(from - firstDay)
  return [...activeDays.values()].filter((days) => days & period).length
}

/** What there is at the end of a day, or until now. */
export const standingOn = (tenant: Tenant, day: number) =>
  standingOf(tenant, Math.max(startOf(tenant), beginOf(tenant, day)), beginOf(tenant, day + 1))

export function keepStanding(tenant: Tenant, day: number, standing: Standing) {
  const history = historyOf(tenant)
  for (const name of Object.keys(standing) as (keyof Standing)[])
    (history.standing[name] ??= [])[day - history.firstDay] = standing[name]
}

/** Wherever people are, a day ends at one of these moments. */
const QUARTER = 15 * 60 * 1000
const lastLookOf = ownParts(() => ({ quarter: 0, day: 0 }))

/** To find out takes a while, and each call asks for it. */
function todayOf(tenant: Tenant) {
  const last = lastLookOf(tenant)
  const quarter = Math.floor(now() / QUARTER)
  if (last.quarter !== quarter) Object.assign(last, { quarter, day: dayOf(tenant) })
  return last.day
}

/** Ends the days that are over, before anything changes on the next one. */
export function endDays(tenant: Tenant) {
  const history = historyOf(tenant)
  for (const today = todayOf(tenant); history.lastDay < today; history.lastDay++)
    keepStanding(tenant, history.lastDay, standingOn(tenant, history.lastDay))
}
