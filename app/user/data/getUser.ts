import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import type { Id } from '@/shell/records'
import * as currentUser from './currentUser'
import type { UserWrapper } from './User'
import * as userLoading from './userLoading'
import * as userStore from './userStore'

/** Authors who are no persons: the system itself, and the automatic bot. */
export type NoPerson = 'SYSTEM_USER' | 'dummy_rizuzarid'

/**
 * The user's object, at once when it is held. Whoever can't be loaded gets a placeholder (`userLoadingError`). With
 * `refresh` a held user is loaded anew; that fails only when the user is gone. Forms that edit a user take `reloadUser`.
 */
export async function getUser(userId: Id | -1, refresh = false): Promise<UserWrapper | NoPerson> {
  const id = String(userId ?? '')
  if (id === '-1' || id === 'unknown') return 'SYSTEM_USER'
  const known = refresh && userStore.findAnywhere(id)
  if (known) return userLoading.refreshUser(known)
  if (id && id === UserService.getUserId()) return currentUser.getCurrentUser()
  const held = userStore.find(id) ?? userStore.adopt(id)
  if (held) return held
  if (id === 'rizuzarid') return 'dummy_rizuzarid'
  if (id) return userLoading.loadInBatch(id)
  const error = new Error('UserId not set!')
  zvRemoteLogger.error('UserId not set', error)
  throw error
}
