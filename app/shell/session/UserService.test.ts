/*
 * Takes `UserService` through whole sessions: tokens that come, change, break or arrive from
 * another tab, and sign-outs that other work can delay. Both event buses, the router and the error
 * log are replaced by spies, so nothing reacts to a sign-out by itself. The tests therefore call
 * `userSignOutCompleted` where the app would have emptied its caches. As the service is one shared
 * object, each test begins with a complete sign-out.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { computed } from 'vue'
import { BASE_CONFIG } from '../config'
import * as errorReporter from '../errorReporter'
import { appEvents, rootEvents } from '../events'
import { zvRemoteLogger } from '../remoteLogger'
import { router } from '../router'
import { ZvNonvolatileStorage } from '../storage/ZvNonvolatileStorage'
import { zvStorage } from '../storage/zvStorage'
import { authToken } from './testToken'
import { UserService } from './UserService'
import { writtenWords } from './writtenWords'

const sent: string[] = []
// Swallows the events as well as noting them: no listener runs, and both buses write into one
// list, which keeps their common order.
vi.spyOn(appEvents, 'send').mockImplementation((name) => void sent.push(name))
vi.spyOn(rootEvents, 'send').mockImplementation((name) => void sent.push(name))
vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
const navigate = vi.spyOn(router, 'push').mockResolvedValue(undefined)
const reportedUser = vi.spyOn(errorReporter, 'setUser')

// The hook of the test before is replaced first, and a sign-out that it left open is completed;
// otherwise the new `signOut` could merely join that one. The events and calls of this tidying are
// wiped at the end, while the spies keep their replacements.
beforeEach(async () => {
  UserService.doBeforeSignOut(() => Promise.resolve())
  UserService.userSignOutCompleted()
  void UserService.signOut()
  await flushPromises()
  UserService.userSignOutCompleted()
  sent.length = 0
  vi.clearAllMocks()
})

it('reads roles and rights from the token', () => {
  // The letters before "#" say what kind of right it is, the rest names the record: CA#10 makes a
  // channel's author, CAA#c a calendar's. Unknown letters must not disturb the reading, not even
  // "constructor", a name that every plain object inherits.
  const permissions = ['O#17', 'GA#17', 'M#3', 'CV#9', 'CA#10', 'XX#4', 'constructor#1', 'MO#m', 'CAA#c']
  UserService.signIn(authToken({ id: 'u1', roles: ['ADMIN', 'superior'], permissions }))
  expect(UserService.getUserId()).toBe('u1')
  // Role names are compared exactly: "superior" in small letters gives no right.
  expect([UserService.hasRoleAdmin(), UserService.hasRoleSuperior()]).toEqual([true, false])
  expect([UserService.isGroupOwner('17'), UserService.isGroupAuthor('17'), UserService.isGroupOwner('3')]).toEqual([
    true,
    true,
    false,
  ])
  expect([
    UserService.isChannelAuthor('9'),
    UserService.isChannelAuthor('10'),
    UserService.isChannelOwner('10'),
  ]).toEqual([false, true, false])
  expect([UserService.isMapOwner('m'), UserService.isCalendarAuthor('c'), UserService.isCalendarOwner('c')]).toEqual([
    true,
    true,
    false,
  ])
})

it('tells of changed rights after the first token only, and keeps the user id', () => {
  // Returns a copy, since the next call empties `sent` itself.
  const refresh = (permissions: string[]) => {
    sent.length = 0
    UserService.store(authToken({ id: 'other', permissions }))
    return [...sent]
  }
  UserService.signIn(authToken({ id: 'u1', permissions: ['CV#1', 'CV#2'] }))
  expect(sent).toEqual(['user:signin'])
  expect(refresh(['CV#1', 'CO#3', 'LV#1'])).toEqual(['usertoken:channels-have-changed'])
  // The same rights in another order are no change.
  expect(refresh(['LV#1', 'CO#3', 'CV#1'])).toEqual([])
  // CV#1 has become CA#1: the channel is the same, but the kind of right counts too.
  expect(refresh(['LV#1', 'CO#3', 'CA#1'])).toEqual(['usertoken:channels-have-changed']) // an author now
  expect(refresh(['MR#1'])).toEqual(['usertoken:channels-have-changed', 'usertoken:links-have-changed'])
  // The refreshed tokens all carry the id "other", yet the one from the sign-in stays.
  expect(UserService.getUserId()).toBe('u1')
})

it('keeps templates up to date', () => {
  // A `computed` keeps its value until something reactive that it has read changes. A plain
  // variable behind any of these three getters would leave the old value standing here.
  const shown = computed(() => [UserService.signedIn(), UserService.getUserId(), UserService.hasRoleAdmin()])
  expect(shown.value).toEqual([false, null, false])
  UserService.signIn(authToken({ id: 'u1', roles: ['ADMIN'] }))
  expect(shown.value).toEqual([true, 'u1', true])
  // Each call switches the simulation over and returns whether it is on now. It outlasts a new
  // token: the one stored next carries ADMIN, which stays hidden until the second call.
  expect(UserService.simulateNormalRole()).toBe(true)
  UserService.store(authToken({ id: 'u1', roles: ['ADMIN', 'SUPERIOR'] }))
  expect(shown.value).toEqual([true, 'u1', false])
  expect(UserService.simulateNormalRole()).toBe(false)
  expect(UserService.hasRoleSuperior()).toBe(true)
  expect(shown.value).toEqual([true, 'u1', true])
})

// The third hook throws before there is a promise, so a `catch` on its result alone wouldn't be
// enough.
it.each([
  ['resolves', () => Promise.resolve()],
  ['fails', () => Promise.reject(new Error('no push'))],
  [
    'throws',
    () => {
      throw new Error('no push')
    },
  ],
])('signs out when the work before it %s; nobody signs in until the caches are empty', async (_, hook) => {
  const before = vi.fn<() => Promise<void>>(hook)
  const token = authToken({ id: 'u1', permissions: ['O#1', 'CV#1'] })
  UserService.doBeforeSignOut(before)
  UserService.signIn(token)
  before.mockImplementationOnce(() => {
    expect(UserService.getToken()).toBe(token)
    return hook()
  })

  let completed = false
  const leaving = UserService.signOut().then(() => (completed = true))
  // Joins the sign-out that is already running: the hook is called once for both.
  void UserService.signOut()
  await flushPromises()
  expect(before).toHaveBeenCalledTimes(1)
  expect([UserService.signedIn(), UserService.getUserId(), UserService.isGroupOwner('1')]).toEqual([false, null, false])
  expect(reportedUser).toHaveBeenLastCalledWith({ id: 'was_previously_u1' })
  expect(navigate).toHaveBeenLastCalledWith(expect.objectContaining({ path: '/' }))

  // Token and rights are gone by now, but the sign-out isn't completed: this sign-in is ignored,
  // and `leaving` is still open.
  UserService.signIn(authToken({ id: 'u2' }))
  expect([UserService.signedIn(), completed]).toEqual([false, false])

  UserService.userSignOutCompleted()
  await leaving
  sent.length = 0
  UserService.signIn(authToken({ id: 'u2', permissions: ['CV#2'] }))
  expect([UserService.getUserId(), ...sent]).toEqual(['u2', 'user:signin'])
})

it("another user's token waits until the last user has left completely", async () => {
  UserService.signIn(authToken({ id: 'u1' }))
  UserService.markAsOutboundAuthenticationUser()
  const next = authToken({ id: 'u2' })
  // Somebody else's token first signs u1 out. The promise stays open until `userSignOutCompleted`,
  // and only then is u2 signed in.
  const accepted = UserService.accept(next)
  await flushPromises()
  expect([UserService.getToken(), UserService.getUserId()]).toEqual([undefined, null])
  expect(sent).not.toContain('outbound-authentication-user:sign-out') // it would take the page away

  UserService.userSignOutCompleted()
  await accepted
  expect([UserService.getToken(), UserService.getUserId()]).toEqual([next, 'u2'])
  expect(sent.filter((name) => name === 'user:signin')).toHaveLength(2)
  // The mark set for u1 has outlasted the change of user, so this sign-out, with nobody to follow,
  // does send the event.
  void UserService.signOut()
  await flushPromises()
  expect(sent).toContain('outbound-authentication-user:sign-out')
})

it("ends a company account's session at the company, the next one here", async () => {
  UserService.signIn(authToken({ id: 'u1' }))
  UserService.markAsOutboundAuthenticationUser()
  void UserService.signOut()
  await flushPromises()
  expect(sent).toContain('outbound-authentication-user:sign-out')
  expect(navigate).not.toHaveBeenCalled()

  // A completed sign-out takes the company mark with it, unlike the change of user above: u2
  // leaves by way of the router.
  UserService.userSignOutCompleted()
  UserService.signIn(authToken({ id: 'u2' }))
  void UserService.signOut()
  await flushPromises()
  expect(navigate).toHaveBeenCalledTimes(1)
})

// The content stands between the dots in base64, and its `user` is JSON text once more. The rows
// break at different depths: "!!" is no base64, "no JSON" can't be parsed, and "null" can, but
// holds no user.
it.each(['', 'a.b', 'a.!!.c', `a.${btoa('{"user":"no JSON"}')}.c`, `a.${btoa('{"user":"null"}')}.c`])(
  'refuses the unreadable token "%s" and signs out',
  async (token) => {
    UserService.signIn(authToken({ id: 'u1' }))
    expect(() => UserService.store(token)).toThrow('UserService: Cannot decode token')
    await flushPromises()
    expect(UserService.signedIn()).toBe(false)
    expect(navigate).toHaveBeenCalled()
  },
)

it('starts with the token of the last run, and signed out when it is damaged', () => {
  ZvNonvolatileStorage.setItem('auth_token', authToken({ id: 'u1', permissions: ['CV#1'] }))
  UserService.start()
  // Only the id is in the list: taking up the last run's token sends no "user:signin".
  expect([UserService.getUserId(), ...sent]).toEqual(['u1'])
  ZvNonvolatileStorage.setItem('auth_token', 'damaged')
  UserService.start()
  expect([UserService.signedIn(), UserService.getUserId()]).toEqual([false, null])
  // Unlike a damaged token given to `store`, one found at the start leads to no navigation.
  expect(navigate).not.toHaveBeenCalled()
})

it('finds a token that only the lasting stores still hold', async () => {
  // The sign-out in `beforeEach` has left no token in memory, so asking the lasting stores also
  // has to sign u1 in.
  vi.spyOn(ZvNonvolatileStorage, 'getItemNonVolatile').mockResolvedValueOnce(authToken({ id: 'u1' }))
  expect(await UserService.signedInNonVolatile()).toBe(true)
  expect(UserService.getUserId()).toBe('u1')
})

it('follows what happens in another tab', async () => {
  const listen = vi.spyOn(ZvNonvolatileStorage, 'onTokenChangedElsewhere')
  const reload = vi.spyOn(zvStorage, 'reloadWithoutSaving').mockReturnValue()
  UserService.start()
  // Takes the listener that `start` has registered, to play the other tab by calling it.
  const [tokenChanged] = listen.mock.calls[0]!
  UserService.signIn(authToken({ id: 'u1' }))

  // The same user with new rights is taken over in place. Another user, or another organisation
  // under the same user, needs a reload, and a token that is gone signs out here too.
  tokenChanged(authToken({ id: 'u1', permissions: ['O#1'] }))
  expect([UserService.isGroupOwner('1'), reload.mock.calls.length]).toEqual([true, 0])
  tokenChanged(authToken({ id: 'u2' }))
  expect(reload).toHaveBeenCalledTimes(1)
  localStorage.setItem('zv.writtenIn', '"another organisation"') // the tab hasn't heard of that yet
  tokenChanged(authToken({ id: 'u1' }))
  expect(reload).toHaveBeenCalledTimes(2)
  tokenChanged(undefined)
  await flushPromises()
  expect(UserService.signedIn()).toBe(false)
})

it('on a shared device everybody finds the own words in each organisation, and never those of somebody else', () => {
  const { settings } = BASE_CONFIG
  const { serverTenantKey } = settings
  // `BASE_CONFIG` is shared, so the key that `find` changes is put back even when an expectation
  // fails.
  onTestFinished(() => void Object.assign(settings, { serverTenantKey }))
  const find = (tenantKey: string, userId: string) => {
    settings.serverTenantKey = tenantKey
    writtenWords.belongTo(userId)
    return zvStorage.p['newMessage/g1']
  }
  find('harbour', 'lea')
  zvStorage.set('newMessage/g1', 'of Lea')
  expect(find('yard', 'tom')).toBeUndefined()
  zvStorage.set('newMessage/g1', 'of Tom')
  // Organisation and user count together: Tom finds neither Lea's words here nor his own from the
  // yard.
  expect(find('harbour', 'tom')).toBeUndefined()
  expect(find('yard', 'tom')).toBe('of Tom')
  // Forgets the words of the current pair only, Tom in the yard; Lea's in the harbour are still
  // there afterwards.
  writtenWords.forget()
  expect(find('yard', 'tom')).toBeUndefined()
  expect(find('harbour', 'lea')).toBe('of Lea')
})
