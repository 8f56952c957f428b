// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { effectScope, nextTick } from 'vue'
import { expect, it, onTestFinished, vi } from 'vitest'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { EventCacheService } from '../data/EventCacheService'
import { EventDataService } from '../data/EventDataService'
import { useEventShowController } from './EventShowController'

/**
 * Holds the callback that the controller registered last. Calling it plays the user's return to
 * the app, without any real pause.
 */
let comeBack: () => unknown
vi.mock('@/shell/update/refreshWhileShown', () => ({
  useResumeWhileShown: (_key: string, resumed: () => unknown) => void (comeBack = resumed),
}))

const backend = useBackend(() => {
  GroupCacheService.start()
  EventCacheService.start()
})

it('a past event that only a search has found stays open, and asks the server once', async () => {
  await backend.signInHere('tom')
  const groupWrapper = await vi.waitUntil(() => GroupCacheService.getGroupWrapper('g1'))
  await vi.waitUntil(() => EventCacheService.getEventWrapper('g1', 'e3'))
  // Loaded past the lists of the cache, as a search does it, so the controller starts with isHeld
  // false.
  const eventWrapper = EventCacheService.initEventComplete(await EventDataService.load('g1', 'e10'))
  // The spy comes after the load above, so that it counts just those of the controller.
  const load = vi.spyOn(EventDataService, 'load')
  const closeModal = vi.fn<() => void>()
  const scope = effectScope()
  scope.run(() => useEventShowController({ groupWrapper, eventWrapper }, closeModal))
  await vi.waitUntil(() => load.mock.settledResults[0]?.type === 'fulfilled')
  // An event that was never held must not be loaded again whenever a refreshed list lacks it. The
  // one expected call is the load that the controller makes on opening.
  for (let times = 0; times < 3; times++) await EventCacheService.refreshEvents()
  expect([load.mock.calls.length, closeModal.mock.calls.length]).toEqual([1, 0])
  scope.stop()
})

it('the documents of an event that nobody has opened yet are there at once', async () => {
  await backend.signInHere('tom')
  const groupWrapper = await vi.waitUntil(() => GroupCacheService.getGroupWrapper('g3'))
  const eventWrapper = await vi.waitUntil(() => EventCacheService.getEventWrapper('g3', 'e13'))
  // This promise never settles and the delayed callback never runs, so the documents can only come
  // from the immediate watcher.
  vi.spyOn(ZvUpdateService, 'callWithDelayAndLowPrio').mockReturnValue(new Promise(() => {})) // the later refresh
  const scope = effectScope()
  scope.run(() => useEventShowController({ groupWrapper, eventWrapper }, vi.fn<() => void>()))
  await vi.waitFor(() => expect(eventWrapper.eventDocuments).toHaveLength(1))
  scope.stop()
})

// For an event that isn't archived only present members count, so u2 is missing at e3. For the
// archived e10 the controller adds the leavers to the members, so u2 is still listed.
it.each([
  ['is not counted among those who come', 'e3', ['u1']],
  ['still was at a past event', 'e10', ['u1', 'u2', 'u3', 'u4', 'u5']],
])('somebody who has left the group since it was loaded %s', async (_what, eventId, expected) => {
  await backend.signInHere('tom')
  const groupWrapper = await vi.waitUntil(() => GroupCacheService.getGroupWrapper('g1'))
  const eventWrapper = EventCacheService.initEventComplete(await EventDataService.load('g1', eventId))
  // Sent straight to the backend with the token of jonas, after tom's group has been loaded and
  // before the controller asks for the members.
  await backend.ask('/service/group/v1/g1/member/u2', { method: 'DELETE', token: await backend.signIn('jonas') })
  const scope = effectScope()
  const show = scope.run(() => useEventShowController({ groupWrapper, eventWrapper }, vi.fn<() => void>()))!
  // Undefined until the members have loaded, which is why the expectation polls. Sorting keeps the
  // order of the answers out of the comparison.
  const coming = () => show.participants.value?.JOIN.map(({ userId }) => userId).toSorted()
  await expect.poll(coming).toEqual(expected)
  scope.stop()
})

it('a vote waits for members who are still to register, and not for those locked out', async () => {
  await backend.signInHere('tom')
  const groupWrapper = await vi.waitUntil(() => GroupCacheService.getGroupWrapper('g1'))
  const eventWrapper = await vi.waitUntil(() => EventCacheService.getEventWrapper('g1', 'e1'))
  // The first two count, as being invited is no obstacle. The last two don't: enabled: false
  // outweighs isInvited. That leaves 2 of 4.
  const people = [{}, { isInvited: true }, { enabled: false }, { isInvited: true, enabled: false }]
  const members = people.map((smallProfile, id) => ({ userId: `x${id}`, smallProfile }))
  const load = vi.spyOn(GroupCacheService, 'loadAllGroupMembers').mockResolvedValue(members as never)
  // Restores the real loading even when an expectation fails, since the later tests need the
  // members of the backend.
  onTestFinished(() => load.mockRestore())
  const scope = effectScope()
  const show = scope.run(() => useEventShowController({ groupWrapper, eventWrapper }, vi.fn<() => void>()))!
  await expect.poll(() => show.electorateCount.value).toBe(2)
  scope.stop()
})

