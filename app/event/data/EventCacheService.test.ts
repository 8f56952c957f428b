// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { afterEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import type { deviceCalendar } from '@/ui/date-choice/deviceCalendar'
import { findEvent, touchEvent } from '../../../backend/event/events'
import type { EditedEvent } from './Event'

const backend = useBackend(undefined, { plain: true })
// Tests arrange failures, move the server's clock and change its events directly, so none of that
// may reach the next test.
afterEach(() => backend.cause('reset'))

/** A browser of its own with a signed-in user. */
async function openBrowser(name: string, stored?: Record<string, unknown>) {
  // The result of startEvents becomes what a test works with, beside stored(). Handing the value
  // of stored() to a later call plays a restart of the same device.
  const browser = await backend.openClient(name, startEvents, stored)
  // Lets tests use find() at once. While event requests fail or are held, this ends only if e1
  // comes out of storage, so tests that look at the very first load call backend.openClient
  // themselves.
  await vi.waitUntil(() => browser.events.getEventWrapper('g1', 'e1'))
  return browser
}

/**
 * The imports stand in here, not at the top, because two clients in one test must hold different
 * lists: tom may not see mara's draft just because both use the same module.
 */
async function startEvents() {
  const { GroupCacheService: groups } = await import('@/group/data/GroupCacheService')
  const { EventCacheService: events } = await import('./EventCacheService')
  const { namedEvents } = await import('./namedEvents')
  const { deviceCalendar: calendar } = await import('@/ui/date-choice/deviceCalendar')
  const { answerSending, termsOf } = await import('./answerSending')
  const { popups } = await import('@/ui/modal/popups')
  const { ZvUpdateService } = await import('@/shell/update/ZvUpdateService')
  // Both spies have to be in place before start(), or the callbacks registered there would go
  // unnoticed. They still pass the calls on to the real service.
  const onInterval = vi.spyOn(ZvUpdateService, 'onInterval')
  const onResume = vi.spyOn(ZvUpdateService, 'onResumeOrOnline')
  groups.start()
  events.start()
  // Picks the callback by the key it was registered under, so that a test can run it at a moment
  // of its choice instead of waiting for the interval.
  const lookAtClock = onInterval.mock.calls.find(([key]) => key === 'events')![1]
  const comeBack = onResume.mock.calls.find(([key]) => key === 'event-clock')![1] as () => void
  // Names of one group's events in the order of the cache. Canceled ones are among them, archived
  // ones are not.
  const names = (groupId: string) =>
    events
      .getAllUpcomingAndCanceledEventWrappers()
      .filter(({ event }) => event.groupId === groupId)
      .map(({ event }) => event.name)
  const { appEvents } = await import('@/shell/events')
  const { subjects } = await import('@/shell/subjects')
  return {
    appEvents,
    subjects,
    groups,
    events,
    calendar,
    namedEvents,
    answerSending,
    termsOf,
    popups,
    lookAtClock,
    comeBack,
    names,
    // The exclamation mark is for the type alone: several tests expect undefined here for an event
    // that is past or removed.
    find: (eventId: string) => events.getEventWrapper('g1', eventId)!,
  }
}

const group = { id: 'g1' }
const joins = { participationState: 'JOIN' as const, personalNote: '', additionalParticipants: 0 }

// The first half looks at a list fresh from the server, the second at the same list after a
// restart in which requests for events fail.
it('has the events of all groups in their order, and again after a restart without the server', async () => {
  const { events, find, names, stored, subjects } = await openBrowser('tom')
  // The ISO texts are compared as they are, and toSorted() sorts a copy, so the check can't put
  // the list in order by itself.
  const dates = events.getAllUpcomingAndCanceledEventWrappers().map(({ event }) => event.sortDate)
  expect(dates).toEqual(dates.toSorted())
  expect(names('g1')).toContain('Crane training') // canceled
  expect(find('e9')).toBeUndefined() // past
  expect(find('e1').needsUsersVote).toBe(true)
  expect(subjects.event!.getEventInfos('g1')).toEqual({ userHasToVote: true, userHasToRSVP: true })

  await backend.cause('fail', { status: 503, match: 'GET /service/event', times: 50 })
  // With the server refusing, these names can only come from storage.
  const again = await openBrowser('tom', stored())
  expect(again.names('g1')).toEqual(names('g1'))
  // After the way through storage this has to be a real Date again, since callers use methods such
  // as getHours() on it.
  expect(again.find('e3').event.selectedDateInfos!.startAsRealDate).toBeInstanceOf(Date)
})

