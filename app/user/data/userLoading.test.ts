/*
 * Tests how users are loaded in batches, refreshed, dropped and forgotten, using the real cache,
 * loader and store over a simulated server. The server is a map that each test edits, and its
 * loadUsers spy shows which ids were requested. Time is faked, so a batch leaves only when a test
 * moves the clock. Every test starts signed in as 'me' with an emptied cache.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { appEvents } from '@/shell/events'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { router } from '@/shell/router'
import { authToken } from '@/shell/session/testToken'
import { UserService } from '@/shell/session/UserService'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useRoleHolders } from '../roles/useRoleHolders'
import type { User, UserWrapper } from './User'
import { UserCacheService } from './UserCacheService'
import { UserDataService } from './UserDataService'
import * as userLoading from './userLoading'
import * as userStore from './userStore'
import { later } from '@/testing/later'

const userWith = (id: string, lastModified = '1', lastname = id) =>
  ({ id, lastModified, lastname, state: 'CONFIRMED', enabled: true }) as User
const idsFrom = (first: number, count: number) => Array.from({ length: count }, (_, index) => `u${first + index}`)

/** What the server knows; it gives nobody else. */
let server: Map<string, User>
const load = vi.spyOn(UserDataService, 'loadUsers')
const sizes = () => load.mock.calls.map(([ids]) => ids.length)
const updated = vi.fn<() => void>()
appEvents.on('user:updated', updated)
vi.spyOn(router, 'push').mockResolvedValue(undefined)
const log = vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()

beforeEach(async () => {
  vi.useFakeTimers()
  server = new Map(idsFrom(1, 200).map((id) => [id, userWith(id)]))
  // Each answer carries fresh copies, so the store can't share objects with the server map.
  // Unknown ids are simply absent from loadedUsers, which the loader takes as gone.
  load.mockImplementation(async (ids) => ({
    loadedUsers: ids.flatMap((id) => server.get(id) ?? []).map((user) => ({ ...user })),
    requestedIds: ids,
  }))
  UserService.signIn(authToken({ id: 'me' }))
  vi.spyOn(UserDataService, 'loadCurrentUser').mockResolvedValue({ ...userWith('me'), language: 'en' })
  vi.spyOn(UserDataService, 'setTimezone').mockResolvedValue({} as never)
  await UserCacheService.clearCache()
  // Comes last so that the calls made by signing in and clearing are not counted; the
  // implementations set above remain.
  vi.clearAllMocks()
})
afterEach(async () => {
  await UserService.signOut()
  await UserCacheService.clearCache()
  UserService.userSignOutCompleted()
  vi.useRealTimers()
})

const ask = (ids: string[]) => Promise.all(ids.map((id) => UserCacheService.getUser(id) as Promise<UserWrapper>))

it('gathers requests for a second, at most 90 ids, and asks for 30 at a time', async () => {
  // These 47 requests put 45 ids into the batch: the second 'u1' joins the first, and 'me' is not
  // among the ids requested.
  const first = ask([...idsFrom(1, 45), 'u1', 'me'])
  await vi.advanceTimersByTimeAsync(900)
  // 45 + 44 = 89 ids, one short of a full batch. Each new id restarts the wait, so nothing leaves
  // until a full second after this line.
  void ask(idsFrom(46, 44))
  await vi.advanceTimersByTimeAsync(999)
  expect(sizes()).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(sizes()).toEqual([30, 30, 29])
  expect((await first).map(({ user }) => user.id)).toEqual([...idsFrom(1, 45), 'u1', 'me'])

  // The 90th id sends the batch without waiting, as three requests of 30. The 91st opens a new
  // batch, which waits its own second.
  void ask(idsFrom(101, 91))
  await vi.advanceTimersByTimeAsync(0)
  expect(sizes().slice(3)).toEqual([30, 30, 30])
  await vi.advanceTimersByTimeAsync(1000)
  expect(sizes().slice(6)).toEqual([1])
})

