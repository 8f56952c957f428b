/*
 * Mounts EventDate with English texts and compares what it shows for days, hours and longer spans,
 * once as details and once as a list.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { ServerDate } from '@/shell/records'
import EventDate from './EventDate.vue'

/**
 * Taken from the clock, because the expected texts leave out the year for dates of the current
 * one.
 */
const year = new Date().getFullYear()
/**
 * Months are given as people count them and stored from zero: on(3, 5) yields month 2. Without an
 * hour, both hour and minute are missing.
 */
const on = (month: number, day: number, hour?: number, inYear = year): ServerDate => ({
  year: inYear,
  month: month - 1,
  day,
  ...(hour === undefined ? {} : { hour, minute: 0 }),
})
/** The days of the week change with the year. */
const textOf = (type: 'details' | 'list', start: ServerDate, end?: ServerDate) =>
  mount(EventDate, { props: { type, start, end } })
    .text()
    .replace(/\b(Sun|Mon|Tue|Wed|Thu|Fri|Sat), /g, '')
    .replace(/[\s\u202F]+/g, ' ')

test('tells no more of a period than it takes to know it', async () => {
  // Month names and the twelve-hour clock in the expected texts depend on this.
  await ZvLanguageService.setLanguage('en')
  expect([
    textOf('details', on(3, 5), on(3, 5)),
    textOf('details', on(3, 5, 18), on(3, 5, 20)),
    textOf('details', on(12, 30), on(1, 2, undefined, year + 1)),
    textOf('list', on(3, 5, 22), on(3, 6, 2)),
    textOf('list', on(3, 5, 18), on(3, 7)),
    textOf('list', on(3, 5), on(3, 5, undefined, year + 11)),
    textOf('list', on(3, 5)),
  ]).toEqual([
    'Mar 5',
    'Mar 5 6:00 PM → 8:00 PM',
    `Dec 30 → Jan 2, ${year + 1}`,
    'Mar 5 10:00 PM → Mar 6 2:00 AM',
    'Mar 5 → Mar 7',
    'Mar 5 → Mar 5',
    '',
  ])
})