it('an event that badges have told of is there right after a restart', async () => {
  const { groups, stored } = await openBrowser('tom')
  Object.assign(groups.getGroupWrapper('g1')!, { badges: { eventSum: 1 } })
  groups.wrappersChanged()
  // No await lies between this change and the call of stored() below. The second browser therefore
  // starts with the old name, and Regatta can reach it only through a load.
  touchEvent(backend.tenant(), Object.assign(findEvent(backend.tenant(), 'e3')!, { name: 'Regatta' }))
  const { names } = await openBrowser('tom', stored())
  await vi.waitFor(() => expect(names('g1')).toContain('Regatta'), 3000) // without badges it takes longer
})

// Every run starts with what the one before has stored. A state wrongly saved as loaded would
// therefore show from the second run on.
it('says after restarts during the first load that events load, not that there are none', async () => {
  await backend.cause('fail', { status: 503, match: 'GET /service/event', times: 50 })
  let stored: Record<string, unknown> | undefined
  for (let run = 0; run < 3; run++) {
    // openBrowser would wait here for an event that never arrives.
    const browser = await backend.openClient('tom', startEvents, stored)
    expect(browser.events.getEventsMetaData().eventsLoadingState).not.toBe('loaded')
    stored = browser.stored()
  }
})

it('keeps the files of an event on screen when they cannot be loaded again', async () => {
  const { events } = await openBrowser('tom')
  const wrapper = events.getEventWrapper('g3', 'e13')!
  await events.refreshDocumentInfos(wrapper)
  const name = wrapper.eventDocuments![0]!.filename
  expect(name).toBeTruthy()
  await backend.cause('fail', { status: 500, match: 'ed1/event/metadata' })
  // The call has to resolve in spite of the refusal and leave the list in the wrapper as it was.
  await events.refreshDocumentInfos(wrapper)
  expect(wrapper.eventDocuments).toMatchObject([{ filename: name }])
})

// Dropping a group from the cache and losing one's membership are different things: the events
// survive the first and go with the second.
it('lets go of the events of a group with the group itself, and not before', async () => {
  const { appEvents, groups, names } = await openBrowser('tom')
  const held = names('g1')
  await vi.waitUntil(() => groups.existsCachedGroup('g1')) // events can come first
  appEvents.send('group:clearcache', { groupId: 'g1' }) // many others were opened since
  expect(names('g1')).toEqual(held)

  const path = 'group/v1/g1/member/u4'
  await backend.cause('act', { action: 'call', userId: 'u1', method: 'DELETE', path })
  // Whoever shows events learns from this message that the list of g1 has changed, even though no
  // event was loaded.
  const refreshed = vi.fn<(groups: { groupId: string }[]) => void>()
  appEvents.on('events:refreshed', refreshed)
  // The second argument forces a new request, which the server refuses to somebody who is no
  // longer a member. That refusal is expected, hence the catch; what counts is that the events go
  // with it.
  await groups.getOrLoadGroupWrapper('g1', true).catch(() => undefined)
  expect(names('g1')).toEqual([])
  expect(refreshed).toHaveBeenCalledWith([{ groupId: 'g1' }])
})

