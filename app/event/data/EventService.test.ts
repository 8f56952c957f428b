/*
 * Checks what is derived from an event record: the moments it is sorted by and ends at, its time
 * limits and reminders, and the lists of who comes. The tests run in Berlin time on a fixed day,
 * while the expected moments are in UTC, one hour behind on these dates. `initEvent` writes into
 * the event it gets, so the results are read from that same object.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { ServerDate } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import type { SmallProfile } from '@/user/data/User'
import type { EditedEvent, Event, UserParticipation } from './Event'
import { correctEnd } from '@/ui/date-choice/serverDates'
import { EventService } from './EventService'
import { countGuests } from './participation'

beforeEach(async () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  // Built after the time zone is set, so that noon is noon in Berlin. Months count from 0: 2 is
  // March.
  vi.useFakeTimers({ now: new Date(2026, 2, 1, 12) })
  await ZvLanguageService.setLanguage('en')
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

/** `on(5)` is 5 March 2026, `on(5, 18)` six in the evening. */
const on = (day: number, hour?: number, minute = 0): ServerDate => ({
  year: 2026,
  month: 2,
  day,
  ...(hour === undefined ? {} : { hour, minute }),
})
const eventWith = (fields: Partial<Event>): EditedEvent => ({ groupId: 'g1', state: 'FINALIZED', ...fields })

it('a scheduled event is ordered by its start and over at its end', () => {
  const event = eventWith({ selectedDate: on(5), selectedEnd: on(6, 1) }) // an old record: the hour means nothing
  EventService.initEvent(event)
  expect(event.selectedEnd).toEqual(on(6))
  // Midnight in Berlin is 23:00 UTC of the day before. A whole last day counts to its end: 6 March
  // is over at 23:00 UTC on the 6th.
  expect([event.sortDate, event.latestDate]).toEqual(['2026-03-04T23:00:00.000Z', '2026-03-06T23:00:00.000Z'])
  expect(event.selectedDateInfos).toMatchObject({ isAllDay: true, isSingleDay: false })
})

it('a poll lasts until its last date, and time limits are in UTC', () => {
  const event = eventWith({
    state: 'VOTE',
    possibleEventDates: [{ date: on(9, 18) }, { date: on(5, 9), end: on(5, 10) }],
    reminder: {
      voteTimeLimit: '2026-03-04T17:00:00',
      participationTimeLimit: '2026-03-04T17:00:00+0000',
      voteReminders: [{ hours: 24 }, { hours: 2 }],
    },
  })
  EventService.initEvent(event)
  // The option on the 9th has no end and counts as one hour, 18:00 to 19:00 in Berlin, so it ends
  // at 18:00 UTC. The one on the 5th is listed second but still gives the sort date.
  expect([event.sortDate, event.latestDate]).toEqual(['2026-03-05T08:00:00.000Z', '2026-03-09T18:00:00.000Z'])
  expect(event.earliestPossibleEventDate).toMatchObject(on(5, 9))
  expect(event.reminder).toEqual({
    voteTimeLimit: '2026-03-04T17:00:00Z',
    participationTimeLimit: '2026-03-04T17:00:00+0000',
    voteReminders: [{ hours: 2 }, { hours: 24 }],
  })
})

// A timed end at or before the start becomes the start plus one hour, even past midnight: 23:30
// gives 0:30 on the next day. Whole days fall back to the start day.
it.each([
  ['a timed end before its start', on(5, 10), on(5, 9), on(5, 11)],
  ['a timed end at its start', on(5, 23, 30), on(5, 23, 30), on(6, 0, 30)],
  ['a whole day', on(5), on(5), on(5)],
  ['whole days in the wrong order', on(5), on(3), on(5)],
  ['an end after its start', on(5, 10), on(7, 9), on(7, 9)],
])('an end is after its start: %s', (_name, start, end, corrected) => {
  // `correctEnd` changes its second argument in place, so the row's own date is copied first.
  const changed = { ...end }
  correctEnd(start, changed)
  expect(changed).toEqual(corrected)
})

it('tells who comes, with how many others', () => {
  vi.spyOn(UserService, 'getUserId').mockReturnValue('me')
  const profile = (userId: string) => ({ userId, enabled: userId !== 'off' }) as SmallProfile
  const members = ['a', 'b', 'c', 'off', 'me'].map((userId) => ({ userId, smallProfile: profile(userId) }))
  const answer = (userId: string, participationState: UserParticipation['participationState'], others = 0) => ({
    userId,
    participationState,
    additionalParticipants: others,
  })
  const event = {
    state: 'FINALIZED',
    userParticipation: answer('me', 'JOIN', 1),
    otherUserParticipation: [
      answer('a', 'JOIN', 2),
      answer('b', 'MAYBE', 3),
      answer('gone', 'JOIN', 9),
      answer('off', 'JOIN'),
    ],
  } as Event
  const wrapper = { event, usersWhoChangedParticipationList: ['a'] }
  const { JOIN, MAYBE, DECLINE, NONE } = EventService.getParticipants(wrapper, members)
  const ids = [JOIN, DECLINE, MAYBE, NONE].map((list) => list.map(({ userId }) => userId))
  // `gone` is no member and drops out despite the JOIN. `off` has a disabled profile and is listed
  // under NONE while the event isn't archived. The user comes last.
  expect(ids).toEqual([['a', 'me'], [], ['b'], ['c', 'off']])
  expect(JOIN[0]).toMatchObject({ hasChangedHisParticipation: true })
  const past = EventService.getParticipants({ ...wrapper, event: { ...event, archived: true } }, members)
  expect(past.JOIN[0]).toMatchObject({ hasChangedHisParticipation: false })
  // Once the event is archived, the JOIN of a disabled member stands.
  expect(past.JOIN.map(({ userId }) => userId)).toEqual(['a', 'off', 'me'])
  // Only the others they bring are counted: 2 from `a` and 1 from `me`, then 3 from `b`.
  expect([JOIN, MAYBE].map(countGuests)).toEqual([3, 3])
  const unanswered = { event: { ...event, userParticipation: answer('me', undefined) } }
  const own = EventService.getParticipants(unanswered, members)
  expect(own.NONE.map(({ userId }) => userId)).toEqual(['c', 'off', 'me'])
})
