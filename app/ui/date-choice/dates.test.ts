import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { DatetimePicker } from '@capawesome-team/capacitor-datetime-picker'
import { zvHelper } from '@/shell/config'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { ZvModalService } from '../modal/ZvModalService'
import type { ServerDate } from '@/shell/records'
import { limitsOf } from './EventAddDateController'
import { dateInfosOf, initPossibleEventDates, periodTexts, type PossibleEventDate } from './possibleEventDates'
import {
  calculateDurationInMinutes,
  generateDefaultEnd,
  moveEndDateRelativeToDuration,
  toggleAllDay,
} from './serverDates'
import { ZvAddDateService } from './ZvAddDateService'
import * as ZvAddTimeService from './ZvAddTimeService'

vi.mock('@capawesome-team/capacitor-datetime-picker', () => ({
  DatetimePicker: { present: vi.fn<typeof DatetimePicker.present>() },
}))

beforeEach(() => void vi.stubEnv('TZ', 'Europe/Berlin'))
afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

/** `on(5)` is 5 March 2026, `on(5, 18)` six in the evening. Clocks change on the 29th. */
const on = (day: number, hour?: number, minute = 0): ServerDate => ({
  year: 2026,
  month: 2,
  day,
  ...(hour === undefined ? {} : { hour, minute }),
})

test.each([
  ['one whole day', on(5), on(5), on(5, 18), on(5, 19)],
  ['three whole days', on(1), on(3), on(1, 18), on(3, 18)],
  ['days with a change of the clocks', on(28), on(30), on(28, 18), on(30, 18)],
])('%s and the way to times and back', (_name, start, end, timedStart, timedEnd) => {
  const pair = [{ ...start }, { ...end }] as const
  toggleAllDay(...pair)
  expect(pair).toEqual([timedStart, timedEnd])
  toggleAllDay(...pair)
  expect(pair).toEqual([start, pair[1]])
  expect(pair[1]).not.toHaveProperty('hour')
})

test('an end keeps its distance, over changes of the clocks too', () => {
  const move = (from: ServerDate, to: ServerDate, end: ServerDate) => {
    const moved = { ...end }
    moveEndDateRelativeToDuration(to, moved, calculateDurationInMinutes(from, end))
    return moved
  }
  expect(move(on(28), on(10), on(30))).toEqual(on(12))
  expect(move(on(28, 22), on(10, 22), on(29, 10))).toEqual(on(11, 10))
  expect(generateDefaultEnd(on(31, 23, 30))).toEqual({ year: 2026, month: 3, day: 1, hour: 0, minute: 30 })
  expect(generateDefaultEnd(on(31))).toEqual(on(31))
})

test('dates to vote on stand in their order and say how long they last', async () => {
  await ZvLanguageService.setLanguage('en')
  const dates = initPossibleEventDates([
    { date: on(5) },
    { date: on(5, 10) },
    { date: { ...on(5, 8), year: 2027 } },
    { date: on(5, 8) },
  ])
  expect(dates.map(({ date }) => date.hour)).toEqual([8, 10, undefined, 8])
  expect(dates.map(({ date }) => date.firstEntryOfMonth)).toEqual([true, false, false, true])
  expect(dates[1]!.end).toEqual(on(5, 11))

  expect(dateInfosOf(on(29), on(29))).toMatchObject({
    isAllDay: true,
    isSingleDay: true,
    endAsRealDate: new Date(2026, 2, 30),
  })
  const tomorrow = periodTexts(on(29), on(29), new Date(2026, 2, 28, 23))
  expect(tomorrow).toEqual({ durationHumanized: 'a day', inDurationHumanized: 'Tomorrow' })
  expect(periodTexts(on(29), on(30)).durationHumanized).toBe('2 days')
  expect(periodTexts(on(8, 1), on(8, 2), new Date(2026, 2, 1, 23)).inDurationHumanized).toBe('in 7 days')
})

test('a chosen day outside the limits widens them', () => {
  const min = new Date(2026, 4, 10)
  expect(limitsOf({ minDateInsteadOfToday: min })).toEqual({ minDate: min, maxDate: new Date(2028, 11, 31) })
  const chosen = new Date(2025, 0, 1)
  expect(limitsOf({ realDateList: [chosen], minDateInsteadOfToday: min }).minDate).toEqual(chosen)
})

