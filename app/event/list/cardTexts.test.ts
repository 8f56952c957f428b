/*
 * Checks the texts on an event's card against English wording, one function of cardTexts at a
 * time. wrapperOf builds a finalized, published event that a case overrides where it differs, and
 * groupOf builds the two group fields that answerOf reads. Tests that depend on the current year
 * put a fixed date on the clock, and afterEach gives the real one back.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { Group } from '@/group/Group'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { Event, EventWrapper } from '../data/Event'
import * as cardTexts from './cardTexts'

const { taskOf, answerOf, newsOf, activityOf, placesOf, monthOf } = cardTexts
// The expectations are English literals, so the language has to be set before the first text is
// made.
beforeAll(() => ZvLanguageService.setLanguage('en'))

const wrapperOf = (event: Partial<Event>, wrapper: Partial<EventWrapper> = {}) =>
  ({
    event: { state: 'FINALIZED', published: true, archived: false, reminder: {}, ...event },
    ...wrapper,
  }) as EventWrapper
const groupOf = (rapid: boolean, ...userIds: string[]) => ({ rapid, ownerRestriction: { userIds } }) as unknown as Group

// 'You are both going' takes a rapid group restricted to exactly two users: a third id, or a group
// that isn't rapid, falls back to 'You are going'. An unpublished or canceled event gives no text.
test.each([
  ['JOIN', {}, groupOf(true, 'u1', 'u2'), 'You are both going'],
  ['JOIN', {}, groupOf(true, 'u1', 'u2', 'u3'), 'You are going'],
  ['JOIN', {}, groupOf(false, 'u1', 'u2'), 'You are going'],
  ['JOIN', { archived: true }, groupOf(true, 'u1', 'u2'), 'You were there'],
  ['MAYBE', { archived: true }, undefined, 'You were not sure'],
  ['DECLINE', {}, undefined, 'You are not going'],
  ['JOIN', { published: false }, undefined, undefined],
  ['JOIN', { canceled: true, archived: true }, undefined, undefined],
  [undefined, {}, undefined, undefined],
] as const)('the answer %s with %o', (participationState, event, group, text) => {
  const userParticipation = { userId: 'u1', additionalParticipants: 0, participationState }
  const otherUserParticipation = [{ userId: 'u2', additionalParticipants: 0, participationState: 'JOIN' as const }]
  expect(answerOf(wrapperOf({ ...event, userParticipation, otherUserParticipation }), group)?.text).toBe(text)
})

afterEach(() => void vi.useRealTimers())

test('what the user is to do has its deadline, if there is one', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-30T12:00:00') })
  const reminder = { voteTimeLimit: '2027-01-06T12:00:00', participationTimeLimit: '2026-12-31T12:00:00' }
  const asked = { needsUsersVote: true, needsUsersParticipationDecision: true }
  const texts = [
    taskOf(wrapperOf({ state: 'VOTE', reminder }, asked)),
    taskOf(wrapperOf({ reminder }, asked)),
    taskOf(wrapperOf({}, asked)),
    taskOf(wrapperOf({ reminder })),
  ]
  // Whitespace is normalized first, so a special space from the formatter can't fail the
  // comparison. With the clock in 2026, January 2027 shows its year and December 31 doesn't.
  expect(texts.map((text) => text?.replace(/\s/g, ' '))).toEqual([
    'Vote by Wed, Jan 6, 2027 12:00 PM',
    'Reply by Thu, Dec 31 12:00 PM',
    'Please reply',
    undefined,
  ])
})

test('what is over has no news', () => {
  const news = {
    wasReportedAsNew: true,
    wasReportedAsFinalized: true,
    usersWhoChangedParticipationList: ['u2'],
    usersWhoVotedList: [],
  }
  expect([newsOf(wrapperOf({}, news)), activityOf(wrapperOf({}, news))]).toEqual([['New', 'Scheduled'], 'New replies'])
  // Cancellation removes 'Scheduled' but leaves 'New'.
  expect(newsOf(wrapperOf({ canceled: true }, news))).toEqual(['New'])
  expect([newsOf(wrapperOf({ archived: true }, news)), activityOf(wrapperOf({ archived: true }, news))]).toEqual([
    [],
    undefined,
  ])
  // A poll looks at usersWhoVotedList, which is empty here; the changed participation of u2
  // doesn't count.
  expect(activityOf(wrapperOf({ state: 'VOTE' }, news))).toBeUndefined()
})

test('places of a poll by name, and the month of its first date', () => {
  const poll = {
    state: 'VOTE',
    possibleLocations: [{ location: 'park' }, { location: 'Harbour' }],
    earliestPossibleEventDate: { year: 2027, month: 0, day: 31 },
  } as Partial<Event>
  expect(placesOf(wrapperOf(poll).event)).toEqual(['Harbour', 'park'])
  expect(placesOf(wrapperOf({ ...poll, possibleLocations: [] }).event)).toEqual(['No location'])
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-30T12:00:00') })
  // Month 0 is January. Its year is named while the clock is in 2026 and dropped once it is 2027.
  expect(monthOf(wrapperOf(poll))).toBe('January 2027')
  vi.setSystemTime(new Date('2027-01-02T12:00:00'))
  expect(monthOf(wrapperOf(poll))).toBe('January')
})
