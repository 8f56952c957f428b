/*
 * Checks how a report is condensed into figures: which of them come from the newest day and which
 * are summed over the period, what is left when parts are missing, and what the percentages refer
 * to.
 */
import { expect, test } from 'vitest'
import { figuresOf } from './figures'
import type { StatisticDay } from './StatisticReport'

/**
 * The arguments are the running totals of people; the counts of the day itself are fixed.
 */
const day = (confirmedCount: number, invitedCount: number): StatisticDay => ({
  date: '2026-01-31',
  userSummary: {
    activeCount: 1,
    confirmedCount: 1,
    invitedCount: 1,
    summary: { confirmedCount, invitedCount, dailyReportOnCount: 0, notSearchableOnCount: 0 },
  },
  messageSummary: { textSentCount: 3, voiceSentCount: 2, docSentCount: 4, imageSentCount: 1 },
})

test('people are counted on the newest day, messages over the period, and missing parts are nothing', () => {
  const figures = figuresOf({ days: [day(30, 30), { date: '2026-02-01' }, day(40, 10)], countActiveUsers: 35 })
  // The newest day has 40 + 10 = 50 people, 80% of them confirmed. Two days with 3 texts and 2
  // voice messages make 10; documents and images are left out.
  expect(figures).toMatchObject({ allUsersCount: 50, degreeOfActivation: 80, messagesSentInPeriod: 10 })
})

test('without a report every figure is 0', () => {
  // The set shrinks to a single 0 just when all figures are 0, so a NaN from dividing by no people
  // would show up here.
  expect(new Set(Object.values(figuresOf({})))).toEqual(new Set([0]))
})

test('shares are those of all people, also of the invited ones', () => {
  const newest = day(40, 10)
  Object.assign(newest.userSummary!.summary, { dailyReportOnCount: 25, notSearchableOnCount: 5 })
  const targets = { privateGroupEmailOn: 10, privateGroupPushOn: 20, channelEmailOn: 30, channelPushOn: 33 }
  // All shares refer to 50 people: 25 with the daily report are 50%, and 5 who cannot be found
  // leave 45, which is 90%.
  expect(figuresOf({ days: [{ ...newest, notificationTargetSummary: targets }] })).toMatchObject({
    confirmedUsersCount: 40,
    invitedUsersCount: 10,
    allUsersCount: 50,
    degreeOfActivation: 80,
    degreeOfDailyReportOn: 50,
    degreeOfListedInUserdirectory: 90,
    degreeOfPrivateGroupEmailOn: 20,
    degreeOfPrivateGroupPushOn: 40,
    degreeOfChannelEmailOn: 60,
    degreeOfChannelPushOn: 66,
  })
})
