import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { userServices } from '@/shell/subjects'
import { reportFailure } from '@/ui/modal/reportFailure'
import { BadgeDataService } from './BadgeDataService'
import * as badgeMerge from './badgeMerge'

/** The running load or the one before. */
let latest: Promise<void> | undefined
/** Something has changed here since the running load was asked for. */
let isOutdated = false

const loads = singleFlight(async (isOver) => {
  const userId = UserService.getUserId()!
  try {
    let answer
    do {
      isOutdated = false
      answer = await BadgeDataService.loadBadgesForUser()
      if (isOver()) return
      if (isOutdated || badgeMerge.canMergeAll()) continue
      badgeMerge.merge(answer)
      await userServices.started
      if (isOver()) return
    } while (isOutdated)
    badgeMerge.merge(answer)
    appEvents.send('badges:loaded')
  } catch (error) {
    const isExpected = isOver() || ServerErrorService.requestTimeout(error)
    if (!isExpected) report(`Error loading badges for user ${userId}`, error)
    throw error
  }
})

/** Reports a failure of which the user needn't know. */
export function report(text: string, error: unknown) {
  if (UserService.signedIn()) reportFailure(error, `BadgeCacheService: ${text}`)
}

/** Loads the badges, or waits for the load that runs. Never fails: a failure is logged and the badges stay. */
export function load(): Promise<void> {
  if (!UserService.getUserId()) return Promise.resolve()
  latest = loads.join()
  return latest.catch(() => undefined)
}

/** For a call after a change on the server: a load that runs can have been answered before it. */
export const loadAnew = () => loads.settled().then(load)

/**
 * For a call after a change that shows here already: the answer under way may lack it and would look like news. There can be
 * dozens at once, and one more request is enough for all.
 */
export const replaceRunning = () => void (isOutdated = true)

export const settled = () => loads.settled()
export const last = () => latest ?? Promise.reject(new Error('No badges were loaded yet'))

export function forget() {
  loads.forget()
  latest = undefined
}
