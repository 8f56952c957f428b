/*
 * Checks how moments and wall-clock dates are turned into each other for an organisation, whose
 * zone is the one most of its users have told. Months count from 0 here, so month 2 is March.
 */
import { expect, it } from 'vitest'
import type { Tenant } from './tenant'
import { momentOf, onlyDayOf, shownDayOf } from './wallClock'

const organisationIn = (...timezones: (string | undefined)[]) =>
  ({ users: new Map(timezones.map((timezone, index) => [String(index), { timezone }])) }) as unknown as Tenant

/**
 * Three users have told no zone and aren't counted, or they would outvote the two in New York.
 */
const NEW_YORK = organisationIn(
  undefined,
  undefined,
  undefined,
  'Europe/Berlin',
  'America/New_York',
  'America/New_York',
)

it('a date without a time zone means the clock that most people read', () => {
  const evening = { year: 2026, month: 2, day: 7, hour: 23, minute: 30 }
  const moments = [momentOf(NEW_YORK, evening), momentOf(NEW_YORK, evening, 'Europe/Berlin')]
  expect(moments.map((moment) => new Date(moment).toISOString())).toEqual([
    '2026-03-08T04:30:00.000Z',
    '2026-03-07T22:30:00.000Z',
  ])
})

// 23:30 in New York is 04:30 UTC on the next day, which is already in the year 10000.
it('a date has a moment in each year, also in those that ISO texts write in another way', () => {
  const moment = momentOf(NEW_YORK, { year: 9999, month: 11, day: 31, hour: 23, minute: 30 })
  expect(moment).toBe(Date.UTC(10_000, 0, 1, 4, 30))
  expect(momentOf(NEW_YORK, { year: 99_999, month: 0, day: 1 })).toBe(Date.UTC(99_999, 0, 1, 5))
})

// At 20:00 UTC on 8 March New York is four hours behind, but its midnight came before the change,
// five hours behind: hence 05:00.
it.each([
  ['New York', NEW_YORK, '2026-03-07T05:00:00.000Z'],
  ['New York, where the clocks change', NEW_YORK, '2026-03-08T05:00:00.000Z', '2026-03-08T20:00:00.000Z'],
  ['Auckland', organisationIn('Pacific/Auckland'), '2026-03-07T11:00:00.000Z'],
])('the day of a moment is the one that people in %s read', (_where, tenant, day, at = '2026-03-08T02:00:00.000Z') => {
  expect(onlyDayOf(tenant, at)).toBe(day)
})

// Noon in Berlin is 11:00 UTC: 4:00 in Los Angeles, 20:00 in Tokyo.
it('a date that is shown alone is the same one in offices to the west and to the east', () => {
  const day = new Date(shownDayOf(organisationIn('Europe/Berlin'), '2026-03-08T08:00:00.000Z'))
  const zones = ['America/Los_Angeles', 'Europe/London', 'Europe/Berlin', 'Asia/Tokyo']
  const dates = zones.map((timeZone) => new Intl.DateTimeFormat('sv-SE', { timeZone }).format(day))
  expect(dates).toEqual(zones.map(() => '2026-03-08'))
})
