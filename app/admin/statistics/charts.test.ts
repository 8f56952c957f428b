/*
 * Checks the moving average at the edges and in the middle of a period, and how missing days and
 * missing parts of a report become zeros in the charts.
 */
import { expect, test } from 'vitest'
import { dayjs } from '@/shell/languages/dates'
import { chartsOf, movingAverage } from './charts'
import type { StatisticDay } from './StatisticReport'

/**
 * Each value equals its own index, so an average reveals which days went into it.
 */
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index)

test.each([
  // days, day, first and last day of its average
  [30, 0, 0, 8],
  [30, 15, 7, 23],
  [10, 9, 1, 9],
  [366, 100, 63, 136],
])('of %i days, the average around day %i goes from day %i to day %i', (count, day, first, last) => {
  // The mean of consecutive whole numbers is the middle of the first and the last: days 0 to 8
  // give 4.
  expect(movingAverage(upTo(count))[day]).toBe((first + last) / 2)
})

test('days before the first report are empty, and so is what a report lacks', () => {
  const messageSummary = { textSentCount: 3, voiceSentCount: 2, docSentCount: 4, imageSentCount: 1 }
  const days: StatisticDay[] = [{ date: '2026-03-31', messageSummary }, { date: '2026-04-01' }]
  const period = { start: dayjs('2026-03-28T15:00'), end: dayjs('2026-04-01T15:00') } // the clocks change in between
  const { messageSentChart, userChart } = chartsOf(days, period)
  expect(messageSentChart.labels).toEqual(['Mar 28', 'Mar 29', 'Mar 30', 'Mar 31', 'Apr 1'])
  // Text and voice add up to 5 on one of five days, and the window spans all five, hence 1
  // everywhere.
  expect(messageSentChart.lines.map(({ values }) => values)).toEqual([
    [1, 1, 1, 1, 1], // of text and voice
    [0, 0, 0, 3, 0],
    [0, 0, 0, 2, 0],
    [0, 0, 0, 4, 0],
    [0, 0, 0, 1, 0],
  ])
  expect(userChart.lines[0]!.values).toEqual([0, 0, 0, 0, 0])
  expect(chartsOf([], period).eventsChart.labels).toHaveLength(5)
})
