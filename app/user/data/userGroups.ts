import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import type { UserGroup } from './User'
import { UserDataService } from './UserDataService'

let held: UserGroup[] | undefined

async function orLog<T>(what: string, request: Promise<T>) {
  try {
    return await sameSession(request)
  } catch (error) {
    if (!ServerErrorService.handleError(error, true))
      zvRemoteLogger.error(`UserGroupCacheService: Error loading ${what}`, error)
    throw error
  }
}

/** The user learns of a change that failed. */
async function orTell<T>(what: string, request: Promise<T>) {
  try {
    return await request
  } catch (error) {
    if (!ServerErrorService.handleError(error)) {
      zvRemoteLogger.error(`UserGroupCacheService: Error ${what} user group`, error)
      NotificationFactory.unexpectedError()
    }
    throw error
  }
}

/** The groups that the user may pick; `onEarly` gets those of the last call while the fresh ones load. */
async function loadUserGroups(onEarly?: (groups: UserGroup[]) => void) {
  if (held) onEarly?.(held)
  return (held = await orLog('user groups', UserDataService.loadUserGroups()))
}

/** Also takes the group out of the caller's list. */
async function deleteUserGroup(group: UserGroup, list: { id: Id }[] = []) {
  await orTell('deleting', UserDataService.deleteUserGroup(group.id))
  for (let at = list.length - 1; at >= 0; at--) if (list[at]!.id === group.id) list.splice(at, 1)
}

export const userGroups = {
  loadUserGroups,
  loadUserGroupsForAdminRealm: () =>
    orLog('user groups for admin realm', UserDataService.loadUserGroupsForAdminRealm()),
  createUserGroup: (group: Omit<UserGroup, 'id'>) => orTell('creating', UserDataService.createUserGroup(group)),
  updateUserGroup: (group: UserGroup) => orTell('updating', UserDataService.updateUserGroup(group)),
  deleteUserGroup,
  forget: () => void (held = undefined),
}