it('gives a placeholder for those who did not come, and asks again the next time', async () => {
  load.mockRejectedValueOnce({ status: 500 })
  // The 32 ids make two requests: u1 to u30, which fails, and 'gone' with u31, which succeeds.
  // That gives 30 placeholders for the failure and one for 'gone', and only u31 is real.
  const asked = ask([...idsFrom(1, 30), 'gone', 'u31'])
  await vi.advanceTimersByTimeAsync(1000)
  const wrappers = await asked
  expect(wrappers.map(({ userLoadingError }) => userLoadingError ?? false)).toEqual([...Array(31).fill(true), false])
  expect(wrappers[0]).toMatchObject({ user: { id: 'u1' }, smallProfile: { userSortName: '' } })
  expect(UserCacheService.isUserInCache('gone')).toBe(false)
  // Only the failed request is logged; an id missing from an answer is no error.
  expect(log).toHaveBeenCalledTimes(1)

  // A placeholder is not held in the store, so this asks the server again.
  const again = ask(['u1'])
  await vi.advanceTimersByTimeAsync(1000)
  expect((await again)[0]!.smallProfile.userDisplayName).toBe('u1')
})

it('refreshes the same objects in place, and tells only of news', async () => {
  const asked = ask(['u1', 'u2', 'u3'])
  await vi.advanceTimersByTimeAsync(1000)
  const [one, two] = await asked
  // Every lastModified is still '1', so the loader leaves the held records alone and no event is
  // sent.
  await userLoading.refreshAllUsers()
  expect(updated).not.toHaveBeenCalled()

  server.set('u1', userWith('u1', '2', 'Newname'))
  // An id that was requested but doesn't come back is dropped from the store and from storage.
  server.delete('u3')
  await userLoading.refreshAllUsers()
  expect(updated).toHaveBeenCalledTimes(1)
  expect([one!.smallProfile.userDisplayName, two!.smallProfile.userDisplayName]).toEqual(['Newname', 'u2'])
  // Views keep the wrapper they were given, so news must be written into that same object.
  expect((await ask(['u1']))[0]).toBe(one)
  expect(UserCacheService.getAllCachedUsersInOwnGroups().map(({ user }) => user.id)).toEqual(['u1', 'u2'])
  expect(Object.keys(zvStorage.p.userWrapperMap as object)).toEqual(['u1', 'u2'])
})

it('tells of a change that another answer has brought, once', async () => {
  const asked = ask(['u1', 'u2'])
  await vi.advanceTimersByTimeAsync(1000)
  await asked
  vi.spyOn(UserDataService, 'searchForUsers').mockImplementation(async () => ({
    users: [userWith('u1', '2', 'Newname'), userWith('u2', '2')],
    fullCount: 2,
  }))
  // Both users arrive with a newer lastModified, yet one event covers the whole answer. The second
  // search brings the same versions and adds none.
  await UserCacheService.searchForUsers('new', 10)
  await UserCacheService.searchForUsers('new', 10)
  expect(updated).toHaveBeenCalledTimes(1)
})

it('keeps only the id of deleted people, however often and whenever the server sends all of them', async () => {
  const stored = () => JSON.stringify(zvStorage.p.userWrapperMap)
  const asked = ask(['u1'])
  await vi.advanceTimersByTimeAsync(1000)
  await asked
  // Covers the deletion itself, the same record sent again, and a newer version of a record that
  // is already deleted.
  for (const lastModified of ['2', '2', '3']) {
    server.set('u1', { ...userWith('u1', lastModified, 'Formername'), state: 'DELETED' })
    await userLoading.refreshAllUsers()
    // The first letter is left out so that a lowercased copy of the name, as in a sort name, would
    // be found too.
    expect(stored()).not.toContain('ormername')
  }
  // Unlike u1, this user was never held before he arrives as deleted.
  server.set('u2', { ...userWith('u2', '1', 'Formername'), state: 'DELETED' })
  const late = ask(['u2'])
  await vi.advanceTimersByTimeAsync(1000)
  expect((await late)[0]!.smallProfile.deleted).toBe(true)
  expect(stored()).not.toContain('ormername')

  // Puts the name back into the stored record; restoring must strip it again but keep the entry.
  Object.assign((zvStorage.p.userWrapperMap as Record<string, UserWrapper>).u2!.user, { lastname: 'Formername' })
  userStore.restore()
  expect(stored()).toContain('"u2"')
  expect(stored()).not.toContain('ormername')
})

it('sorts those whom an earlier version has stored as everybody else', async () => {
  const asked = ask(['u1'])
  await vi.advanceTimersByTimeAsync(1000)
  await asked
  const stored = (zvStorage.p.userWrapperMap as Record<string, UserWrapper>).u1!.smallProfile
  // Stands for a sort name stored under other rules; restoring computes it anew from the user.
  stored.userSortName = 'earlier'
  userStore.restore()
  expect(stored.userSortName).toBe('u1')
})

