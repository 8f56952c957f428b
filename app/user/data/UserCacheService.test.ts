// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { BASE_CONFIG } from '@/shell/config'
import { appEvents, rootEvents } from '@/shell/events'
import { http } from '@/shell/http/http'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { USER_LANGUAGE } from '@/shell/storage/keys'
import { localStore } from '@/shell/storage/localStore'
import { ZvNonvolatileStorage } from '@/shell/storage/ZvNonvolatileStorage'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { popups } from '@/ui/modal/popups'
import type { UserSearchResult, UserWrapper } from './User'
import { UserCacheService } from './UserCacheService'
import { UserDataService } from './UserDataService'
import { answerWith } from '@/testing/answerWith'

const backend = useBackend()

/**
 * Collects the texts of success messages, with 'done' for one that has no text, and 'unexpected'
 * for unexpected errors. Tests compare the whole list, so it has to be empty at the start of each.
 */
const notices: string[] = []

beforeEach(() => {
  vi.spyOn(NotificationFactory, 'success').mockImplementation((text) => void notices.push(String(text ?? 'done')))
  vi.spyOn(NotificationFactory, 'unexpectedError').mockImplementation(() => void notices.push('unexpected'))
  notices.length = 0
})
afterEach(async () => {
  // Leaving comes before the mocks are restored, so that signing out and clearing still run
  // against the spies of the test, such as the map of watchLasting.
  await leave()
  vi.restoreAllMocks()
})

async function signIn(name: string) {
  await backend.signInHere(name)
  return UserCacheService.getCurrentUser()
}
async function leave() {
  // The sign-out has to come first: clearCache loads the current user again as long as somebody is
  // signed in.
  await UserService.signOut()
  await UserCacheService.clearCache()
  UserService.userSignOutCompleted()
}

const userOnServer = (id: string) => backend.tenant().users.get(id)!
/**
 * Waits until exactly one popup is open, runs the button's onTap and passes its result on as the
 * answer; a button without onTap answers undefined. Returns the popup so that a test can read its
 * text. Where a change to another user has to be confirmed, button 0 declines and button 1 agrees.
 */
const answerPopup = async (button: number) => {
  await vi.waitFor(() => expect(popups).toHaveLength(1))
  const [popup] = popups
  popup!.answer(popup!.buttons[button]!.onTap?.())
  return popup!
}
const directory = () => UserCacheService.getAllUsers(3001)
/**
 * The exclamation mark only satisfies the type: an id that the list lacks gives undefined, and the
 * test with the late list expects just that.
 */
const inList = ({ allUsersFromServer }: UserSearchResult, id: string) =>
  allUsersFromServer.find(({ user }) => user.id === id)!

it('loads the signed-in user once, with language and time zone', async () => {
  userOnServer('u4').language = 'de'
  const request = vi.spyOn(UserDataService, 'loadCurrentUser')
  // The second question starts as soon as the session counts as signed in, while the first can
  // still be loading. Both must share one request and end with the same object.
  const [one, two] = await Promise.all([
    signIn('tom'),
    vi.waitFor(() => expect(UserService.signedIn()).toBe(true)).then(() => UserCacheService.getUser('u4')),
  ])
  expect(one).toBe(two)
  expect(request).toHaveBeenCalledTimes(1)
  expect(one.smallProfile.userDisplayName).toBe('Keller, Tom')
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  // The language and the time zone may be settled only after the user has been handed out, so they
  // are waited for.
  await vi.waitFor(() =>
    expect([ZvLanguageService.getLanguage(), userOnServer('u4').timezone]).toEqual(['de', timeZone]),
  )
  // The next test counts on English, in the app and in the record of u4: it expects "en" to be
  // stored before it changes anything.
  await ZvLanguageService.setLanguage('en')
  userOnServer('u4').language = 'en'
})

it('begins the next start in the language of what is stored, not in one that was chosen elsewhere', async () => {
  const choose = (language: string) =>
    backend.cause('act', {
      userId: 'u4',
      action: 'call',
      method: 'PUT',
      path: 'user/v1/u4/language',
      body: { language },
    })
  await signIn('tom')
  await choose('de')
  // Reloading brings the new language into the record but leaves the stored one for the next start
  // alone. That one follows when getCurrentUser is forced to load.
  expect((await UserCacheService.reloadUser('u4')).user.language).toBe('de')
  expect(localStore.read(USER_LANGUAGE)).toBe('"en"')
  await UserCacheService.getCurrentUser(true)
  expect(localStore.read(USER_LANGUAGE)).toBe('"de"')
  await choose('en')
  await UserCacheService.getCurrentUser(true)
})

