import { toRaw } from 'vue'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { toTextInSlices } from '@/shell/storage/serialise'
import { ZvNonvolatileStorage } from '@/shell/storage/ZvNonvolatileStorage'
import { zvStorage } from '@/shell/storage/zvStorage'
import type { Id, Restriction } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { canSignIn, isCounted, smallProfileOf } from './smallProfile'
import type { SmallProfile, User, UserSearchFilter, UserSearchResult, UserWrapper } from './User'
import { UserDataService } from './UserDataService'
import * as userStore from './userStore'

const STORED_RESULT = 'user-directory-cache'
/** Until when the stored list is kept: nobody hears that people were deleted who stand only there. */
const STORED_UNTIL = 'userDirectoryStoredUntil'
const WEEK = 7 * 24 * 3600_000

/** All users of the directory, as the server last sent them. */
let allUsers: UserSearchResult | undefined
/** What this run has stored of the list: megabytes that needn't be written again. */
let storedText: string | undefined

/** Somebody may have been deleted while the answer was on its way. */
function toResult(asked: number, { users, fullCount }: { users: User[]; fullCount: number }): UserSearchResult {
  const present = users
    .map((user) => userStore.update(user, asked))
    .filter((wrapper) => toRaw(toRaw(wrapper).user).state !== 'DELETED')
  return { allUsersFromServer: present, fullCount: fullCount - (users.length - present.length) }
}

/** The users whose names begin with the words of the text. */
export const searchForUsers = async (value: string, limit: number) =>
  toResult(userStore.ask(), await sameSession(UserDataService.searchForUsers(value, limit)))

export const searchAdvancedForUsers = async (limit: number, filter?: UserSearchFilter) =>
  toResult(userStore.ask(), await sameSession(UserDataService.searchAdvancedForUsers(limit, filter)))

/** The list of the last run; fails when there is none. */
export async function getAllCachedUsers(): Promise<UserSearchResult> {
  if (allUsers) return allUsers
  const text = await sameSession(ZvNonvolatileStorage.getItemNonVolatile<string>(STORED_RESULT))
  if (!text) throw new Error('UserCacheService: No users are stored')
  const { allUsersFromServer, fullCount } = JSON.parse(text) as UserSearchResult
  // What is known of a user meanwhile is newer than the list.
  const wrappers = allUsersFromServer.map(({ user }) => userStore.findAnywhere(user.id) ?? userStore.update(user, 0))
  return (allUsers ??= { allUsersFromServer: wrappers, fullCount })
}

/**
 * All users of the directory. `onEarly` gets the stored ones, if there are any and they come before the server's answer, or
 * instead of it.
 */
export async function getAllUsers(limit: number, onEarly?: (result: UserSearchResult) => void) {
  let answered = false
  const request = searchAdvancedForUsers(limit, {})
  if (onEarly) {
    getAllCachedUsers().then(
      (stored) => answered || onEarly(stored),
      () => undefined, // nothing is stored yet
    )
  }
  const result = await request
  answered = true
  void store(result)
  return result
}

/** Thousands of users are written little by little: the list that was asked for shows first. */
async function store(result: UserSearchResult) {
  allUsers = result
  const users = result.allUsersFromServer.map((wrapper) => ({ user: toRaw(toRaw(wrapper).user) }))
  const text = await toTextInSlices(users)
  if (allUsers !== result) return // a newer list, or nobody is signed in any more
  keepForAWeek()
  const { fullCount } = result
  const whole = `{"allUsersFromServer":${text},"fullCount":${fullCount}}`
  if (whole === storedText) return
  storedText = whole
  ZvNonvolatileStorage.setItemOnlyNonVolatile(STORED_RESULT, whole)
}

export interface VisibleUser {
  userId: Id
  smallProfile: SmallProfile
}

/** Everybody whom the restrictions name, members of user groups included. Deleted users are left out unless asked for. */
export async function loadUserVisibility(
  restriction1?: Restriction,
  restriction2?: Restriction,
  restriction3?: Restriction,
  { addDeletedPlaceholders = false } = {},
): Promise<VisibleUser[]> {
  const restrictions = [restriction1, restriction2, restriction3]
  const userIds = restrictions.flatMap((restriction) => restriction?.userIds ?? [])
  const userGroupIds = restrictions.flatMap((restriction) => restriction?.userGroupIds ?? [])
  const asked = userStore.ask()
  try {
    const { users } = await sameSession(UserDataService.loadUserVisibility(userIds, userGroupIds))
    const found = users.map((user) => ({ userId: user.id, smallProfile: userStore.update(user, asked).smallProfile }))
    return addDeletedPlaceholders ? [...found, ...deletedAmong(userIds, users)] : found
  } catch (error) {
    zvRemoteLogger.error('UserCacheService: Error loading user visibility', error)
    throw error
  }
}

/** Whom something reaches: those of the named people who can sign in. */
export const loadReach = async (...restrictions: (Restriction | undefined)[]) =>
  (await loadUserVisibility(...restrictions)).filter(({ smallProfile }) => canSignIn(smallProfile))

/** To whom something is open: also to those of the named people who have yet to register. */
export const loadAllowed = async (...restrictions: (Restriction | undefined)[]) =>
  (await loadUserVisibility(...restrictions)).filter(({ smallProfile }) => isCounted(smallProfile))

function deletedAmong(userIds: Id[], users: User[]): VisibleUser[] {
  const missing = new Set(userIds)
  for (const { id } of users) missing.delete(id)
  return [...missing].map((id) => ({ userId: id, smallProfile: smallProfileOf({ id, state: 'DELETED' } as User) }))
}

/** Fails with a 404 when nobody has the address or number. */
const finder =
  (find: (value: string) => Promise<User>) =>
  async (value: string): Promise<UserWrapper> => {
    const asked = userStore.ask()
    return userStore.update(await sameSession(find(value)), asked)
  }

export const findUserByEmailAddress = finder(UserDataService.findUserByEmailAddress)
export const findUserByMobilePhoneNumber = finder(UserDataService.findUserByMobilePhoneNumber)

export function forgetDirectory() {
  allUsers = storedText = undefined
  ZvNonvolatileStorage.removeItem(STORED_RESULT).catch(() => undefined) // logged by the storage
}

const keepForAWeek = () => zvStorage.set(STORED_UNTIL, Date.now() + WEEK)

/** To be called now and then. */
export function forgetOldDirectory() {
  if (Date.now() < Number(zvStorage.p[STORED_UNTIL] ?? 0)) return
  forgetDirectory()
  keepForAWeek()
}
