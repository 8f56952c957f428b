// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { effectScope } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { appEvents } from '@/shell/events'
import { deviceCalendar } from '@/ui/date-choice/deviceCalendar'
import { popups } from '@/ui/modal/popups'
import { sheets } from '@/ui/modal/ZvActionSheetService'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { EventWrapper } from '../data/Event'
import { EventCacheService } from '../data/EventCacheService'
import { useEventVoteAndFinalizeController } from './EventVoteAndFinalizeController'
import type { VoteOption } from './votes'

/**
 * `openPoll` waits for wrappers from both caches, so both have to be started.
 */
const backend = useBackend(() => {
  GroupCacheService.start()
  EventCacheService.start()
})
const poll = { groupId: 'g1', eventId: 'e1' }
/**
 * Two years ahead, so it still lies in the future when the tests run, and its year can be told
 * from that of the date it replaces.
 */
const LATER = { year: new Date().getFullYear() + 2, month: 5, day: 1, hour: 18, minute: 0 }
const closeModal = vi.fn<(event?: EventWrapper) => void>()

afterEach(async () => {
  deviceCalendar.service = undefined
  closeModal.mockReset()
  await backend.signOutHere()
  await backend.cause('reset')
})

/** The poll of Project Harbour with three dates and two places, on which this user hasn't voted. */
async function openPoll(name: string, isFinalizeEventMode = false) {
  await backend.signInHere(name)
  const groupWrapper = await vi.waitUntil(() => GroupCacheService.getGroupWrapper('g1'))
  const eventWrapper = await vi.waitUntil(() => EventCacheService.getEventWrapper('g1', 'e1'))
  const parameters = { group: groupWrapper.group, eventWrapper, isFinalizeEventMode }
  // The controller registers `onScopeDispose` and needs a scope around it, as there is no
  // component here.
  const dialog = effectScope().run(() => useEventVoteAndFinalizeController(parameters, closeModal))!
  // `loadMembers` sets `present` just before `members`, so from here on the votes of people who
  // have left are no longer counted. Where loading fails, `members` comes from `showAlone` and
  // `present` stays empty.
  await vi.waitUntil(() => dialog.members.value)
  return dialog
}

/**
 * Agrees to the popup in front and returns its title. The action that opens the popup must be
 * started without awaiting it, because it goes on only after this answer.
 */
async function answerPopup() {
  const popup = await vi.waitUntil(() => popups[0])
  popup.answer(true)
  return popup.title
}
/**
 * Saves the poll as its owner with the first date moved to `LATER`. Its id stays the same, so
 * comparing ids alone would not reveal the change.
 */
async function moveFirst(dates: VoteOption[]) {
  const moved = dates.map(({ date }, index) => ({ ...date, ...(index ? {} : { date: LATER, end: null }) }))
  await backend.cause('act', { action: 'saveEvent', userId: 'u1', ...poll, changes: { possibleEventDates: moved } })
}
/**
 * Reads the poll through the cache service and lists the ids this user has voted for, dates before
 * places.
 */
const votesOf = async (userId: string) => {
  const event = await EventCacheService.load({ id: 'g1' }, 'e1')
  const options = [...event!.possibleEventDates, ...event!.possibleLocations]
  return options.filter(({ usersPositivelyVoted }) => usersPositivelyVoted!.includes(userId)).map(({ id }) => id)
}

it('people vote also where the others cannot be loaded', async () => {
  await backend.signInHere('tom')
  // Asked for before the failures begin, since `showAlone` needs the user's own profile.
  await UserCacheService.getCurrentUser()
  await backend.cause('fail', { status: 503, match: 'PUT /service/user/v1/search', times: 20 })
  const { members, locations, vote, voteFor } = await openPoll('tom')
  expect([members.value!.others, popups.length, closeModal.mock.calls]).toEqual([[], 0, []])
  voteFor(locations.options[1]!)
  // The first call only points out the missing date; the second one saves the place alone.
  void vote()
  await answerPopup()
  await vote()
  expect(await votesOf('u4')).toEqual(['e1p2'])
})

