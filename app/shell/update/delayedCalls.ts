import { BASE_CONFIG } from '../config'
import { zvRemoteLogger } from '../remoteLogger'
import { UserService } from '../session/UserService'
import { ZvTaskPoolService } from './ZvTaskPoolService'

let activeGroupId: string | undefined

const isOtherGroup = (groupId: string | undefined) => groupId !== undefined && groupId !== activeGroupId

/** Told by the group cache; calls for another group don't run any more. */
export const setActiveGroupId = (groupId?: string) => void (activeGroupId = groupId)

/** Calls the function after the delay, while a user is signed in. The key only names the call. */
export function callWithDelay(_key: string, delay: number, fn: () => unknown, groupId?: string) {
  if (!UserService.signedIn()) return
  setTimeout(() => {
    if (UserService.signedIn() && !isOtherGroup(groupId)) fn()
  }, delay)
}

/** As `callWithDelay`, if the group is still the active one then. */
export const callWithDelayGroupSpecific = (key: string, groupId: string, delay: number, fn: () => unknown) =>
  callWithDelay(key, delay, fn, groupId)

/** Gives a low-priority task to the pool after the delay, if it still makes sense then. Never fails: tells whether it ran. */
export async function callWithDelayAndLowPrio(
  key: string,
  delay: number,
  fn: () => Promise<unknown>,
  groupId?: string,
): Promise<string> {
  if (!UserService.signedIn()) return 'user is not signed in, callback not called'
  if (!BASE_CONFIG.settings.serverTenantKey) return 'tenant key is not set, callback not called'
  await new Promise((resolve) => setTimeout(resolve, delay))
  if (!UserService.signedIn()) return 'user is not signed in, callback not called'
  if (isOtherGroup(groupId)) return 'group changed, callback not called'

  try {
    await ZvTaskPoolService.runWithLowPrio(key, fn)
  } catch (error) {
    // A failed request is the business of the task; a fault in the code must not vanish.
    if (error instanceof Error) zvRemoteLogger.error(`ZvUpdateService: Error in delayed task '${key}'`, error)
  }
  return 'success'
}

/** As `callWithDelayAndLowPrio`, if the group is still the active one then. */
export const callWithDelayAndLowPrioGroupSpecific = (
  key: string,
  groupId: string,
  delay: number,
  fn: () => Promise<unknown>,
) => callWithDelayAndLowPrio(key, delay, fn, groupId)