// The group is lost while e3 is being loaded, which empties its whole list. Once it is back, e3
// must not be missing because it had been taken for gone.
it('whoever comes back to a group finds all its events again, also the one that was open when it was lost', async () => {
  const { appEvents, events, names } = await openBrowser('tom')
  const held = names('g1')
  // Copied before the removal, since the same restrictions are sent back below to let u4 in again
  // and the backend's own object may have changed by then.
  const { readerRestriction, authorRestriction } = structuredClone(backend.tenant().groups.get('g1')!)
  const change = (method: string, path: string, body?: object) =>
    backend.cause('act', { action: 'call', userId: 'u1', method, path: `group/v1/g1/member/${path}`, body })
  await change('DELETE', 'u4')
  expect(await events.load(group, 'e3')).toBeUndefined()
  await vi.waitFor(() => expect(names('g1')).toEqual([]))
  await change('PUT', 'restriction', { readerRestriction, authorRestriction })
  appEvents.send('group:new', { groupId: 'g1' })
  await vi.waitFor(() => expect(names('g1')).toEqual(held))
})

// Mara creates, publishes, finalizes and removes the poll; tom follows by refreshing, voting and
// answering. Each step needs the one before it, as tom can't vote on a draft that he doesn't see.
it('follows a poll that two people see, from the draft to its end', async () => {
  const mara = await openBrowser('mara')
  const tom = await openBrowser('tom')
  // Next year keeps the dates in the future whenever this runs. Months count from zero, so this is
  // the 3rd of May.
  const date = { year: new Date().getFullYear() + 1, month: 4, day: 3 }
  const options = { yesAsDefaultCreator: true } as NonNullable<EditedEvent['options']>
  // The 9th stands before the 3rd on purpose. Further down the first option is chosen and the 3rd
  // is expected as the selected date, so the options must have been put in order by date.
  const draft: EditedEvent = {
    groupId: 'g1',
    state: 'VOTE',
    name: 'Picnic',
    possibleEventDates: [{ date: { ...date, day: 9 } }, { date }],
    possibleLocations: [{ location: 'Park' }],
    options,
    reminder: {},
  }
  const created = await mara.events.createEvent(draft, group)
  expect(mara.names('g1')).toContain('Picnic')
  // A date without an hour counts as a whole day.
  expect(created.possibleEventDates[0]!.dateInfos).toMatchObject({ isAllDay: true, isSingleDay: true })
  await tom.events.refreshEvents()
  expect(tom.names('g1')).not.toContain('Picnic')

  await mara.events.publishEvent(created, group, { notify: true, message: 'Come!' })
  await tom.events.refreshEvents()
  // Both wrappers are kept and read again after the later steps, which works because the cache
  // updates them in place instead of replacing them.
  const [seen, made] = [tom.find(created.id), mara.find(created.id)]
  expect(seen.needsUsersVote).toBe(true)
  const [option] = seen.event.possibleEventDates
  // The empty last list is a valid vote too: afterwards nothing more is asked of tom.
  await tom.events.vote(group, created.id, [{ id: option!.id! }], [])
  expect(seen).toMatchObject({ needsUsersVote: false, event: { usersAlreadyVoted: expect.arrayContaining(['u4']) } })

  await mara.events.finalize(group, created.id, option!.id!, created.possibleLocations[0]!.id)
  // Mara's cache knows the result from her own call, tom's has to fetch it.
  await tom.events.load(group, created.id)
  for (const wrapper of [seen, made]) expect(wrapper.event).toMatchObject({ state: 'FINALIZED', selectedDate: date })
  // With the end of the poll the question to the user changes from a vote to whether they take
  // part.
  expect(seen).toMatchObject({ needsUsersVote: false, needsUsersParticipationDecision: true })
  await tom.events.saveUserParticipation(group, created.id, { ...joins, additionalParticipants: 2 })
  expect(seen.needsUsersParticipationDecision).toBe(false)

  await mara.events.removeEvent(group, made.event)
  // Loading an event that has been removed doesn't reject: it yields undefined and takes the event
  // out of the list.
  expect(await tom.events.load(group, created.id)).toBeUndefined()
  for (const { names } of [mara, tom]) expect(names('g1')).not.toContain('Picnic')
})

