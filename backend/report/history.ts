import { now, ownRecords, type Tenant } from '../frame/tenant'

const DAY = 24 * 3600 * 1000

/** Days are counted from 1970, in universal time. */
export const dayOf = (moment: string | number) => Math.floor(new Date(moment).getTime() / DAY)
export const dateOf = (day: number) => new Date(day * DAY).toISOString().slice(0, 10)
export const isWeekend = (day: number) => [0, 6].includes(new Date(day * DAY).getUTCDay())
/** How much of a working day is over, by whole hours. */
export const shareOfToday = () => Math.min(1, Math.max(0.1, (new Date(now()).getUTCHours() - 5) / 12))

/** In an organisation with fewer people the past is as short as the demo tells it. */
const MANY = 10

/**
 * The moment from which things count when they really happen; what lies before is made up where there are many people.
 */
const started = ownRecords('reportStart', (tenant) => (tenant.users.size < MANY ? 0 : now()))
export const isMadeUp = (tenant: Tenant) => started(tenant) > 0
export const startReport = (tenant: Tenant) => void started(tenant)
export const firstRealDay = (tenant: Tenant) => dayOf(started(tenant))
export const isReal = (tenant: Tenant, moment: string | number = 0) => new Date(moment).getTime() >= started(tenant)

/** Between 0 and 1, always the same for the same numbers: yesterday's figures stay when they are asked for again. */
export function share(...numbers: number[]) {
  const value =
    Math.sin(numbers.reduce((sum, number, place) => sum + number * (12.9898 + 65.2431 * place), 1)) * 43758.5
  return value - Math.floor(value)
}

/** On this many days before the start a whole site was invited. */
const WAVE = 24
const SHARE_OF_WAVE = 0.15
/** The number of days in which all others have come. */
const GROWN_IN = 140

/** The day on which something came: a made-up one for what the demo has had from the start. */
export function arrivalOf(tenant: Tenant, { id, createdAt }: { id: string; createdAt: string }, comesInWaves = false) {
  if (isReal(tenant, createdAt)) return dayOf(createdAt)
  const number = Number(id.replaceAll(/\D/g, ''))
  const isInWave = comesInWaves && share(number, 1) < SHARE_OF_WAVE
  return firstRealDay(tenant) - (isInWave ? WAVE : Math.ceil(share(number, id.charCodeAt(0)) * GROWN_IN))
}

/** How many of some things came on a day, and how many there were at its end. */
export function countArrivals(days: number[]) {
  return {
    on: (day: number) => days.filter((each) => each === day).length,
    upTo: (day: number) => days.filter((each) => each <= day).length,
  }
}
