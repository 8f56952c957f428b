import { execFileSync } from 'node:child_process'
import { expect, it } from 'vitest'
import type { ServerDate } from '@/shell/records'
import { dateIn, momentIn } from './zoneClock'

const HOUR = 3_600_000
/** From the evening before the clocks change until the next night. */
const around = (year: number, month: number, day: number) =>
  Array.from({ length: 60 }, (_, half) => Date.UTC(year, month, day - 1, 18) + (half * HOUR) / 2)

const fieldsOf = ({ year, month, day, hour, minute }: ServerDate) => [year, month, day, hour, minute]

/** The clock of a device there: only a process of its own can have another one than the tests. */
const CLOCK = `const [moments, dates] = JSON.parse(process.argv[1])
const fields = (date) => ['FullYear', 'Month', 'Date', 'Hours', 'Minutes'].map((name) => date['get' + name]())
console.log(JSON.stringify([moments.map((moment) => fields(new Date(moment))), dates.map((date) => +new Date(...date))]))`
const clockIn = (TZ: string, ...asked: [moments: number[], dates: unknown[]]) =>
  JSON.parse(execFileSync(process.execPath, ['-e', CLOCK, JSON.stringify(asked)], { env: { TZ }, encoding: 'utf8' }))

it.each([
  ['Europe/Berlin', 2026, 2, 29],
  ['Europe/Berlin', 2026, 9, 25],
  ['America/New_York', 2026, 2, 8],
  ['America/New_York', 2026, 10, 1],
  ['Australia/Lord_Howe', 2026, 3, 5],
  ['Pacific/Auckland', 2026, 8, 27],
])('who is elsewhere reckons with %s as its people do, also when the clocks change in %i', (zone, year, month, day) => {
  const moments = around(year, month, day)
  const shown = moments.map((moment) => dateIn(moment, zone))
  // Every half hour of these days, among them those that the clocks leave out or show twice.
  const typed = moments.map((_, half) => ({ year, month, day, hour: half >> 1, minute: (half % 2) * 30 })).slice(0, 48)
  const dates = [...shown, ...typed]
  const elsewhere = [shown.map(fieldsOf), dates.map((date) => momentIn(date, zone))]
  expect(elsewhere).toEqual(clockIn(zone, moments, dates.map(fieldsOf)))
})
