import { sameSession } from '@/shell/session/sameSession'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { createNamedListeners } from '@/shell/namedListeners'
import { newestOnly } from '@/shell/newestOnly'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import type { Id } from '@/shell/records'
import { BadgeDataService } from './BadgeDataService'
import { badgeMerge } from './badgeMerge'

let running: Promise<void> | undefined
/** The running load or the one before. */
let last: Promise<void> | undefined

const startListeners = createNamedListeners<void>(
  'BadgeCacheService',
  'startLoadingBadgesCallbackList',
  () => undefined,
)

const ask = newestOnly((userId: Id) => sameSession(BadgeDataService.loadBadgesForUser(userId)))

async function request(userId: Id) {
  const session = UserService.getSession()
  try {
    const answer = await ask(userId)
    if (answer) badgeMerge.merge(answer)
  } catch (error) {
    const isExpected = session !== UserService.getSession() || ServerErrorService.requestTimeout(error)
    if (!isExpected) report(`Error loading badges for user ${userId}`, error)
    throw error
  }
}

/** For failures that the user needn't know of. */
function report(text: string, error: unknown) {
  if (!UserService.signedIn() || ServerErrorService.handleError(error, true)) return
  zvRemoteLogger.error(`BadgeCacheService: ${text}`, error)
}

/** Loads the badges, or waits for the load that runs. Never fails: a failure is logged and the badges stay. */
function load(): Promise<void> {
  const userId = UserService.getUserId()
  if (!userId) return Promise.resolve()
  if (!running) {
    const mine = (running = last = request(userId))
    const end = () => {
      if (running === mine) running = undefined
    }
    mine.then(end, end)
    startListeners.notify()
  }
  return running.catch(() => undefined)
}

/** Settles when no load runs any more. */
const settled = () => running?.catch(() => undefined) ?? Promise.resolve()

/** After a change on the server: a load that runs can have been answered before it. */
const loadAnew = () => settled().then(load)

/** After a change that shows here already: the answer under way may lack it and would look like news. */
function replaceRunning() {
  if (!running) return
  running = undefined // its answer isn't the newest any more
  void load()
}

export const badgeLoading = {
  load,
  loadAnew,
  replaceRunning,
  settled,
  report,
  onStart: startListeners.add,
  last: () => last ?? Promise.reject(new Error('No badges were loaded yet')),
  forget: () => void (running = last = undefined),
}
