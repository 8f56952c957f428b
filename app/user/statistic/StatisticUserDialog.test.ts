/*
 * Checks what the dialog shows of those who have opened something and those who haven't; the first
 * test works on its controller without mounting anything. The two spies on UserCacheService are
 * shared, so names and audience come from the tests, and they are set anew before each one. The
 * other tests mount the dialog through open, which waits for the first loads, then click and
 * compare the text of tabs and rows. isPrinting belongs to the whole app: a test that turns it on
 * has to turn it off again.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { isPrinting } from '@/ui/utilities/printing'
import type { SmallProfile, UserWrapper } from '../data/User'
import { UserCacheService } from '../data/UserCacheService'
import StatisticUserDialog from './StatisticUserDialog.vue'
import {
  useStatisticUserDialogController,
  type ReadStatisticEntry,
  type StatisticUserDialogParameters,
} from './StatisticUserDialogController'
import { later } from '@/testing/later'

/**
 * The sort name is the id itself, so the expected order of the rows can be read off the ids.
 */
const profile = (userId: string) =>
  ({ userId, userDisplayName: `Name ${userId}`, userSortName: userId }) as SmallProfile
const visible = (...ids: string[]) => ids.map((userId) => ({ userId, smallProfile: profile(userId) }))
const getUser = vi.spyOn(UserCacheService, 'getUser')
const loadUserVisibility = vi.spyOn(UserCacheService, 'loadUserVisibility')

beforeEach(async () => {
  await ZvLanguageService.setLanguage('en')
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  getUser.mockReset().mockImplementation(async (id) => ({ smallProfile: profile(String(id)) }) as UserWrapper)
  // No answer is set here: a test that passes optionalAllUserIds has to say who the audience is.
  // Without those ids the controller doesn't ask.
  loadUserVisibility.mockReset()
})
afterEach(() => vi.unstubAllGlobals())

const documentTexts = {
  headerTranslationKey: 'statistics.label.opened_by',
  doneTranslationKey: 'common.label.opened',
  notDoneTranslationKey: 'common.label.not_opened',
  notDoneYetTranslationKey: 'statistics.label.not_opened_yet_by',
  showTopButtonBar: true,
} as const
async function open(parameters: Partial<StatisticUserDialogParameters>) {
  // The given parameters come last and win over the document's texts and the empty list of users.
  const props = { parameters: { users: [], ...documentTexts, ...parameters } }
  const wrapper = mount(StatisticUserDialog, { props, global: { plugins: [Quasar] } })
  // The controller starts loading during setup. This lets the answers arrive that are ready, while
  // a promise that a test holds back stays open.
  await flushPromises()
  return wrapper
}

test('a long list begins with those whose names come first, and goes on with its reader', async () => {
  const names = vi.spyOn(UserCacheService, 'preloadUsers').mockResolvedValue()
  // Nobody is known until preloadUsers has been called, as with a cache that is still empty.
  // Sorting before that call would have no names to go by.
  const known = vi
    .spyOn(UserCacheService, 'findKnownUser')
    .mockImplementation((id) => (names.mock.calls.length ? ({ smallProfile: profile(id) } as UserWrapper) : undefined))
  // The ids run from u100 to u199, all of the same length, so that their order as text is also
  // their order as numbers.
  const ids = Array.from({ length: 100 }, (_, index) => `u${100 + index}`)
  // Handed over backwards: an unsorted first page would show u199 to u159 in place of u100 to
  // u140.
  const users = ids.toReversed().map((userId) => ({ userId }))
  const list = useStatisticUserDialogController({ users, headerTranslationKey: 'statistics.label.opened_by' })
  const shown = () => list.usersInList.value.map(({ smallProfile }) => smallProfile?.userId)
  // Polled, because the controller puts the sorted list in place only after it has awaited the
  // names. 41 is its FIRST_PAGE.
  await expect.poll(shown).toEqual(ids.slice(0, 41))
  expect([list.allUsersCount.value, list.moreAvailable.value]).toEqual([100, true])
  // Paper gets the whole list, but the extent stays at 'first', so the screen is back at 41 rows
  // afterwards.
  isPrinting.value = true
  expect(shown()).toEqual(ids)
  isPrinting.value = false
  expect(shown()).toHaveLength(41)
  list.showMore()
  expect([shown(), list.moreAvailable.value]).toEqual([ids, false])
  // One request fetches all 100 names. getUser stays unused since each profile is already known by
  // the time the rows load theirs.
  expect([names.mock.calls.length, getUser.mock.calls.length]).toEqual([1, 0])
  // beforeEach knows nothing of these two spies, so the test puts the real methods back itself.
  for (const mock of [names, known]) mock.mockRestore()
})

