import { zvRemoteLogger } from '../remoteLogger'
import { UserService } from '../session/UserService'

/** After this time a task no longer counts against the limit, so that slow ones don't keep the others waiting. */
const SLOW_AFTER = 5000

interface Task<R> {
  /** The caller's name for the task, for the log. */
  type: string
  userHasToBeSignedIn: boolean
  run: () => Promise<R>
}

let baseLimit = 5
let limit = baseLimit
let running = 0
let slow = 0
const waiting: (() => void)[] = []

const hasFreeSlot = () => running - slow < limit
const isAllowed = (task: Task<unknown>) => !task.userHasToBeSignedIn || UserService.signedIn()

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
    return await begin(task)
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

function setMaxParallelTasks(count: number) {
  baseLimit = limit = count
  startWaiting()
}

/** What ran before the app slept may never answer: it shall not keep the loads of the return waiting. */
function increaseMaxParallelTasksTemporary() {
  limit += running
  startWaiting()
}

/**
 * Runs the background loads of all caches. Low-priority tasks wait for one of a few slots in the order of their arrival,
 * high-priority tasks start at once. A task that needs a signed-in user resolves with nothing when nobody is signed in.
 */
export const ZvTaskPoolService = {
  setMaxParallelTasks,
  increaseMaxParallelTasksTemporary,

  runWithLowPrio: <R>(type: string, run: () => Promise<R>) => runLowPrio({ type, userHasToBeSignedIn: true, run }),

  runWithLowPrioWithoutSignInCheck: <R>(type: string, run: () => Promise<R>) =>
    runLowPrio({ type, userHasToBeSignedIn: false, run }) as Promise<R>,

  async runWithHighPrio<R>(type: string, run: () => Promise<R>) {
    return UserService.signedIn() ? execute({ type, userHasToBeSignedIn: true, run }) : undefined
  },
}
