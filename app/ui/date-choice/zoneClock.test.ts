import { afterEach, expect, it, vi } from 'vitest'
import { createRealDate } from './serverDates'
import { dateIn, momentIn } from './zoneClock'

afterEach(() => vi.unstubAllEnvs())

const HOUR = 3_600_000
/** From the evening before the clocks change until the next night. */
const around = (year: number, month: number, day: number) =>
  Array.from({ length: 60 }, (_, half) => new Date(Date.UTC(year, month, day - 1, 18) + (half * HOUR) / 2))

it.each([
  ['Europe/Berlin', 2026, 2, 29],
  ['Europe/Berlin', 2026, 9, 25],
  ['America/New_York', 2026, 2, 8],
  ['America/New_York', 2026, 10, 1],
  ['Australia/Lord_Howe', 2026, 3, 5],
  ['Pacific/Auckland', 2026, 8, 27],
])('who is elsewhere reckons with %s as its people do, also when the clocks change in %i', (zone, year, month, day) => {
  for (const moment of around(year, month, day)) {
    const shown = dateIn(moment.getTime(), zone)
    // Every half hour of these days, among them those that the clocks leave out or show twice.
    const typed = { year, month, day, hour: moment.getUTCHours(), minute: moment.getUTCMinutes() }
    const elsewhere = [shown, typed].map((date) => momentIn(date, zone))
    vi.stubEnv('TZ', zone)
    expect(shown).toEqual(dateIn(moment.getTime()))
    expect(elsewhere).toEqual([shown, typed].map((date) => createRealDate(date).getTime()))
    vi.stubEnv('TZ', 'Asia/Tokyo')
  }
})