it('who comes is told as soon as the line is back', async () => {
  await backend.signInHere('tom')
  const groupWrapper = await vi.waitUntil(() => GroupCacheService.getGroupWrapper('g1'))
  const eventWrapper = await vi.waitUntil(() => EventCacheService.getEventWrapper('g1', 'e3'))
  // Only the first call fails, so the attempt after the return reaches the real method.
  const load = vi.spyOn(GroupCacheService, 'loadAllGroupMembers').mockRejectedValueOnce(new Error('No line'))
  const scope = effectScope()
  const show = scope.run(() => useEventShowController({ groupWrapper, eventWrapper }, vi.fn<() => void>()))!
  // The failure has to be there first: the resume callback loads again because members are still
  // absent.
  await vi.waitUntil(() => load.mock.settledResults[0]?.type === 'rejected')
  comeBack()
  await vi.waitFor(() => expect(show.participants.value).toBeDefined())
  scope.stop()
})

it('an event that opens or changes while its user is away is seen on the way back', async () => {
  await backend.signInHere('tom')
  const groupWrapper = await vi.waitUntil(() => GroupCacheService.getGroupWrapper('g1'))
  const eventWrapper = await vi.waitUntil(() => EventCacheService.getEventWrapper('g1', 'e3'))
  // The replacement does nothing, so resetting leaves the badges alone and they change only
  // through the helper below.
  const see = vi.spyOn(BadgeCacheService, 'resetBadgeGroupEventBadgeForOneEvent').mockReturnValue()
  // Must be set before the controller starts, since it marks the event as seen during its setup
  // unless the app is paused.
  const isPaused = vi.spyOn(ZvUpdateService, 'isPaused').mockReturnValue(true)
  const scope = effectScope()
  scope.run(() => useEventShowController({ groupWrapper, eventWrapper }, vi.fn<() => void>()))
  // Replaces the whole badges object and then waits a tick, so that the watcher on the news has
  // run before the next expectation.
  const change = (eventUpdatedFinalizedList: { id: string }[]) => {
    groupWrapper.badges = { ...groupWrapper.badges, eventUpdatedFinalizedList } as GroupWrapper['badges']
    return nextTick()
  }
  await change([{ id: 'e3' }])
  expect(see).not.toHaveBeenCalled()
  isPaused.mockReturnValue(false)
  comeBack()
  expect(see).toHaveBeenCalledTimes(1)
  // The watcher reacts to a change between news and no news. Without emptying the list in between,
  // the second entry for e3 would change nothing and the count would stay at 1.
  await change([])
  await change([{ id: 'e3' }])
  expect(see).toHaveBeenCalledTimes(2)
  scope.stop()
})

it('an event that has passed since it was loaded stays open, and one that ends meanwhile closes', async () => {
  await backend.signInHere('tom')
  const groupWrapper = await vi.waitUntil(() => GroupCacheService.getGroupWrapper('g1'))
  const eventWrapper = await vi.waitUntil(() => EventCacheService.getEventWrapper('g1', 'e3'))
  // A copy with its end in 1970 and no other change: the controller has to see from the date alone
  // that the event was over when it was opened.
  const over = { ...eventWrapper, event: { ...eventWrapper.event, latestDate: new Date(0).toISOString() } }
  await backend.cause('clock', { minutes: 11 * 24 * 60 }) // it is on the Tuesday after 4 to 10 days
  // Both controllers show e3 and differ only in what they knew at the start. Each has its own
  // closeModal, with the past copy at index 0 and the untouched wrapper at index 1.
  const closings = [over, eventWrapper].map((each) => {
    const closeModal = vi.fn<() => void>()
    const scope = effectScope()
    scope.run(() => useEventShowController({ groupWrapper, eventWrapper: each }, closeModal))
    onTestFinished(() => scope.stop())
    return closeModal
  })
  // The second dialog closes once the news of the end has arrived. Another refresh then gives the
  // first one a further occasion to close, which it must not take.
  await vi.waitFor(() => expect(closings[1]).toHaveBeenCalled())
  await EventCacheService.refreshEvents()
  expect(closings[0]).not.toHaveBeenCalled()
})