test('nobody is said to have opened a document while that is not known', async () => {
  const answer = later<never>()
  loadUserVisibility.mockReturnValueOnce(answer.promise)
  vi.spyOn(console, 'error').mockReturnValue()
  const wrapper = await open({ users: [{ userId: 'a' }], optionalAllUserIds: ['a', 'b'] })
  const [, missing] = wrapper.findAll('.q-tab')
  await missing!.trigger('click')
  // While the audience loads, the list of missing users is as empty as when everybody has opened
  // the document. Only audienceState tells the two apart.
  expect(wrapper.text()).not.toContain('opened by everyone')
  answer.reject(new Error('offline'))
  await flushPromises()
  expect(wrapper.text()).toContain('Loading error')
  expect(wrapper.text()).not.toContain('opened by everyone')

  loadUserVisibility.mockResolvedValueOnce(visible('a', 'b'))
  // The button in the error message asks for the audience again and gets the second answer. Of a
  // and b only b isn't among the users, hence the 1.
  await wrapper.get('[role="alert"] button').trigger('click')
  await flushPromises()
  expect(missing!.text()).toBe('Not opened (1)')
  expect(wrapper.text()).toContain('Name b')
})

test('who is still to register stands at the end and counts like the others; who is locked out counts only once they are done', async () => {
  const [a, b, c, d] = visible('a', 'b', 'c', 'd')
  a!.smallProfile.isInvited = true
  // The mock hands out these same objects, so the changes to the profiles reach the dialog.
  for (const lockedOut of [b!, d!]) lockedOut.smallProfile.enabled = false
  loadUserVisibility.mockResolvedValue([a!, b!, c!, d!])
  const wrapper = await open({ users: [{ userId: 'b' }], optionalAllUserIds: ['a', 'b', 'c', 'd'] })
  const [done, missing] = wrapper.findAll('.q-tab')
  // b is locked out but has opened the document and counts. Of the missing a, c and d, the
  // locked-out d is left out, which makes 2.
  expect([done!.text(), missing!.text()]).toEqual(['Opened (1)', 'Not opened (2)'])
  await missing!.trigger('click')
  // Two texts stand side by side without a space: the count 2, then "1 of them not registered
  // yet", which is a.
  expect(wrapper.get('.zv-statistic__count').text()).toBe('Not opened yet: 21 of them not registered yet')
  // c comes first as the only one who can sign in; a and d follow by name. d has a row although it
  // isn't counted.
  expect(wrapper.findAll('.zv-row__title').map((title) => title.text())).toEqual(['Name c', 'Name a', 'Name d'])
})

test('the owner marks a document as opened for others, and takes it back', async () => {
  loadUserVisibility.mockResolvedValue(visible('a', 'b'))
  // The answer is the whole new list, not just the change. b's entry was set by a and gets the
  // remark about the admin; a's own entry doesn't, so the remark appears once.
  const putAsRead = vi.fn<(userId: string) => Promise<ReadStatisticEntry[]>>(async (userId) => [
    { userId: 'a', byUserId: 'a' },
    { userId, byUserId: 'a' },
  ])
  const putAsUnread = async () => [{ userId: 'a' }]
  const wrapper = await open({
    users: [{ userId: 'a' }],
    allowOverwriteReads: true,
    optionalAllUserIds: ['a', 'b'],
    putAsRead,
    putAsUnread,
  })
  const [done, missing] = wrapper.findAll('.q-tab')
  await missing!.trigger('click')
  await wrapper.get('[aria-label="Opened: Name b"]').trigger('click')
  await flushPromises()
  expect(putAsRead).toHaveBeenCalledWith('b')
  // With a and b both in the list nobody of the audience is missing, and this time the audience
  // has been loaded.
  expect(wrapper.text()).toContain('Document opened by everyone')

  await done!.trigger('click')
  expect(wrapper.text().match(/triggered by admin/g)).toHaveLength(1)
  await wrapper.get('[aria-label="Not opened: Name b"]').trigger('click')
  await flushPromises()
  expect(wrapper.text()).not.toContain('Name b')
})

test('whoever opens the document while its list is open comes to it, and paper says which document it is', async () => {
  // The spy lets the real method run and only keeps its arguments, so that the callback can be
  // called below without waiting for the interval.
  const onInterval = vi.spyOn(ZvUpdateService, 'onInterval')
  loadUserVisibility.mockResolvedValue(visible('a', 'b'))
  const readers = [{ userId: 'a' }]
  // Reads the array at each call, so a reader who is pushed later is in the next answer.
  const refresh = async () => [...readers]
  const wrapper = await open({ users: [], about: 'Fire alarm', refresh, optionalAllUserIds: ['a', 'b'] })
  const tabs = () => wrapper.findAll('.q-tab').map((tab) => tab.text())
  // users was empty: a comes from the refresh that the controller makes on opening.
  expect(tabs()).toEqual(['Opened (1)', 'Not opened (1)'])
  readers.push({ userId: 'b' })
  onInterval.mock.lastCall![1]()
  await flushPromises()
  expect(tabs()).toEqual(['Opened (2)', 'Not opened (0)'])

  // What the list is about is left out on the screen and appears only once isPrinting is set.
  expect(wrapper.text()).not.toContain('Fire alarm')
  isPrinting.value = true
  await flushPromises()
  expect(wrapper.text()).toContain('Fire alarm')
  isPrinting.value = false
})
