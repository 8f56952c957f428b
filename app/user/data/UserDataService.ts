/*
 * Builds the requests to the user service for people, groups, imports and the signed-in user's own
 * settings. Addresses come from three small helpers: `url` appends to the base, `user` adds an
 * encoded id, and `me` takes the id of whoever is signed in. Calls that need more than one line of
 * work stand as functions above, and the exported object gathers them with the short ones.
 * Failures reach the caller as rejected promises, and some of them carry a meaning that the caller
 * has to read from the status.
 */
import { BaseUrl } from '@/shell/config'
import { get, post, put } from '@/shell/http/answers'
import { http } from '@/shell/http/http'
import { sendNew } from '@/shell/http/sendNew'
import { unlessDone } from '@/shell/http/unlessDone'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import type { Id } from '@/shell/records'
import * as ZvPhoneNumberService from '@/ui/utilities/ZvPhoneNumberService'
import type { CustomValues, User, UserGroup, UserProfile, UserSearchFilter } from './User'
import type { UserImportAction, UserImportData, UserImportHeader, UserImportMetaData } from './UserImport'

/** The user's personal calendar subscription. */
export interface CalendarFeed {
  url: string
  groupEnabled: boolean
  companyEnabled: boolean
}
export interface PushRegistration {
  deviceId: string
  tokenId: string
  type: 'APN' | 'GCM'
  beta?: boolean
}
interface SearchAnswer {
  users: User[]
  fullCount: number
}

/**
 * Only these names get into a query: any other key of a filter is left out without notice. The
 * index starts at 0, so the generated names run from `custom1` to `custom10`.
 */
const FILTERS = [
  ...(['state', 'invitationSent', 'enabled', 'role', 'alias', 'firstname', 'lastname'] as const),
  ...Array.from({ length: 10 }, (_, index) => `custom${index + 1}` as keyof CustomValues),
]

/**
 * Nothing is put between base and path, so the base has to end with a slash and `path` must not
 * start with one. The paths given to `user` and `me` do start with one: `user('a/b', '/lock')`
 * ends in `a%2Fb/lock`.
 */
const url = (path: string) => BaseUrl.user + path
const user = (id: Id, path = '') => url(encodeURIComponent(id) + path)
const me = (path: string) => user(UserService.getUserId() ?? '', path)

/**
 * Path and value are fixed when the service object is built, and only the id is left to the
 * caller: `activateUser('7')` puts `{ enabled: false }` to `7/lock`.
 */
const switchFor = (path: string, enabled: boolean) => (id: Id) => http.put(user(id, path), { enabled })

/** Numbers are stored in international form. What is no number is sent as it is: an empty text removes the old one. */
const phoneNumber = async (number: string | undefined) =>
  (await ZvPhoneNumberService.getFormattedPhoneNumberE164(number)) ?? number

/**
 * Only undefined and null count as not given, so `false` and an empty text are sent. `{ firstname:
 * 'Jo', enabled: false }` becomes `?enabled=false&firstname=Jo`, in the order of `FILTERS`. An
 * empty filter still gives the "?", which lets `searchAdvancedForUsers` append its limit with "&".
 */
function filterQuery(filter: UserSearchFilter) {
  const given = FILTERS.filter((name) => filter[name] !== undefined && filter[name] !== null)
  return `?${given.map((name) => `${name}=${encodeURIComponent(String(filter[name]))}`).join('&')}`
}

/**
 * The ids come back beside the users, so that the caller can tell for whom no record arrived. The
 * slice takes the base's closing slash away, because the query belongs to the collection itself:
 * ids 1 and 2 give `?ids=1&ids=2`.
 */
async function loadUsers(ids: Id[]) {
  const query = ids.map((id) => `ids=${encodeURIComponent(id)}`).join('&')
  return { loadedUsers: await get<User[]>(`${BaseUrl.user.slice(0, -1)}?${query}`), requestedIds: ids }
}

/**
 * Both checks come before the request. `fail` never returns, which is why `id` is certain to be
 * set in the last line.
 */
async function loadCurrentUser() {
  if (!UserService.signedIn()) fail("User isn't signed in, can not load profile!")
  const id = UserService.getUserId() || fail('User id of the signed in user is undefined, can not load profile!')
  return get<User>(user(id))
}

function fail(reason: string): never {
  const text = `UserDataService: ${reason}`
  zvRemoteLogger.error(text)
  throw new Error(text)
}

function searchAdvancedForUsers(limit: number, filter: UserSearchFilter = {}) {
  return get<SearchAnswer>(url(`search/advanced${filterQuery(filter)}&limit=${limit}`))
}

/**
 * The form's `searchable` is taken out and sent reversed as `notSearchable`, so a profile without
 * it is sent as not searchable. The formatted number has to stand after the spread, or the typed
 * one would overwrite it.
 */
async function updateUserProfile(userId: Id, { searchable, ...profile }: UserProfile) {
  const mobilePhoneNumber = await phoneNumber(profile.mobilePhoneNumber)
  return http.put(user(userId, '/profile'), { ...profile, mobilePhoneNumber, notSearchable: !searchable })
}

async function setUserDeviceToken(registration: PushRegistration) {
  if (!UserService.signedIn()) throw new Error("UserDataService: User isn't signed in, can not upload device token!")
  return http.put(me('/devicetoken'), registration)
}

/** The states in which an import still waits for each of these. */
const before: Record<UserImportAction, RegExp> = {
  RUN: /^DRAFT/,
  RUN_AND_INVITE: /^DRAFT/,
  INVITE: /^DONE_RUN_WITHOUT/,
  CANCEL: /^RUN/,
}