it('shows those last who cannot sign in to vote', async () => {
  const path = 'user/v1/u15/lock'
  await backend.cause('act', { action: 'call', userId: 'u1', method: 'PUT', path, body: { enabled: true } })
  const { members } = await openPoll('tom')
  // The order follows the display names, not the ids. u15 is locked and has not voted, so that
  // account comes last; u4 is the user and is not among the others.
  expect(members.value!.others.map(({ userId }) => userId)).toEqual(['u3', 'u1', 'u2', 'u5', 'u15'])
})

it('asks once for the other half of the votes', async () => {
  const { dates, locations, tab, vote, voteFor } = await openPoll('tom')
  // With nothing chosen, the dialog closes at once, without a question and without an event.
  await vote()
  expect(closeModal).toHaveBeenCalledExactlyOnceWith()

  closeModal.mockReset()
  voteFor(locations.options[1]!)
  const first = vote()
  expect(await answerPopup()).toBe('Vote for event dates')
  await first
  expect([tab.value, dates.hasChoices, closeModal.mock.calls]).toEqual(['DATES', false, []])
  // The advice is given once per dialog, so this call saves although there is still no date.
  await vote()
  expect(closeModal).toHaveBeenCalledOnce()
  expect(await votesOf('u4')).toEqual(['e1p2'])
})

it('leaves the votes as they are that the same person gives on another device meanwhile', async () => {
  const voteElsewhere = (dates: string[]) =>
    backend.cause('act', { action: 'vote', userId: 'u4', ...poll, dates, locations: ['e1p1'] })
  await voteElsewhere(['e1d1'])
  const { dates, vote, voteFor } = await openPoll('tom')
  // The other device replaces e1d1 with e1d2 after the dialog has read the poll. Only the tap on
  // e1d3 is sent as a change, so e1d2 stays and e1d1 does not come back.
  await voteElsewhere(['e1d2'])
  voteFor(dates.options[2]!)
  await vote()
  expect(await votesOf('u4')).toEqual(['e1d2', 'e1d3', 'e1p1'])
})

it('takes a vote back that was saved although the answer was lost', async () => {
  await backend.cause('act', { action: 'vote', userId: 'u4', ...poll, dates: ['e1d2'], locations: ['e1p1'] })
  const { dates, vote, voteFor } = await openPoll('tom')
  voteFor(dates.options[0]!)
  // The read before the voting is held until it has been asked for. The losses set up meanwhile
  // are meant for the answer to the vote and for the reads that follow it.
  const look = await backend.hold('GET /service/event/v1/e1/')
  const unanswered = vote()
  await look.asked()
  await backend.cause('lose', { match: '/voting' })
  await backend.cause('lose', { match: 'GET /service/event/v1/e1/', times: 2 }) // the line stays away for longer
  await look.release()
  await unanswered
  expect(await votesOf('u4')).toEqual(['e1d1', 'e1d2', 'e1p1'])
  // The second tap takes e1d1 back. The poll as it was opened never showed this vote, so a
  // comparison with that state alone would find nothing to send and leave it on the server.
  voteFor(dates.options[0]!)
  await vote()
  expect(await votesOf('u4')).toEqual(['e1d2', 'e1p1'])
})

it('keeps what was chosen when the poll has changed meanwhile, and saves it then', async () => {
  const { dates, locations, vote, voteFor } = await openPoll('tom')
  for (const option of [dates.options[0]!, dates.options[2]!, locations.options[0]!]) voteFor(option)
  // Drops the third date, which has just been chosen. The choices for the first date and the place
  // must survive this.
  const others = dates.options.slice(0, 2).map(({ date }) => date)
  await backend.cause('act', { action: 'saveEvent', userId: 'u1', ...poll, changes: { possibleEventDates: others } })
  const refused = vote()
  expect(await answerPopup()).toBe('The choices have changed')
  await refused
  expect(dates.options).toHaveLength(2)
  expect(closeModal).not.toHaveBeenCalled()
  await vote()
  expect(closeModal).toHaveBeenCalledOnce()
  expect(await votesOf('u4')).toEqual(['e1d1', 'e1p1'])
})

