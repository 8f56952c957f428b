/*
 * Runs the real list service on made-up histories, with the calls of BadgeCacheService replaced by
 * spies. A test sets the next answer, lets the service load it and reads the outcome through the
 * service's getters; the last one counts rows in the mounted component instead. The service keeps
 * a single state for the whole module, so each test begins with `startOver` and with spies whose
 * calls are forgotten.
 */
import { shallowMount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { createNews } from '@/shell/News'
import { subjects } from '@/shell/subjects'
import type { NotificationHistory, NotificationHistoryEntry } from '@/shell/Badge'
import { BadgeCacheService } from '../badge/BadgeCacheService'
import MyNotifications from './MyNotifications.vue'
import { NotificationListService as list } from './NotificationListService'
import { later } from '@/testing/later'

const SEEN_AT = Date.parse('2026-01-02T12:00:00Z')

/** The first `news` came after the list was last seen; those at `unseen` were not read. */
function history(count: number, { news = 0, unseen = [] as number[] } = {}): NotificationHistory {
  // Entries lie a second apart, newest first, and half a second off SEEN_AT: with `news` = 3, m2
  // comes 0.5 s after it and m3 0.5 s before. This avoids a tie, which the service would count as
  // new.
  const badges = Array.from({ length: count }, (_, index) => ({
    id: `m${index}`,
    topType: 'group',
    topId: 'g1',
    type: 'messageNew',
    createdAt: new Date(SEEN_AT + (news - index - 0.5) * 1000).toISOString(),
    seen: !unseen.includes(index),
  })) as NotificationHistoryEntry[]
  return { lastDisplay: new Date(SEEN_AT).toISOString(), badges }
}

const load = vi.spyOn(BadgeCacheService, 'loadBadgeHistoryForUser')
const setSeen = vi.spyOn(BadgeCacheService, 'setHistorySeenDate')
const ids = () => list.notificationList()?.map(({ id }) => id)

// The list drops entries of which no started news can tell, so the two types used below are
// registered here.
createNews({
  texts: { messageNew: 'new_member', templateFormCancel: 'new_member' },
  names: () => ({}),
  icon: () => '',
  open: () => undefined,
}).start()
beforeEach(() => {
  vi.clearAllMocks()
  // The service chains `catch` onto this call, so it has to return a promise.
  setSeen.mockResolvedValue(undefined)
  list.startOver()
})

test('twenty entries, then all; something new shortens the list again', async () => {
  load.mockResolvedValue(history(25))
  await list.refresh()
  expect([ids()?.length, list.moreNotificationsAvailable()]).toEqual([20, true])
  await list.showMore()
  expect([ids()?.length, list.moreNotificationsAvailable()]).toEqual([25, false])
  // No load is running and the menu isn't open, so `refresh` takes back `showAll` and 25 become
  // 20.
  await list.refresh()
  expect(ids()?.length).toBe(20)
})

test('unread entries are found behind the first twenty, and stay chosen when something new comes', async () => {
  load.mockResolvedValue(history(40, { unseen: [3, 30, 39] }))
  await list.refresh()
  await list.toggleShowOnlySeen()
  // The filter comes before the cut to twenty; the other way round only m3 would be left.
  expect(ids()).toEqual(['m3', 'm30', 'm39'])
  await list.refresh()
  expect(ids()).toEqual(['m3', 'm30', 'm39'])
  load.mockResolvedValue(history(40))
  await list.refresh()
  expect([ids(), list.unreadExists()]).toEqual([[], false])
})

test.each([
  [{ news: 0 }, undefined],
  [{ news: 3 }, 3],
  [{ news: 5 }, -1],
])('of five entries with %o the first old one is at %s', async (options, place) => {
  load.mockResolvedValue(history(5, options))
  await list.refresh()
  expect(list.firstOld()).toBe(place)
  // By now the server knows that the list was seen; for this frame the news stay news.
  load.mockResolvedValue({ ...history(5, options), lastDisplay: new Date(SEEN_AT + 1e6).toISOString() })
  await list.refresh()
  // `lastDisplay` is kept from the first answer. With the date 1,000 seconds later no entry would
  // be new, and the place would be undefined in each case.
  expect(list.firstOld()).toBe(place)
})

test('what was looked at stays new for whoever looks again soon, and not on the next day', async () => {
  // With only Date faked, promises and real timers go on while the clock is moved by hand.
  vi.useFakeTimers({ now: SEEN_AT + 10_000, toFake: ['Date'] })
  load.mockResolvedValue(history(5, { news: 3 }))
  await list.refresh()
  list.openedOrClosed(true)
  list.openedOrClosed(false)
  vi.advanceTimersByTime(60_000)
  list.openedOrClosed(true)
  expect(list.firstOld()).toBe(3)
  list.openedOrClosed(false)
  vi.advanceTimersByTime(24 * 3_600_000)
  list.openedOrClosed(true)
  // A day is longer than STAYS_NEW, so `lastDisplay` moves to the last closing, 70 s after
  // SEEN_AT. The newest entry came 2.5 s after SEEN_AT and is old now.
  expect(list.firstOld()).toBeUndefined()
  vi.useRealTimers()
})

test('one load at a time, and another after news; the earlier answer shows until the new one is there', async () => {
  const answer = later<NotificationHistory>()
  load.mockImplementation((showEarlier) => {
    showEarlier?.(history(2))
    return answer.promise
  })
  const loads = [list.refresh(), list.showMore(), list.refresh()]
  expect(ids()?.length).toBe(2)
  answer.resolve(history(25))
  await Promise.all(loads)
  // `showMore` joins the running load and the second `refresh` asks for one after it: three calls,
  // two loads, each telling the server once. That `refresh` finds a load running and leaves
  // `showAll` alone, so 25 show.
  expect([load.mock.calls.length, ids()?.length, setSeen.mock.calls.length]).toEqual([2, 25, 2])
})

test.each([
  ['a failure', () => load.mockRejectedValueOnce({ status: 500 })],
  ['an answer without a list', () => load.mockResolvedValueOnce({})],
])('%s leaves the list and does not count as seen', async (_name, spoil) => {
  const log = vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  spoil()
  await list.refresh()
  expect([ids(), list.hasFailed()]).toEqual([undefined, true])
  load.mockResolvedValue(history(3))
  await list.refresh()
  spoil()
  await list.refresh()
  // The three entries stay from the good load in the middle, the one that counts as seen; the two
  // spoilt ones are logged.
  expect([ids()?.length, setSeen.mock.calls.length, log.mock.calls.length]).toEqual([3, 1, 2])
})

test('marking all as read only reports success when the server has done it', async () => {
  const success = vi.spyOn(NotificationFactory, 'success').mockReturnValue()
  const failure = vi.spyOn(NotificationFactory, 'unexpectedError').mockReturnValue(undefined)
  load.mockResolvedValue(history(1))
  const reset = vi.spyOn(BadgeCacheService, 'resetAllBadges').mockRejectedValueOnce({ status: 500 })
  await list.markAllAsRead()
  expect([success.mock.calls.length, failure.mock.calls.length]).toEqual([0, 1])
  reset.mockResolvedValueOnce(undefined)
  await list.markAllAsRead()
  // One load in total: the failed attempt doesn't refresh the list.
  expect([success.mock.calls.length, load.mock.calls.length]).toEqual([1, 1])
})

test('a form that the user has lost is noticed, so that its notices are loaded anew', async () => {
  const template = ref<{ name: string; type: 'form' } | undefined>({ name: 'Equipment', type: 'form' })
  subjects.form = { templateOf: () => template.value } as never
  const { badges } = history(2)
  load.mockResolvedValue({
    badges: badges!.map((entry) => ({ ...entry, topType: 'form', type: 'templateFormCancel' })),
  })
  await list.refresh()
  expect(list.countWithoutPlace()).toBe(0)
  template.value = undefined
  // The count is taken anew at each call, so the loss shows without another load.
  expect(list.countWithoutPlace()).toBe(2)
})

test('who joins two groups at one moment stands there once for each, whatever comes and goes around it', async () => {
  const [first, ...others] = history(10).badges!
  // The two share id and date and differ in `topId`, so the id alone can't tell their rows apart.
  const joined = ['g1', 'g2'].map((topId) => ({ ...first!, topId }))
  const shown = shallowMount(MyNotifications, { global: { plugins: [[Quasar, {}]] } })
  for (let at = 4; at > 0; at--) {
    // The pair moves from second to fifth place while the length stays the same: 5 − `at` entries
    // before it, the 2 and `at` behind make 7. Rows with equal keys could get lost or be left over
    // in such moves.
    load.mockResolvedValue({ badges: [...others.slice(at, 5), ...joined, ...others.slice(5, 5 + at)] })
    await list.refresh()
    await nextTick()
    expect(shown.findAll('li')).toHaveLength(7)
  }
  shown.unmount()
})