/**
 * `isDone` loads the import again and takes the action as done once the state has left the pattern
 * in `before`. For RUN, "DRAFT" still waits and "RUN_WITHOUT_INVITATION" is done. The anchors
 * matter: without "^", CANCEL would also find "RUN" in "DONE_RUN_INVITATION".
 */
async function processImport(id: Id, action: UserImportAction) {
  const address = url(`import/${encodeURIComponent(id)}`)
  const isDone = async () => !before[action].test((await get<UserImportData>(address)).state)
  await unlessDone(http.put(`${address}/process`, { action }, { zvSetsOff: true }), isDone)
}

/** The user service's calls. */
export const UserDataService = {
  loadUser: (id: Id) => get<User>(user(id)),
  loadUsers,
  loadCurrentUser,
  /** A 404 tells that nobody has the address. */
  findUserByEmailAddress: (email: string) => get<User>(url(`lookup?username=${encodeURIComponent(email)}`)),
  // The number is brought into the same form in which `updateUserProfile` sends it, so that both
  // spellings of one number meet.
  findUserByMobilePhoneNumber: async (number: string) =>
    get<User>(url(`lookup?mobilePhoneNumber=${encodeURIComponent((await phoneNumber(number))!)}`)),

  searchForUsers: (value: string, limit: number) =>
    get<SearchAnswer>(url(`search?value=${encodeURIComponent(value)}&limit=${limit}`)),
  searchAdvancedForUsers,
  // An export has the shape of an import, with definitions and records, and takes the same filters
  // as the advanced search but no limit.
  loadUserExportData: (filter: UserSearchFilter) => get<UserImportData>(url(`search/import${filterQuery(filter)}`)),
  /** Everybody whom the ids and groups stand for. */
  loadUserVisibility: (userIds: Id[], userGroupIds: Id[]) =>
    put<{ users: User[] }>(url('search'), { userIds, userGroupIds }),
  /** The ids of the users who have the selected profile values. */
  loadUserReach: (visibility: UserGroup['userVisibility']) => put<Id[]>(url('search/visibility'), { visibility }),

  updateUserProfile,
  updateUserLanguage: (language: string) => http.put(me('/language'), { language }),
  updateUserTranslationLanguage: (language: string) => http.put(me('/language/translation'), { language }),
  removeUserTranslationLanguage: () => http.delete(me('/language/translation')),
  /** The server's switch is the lock, so it is off for an active user. */
  activateUser: switchFor('/lock', false),
  deactivateUser: switchFor('/lock', true),
  deleteUser: (id: Id) => http.delete(user(id, '/profile')),
  addRoleAppAdmin: switchFor('/admin', true),
  removeRoleAppAdmin: switchFor('/admin', false),
  addRoleAppSuperior: switchFor('/role/superior', true),
  removeRoleAppSuperior: switchFor('/role/superior', false),

  // The first of three steps for a new password. `checkNewPasswordCode` then trades the code for a
  // confirmation id, without which `setNewPasswordWithConfirmationId` can't be called. None of
  // them uses the signed-in user's id.
  requestNewPassword: (username?: string, mobilePhoneNumber?: string, inAppPassword?: boolean) =>
    http.post(url('newpassword'), { username, mobilePhoneNumber, inAppPassword }),
  checkNewPasswordCode: async (code: string) =>
    (await put<{ confirmationId: string }>(url('changepassword/check'), { code })).confirmationId,
  setNewPasswordWithConfirmationId: (password: string, confirmationId: string) =>
    http.post(url('changepassword/confirmation'), { password, confirmationId }, { zvMayRepeat: true }),

  setUserDeviceToken,
  removeUserDeviceToken: ({ deviceId }: Pick<PushRegistration, 'deviceId'>) =>
    http.put(me('/devicetoken/invalid'), { deviceId }),
  acceptTosVersion: (version?: string) => http.put(me('/tos'), { version }),
  setTimezone: (timezone: string) => http.put(me('/timezone'), { timezone }),
  /** A 409 tells that another user has the value. */
  validateUniqueValueCustomField: (customFieldId: number, value: string) =>
    http.put(url('customfield/validate'), { customFieldId, value }),

  /** A 409 tells that there is none yet. */
  getUserCalendarFeed: () => get<CalendarFeed>(me('/feed/calendar')),
  setUserCalendarFeed: (groupEnabled: boolean, companyEnabled: boolean, resetEnabled: boolean) =>
    put<CalendarFeed>(me('/feed/calendar'), { groupEnabled, companyEnabled, resetEnabled }),

  loadUserGroups: () => get<UserGroup[]>(url('usergroup')),
  loadUserGroupsForAdminRealm: () => get<UserGroup[]>(url('usergroup/admin')),
  createUserGroup: (group: Omit<UserGroup, 'id'> & { cmId?: string }) => sendNew<UserGroup>(url('usergroup'), group),
  // The id goes into the address and also stays in the body. `createUserGroup` takes a group
  // without one.
  updateUserGroup: (group: UserGroup) => put<UserGroup>(url(`usergroup/${encodeURIComponent(group.id)}`), group),
  deleteUserGroup: (id: Id) => http.delete(url(`usergroup/${encodeURIComponent(id)}`)),

  // Headers carry state and counts only; the definitions and records of a table come with
  // `loadUserImport`.
  loadUserImports: () => get<UserImportHeader[]>(url('import')),
  loadUserImport: (id: Id) => get<UserImportData>(url(`import/${encodeURIComponent(id)}`)),
  deleteUserImport: async (id: Id) => (await http.delete<void>(url(`import/${encodeURIComponent(id)}`))).data,
  createUserImportMetaData: (meta: UserImportMetaData) => post<UserImportData>(url('import'), meta),
  updateUserImportMetaData: (id: Id, meta: UserImportMetaData) =>
    put<UserImportData>(url(`import/${encodeURIComponent(id)}`), meta),
  processImport,
}