it('brings a list the news of those whom it shows, also who has been deactivated or deleted', async () => {
  const asked = ask(['u1', 'u2', 'u3'])
  await vi.advanceTimersByTimeAsync(1000)
  const [one, two] = await asked
  // u2 is missing from this answer, which alone doesn't tell why. He is therefore requested by id,
  // and that answer shows him as deleted.
  const present = [{ ...userWith('u1', '2'), enabled: false }, userWith('u3')]
  const look = vi.spyOn(UserDataService, 'loadUserVisibility').mockResolvedValue({ users: present })
  server.set('u2', { ...userWith('u2', '2'), state: 'DELETED' })
  const restriction = ref({ userIds: ['u1', 'u2', 'u3'], userGroupIds: [] })
  const scope = effectScope()
  scope.run(() => useRoleHolders(() => restriction.value))
  await vi.waitFor(() => expect([one!.smallProfile.enabled, two!.smallProfile.deleted]).toEqual([false, true]))
  expect(load).toHaveBeenLastCalledWith(['u2'])
  // Only the added id is looked up, since the other three are already known to the list.
  restriction.value = { userIds: ['u1', 'u2', 'u3', 'u4'], userGroupIds: [] }
  await vi.waitFor(() => expect(look).toHaveBeenCalledTimes(2))
  expect(look).toHaveBeenLastCalledWith(['u4'], []) // and not everybody again
  scope.stop()
})

it('asks the server again after a clearing, and fills the objects that are on screen', async () => {
  const asked = ask(['u1'])
  await vi.advanceTimersByTimeAsync(1000)
  const [one] = await asked
  // The version stays '1', so a mere refresh would skip this record; only the clearing lets the
  // new name in.
  server.set('u1', userWith('u1', '1', 'Repaired'))
  await UserCacheService.clearCache()
  const again = ask(['u1'])
  await vi.advanceTimersByTimeAsync(1000)
  expect((await again)[0]).toBe(one)
  expect(one!.smallProfile.userDisplayName).toBe('Repaired')
})

it("shows the next user nothing of the former one's, also not from late answers", async () => {
  const answer = later<Awaited<ReturnType<typeof load>>>()
  // Keeps the first request open, so its answer can arrive after the next user has signed in.
  load.mockReturnValueOnce(answer.promise)
  const late = ask(['u1'])
  await vi.advanceTimersByTimeAsync(1000)
  // This batch is still waiting for its second when the user signs out, so it never becomes a
  // request; the single call counted below is the one for u1.
  const waiting = ask(['u2'])

  await UserService.signOut()
  await UserCacheService.clearCache()
  UserService.userSignOutCompleted()
  UserService.signIn(authToken({ id: 'next' }))
  answer.resolve({ loadedUsers: [userWith('u1')], requestedIds: ['u1'] })
  await vi.advanceTimersByTimeAsync(1000)
  // Both callers still get an answer, but only placeholders, and nothing of it reaches storage.
  expect([...(await late), ...(await waiting)].map(({ userLoadingError }) => userLoadingError)).toEqual([true, true])
  expect(load).toHaveBeenCalledTimes(1)
  expect(zvStorage.p.userWrapperMap).toEqual({})
  expect(zvStorage.p.currentUserWrapper).toBeUndefined()
})

it.each([
  [-1, 'SYSTEM_USER'],
  ['-1', 'SYSTEM_USER'],
  ['unknown', 'SYSTEM_USER'],
  ['rizuzarid', 'dummy_rizuzarid'],
] as const)('knows that %s is no person', async (id, expected) => {
  expect(await UserCacheService.getUser(id)).toBe(expected)
})

it('a phone that has slept for long hears at its return who is gone', async () => {
  const back = vi.spyOn(ZvUpdateService, 'onResumeOrOnline')
  UserCacheService.start()
  // Calls the handler that start() registered, as if the app had just been resumed.
  const comeBack = () => back.mock.lastCall![1]('Resume')
  // Loads directly, without the wait of a batch.
  await userLoading.loadUsers(['u1', 'u2'])
  server.delete('u1')
  comeBack()
  // Returning right after a load starts no further request; an hour later it refreshes, and u1 is
  // dropped because the answer lacks him.
  expect(sizes()).toEqual([2])
  vi.setSystemTime(Date.now() + 3600_000)
  comeBack()
  await vi.waitFor(() => expect(UserCacheService.isUserInCache('u1')).toBe(false))
})
