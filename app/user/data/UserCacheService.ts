import { appEvents, rootEvents } from '@/shell/events'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { caches } from '@/shell/caches'
import { downloadImage } from '@/ui/image/serverImage'
import { whenUsed } from '@/ui/modal/whenUsed'
import type { Id } from '@/shell/records'
import * as currentUser from './currentUser'
import { getUser } from './getUser'
import { generateUserDisplayName } from './smallProfile'
import { UserDataService } from './UserDataService'
import * as userDirectory from './userDirectory'
import { forgetDirectory, forgetOldDirectory } from './userDirectory'
import { forgetUserGroups, userGroups } from './userGroups'
import * as userLoading from './userLoading'
import * as userProfiles from './userProfiles'
import * as userStore from './userStore'

const REFRESH_INTERVAL = 600_000
const FIRST_REFRESH = 60_000

/** Brings back the users of the last run, so that the first screen has its names. Needs the storage and the session. */
function start() {
  userStore.restore()
  currentUser.start()
  ZvUpdateService.onStartup('users', loadFirst)
  ZvUpdateService.onInterval('users', refresh, REFRESH_INTERVAL)
  ZvUpdateService.onResumeOrOnline('users', catchUp)
  refreshedAt = Date.now()
  ZvUpdateService.onSignInAndSignOut('users', undefined, clearCache)
  ZvUpdateService.onChangedLanguage('users', userStore.translate)
  ZvUpdateService.onUserRoleChanged('users', loadForRole)
  rootEvents.on('update:members-changed', ({ userId }) => loadIfInvited(userId))
  appEvents.on('user:gone', forgetDirectory)
  caches.UserCacheService = { clearCache }
}

let refreshedAt = 0

/** Loads the changes of all users. An administrator can have changed the signed-in one too, or the same user elsewhere. */
function refresh() {
  refreshedAt = Date.now()
  forgetOldDirectory()
  void userLoading.refreshAllUsers()
  currentUser.getCurrentUser(true).catch(() => undefined) // has been logged
}

/** Nothing was refreshed while a phone slept or had no line. */
const catchUp = () => void (Date.now() - refreshedAt >= REFRESH_INTERVAL && refresh())

/** A group hears at once of somebody who has registered now: the own picture and profile come with that. */
function loadIfInvited(id: Id) {
  if (userStore.users()[id]?.user.state === 'INVITED') void userLoading.loadUsers([id], 'registered')
}

async function loadFirst() {
  if (userStore.hasOldLayout()) void userLoading.refreshAllUsers(true)
  else void ZvUpdateService.callWithDelay('users_refresh', FIRST_REFRESH, () => userLoading.refreshAllUsers())
  // A failure is logged, and the next one who needs the user tries again.
  if (UserService.signedIn()) await currentUser.getCurrentUser(true).catch(() => undefined)
}

/** Forgets all users; a signed-in one is loaded again. */
async function clearCache() {
  currentUser.forget()
  userLoading.forget()
  forgetUserGroups()
  forgetDirectory()
  userStore.clear()
  return UserService.signedIn() ? currentUser.getCurrentUser(true) : undefined
}

/** Addresses and some fields are for certain roles only: the same profiles say more now, or less. */
function loadForRole() {
  forgetDirectory()
  userStore.distrust()
  return userLoading.refreshAllUsers(true)
}

/**
 * Loads whom a screen is about to show in one request: `getUser` waits for others who ask. Whoever is still missing then
 * is asked for there.
 */
async function preloadUsers(ids: Id[]) {
  const missing = [...new Set(ids)].filter((id) => !userStore.find(id))
  if (!missing.length) return
  await userDirectory.loadUserVisibility({ userIds: missing, userGroupIds: [] }).catch(() => undefined) // logged there
}

/** Also brings what has changed of those who are held: somebody may have been deactivated or deleted a minute ago. */
async function refreshUsers(ids: Id[]) {
  if (!ids.length) return
  const restriction = { userIds: ids, userGroupIds: [] }
  const present = await userDirectory.loadUserVisibility(restriction).catch(() => undefined) // logged there
  if (!present) return
  const found = new Set(present.map(({ userId }) => userId))
  await userLoading.loadUsers(ids.filter((id) => !found.has(id) && userStore.find(id)))
}

/** The user's picture as a data URL, for documents; nothing when there is none. */
async function getUserBase64Image(userId: Id) {
  const wrapper = await getUser(userId)
  const address = typeof wrapper === 'string' ? undefined : wrapper.smallProfile.profileAvatarImageUrl
  return address ? downloadImage(address) : undefined
}

/** All that the app knows of users, and everything that it does with them. */
export const UserCacheService = {
  start,
  clearCache,
  getUser,
  preloadUsers,
  refreshUsers,
  reloadUser: userLoading.reloadUser,
  getCurrentUser: currentUser.getCurrentUser,
  /** Gives a user whom the app holds, without asking the server. */
  findKnownUser: userStore.findAnywhere,
  withName: userStore.namesakes.withName,
  isUserInCache: (userId: Id) => Boolean(userStore.find(userId)),
  getAllCachedUsersInOwnGroups: () =>
    Object.values(userStore.users()).filter(({ smallProfile }) => !smallProfile.deleted),
  generateUserDisplayName,
  getUserBase64Image,
  getCurrentUserBase64Image: () => getUserBase64Image(UserService.getUserId() ?? ''),

  getUserCalendarFeed: UserDataService.getUserCalendarFeed,
  setUserCalendarFeed: UserDataService.setUserCalendarFeed,
  ...userDirectory,
  ...userProfiles,
  ...whenUsed(
    async () => (await import('./userAdministration')).userAdministration,
    'activateUser',
    'deactivateUser',
    'deleteUser',
    'addRoleAppAdmin',
    'removeRoleAppAdmin',
    'addRoleAppSuperior',
    'removeRoleAppSuperior',
  ),
  ...userGroups,
}