it('hears in time what others have changed in the own record', async () => {
  const everyTime = vi.spyOn(ZvUpdateService, 'onInterval')
  UserCacheService.start()
  const { smallProfile } = await signIn('jonas')
  const body = { firstname: 'Jonas', lastname: 'Neuhaus' }
  await backend.cause('act', { userId: 'u1', action: 'call', method: 'PUT', path: 'user/v1/u2/profile', body })
  // Argument 1 of the last registration is the function to repeat, so the refresh runs now and not
  // after its 600,000 ms. This needs the registration by UserCacheService to be the latest one.
  // The small profile was taken before, so the new name must arrive in that same object.
  everyTime.mock.lastCall![1]()
  await vi.waitFor(() => expect(smallProfile.userDisplayName).toBe('Neuhaus, Jonas'))
})

it('hears from a group who has registered at last', async () => {
  UserCacheService.start()
  await signIn('mara')
  const { smallProfile } = (await UserCacheService.getUser('u9')) as UserWrapper
  expect(smallProfile.isConfirmed).toBe(false)
  // Only the server's copy is changed. The handler of the event loads a user again only while the
  // held state is INVITED, so touching the held record would keep it from asking.
  Object.assign(userOnServer('u9'), { state: 'CONFIRMED', lastModified: new Date().toISOString() })
  rootEvents.send('update:members-changed', { userId: 'u9', groupId: 'g1', creationDate: Date.now() })
  await vi.waitFor(() => expect(smallProfile.isConfirmed).toBe(true))
})

it('asks for the new terms until the button is pressed', async () => {
  await signIn('otto')
  await vi.waitFor(() => expect(popups).toHaveLength(1))
  expect(popups[0]!.dismissed).toBeUndefined()
  // Signing out takes the unanswered popup away, and that must not count as consent: the second
  // sign-in finds tosRequired still true and asks again.
  await leave()
  expect(popups).toHaveLength(0)

  await signIn('otto')
  expect(userOnServer('u11').tosRequired).toBe(true)
  await answerPopup(0)
  await vi.waitFor(() => expect(userOnServer('u11').tosRequired).toBe(false))
  await vi.waitFor(async () => expect((await UserCacheService.getCurrentUser()).user.tosRequired).toBe(false))
})

it('lets people read the terms before they accept them', async () => {
  router.addRoute({ name: 'home', path: '/home', component: {} })
  router.addRoute({ name: 'show_legal_terms', path: '/legal/terms', component: {} })
  UserCacheService.start()
  // Set here so that the test does not depend on whether this user has accepted the terms before.
  userOnServer('u11').tosRequired = true
  await signIn('otto')
  await vi.waitFor(() => expect(popups).toHaveLength(1))
  // Opening the terms hides the popup and leaves tosRequired true. Back on another page the popup
  // returns, which answerPopup relies on below.
  await router.replace({ name: 'show_legal_terms' })
  expect(popups).toHaveLength(0)
  expect(userOnServer('u11').tosRequired).toBe(true)
  await router.replace({ name: 'home' })
  await answerPopup(0)
  await vi.waitFor(() => expect(userOnServer('u11').tosRequired).toBe(false))
})

it('keeps one object for a user, wherever it came from', async () => {
  await signIn('mara')
  const found = inList(await directory(), 'u3')
  const byAddress = await UserCacheService.findUserByEmailAddress('lea@demo.example')
  // An entry of a restriction carries a userId beside the small profile, so the sharing is checked
  // on smallProfile and not on the entry itself.
  const [visible] = await UserCacheService.loadUserVisibility({ userIds: ['u3'], userGroupIds: [] })
  expect(byAddress).toBe(found)
  expect(visible!.smallProfile).toBe(found.smallProfile)

  const { firstname } = found.user
  await UserCacheService.updateUserProfile('u3', { firstname, lastname: 'Neumann', searchable: false })
  expect(notices).toEqual(['Saved!'])
  expect(found.smallProfile.userDisplayName).toBe('Neumann, Lea')
  // The form speaks of searchable and the server stores the opposite: false arrives as
  // notSearchable true.
  expect(userOnServer('u3')).toMatchObject({ lastname: 'Neumann', notSearchable: true })
  expect(await UserCacheService.getUser('u3')).toBe(found)
})

