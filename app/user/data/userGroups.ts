/*
 * Loads and changes user groups, and keeps the last list that users may pick from so that it can
 * be shown while a fresh one loads. Failed loads go through the general reporting, failed changes
 * through the one for administrators, and both still reject.
 */
import { reportAdminFailure } from '@/ui/modal/reportAdminFailure'
import { reporting } from '@/ui/modal/reportFailure'
import { sameSession } from '@/shell/session/sameSession'
import type { UserGroup } from './User'
import { UserDataService } from './UserDataService'

let held: UserGroup[] | undefined

const load = <T>(what: string, request: Promise<T>) =>
  reporting(sameSession(request), `UserGroupCacheService: Error loading ${what}`)

/** The user learns of a change that failed. */
async function change<T>(what: string, request: Promise<T>) {
  try {
    return await request
  } catch (error) {
    await reportAdminFailure(error, `UserGroupCacheService: Error ${what} user group`)
    throw error
  }
}

/** The groups that the user may pick; `onEarly` gets those of the last call while the fresh ones load. */
async function loadUserGroups(onEarly?: (groups: UserGroup[]) => void) {
  if (held) onEarly?.(held)
  // Assigned only after the answer has come, so a failed load keeps the former list.
  return (held = await load('user groups', UserDataService.loadUserGroups()))
}

export const userGroups = {
  loadUserGroups,
  // Never touches the held list, which is the one for picking.
  loadUserGroupsForAdminRealm: () => load('user groups for admin realm', UserDataService.loadUserGroupsForAdminRealm()),
  createUserGroup: (group: Omit<UserGroup, 'id'>) => change('creating', UserDataService.createUserGroup(group)),
  updateUserGroup: (group: UserGroup) => change('updating', UserDataService.updateUserGroup(group)),
  deleteUserGroup: (group: UserGroup) => change('deleting', UserDataService.deleteUserGroup(group.id)),
}

export const forgetUserGroups = () => void (held = undefined)