describe('days to vote on', () => {
  const voted: PossibleEventDate = { id: 'a', date: on(5, 10), end: on(5, 12), usersAlreadyVoted: ['u1'] }
  const second: PossibleEventDate = { id: 'b', date: on(5, 15), end: on(5, 16) }
  const answer = (days: Date[] | null) => (ZvModalService.showEventAddDate = () => Promise.resolve(days))
  const before: PossibleEventDate[] = [voted, second, { id: 'c', date: on(7), end: on(7) }]

  test('a day that stays keeps its times and votes', async () => {
    answer([new Date(2026, 2, 5, 10), new Date(2026, 2, 5, 15), new Date(2026, 2, 9)])
    const dates = await ZvAddDateService.addDate(before)
    expect(dates!.map(({ id }) => id)).toEqual(['a', 'b', undefined])
    expect(dates![0]).toBe(voted)
    expect(dates![2]).toMatchObject({ date: on(9), end: on(9) })
    expect(dates![1]).toBe(second)
  })

  test('leaving the dialog changes nothing', async () => {
    answer(null)
    expect(await ZvAddDateService.addDate(before)).toBeNull()
    expect(before).toHaveLength(3)
  })
})

describe('times from the device', () => {
  /**
   * The clock that the plugin shows stands at what `value` says, in no zone, and is turned by the user. Android answers in
   * the digits of the phone's language.
   */
  const picks = (hour?: number, minute = 0, language = 'en') =>
    vi.mocked(DatetimePicker.present).mockImplementationOnce(async (options) => {
      if (hour === undefined) throw Object.assign(new Error('The picker was canceled.'), { code: 'canceled' })
      shown.push(options!.value!.slice(11, 16))
      const time = [hour, minute].map((each) => String(each).padStart(2, '0')).join(':')
      const value = options!.value!.replace(/T\d\d:\d\d/, `T${time}`)
      return { value: value.replace(/\d/g, (digit) => Number(digit).toLocaleString(language)) }
    })
  const shown: string[] = []
  beforeEach(() => {
    shown.length = 0
    vi.spyOn(zvHelper, 'isNativeShellPresent').mockReturnValue(true)
  })

  test.each([
    ['after the last end', [on(5, 22), on(5, 20, 30)], 23],
    ['the usual one beside a shift that ends at night', [on(6, 1, 30)], 18],
    ['the usual one when the day is over', [on(5, 23, 15)], 18],
    ['the usual one beside whole days', [on(5)], 18],
  ])('a further time: %s', async (_name, ends, hour) => {
    vi.mocked(zvHelper.isNativeShellPresent).mockReturnValue(false)
    expect(await ZvAddTimeService.addTime(ends.map((end) => ({ date: on(5), end })))).toEqual({ hour, minute: 0 })
  })

  test('a further time, asked for again and again, is never one that is there', async () => {
    vi.mocked(zvHelper.isNativeShellPresent).mockReturnValue(false)
    const sameDay = [{ date: on(5, 22), end: on(5, 23) }]
    for (const hour of [18, 19, 20]) {
      expect(await ZvAddTimeService.addTime(sameDay)).toEqual({ hour, minute: 0 })
      sameDay.push({ date: on(5, hour), end: on(5, hour + 1) })
    }
  })

  test('a time that is taken is not added', async () => {
    const sameDay = [{ date: on(5, 10), end: on(5, 11) }]
    picks(10)
    expect(await ZvAddTimeService.addTime(sameDay)).toBeUndefined()
    picks()
    expect(await ZvAddTimeService.addTime(sameDay)).toBeNull()
  })

  test.each(['ar-EG', 'fa', 'bn'])('a phone that is set to "%s" writes in its own digits', async (language) => {
    picks(19, 56, language)
    expect(await ZvAddTimeService.addTime([])).toEqual({ hour: 19, minute: 56 })
  })

  test('the start takes the end along, a time before the start is one of the next day', async () => {
    const option = { date: on(5, 10), end: on(5, 12) }
    picks(23)
    expect(await ZvAddTimeService.editStartTime(option, [option])).toBe('success')
    expect(option).toEqual({ date: on(5, 23), end: on(6, 1) })
    expect(shown).toEqual(['10:00'])

    const other = { date: on(5, 10), end: on(5, 12) }
    picks(13, 30)
    await ZvAddTimeService.editEndTime(other, [])
    expect(other.end).toEqual(on(5, 13, 30))
    picks(9)
    await ZvAddTimeService.editEndTime(other, [])
    expect(other.end).toEqual(on(6, 9))
    vi.mocked(DatetimePicker.present).mockRejectedValueOnce(new Error('broken'))
    await expect(ZvAddTimeService.editStartTime(other, [])).rejects.toThrow('broken')
    expect(other).toEqual({ date: on(5, 10), end: on(6, 9) })

    const night = { date: on(5, 22), end: on(6, 6) }
    picks(23, 30)
    await ZvAddTimeService.editEndTime(night, [])
    expect(night.end).toEqual(on(5, 23, 30))
  })
})