it('keeps what was changed when a list comes that was asked for before', async () => {
  await signIn('mara')
  const wrapper = inList(await directory(), 'u3')
  // The order makes the list outdated: the request must have reached the server before the edit
  // and the deletion, and its answer may go out only after both. The edited user must then keep
  // the new name, and the deleted one must not come back.
  const answer = await backend.hold('GET /service/user/v1/search/advanced')
  const late = directory()
  await answer.asked()
  await UserCacheService.updateUserProfile('u3', { lastname: 'Neustadt', searchable: false })
  const deletion = UserCacheService.deleteUser('u12')
  await answerPopup(1)
  await deletion
  await answer.release()
  expect(inList(await late, 'u3')).toBe(wrapper)
  expect(wrapper.user.lastname).toBe('Neustadt')
  expect(inList(await late, 'u12')).toBeUndefined()
})

/** What is stored for longer than this run, by its keys. */
function watchLasting() {
  const lasting = new Map<string, unknown>()
  vi.spyOn(ZvNonvolatileStorage, 'setItemOnlyNonVolatile').mockImplementation((...entry) => void lasting.set(...entry))
  vi.spyOn(ZvNonvolatileStorage, 'getItemNonVolatile').mockImplementation(async (key) => lasting.get(key) as never)
  // The original is taken before the spy replaces it; otherwise the mock would call itself without
  // end.
  const { removeItem } = ZvNonvolatileStorage
  vi.spyOn(ZvNonvolatileStorage, 'removeItem').mockImplementation((key) => {
    lasting.delete(key)
    return removeItem(key)
  })
  return lasting
}

it('gives the stored directory first, and nothing of it to the next user', async () => {
  const lasting = watchLasting()
  await signIn('mara')
  await directory()
  await backend.cause('fail', { status: 500, match: 'search/advanced' })
  // Receives the stored directory although the request fails. The call itself still rejects, so a
  // caller gets both the old list and the error.
  const instead = vi.fn<(result: UserSearchResult) => void>()
  await expect(UserCacheService.getAllUsers(3001, instead)).rejects.toThrow('500')
  await vi.waitFor(() => expect(instead).toHaveBeenCalledOnce())

  // Both outcomes become words at once, so that a rejection during leave() is already handled when
  // it happens.
  const late = directory().then(
    () => 'taken',
    () => 'refused',
  )
  await leave()
  expect(await late).toBe('refused')
  // A key may remain with an empty value, so only entries with content count as left behind.
  expect([...lasting.values()].filter(Boolean)).toEqual([])
  await expect(UserCacheService.getAllCachedUsers()).rejects.toThrow('No users are stored')
})

it('keeps nothing of somebody who was deleted elsewhere', async () => {
  UserCacheService.start()
  const lasting = watchLasting()
  await signIn('mara')
  const { user, smallProfile } = inList(await directory(), 'u13')
  const isStored = () => [...lasting.values()].some((value) => String(value).includes(user.lastname!))
  // Storing may finish after the list has been handed out. Without this wait, the false at the end
  // could merely mean that nothing had been stored yet.
  await vi.waitFor(() => expect(isStored()).toBe(true))
  await backend.cause('act', { userId: 'u1', action: 'call', method: 'DELETE', path: 'user/v1/u13/profile' })
  expect(await UserCacheService.getUser('u13', true)).toMatchObject({ user: { id: 'u13', state: 'DELETED' } })
  expect([smallProfile.userDisplayName, smallProfile.userSortName, isStored()]).toEqual(['Deleted user', '', false])
})

it('shows those who are missing from a restriction as deleted, also beside user groups', async () => {
  await signIn('mara')
  // The deleted u7 is named twice and must still give one placeholder, not two.
  const readers = { userIds: ['u4', 'u7', 'u7'], userGroupIds: ['ug1'] }
  const users = await UserCacheService.loadUserVisibility(undefined, readers, undefined, {
    addDeletedPlaceholders: true,
  })
  const deleted = users.filter(({ smallProfile }) => smallProfile.deleted)
  expect(deleted.map(({ userId, smallProfile }) => [userId, smallProfile.userDisplayName])).toEqual([
    ['u7', 'Deleted user'],
  ])
  // The ids alone name two different people, so more than three entries show that members of the
  // group came along.
  expect(users.length).toBeGreaterThan(3)
  // Without the option the same readers give one entry less, the placeholder of u7.
  expect((await UserCacheService.loadUserVisibility(readers)).length).toBe(users.length - 1)
})

