/*
 * Checks the texts for dates and durations in English and German against a clock that stands at
 * noon on 5 June 2024. The table runs once for each language, and `column` picks the expected
 * text. The last test loads `./dates` anew for each device language, because the copy imported
 * here was loaded under the real one.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { dayjs } from './dates'
import { ZvDateFormatService as dates } from './ZvDateFormatService'
import { ZvLanguageService } from './ZvLanguageService'

const afternoon = '2024-03-05T15:05:00'

// Only `Date` is faked; timers stay real. The fixed day decides which dates count as this year's
// and what "Today" means.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2024-06-05T12:00:00') }))
afterEach(() => void vi.useRealTimers())

describe.each([
  ['en', 0],
  ['de', 1],
])('in %s', (language, column) => {
  beforeEach(() => ZvLanguageService.setLanguage(language))

  // Each text is made by a function, so that it is formatted after the hooks have set clock and
  // language. Durations take the first unit that is small enough: 90 minutes are too many for
  // minutes (below 60) and become 1.5 hours; -1440 loses its sign, is 24 hours (not below 22) and
  // so a day.
  test.each([
    ['date', () => dates.formatDate(afternoon), 'Tue, Mar 5', 'Di., 5. Mär'],
    ['date with year', () => dates.formatDate(afternoon, true), 'Tue, Mar 5, 2024', 'Di., 5. Mär 2024'],
    ['date of another year', () => dates.formatDate('2023-10-21'), 'Sat, Oct 21, 2023', 'Sa., 21. Okt 2023'],
    ['short date', () => dates.formatDateShort(new Date(afternoon)), 'Tue, Mar 5', 'Di, 5. Mär'],
    ['date in a table', () => dates.formatDateInTable(afternoon), '03/05/2024 3:05 PM', '05.03.2024 15:05'],
    ['time', () => dates.formatTime(Date.parse(afternoon)), '3:05 PM', '15:05'],
    ['date and time', () => dates.formatDateAndTime(afternoon), 'Tue, Mar 5 3:05 PM', 'Di., 5. Mär 15:05'],
    ['three quarters of an hour', () => dates.humanizeExactly(45), '45 minutes', '45 Minuten'],
    ['one and a half hours', () => dates.humanizeExactly(90), '1.5 hours', '1,5 Stunden'],
    ['one day', () => dates.humanizeExactly(-1440), 'a day', 'ein Tag'],
    ['five days', () => dates.humanizeExactly(7200), '5 days', '5 Tage'],
    ['today', () => dayjs('2024-06-05T01:00').calendar(), 'Today', 'Heute'],
    ['tomorrow', () => dayjs('2024-06-06T23:00').calendar(), 'Tomorrow', 'Morgen'],
    ['next days', () => dayjs('2024-06-08').calendar(), 'Saturday', 'Samstag'],
    ['yesterday', () => dayjs('2024-06-04T01:00').calendar(), 'Yesterday', 'Gestern'],
    ['last days', () => dayjs('2024-06-01').calendar(), 'Last Saturday', 'Letzten Samstag'],
    ['any other day', () => dayjs(afternoon).calendar(), 'Tue, Mar 5, 2024', 'Di., 5. Mär 2024'],
  ])('%s', (_name, text, ...expected) => {
    expect(text()).toBe(expected[column])
  })
})

// The same date shows no year in the table above: the current year is read at each call.
test('after New Year the dates of the old one show their year', () => {
  vi.setSystemTime(new Date('2025-01-01T08:00:00'))
  expect(dates.formatDate(afternoon)).toMatch(/ 2024$/)
})

// `toBe` tells the three apart: the value itself must come back, not some other empty one.
test.each([undefined, null, ''])('a missing time stays %s', (nothing) => {
  expect(dates.formatTime(nothing)).toBe(nothing)
})

test.each([
  ['en-GB', 'Tue, 5 Mar 2024 15:05'],
  ['el-GR', 'Tue, 5 Mar 2024 15:05'],
  ['en-AU', 'Tue, 5 Mar 2024 3:05 PM'],
  ['de-AT', 'Tue, 5 Mar 2024 15:05'],
  ['en', 'Tue, Mar 5, 2024 3:05 PM'],
])('English dates follow the region of a device that speaks %s', async (language, expected) => {
  vi.resetModules()
  vi.spyOn(navigator, 'language', 'get').mockReturnValue(language)
  const { dayjs: regional } = await import('./dates')
  expect(regional(afternoon).locale('en').format('llll')).toBe(expected)
})
