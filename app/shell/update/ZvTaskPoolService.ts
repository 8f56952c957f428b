import { zvRemoteLogger } from '../remoteLogger'
import { UserService } from '../session/UserService'

/** After this time a task no longer counts against the limit, so that slow ones don't keep the others waiting. */
const SLOW_AFTER = 5000

/** What a task runs with which parameter, and who hears of its result, its failure and, in either case, its end. */
export type TaskArguments<P, R> = [
  fn: (param: P) => Promise<R>,
  param?: P,
  success?: (result: R) => void,
  error?: (reason: unknown) => void,
  atEnd?: () => void,
]

interface Task<R> {
  /** The caller's name for the task, for the log. */
  type: string
  userHasToBeSignedIn: boolean
  run: () => Promise<R>
  success?: (result: R) => void
  error?: (reason: unknown) => void
  atEnd?: () => void
}

let baseLimit = 5
let limit = baseLimit
let running = 0
let slow = 0
const waiting: (() => void)[] = []

const hasFreeSlot = () => running - slow < limit
const isAllowed = (task: { userHasToBeSignedIn: boolean }) => !task.userHasToBeSignedIn || UserService.signedIn()

function startWaiting() {
  while (waiting.length && hasFreeSlot()) waiting.shift()!()
}

function runLowPrio<R>(task: Task<R>): Promise<R | undefined> {
  if (!isAllowed(task)) return Promise.resolve(undefined)
  if (hasFreeSlot()) return execute(task)
  // Who waited for a slot may have signed out meanwhile.
  return new Promise((resolve) => waiting.push(() => resolve(isAllowed(task) ? execute(task) : undefined)))
}

async function execute<R>(task: Task<R>): Promise<R> {
  let isSlow = false
  running++
  const watchdog = setTimeout(() => {
    isSlow = true
    slow++
    startWaiting()
  }, SLOW_AFTER)

  try {
    return await withCallbacks(begin(task), task)
  } finally {
    clearTimeout(watchdog)
    running--
    if (isSlow) slow--
    if (!running) limit = baseLimit
    startWaiting()
  }
}

function begin<R>({ type, run }: Task<R>) {
  try {
    const promise = run()
    if (typeof promise?.then !== 'function') throw new TypeError('The callback returned no promise')
    return promise
  } catch (error) {
    zvRemoteLogger.error(`ZvTaskPoolService: Error starting callback, type '${type}', error: ${String(error)}`)
    throw error
  }
}

async function withCallbacks<R>(promise: Promise<R>, { type, success, error, atEnd }: Task<R>) {
  try {
    const result = await promise.catch((reason) => {
      error?.(reason)
      throw reason
    })
    success?.(result)
    return result
  } finally {
    try {
      atEnd?.()
    } catch (failure) {
      zvRemoteLogger.error(`ZvTaskPoolService: Error calling finally block for '${type}', error: ${String(failure)}`)
    }
  }
}

function setMaxParallelTasks(count: number) {
  baseLimit = limit = count
  startWaiting()
}

/** What ran before the app slept may never answer: it shall not keep the loads of the return waiting. */
function increaseMaxParallelTasksTemporary() {
  limit += running
  startWaiting()
}

function createTask<P, R>(
  type: string,
  userHasToBeSignedIn: boolean,
  [fn, param, success, error, atEnd]: TaskArguments<P, R>,
): Task<R> {
  return { type, userHasToBeSignedIn, run: () => fn(param as P), success, error, atEnd }
}

/**
 * Runs the background loads of all caches. Low-priority tasks wait for one of a few slots in the order of their arrival,
 * high-priority tasks start at once. A task that needs a signed-in user resolves with nothing when nobody is signed in.
 */
export const ZvTaskPoolService = {
  setMaxParallelTasks,
  increaseMaxParallelTasksTemporary,

  runWithLowPrio<P, R>(type: string, ...args: [...TaskArguments<P, R>, withoutSignInCheck?: boolean]) {
    const [fn, param, success, error, atEnd, withoutSignInCheck = false] = args
    return runLowPrio(createTask(type, !withoutSignInCheck, [fn, param, success, error, atEnd]))
  },

  runWithLowPrioAndTwoParams<P1, P2, R>(
    type: string,
    fn: (callbackParam1: P1, callbackParam2: P2) => Promise<R>,
    callbackParam1: P1,
    callbackParam2: P2,
    success?: (result: R) => void,
    error?: (reason: unknown) => void,
    atEnd?: () => void,
    withoutSignInCheck = false,
  ) {
    const run = () => fn(callbackParam1, callbackParam2)
    return runLowPrio({ type, userHasToBeSignedIn: !withoutSignInCheck, run, success, error, atEnd })
  },

  runWithLowPrioWithoutSignInCheck: <P, R>(type: string, ...args: TaskArguments<P, R>) =>
    runLowPrio(createTask(type, false, args)) as Promise<R>,

  async runWithHighPrio<P, R>(type: string, ...args: TaskArguments<P, R>) {
    return UserService.signedIn() ? execute(createTask(type, true, args)) : undefined
  },

  runWithHighPrioWithoutSignInCheck: <P, R>(type: string, ...args: TaskArguments<P, R>) =>
    execute(createTask(type, false, args)),
}