it('something reaches only those who can sign in, and is open to whoever registers, too', async () => {
  await signIn('mara')
  const [registered, deactivated, deleted, created, invited] = ['u4', 'u6', 'u7', 'u20', 'u22']
  const userIds = [registered, deactivated, deleted, created, invited] as string[]
  const reached = await UserCacheService.loadReach({ userIds, userGroupIds: [] })
  expect(reached.map(({ userId }) => userId)).toEqual([registered])
  // Of the same five people, loadReach keeps one and loadAllowed three: it drops the deactivated
  // and the deleted one, but keeps those who have yet to register.
  const allowed = await UserCacheService.loadAllowed({ userIds, userGroupIds: [] })
  expect(allowed.map(({ userId }) => userId)).toEqual([registered, created, invited])
})

it('changes other users only after a yes, and never the account of the reviewers', async () => {
  await signIn('mara')
  const wrapper = inList(await directory(), 'u10')
  const request = vi.spyOn(UserDataService, 'deactivateUser')

  // Not awaited here, because the promise settles only once the popup has been answered.
  const declined = UserCacheService.deactivateUser('u10')
  expect((await answerPopup(0)).body).toContain(wrapper.smallProfile.userDisplayName)
  expect(await declined).toBe(false)

  // The account named in this setting is turned away with false, without a request or a notice.
  // The setting is a plain assignment that restoreAllMocks does not undo, so it is reset by hand
  // below.
  BASE_CONFIG.settings.storeReviewUsername = wrapper.user.username
  const refused = UserCacheService.deactivateUser('u10')
  await answerPopup(0)
  expect([await refused, request.mock.calls.length, notices.length]).toEqual([false, 0, 0])
  BASE_CONFIG.settings.storeReviewUsername = undefined

  const deactivated = UserCacheService.deactivateUser('u10')
  await answerPopup(1)
  // The await stands first in the array, so the two values after it are read when the change is
  // complete.
  expect([await deactivated, wrapper.smallProfile.enabled, userOnServer('u10').enabled]).toEqual([true, false, false])

  const told = vi.fn<() => void>()
  const stop = appEvents.on('user:deleted', told)
  const deleted = UserCacheService.deleteUser('u10')
  await answerPopup(1)
  expect([await deleted, told.mock.calls.length]).toEqual([true, 1])
  expect(wrapper.smallProfile).toMatchObject({ deleted: true, userDisplayName: 'Deleted user' })
  // The list of cached users filters by smallProfile.deleted, so the change in place is enough to
  // take the wrapper out of it.
  expect(UserCacheService.getAllCachedUsersInOwnGroups()).not.toContain(wrapper)

  const error = vi.spyOn(NotificationFactory, 'error').mockResolvedValue()
  // The user is gone from the server by now. The failure is shown with its own title and still
  // reaches the caller as a rejection.
  const failed = UserCacheService.addRoleAppAdmin('u10')
  await answerPopup(1)
  await expect(failed).rejects.toMatchObject({ status: 404 })
  expect(error).toHaveBeenCalledWith(expect.anything(), t('mynotifications.popup.title.does_not_exist_anymore'))
  stop()
})

it.each([
  {
    act: 'saves a profile',
    run: () => UserCacheService.updateUserProfile('u4', { custom4: '+4940555', searchable: true }),
    asks: false,
  },
  { act: 'deactivates somebody', run: () => UserCacheService.deactivateUser('u4'), asks: true },
  { act: 'deletes somebody', run: () => UserCacheService.deleteUser('u4'), asks: true },
])('a superior who $act reads that the organisation has taken back the right', async ({ run, asks }) => {
  const { properties } = backend.tenant()
  const all = ['editUserProfileSuperiorEnabled', 'deactivateUserSuperiorEnabled', 'deleteUserSuperiorEnabled'] as const
  for (const right of all) properties[right] = true
  // Until here a mock answers for the properties. Once it is restored, the app works with what the
  // next line loads from the server.
  vi.mocked(TenantConfigurationService.getTenantProperties).mockRestore()
  await TenantConfigurationService.getTenantPropertiesFromServerViaTenantKey('tellimora')
  await signIn('jonas')
  // Taken back only after the app has loaded them, so the app still offers the action and it is
  // the server that refuses, with status 400.
  for (const right of all) properties[right] = false
  // The rejection is turned into its status right away, as it can happen while the test is still
  // waiting for a popup.
  const act = run().catch(({ status }: { status: number }) => status)
  // Deactivating and deleting ask for a yes first, and that popup has to be answered before the
  // one about the lost right can be the only one open.
  if (asks) await answerPopup(1)
  await vi.waitFor(() =>
    expect(popups.map(({ title }) => title)).toEqual([t('common.popup.title.not_possible_anymore')]),
  )
  await answerPopup(0)
  expect(await act).toBe(400)
})