// Until the first load has ended, a missing event may still arrive, so its name is a placeholder.
// Undefined, meaning gone, is allowed only afterwards.
it('takes no event for gone while the first ones are on their way', async () => {
  const answer = await backend.hold('GET /service/event')
  const { subjects } = await backend.openClient('tom', startEvents)
  const nameOf = (eventId: string) => subjects.event!.nameOf('g1', eventId)
  expect(nameOf('e1')).toMatch(/…$/) // in one language or the other
  await answer.release()
  await vi.waitFor(() => expect(nameOf('e1')).toBe('Team evening'))
  expect(nameOf('gone')).toBeUndefined()
})

// A list that was asked for earlier arrives after an answer, a removal and a creation. Taking it
// over as it is could undo all three: overwrite the answer, bring back e8 and drop the new event
// as absent.
it('no late answer brings back what is over', async () => {
  const { events, find, names } = await openBrowser('mara')
  const late = await backend.hold('GET /service/event/v1/group/g1/future')
  const loading = events.getEvents({ group })
  // Only after this is the request certain to be older than the changes that follow.
  await late.asked()
  await events.saveUserParticipation(group, 'e3', {
    ...joins,
    participationState: 'DECLINE' as const,
    personalNote: 'Sorry',
  })
  await events.removeEvent(group, find('e8').event)
  const { id } = await events.createEvent({ ...find('e3').event, name: 'New' }, group)
  await late.release()
  await loading
  expect(find('e3').event.userParticipation).toMatchObject({ participationState: 'DECLINE', personalNote: 'Sorry' })
  expect(names('g1')).not.toContain('Crane training')
  expect(find(id).event.name).toBe('New')
})

// The reverse case: here the answer to tom's own change is the older one. The new place, which
// came with the refresh in between, has to stay, and so does his JOIN.
it('the late answer to an own change undoes nothing that others have done since', async () => {
  const { events, find } = await openBrowser('tom')
  const late = await backend.hold('PUT /service/event/v1/e3')
  const answering = events.saveUserParticipation(group, 'e3', joins)
  await late.asked()
  const changes = { selectedLocation: 'Quay 9' }
  await backend.cause('act', { action: 'saveEvent', userId: 'u1', groupId: 'g1', eventId: 'e3', changes })
  await events.refreshEvents()
  await late.release()
  await answering
  expect(find('e3').event).toMatchObject({ ...changes, userParticipation: { participationState: 'JOIN' } })
})