it('keeps what was chosen when the deadline has passed or the server is in trouble', async () => {
  const { dates, locations, vote, voteFor } = await openPoll('tom')
  for (const option of [dates.options[0]!, locations.options[0]!]) voteFor(option)
  const setDeadline = (voteTimeLimit?: string) =>
    backend.cause('act', { action: 'saveEvent', userId: 'u1', ...poll, changes: { reminder: { voteTimeLimit } } })
  await setDeadline('2020-01-01T10:00:00.000Z')
  const late = vote()
  expect(await answerPopup()).toBe('Voting has ended')
  await late

  // Without an argument the limit is removed, so the same dialog can show that its choices
  // outlived both the deadline and the server error.
  await setDeadline()
  await backend.cause('fail', { status: 500, match: '/voting' })
  const failed = vote()
  await answerPopup()
  await failed
  expect(closeModal).not.toHaveBeenCalled()
  await vote()
  expect(await votesOf('u4')).toEqual(['e1d1', 'e1p1'])

  await setDeadline('2020-01-01T10:00:00.000Z')
  // Brings the deadline into the cache. A dialog decides when it opens whether voting is over, so
  // only a new one is in "read" mode.
  await EventCacheService.load({ id: 'g1' }, 'e1')
  expect((await openPoll('tom')).mode.value).toBe('read')
})

it('neither a vote nor the end of a poll counts for a date that was moved meanwhile, of which nothing has told', async () => {
  const { dates, locations, vote, voteFor } = await openPoll('tom')
  for (const option of [dates.options[0]!, dates.options[1]!, locations.options[0]!]) voteFor(option)
  await moveFirst(dates.options)
  const refused = vote()
  expect(await answerPopup()).toBe('The choices have changed')
  await refused
  expect(await votesOf('u4')).toEqual([])
  // Only the moved date is forgotten: a yes to the old time is no yes to the new one. The next
  // call then saves e1d2 and the place.
  expect(dates.choices).toEqual({ e1d2: true })
  await vote()
  expect(await votesOf('u4')).toEqual(['e1d2', 'e1p1'])
  await backend.signOutHere()
  await backend.cause('reset')

  // Set before the dialog opens, so that it has a calendar. The title carries the year that was
  // asked for, which tells the entries of the moved date from those of the old one.
  deviceCalendar.service = {
    requestReadPermission: () => Promise.resolve(true),
    getCalendarEntriesForDate: (day: Date) => Promise.resolve([{ title: `Busy in ${day.getFullYear()}` }]),
  } as never
  const closing = await openPoll('mara', true)
  closing.calendar!.show(closing.dates.options[0]!)
  closing.dates.selectedId = 'e1d1'
  closing.locations.selectedId = 'e1p1'
  await moveFirst(closing.dates.options)
  // The change is found only after the closing was confirmed, when the poll is loaded once more.
  // That is why two popups follow, and the poll remains open.
  const stopped = closing.finalize()
  expect(await answerPopup()).toBe('Close event poll?')
  expect(await answerPopup()).toBe('The choices have changed')
  await stopped
  expect([closing.dates.selectedId, closing.event.value.state]).toEqual([undefined, 'VOTE'])
  // Nobody picks the date again: the calendar has to follow the new options by itself.
  await vi.waitFor(() => expect(closing.calendar!.entries).toMatchObject([{ title: `Busy in ${LATER.year}` }]))
})

it('whoever leaves votes unsaved is asked', async () => {
  const { dates, voteFor, leave } = await openPoll('tom')
  voteFor(dates.options[0]!)
  // The tick has not been sent, so `leave` opens a sheet and closes the dialog only once that is
  // confirmed.
  leave()
  expect(closeModal).not.toHaveBeenCalled()
  sheets.at(-1)!.options.destructiveButtonClicked!()
  expect(closeModal).toHaveBeenCalledOnce()
})