it('a form gets a fresh user or none, others what is held', async () => {
  await signIn('mara')
  const held = inList(await directory(), 'u3')
  vi.spyOn(UserDataService, 'loadUser').mockRejectedValue({ status: 0 })
  await expect(UserCacheService.reloadUser('u3')).rejects.toEqual({ status: 0 })
  // Even when a fresh user is asked for, getUser falls back to the held object if loading fails,
  // whereas reloadUser passes the failure on.
  expect(await UserCacheService.getUser('u3', true)).toBe(held)
})

it('ends the translation with an empty language', async () => {
  const { user } = await signIn('tom')
  expect(user.languageTranslation).toBe('de')
  // The held user keeps the empty text, while the server drops the entry altogether.
  await UserCacheService.updateUserTranslationLanguage('')
  expect([user.languageTranslation, userOnServer('u4').languageTranslation]).toEqual(['', undefined])
})

it('sends addresses and filters as the server reads them', async () => {
  await signIn('mara')
  const get = vi.spyOn(http, 'get').mockResolvedValue(answerWith())
  // The mocked answer holds no user, so the lookup may fail; only the address that was requested
  // matters here.
  await UserDataService.findUserByEmailAddress('a+b&c@x.example').catch(() => undefined)
  await UserDataService.searchAdvancedForUsers(5)
  await UserDataService.searchAdvancedForUsers(5, { lastname: '', enabled: false })
  await UserDataService.loadUsers(['a', 'b'])
  // The plus sign must be encoded, since a query reads a bare one as a space. A filter with false
  // or an empty text is sent too, and the names come in alphabetical order: enabled stands before
  // lastname although it was given second.
  expect(get.mock.calls.map(([address]) => address.split('/v1')[1])).toEqual([
    '/lookup?username=a%2Bb%26c%40x.example',
    '/search/advanced?&limit=5',
    '/search/advanced?enabled=false&lastname=&limit=5',
    '?ids=a&ids=b',
  ])
})

it('shows more of the others with a new role, and keeps nothing of that once the role is gone', async () => {
  ZvUpdateService.start()
  await signIn('lea')
  UserCacheService.start()
  const held = await UserCacheService.getUser('u4')
  const found = inList(await directory(), 'u2')
  // Reads the addresses from the same two wrappers each time, one from getUser and one from the
  // directory, so both must change in place.
  const addresses = () => [held, found].map((wrapper) => (wrapper as UserWrapper).user.username)
  // The role is given and then taken away. Each change makes the app distrust what it holds and
  // load all users again, so the addresses appear and then vanish.
  for (const [admin, expected] of [
    [true, ['tom@demo.example', 'jonas@demo.example']],
    [false, [undefined, undefined]],
  ] as const) {
    userOnServer('u3').admin = admin
    await directory()
    await vi.waitFor(() => expect(addresses()).toEqual(expected))
  }
})

it('shows the users of the last run at once, but not those of somebody else', async () => {
  const { user } = await signIn('tom')
  const known = { user: { id: 'x' }, smallProfile: { userDisplayName: 'Old, Friend' } } as UserWrapper
  // Written by hand as an earlier run would have left it; start() then restores it.
  zvStorage.p.userWrapperMap = { x: known }
  UserCacheService.start()
  expect(await UserCacheService.getUser('x')).toMatchObject(known)

  // The stored users now belong to u1 while u4 is signed in. The map is stored again as well, so
  // that x can be missing only because of the other owner.
  zvStorage.p.currentUserWrapper = { user: { ...user, id: 'u1' } }
  zvStorage.p.userWrapperMap = { x: known }
  UserCacheService.start()
  expect(UserCacheService.isUserInCache('x')).toBe(false)
})