// The deadline itself still belongs to the time for voting. The clock starts 30 seconds before it;
// after 30,000 ms votes are still awaited, and one millisecond later they are not.
it('a poll waits for votes until the moment of its deadline', async () => {
  const { appEvents, groups, find } = await openBrowser('tom')
  const asks = () => [find('e1').needsUsersVote, groups.getGroupWrapper('g1')!.userHasToVote]
  await expect.poll(asks).toEqual([true, true])
  const now = Date.parse(find('e1').event.reminder.voteTimeLimit!) - 30_000
  vi.useFakeTimers({ now, toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  // A timer set earlier still runs on the real clock. This message, with no group in it, gives the
  // cache an occasion to set one on the faked clock.
  appEvents.send('events:refreshed', [])
  await vi.advanceTimersByTimeAsync(30_000)
  expect(asks()).toEqual([true, true])
  await vi.advanceTimersByTimeAsync(1)
  vi.useRealTimers()
  // No await comes between the return of the real clock and this line, so the values are still
  // those worked out at the deadline.
  expect([...asks(), find('e1').isVoteOver]).toEqual([false, false, true])
  // The server says that this device's clock had been fast. Answers from before are still to come.
  const { serverClock } = await import('@/shell/http/serverClock')
  // Plays an answer whose date lies 60 seconds behind this device's clock, which puts the server's
  // time before the deadline again.
  const hear = () =>
    serverClock.note({ date: new Date(Date.now() - 60_000).toUTCString(), 'cache-control': 'no-store' }, Date.now())
  // Hears the server's time anew on every try, because other answers may set it differently in
  // between, and gives derived values one tick to follow.
  await expect.poll(() => (hear(), nextTick().then(asks))).toEqual([true, true])
})

it.each(['lookAtClock', 'comeBack'] as const)(
  'who has travelled finds events at the time written there: %s',
  async (moment) => {
    // The name of the case picks which of the two registered callbacks is run.
    const { find, [moment]: happens } = await openBrowser('tom')
    vi.stubEnv('TZ', 'America/New_York')
    happens()
    const { selectedDate, selectedDateInfos } = find('e3').event
    // Has to be read before the time zone is put back: getHours() uses the zone that holds at the
    // moment of the call. An event written for 18 o'clock must show 18 in New York, too.
    const hour = selectedDateInfos!.startAsRealDate.getHours()
    vi.unstubAllEnvs()
    expect(hour).toBe(selectedDate!.hour)
  },
)

// An event goes to the archive by the server's time, not by this device's. The wrapper that
// somebody holds has to change along with it.
it('past events move to the archive, also where the clock is fast, and stay the same object for whoever reads them', async () => {
  const { events, find, lookAtClock } = await openBrowser('mara')
  // Past events aren't in the cache until the archive is loaded, so find('e9') would be undefined
  // without this.
  await events.getArchivedEvents({ group })
  const read = find('e3')
  const past = find('e9')
  expect(past.event.archived).toBe(true)
  const eventLoading = await import('./eventLoading')
  const minutes = 13 * 24 * 60
  vi.setSystemTime(Date.now() + minutes * 60_000)
  // 13 days are 18,720 minutes. The first round takes them off the server's clock, the second puts
  // them on.
  for (const ahead of [-minutes, minutes]) {
    await backend.cause('clock', { minutes: ahead }) // at first only this device's clock shows the later day
    // Brings an answer from the server after its clock was moved, so that the look at the clock
    // below has the server's new time to go by.
    await events.load(group, 'e1')
    lookAtClock()
    await eventLoading.settled()
  }
  expect(read.event.archived).toBe(true)
  vi.useRealTimers()
  expect(find('e3')).toBe(read)
  expect(events.getAllUpcomingAndCanceledEventWrappers()).not.toContain(read)
  await events.getArchivedEvents({ group })
  expect([find('e3'), find('e9')]).toEqual([read, past])
})

// Once e3 is over it leaves the list of upcoming events, and its name has to be found in another
// way. An id that the server doesn't know gets a text between dashes instead.
it('news call an event by its name when it is over, and only a deleted one gone', async () => {
  const { events, find, namedEvents, names } = await openBrowser('tom')
  const nameOf = (eventId: string) => namedEvents.nameOf('g1', eventId)
  const name = nameOf('e3')
  await namedEvents.load([{ groupId: 'g1', eventId: 'e3' }])
  await backend.cause('clock', { minutes: 13 * 24 * 60 })
  await events.refreshEvents()
  expect(names('g1')).not.toContain(name)
  await vi.waitFor(() => expect(nameOf('e3')).toBe(name))
  expect(find('e3').event.archived).toBe(true)
  expect(nameOf('deleted')).toMatch(/^- .* -$/) // in one language or the other
})

// The server carries out each step, but its reply doesn't arrive. Trying again, or asking how
// things stand, must neither fail nor tell the members a second time.
it('the steps of an event are taken once, though an answer to each was lost', async () => {
  const { events, find } = await openBrowser('mara')
  const lose = (match: string) => backend.cause('lose', { match })
  const close = () => events.finalize(group, 'e1', 'e1d1', 'e1p1', { notify: true, message: 'See you' })
  await lose('PUT /service/event')
  // With these requests lost as well, the app can't find out whether the event was finalized, so
  // the first try has to reject with status 0.
  await backend.cause('lose', { match: 'GET /service/event/v1/e1/', times: 3 }) // the line stays away for longer
  await expect(close()).rejects.toMatchObject({ status: 0 })
  // The poll is closed on the server by now, and the repeated call must take that for success.
  expect((await close()).event.state).toBe('FINALIZED')

  await lose('PUT /service/event')
  // Here just the reply to the change is lost, so the first call already succeeds.
  expect((await events.cancelEvent(find('e1').event, group, { notify: true, message: 'Rain' })).event.canceled).toBe(
    true,
  )
  await lose('PUT /service/event')
  await events.removeEvent(group, find('e1').event, { notify: true })
  expect(find('e1')).toBeUndefined()
  const told = Array.from(backend.tenant().messages.get('g1')!.values(), ({ content }) => content)
  for (const type of ['EVENT_FINALIZED', 'EVENT_CANCELED', 'EVENT_DELETED'])
    expect(told.filter((line) => line.includes(type) && line.includes('"e1"'))).toHaveLength(1)
})

it.each(['canceled', 'archived'] as const)(
  'whoever changes an event that is %s by now reads so, not to try again',
  async (state) => {
    const { find } = await openBrowser('mara')
    const { sendEvent } = await import('../edit/sendEvent')
    const { ZvPopupService } = await import('@/ui/modal/ZvPopupService')
    const { t } = await import('@/shell/languages/texts')
    const told = vi.spyOn(ZvPopupService, 'alert')
    // Copied before the server's event changes: mara edits what her device still takes for a valid
    // event.
    const edited = { ...find('e3').event, name: 'Harbour day' }
    const stored = findEvent(backend.tenant(), 'e3')!
    stored[state] = true
    touchEvent(backend.tenant(), stored)
    expect(await sendEvent(group, edited)).toEqual({})
    const texts = [t('common.popup.title.not_possible_anymore'), t('events.notification.body.not_possible_anymore')]
    // Exactly one popup with exactly these two texts, so a general message about a failure beside
    // it would be noticed.
    expect(told.mock.calls).toEqual([texts])
  },
)

// The refresh resolves although it failed; its state alone tells. Tom's old list stays, and the
// failure must not count as having fetched the cancellation, or the next refresh would skip it.
it('a failed load tells by its state, and what it missed comes with the next one', async () => {
  const [mara, tom] = [await openBrowser('mara'), await openBrowser('tom')]
  const state = () => tom.events.getEventsMetaData().eventsLoadingState
  await mara.events.cancelEvent(mara.find('e3').event, group)
  await backend.cause('fail', { status: 500, match: 'GET /service/event' })
  await tom.events.refreshEvents()
  expect([state(), tom.find('e3').event.canceled]).toEqual(['error_refreshing', false])
  await tom.events.refreshEvents()
  expect([state(), tom.find('e3').event.canceled]).toEqual(['loaded', true])
})

it('asks for nothing once the session has ended: the refusal would close the way back in', async () => {
  const tom = await openBrowser('tom')
  const { UserService } = await import('@/shell/session/UserService')
  await UserService.signOut()
  // Set after signing out, so that only what the refresh sends is counted.
  const told = vi.spyOn(tom.appEvents, 'send')
  await tom.events.refreshEvents()
  expect(told).not.toHaveBeenCalled()
})

type Service = NonNullable<typeof deviceCalendar.service>

// Saving waits until the user has picked a calendar, and the event can change or vanish meanwhile.
// The finished entry has to match the event as it is then, or be deleted again.
it('an event that changes or goes while its user chooses a calendar does so there, too', async () => {
  const { events, calendar, find } = await openBrowser('mara')
  // Holds the resolver of the latest createOrModifyEntry call, so that the test decides when the
  // user has chosen. Another call replaces it.
  let choose = (_entryId: string) => {}
  const service = {
    createOrModifyEntry: vi.fn<Service['createOrModifyEntry']>(() => new Promise((answer) => (choose = answer))),
    deleteEntry: vi.fn<Service['deleteEntry']>(),
    findEntry: vi.fn<Service['findEntry']>(),
  }
  calendar.service = service as unknown as Service
  const { createUpdateOrDeleteCalendarEntry: save } = events
  // Not awaited: the promise stays open until choose() is called.
  const saved = save(find('e11'))
  await events.updateEvent({ ...find('e11').event, name: 'Swimming' }, group)
  choose('c1')
  // The second call must have been made before choosing again. Earlier, choose would still belong
  // to the first promise, which is already settled, and saving would never end.
  await vi.waitFor(() => expect(service.createOrModifyEntry).toHaveBeenCalledTimes(2))
  choose('c1')
  expect(await saved).toBe(true)
  expect(service.createOrModifyEntry.mock.lastCall).toMatchObject([{ name: 'Swimming' }, 'c1', {}])

  const savedToo = save(find('e3'))
  await events.removeEvent(group, find('e3').event)
  choose('c2')
  // False, as no entry is left: the one just made as c2 is deleted right away.
  expect(await savedToo).toBe(false)
  expect(service.deleteEntry).toHaveBeenCalledWith('e3', expect.anything(), 'c2')
})

it('the entry in the calendar of the device follows its event', async () => {
  const { events, calendar, find } = await openBrowser('mara')
  const service = {
    createOrModifyEntry: vi.fn<Service['createOrModifyEntry']>().mockResolvedValue('c1'),
    deleteEntry: vi.fn<Service['deleteEntry']>().mockResolvedValue(undefined),
    findEntry: vi.fn<Service['findEntry']>().mockResolvedValue('c1'),
  }
  calendar.service = service as unknown as Service
  const wrapper = find('e11')
  // Kept from before the move to 8 o'clock, because the service is given the old period along with
  // the new one.
  const { startAsRealDate: before } = wrapper.event.selectedDateInfos!
  const { zvStorage } = await import('@/shell/storage/zvStorage')
  const stored = vi.spyOn(zvStorage, 'changed')
  expect(await events.createUpdateOrDeleteCalendarEntry(wrapper)).toBe(true)
  expect(stored).toHaveBeenCalledWith('cachedEventsMap') // with the entry, which the next run has to know
  await events.saveUserParticipation(group, 'e11', joins)
  expect(service.createOrModifyEntry).toHaveBeenCalledOnce() // else notes of the user would be gone with each answer
  const selectedDate = { ...wrapper.event.selectedDate!, hour: 8 }
  await events.updateEvent({ ...wrapper.event, selectedDate }, group)
  const [event, entryId, period] = service.createOrModifyEntry.mock.lastCall!
  // The new start, the entry known from the first save and the old start: the existing entry is
  // changed, not a second one made.
  expect([event.start.getHours(), entryId, period!.start]).toEqual([8, 'c1', before])
  await events.cancelEvent(wrapper.event, group)
  // A canceled event keeps its entry under a changed name; only removal deletes it.
  expect(service.createOrModifyEntry.mock.lastCall![0].name).toMatch(/^(Canceled|Abgesagt): Workshop/)
  await events.removeEvent(group, wrapper.event)
  expect(service.deleteEntry).toHaveBeenCalledWith('e11', expect.objectContaining({ start: event.start }), 'c1')

  // Whoever taps the notice of a deleted event opens its group, whose list comes before all other changes.
  const { event: deleted } = find('e3')
  const trash = { method: 'PUT', path: 'event/v1/e3/group/g1/trash', body: { markedAsTrash: true } }
  await backend.cause('act', { action: 'call', userId: 'u1', ...trash })
  const longAgo = findEvent(backend.tenant(), 'e10')!
  // e10 is long past and was never held by this device. Its deletion arrives among the changes as
  // well, but the calendar must not be searched for it.
  touchEvent(backend.tenant(), Object.assign(longAgo, { archived: false, markedAsTrash: true }))
  await events.getEvents({ group })
  await events.refreshEvents()
  const { startAsRealDate: start } = deleted.selectedDateInfos!
  await vi.waitFor(() =>
    expect(service.deleteEntry).toHaveBeenCalledWith('e3', expect.objectContaining({ start }), 'c1'),
  )
  expect(service.findEntry.mock.calls.map(([id]) => id)).not.toContain('e10') // the first load brings hundreds of them
})

// The first attempt is refused with 503, so the answer is kept and tried again later. By then the
// event is in the trash, and the user has to hear that the answer came to nothing.
it('tells people that their answer waited for an event that has gone meanwhile', async () => {
  const { find, answerSending, termsOf, popups } = await openBrowser('tom')
  await backend.cause('fail', { status: 503, match: 'PUT /service/event', times: 1 })
  const participation = { participationState: 'JOIN', personalNote: '', additionalParticipants: 0 } as const
  // Read now, because the event is gone from the cache by the time the popup has to name it.
  const { name } = find('e2').event
  expect(await answerSending.send('g1', 'e2', { seen: termsOf(find('e2').event), participation })).toBeUndefined()
  findEvent(backend.tenant(), 'e2')!.markedAsTrash = true
  // Nothing here triggers the next attempt; the long limit leaves the app time to make it by
  // itself.
  await vi.waitFor(() => expect(popups).toHaveLength(1), 10_000)
  expect(popups[0]!.body).toContain(name)
})

it('says that a poll is closed, not that its event is canceled, to whoever has voted without a line', async () => {
  const { find, answerSending, popups } = await openBrowser('tom')
  const { choicesIn } = await import('./answerSending')
  await backend.cause('fail', { status: 503, match: 'PUT /service/event', times: 1 })
  const { event } = find('e1')
  // The choices as the user saw them go along with the votes, so a later attempt can tell whether
  // the poll has changed since.
  await answerSending.send('g1', 'e1', { seen: choicesIn(event), votes: { [event.possibleEventDates[0]!.id!]: true } })
  const poll = findEvent(backend.tenant(), 'e1')!
  touchEvent(
    backend.tenant(),
    Object.assign(poll, { state: 'FINALIZED', selectedDate: event.possibleEventDates[0]!.date }),
  )
  await vi.waitFor(() => expect(popups).toHaveLength(1), 10_000)
  // Matched from start to end, so a text about a canceled event can't pass.
  expect(popups[0]!.body).toMatch(/^Voting on .+ has ended\.$/)
})

// An answer is first held back because the event has changed, then dropped because the event is
// canceled. Only the second is told in a popup.
it('no answer stays marked as refused when nobody can answer any more', async () => {
  const { events, find, answerSending, termsOf, popups } = await openBrowser('tom')
  const { unsentAnswers } = await import('./unsentAnswers')
  await backend.cause('fail', { status: 503, match: 'PUT /service/event', times: 1 })
  await answerSending.send('g1', 'e2', { seen: termsOf(find('e2').event), participation: joins })
  const event = findEvent(backend.tenant(), 'e2')!
  // The user agreed to the event without this price of 30 euros, so the waiting answer is marked
  // as failed instead of being sent.
  touchEvent(backend.tenant(), Object.assign(event, { price: { amount: 30, currency: 'EUR' } }))
  await vi.waitFor(() => expect(unsentAnswers.find('e2')).toMatchObject({ hasFailed: true }), 10_000)
  expect(popups).toEqual([])
  touchEvent(backend.tenant(), Object.assign(event, { canceled: true }))
  await events.refreshEvents()
  // An answer left here would keep asking the user for a decision that is no longer possible.
  expect(unsentAnswers.all()).toEqual([])
  expect(popups).toHaveLength(1)
})
