/*
 * Checks the rules the event editor relies on without a server: what an event still lacks, which
 * period a new one gets, which differences count as edits and how an event is tidied before it is
 * sent. It also covers when an event is over and when a past date has to be confirmed. Cases start
 * from newEvent and override the fields they are about. The popup is replaced by a spy, so no test
 * waits for a user.
 */
import { is } from 'quasar'
import { expect, it, test, vi } from 'vitest'
import { initPossibleEventDates } from '@/ui/date-choice/possibleEventDates'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { EditedEvent } from '../data/Event'
import { confirmPast, isOver } from './confirmPast'
import { editedFields, firstPeriod, missingIn, newEvent, readyToSend } from './editedEvent'

/**
 * Months count from zero, as in Date: this is 3 May 2027.
 */
const date = { year: 2027, month: 4, day: 3 }
const dates = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ date: { ...date, day: index + 1 }, end: { ...date, day: index + 1 } }))
const places = (count: number) => Array.from({ length: count }, (_, index) => ({ location: `Pier ${index}` }))

test.each<[what: string, event: Partial<EditedEvent>, missing: string | undefined]>([
  ['a poll with a blank name', { name: '  ', possibleEventDates: dates(2) }, 'event_poll_name_missing'],
  ['one date and one place', { possibleEventDates: dates(1), possibleLocations: places(1) }, 'event_poll_date_or'],
  ['places alone', { possibleLocations: places(3) }, 'event_poll_date_or'],
  ['one date and two places', { possibleEventDates: dates(1), possibleLocations: places(2) }, undefined],
  ['two dates', { possibleEventDates: dates(2) }, undefined],
  ['an event with a blank name', { state: 'FINALIZED', name: ' ', selectedDate: date }, 'event_finalized_name_missing'],
  ['an event without a date', { state: 'FINALIZED' }, 'event_finalized_date_missing'],
  ['an event', { state: 'FINALIZED', selectedDate: date }, undefined],
])('%s', (_what, event, missing) => {
  const found = missingIn({ ...newEvent('g1', 'VOTE'), name: 'Picnic', ...event })
  // A row may give just the start of a text key: "event_poll_date_or" compares the first 18
  // characters. For undefined, slice keeps the whole key, so a key that shouldn't be there still
  // fails the row.
  expect(found?.slice(0, missing?.length)).toBe(missing)
})

// The turn is at 18:00 sharp. At 17:59 the evening of the same day is offered, a minute later that
// of the next day, which here also crosses the month and the year.
test.each([
  [new Date(2026, 11, 31, 17, 59), { year: 2026, month: 11, day: 31 }],
  [new Date(2026, 11, 31, 18), { year: 2027, month: 0, day: 1 }],
])('a new event at %s is for the next evening', (now, day) => {
  const [selectedDate, selectedEnd] = [18, 19].map((hour) => ({ ...day, hour, minute: 0 }))
  expect(firstPeriod(now)).toEqual({ selectedDate, selectedEnd })
})

it('takes nothing that the app derives for a change, and sends neither an end before its start nor an empty reminder', () => {
  const event = { ...newEvent('g1', 'VOTE'), possibleEventDates: dates(2), reminder: { voteReminders: [{ hours: 2 }] } }
  // The dates on screen are built from this copy, so whatever initPossibleEventDates writes into
  // its input can't reach the event it is compared with.
  const before = structuredClone(event)
  const shown = {
    ...event,
    imageUrl: 'x',
    documentGalleryIds: undefined, // servers may leave out what is empty
    description: '',
    selectedLocation: '',
    possibleEventDates: initPossibleEventDates(before.possibleEventDates),
    reminder: { voteReminders: [{ hours: 2 }, { hours: -1 }] },
  }
  expect(is.deepEqual(editedFields(shown), editedFields(event))).toBe(true)

  // The end at 16:00 lies before the start at 18:00, and comes out as 19:00, an hour after the
  // start.
  const [start, typed] = [18, 16].map((hour) => ({ ...date, hour, minute: 0 }))
  const sent = readyToSend({ ...shown, name: ' Tour ', selectedDate: start, selectedEnd: typed })
  expect(sent).toMatchObject({ name: 'Tour', selectedEnd: { ...date, hour: 19 } })
  expect(sent.reminder?.voteReminders).toEqual([{ hours: 2 }])
})

test.each([2001, 2999])('a poll is over with its last date: %i', (year) => {
  // One option lies in 2000 in both runs, so the later one decides: a single date still to come
  // keeps the poll open.
  const options = [2000, year].map((each) => ({ date: { ...date, year: each }, end: { ...date, year: each } }))
  expect(isOver({ ...newEvent('g1', 'VOTE'), possibleEventDates: options })).toBe(year === 2001)
})

it('asks only before an event gets a time that has passed, and leaves the dates on screen alone', async () => {
  // The user says no here. So the true further down can't come from an answer: a past date that
  // was there before is accepted without asking.
  const ask = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValue(false)
  const on = (year: number) => ({ ...newEvent('g1', 'FINALIZED'), selectedDate: { ...date, year } })
  expect(await confirmPast(on(2001), on(2999))).toBe(false)
  expect(await confirmPast(on(2001), on(2001))).toBe(true)
  expect(ask).toHaveBeenCalledOnce()
  const possibleEventDates = [{ date: { ...date } }]
  isOver({ ...newEvent('g1', 'VOTE'), possibleEventDates })
  // The option has no end on purpose. An end that isOver filled in would make this comparison
  // fail.
  expect(possibleEventDates).toEqual([{ date }])
})
