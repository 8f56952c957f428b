import { BASE_CONFIG } from '../config'
import { zvRemoteLogger } from '../remoteLogger'
import { UserService } from '../session/UserService'
import { ZvTaskPoolService, type TaskArguments } from './ZvTaskPoolService'

export type DelayedCallOutcome =
  | 'user is not signed in, callback not called'
  | 'tenant key is not set, callback not called'
  | 'group changed, callback not called'
  | 'success'

interface Conditions {
  /** Only while this group is the active one. */
  groupId?: string
  withoutSignInCheck?: boolean
}

let activeGroupId: string | undefined

const isOtherGroup = (groupId: string | undefined) => groupId !== undefined && groupId !== activeGroupId

/** Gives the task to the pool after the delay, if it still makes sense then. Never fails. */
async function runLater<P, R>(
  key: string,
  delay: number,
  task: TaskArguments<P, R>,
  { groupId, withoutSignInCheck = false }: Conditions = {},
): Promise<DelayedCallOutcome> {
  const isAllowed = () => withoutSignInCheck || UserService.signedIn()

  if (!isAllowed()) return 'user is not signed in, callback not called'
  if (!BASE_CONFIG.settings.serverTenantKey) return 'tenant key is not set, callback not called'
  await new Promise((resolve) => setTimeout(resolve, delay))
  if (!isAllowed()) return 'user is not signed in, callback not called'
  if (isOtherGroup(groupId)) return 'group changed, callback not called'

  try {
    if (withoutSignInCheck) await ZvTaskPoolService.runWithLowPrioWithoutSignInCheck(key, ...task)
    else await ZvTaskPoolService.runWithLowPrio(key, ...task)
  } catch (error) {
    // A failed request is the business of the task and its callbacks; a fault in the code must not vanish.
    if (error instanceof Error) zvRemoteLogger.error(`ZvUpdateService: Error in delayed task '${key}'`, error)
  }
  return 'success'
}

function callLater<P>(groupId: string | undefined, delay: number, fn: (param: P) => unknown, param?: P) {
  if (!UserService.signedIn()) return
  setTimeout(() => {
    if (UserService.signedIn() && !isOtherGroup(groupId)) fn(param as P)
  }, delay)
}

export const delayedCalls = {
  /** Told by the group cache; calls for another group don't run any more. */
  setActiveGroupId: (groupId?: string) => void (activeGroupId = groupId),

  /** Calls the function after the delay, while a user is signed in. The key only names the call. */
  callWithDelay: <P>(_key: string, delay: number, fn: (param: P) => unknown, param?: P) =>
    callLater(undefined, delay, fn, param),

  /** As `callWithDelay`, if the group is still the active one then. */
  callWithDelayGroupSpecific: <P>(_key: string, groupId: string, delay: number, fn: (param: P) => unknown, param?: P) =>
    callLater(groupId, delay, fn, param),

  /** Runs a low-priority task after the delay. Tells whether it ran, not whether it succeeded. */
  callWithDelayAndLowPrio: <P, R>(key: string, delay: number, ...task: TaskArguments<P, R>) =>
    runLater(key, delay, task),

  callWithDelayAndLowPrioWithoutSignInCheck: <P, R>(key: string, delay: number, ...task: TaskArguments<P, R>) =>
    runLater(key, delay, task, { withoutSignInCheck: true }),

  /** As `callWithDelayAndLowPrio`, if the group is still the active one then. */
  callWithDelayAndLowPrioGroupSpecific<P, R>(
    key: string,
    groupId: string,
    delay: number,
    ...args: [...TaskArguments<P, R>, withoutSignInCheck?: boolean]
  ) {
    const [fn, param, success, error, atEnd, withoutSignInCheck] = args
    return runLater(key, delay, [fn, param, success, error, atEnd], { groupId, withoutSignInCheck })
  },
}