it('has the votes again that were chosen when the session ended, but for a date that was moved since', async () => {
  const { dates, voteFor } = await openPoll('tom')
  for (const option of dates.options.slice(0, 2)) voteFor(option)
  appEvents.send('close-all-modals', { automaticSignOut: true })
  await moveFirst(dates.options)
  // `openPoll` takes its wrapper from the cache, which has to know the moved date before the
  // dialog opens again.
  await EventCacheService.load({ id: 'g1' }, 'e1')
  const again = await openPoll('tom')
  expect(again.dates.choices).toEqual({ e1d2: true })
})

it('votes of people who have left count no more, though nothing has told of them', async () => {
  await backend.signInHere('mara')
  const { event } = await vi.waitUntil(() => EventCacheService.getEventWrapper('g1', 'e1'))
  // Puts four votes of people outside the group straight into the cached event. If they counted,
  // the date would have 4 votes and not 0.
  event.possibleEventDates[2]!.usersPositivelyVoted = ['u20', 'u21', 'u22', 'u23']
  const { dates } = await openPoll('mara', true)
  expect(dates.countOf(dates.options[2]!)).toBe(0)
  expect(dates.leaders).not.toContain(dates.options[2]!.id)
})

it('an owner closes the poll with a date and a place', async () => {
  const { dates, locations, tab, finalize } = await openPoll('mara', true)
  dates.selectedId = 'e1d3'
  const { day } = dates.options[2]!.date!.date
  // A date alone is not enough while there are places to choose from: `finalize` stops and leads
  // to the other tab.
  const incomplete = finalize()
  expect(await answerPopup()).toBe('Select event location')
  await incomplete
  expect(tab.value).toBe('LOCATIONS')
  locations.selectedId = 'e1p2'
  // Puts the clock at the start of the year of `LATER`, when the chosen date has passed. The popup
  // is there without waiting, as `finalize` reaches that question before its first pause, so the
  // clock can be set right again immediately.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.UTC(LATER.year, 0))
  const late = finalize()
  expect(popups[0]!.title).toBe('Event already over?')
  clock.mockRestore()
  // A no ends this attempt with nothing saved, and the selections stay for the next one.
  popups[0]!.answer(false)
  await late

  const closing = finalize()
  expect(await answerPopup()).toBe('Close event poll?')
  await closing
  expect(closeModal.mock.calls[0]![0]!.event).toMatchObject({
    state: 'FINALIZED',
    selectedLocation: 'Strandbar, Hamburg',
    selectedDate: { day, hour: 18 },
  })
})

it('who closes a poll after losing the right to it is told so, not to try again', async () => {
  const { dates, locations, finalize } = await openPoll('mara', true)
  Object.assign(dates, { selectedId: 'e1d3' })
  Object.assign(locations, { selectedId: 'e1p2' })
  const people = (...userIds: string[]) => ({ userIds, userGroupIds: [] })
  // Changed directly in the data of the backend, after the dialog has opened: its group still
  // names the old owner, so the attempt gets as far as the server.
  const roles = { ownerRestriction: people('u2'), authorRestriction: people('u1') }
  Object.assign(backend.tenant().groups.get('g1')!, roles)
  const closing = finalize()
  expect(await answerPopup()).toBe('Close event poll?')
  expect(await answerPopup()).toBe('This is no longer possible')
  await closing
  expect(closeModal).not.toHaveBeenCalled()
})

it('whoever votes when the poll is closed is shown the event', async () => {
  const { dates, locations, vote, voteFor } = await openPoll('tom')
  for (const option of [dates.options[0]!, locations.options[0]!]) voteFor(option)
  const body = { possibleEventDateId: 'e1d1', possibleLocationId: 'e1p1' }
  const path = 'event/v1/e1/group/g1/finalization'
  await backend.cause('act', { action: 'call', userId: 'u1', method: 'PUT', path, body })
  const late = vote()
  expect(await answerPopup()).toBe('The date is set')
  await late
  // Unlike changed options or a passed deadline, a closed poll leaves nothing to choose, so the
  // dialog closes and hands over the finished event.
  expect(closeModal.mock.calls[0]![0]!.event.state).toBe('FINALIZED')
})
