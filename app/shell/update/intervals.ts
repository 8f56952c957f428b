import { UserService } from '../session/UserService'
import { callSafely } from './callbackRegistry'
import { lifecycle } from './lifecycle'
import { serverNews } from './serverNews'

interface Interval {
  timer: ReturnType<typeof setInterval>
  run: () => void
  /** Its turn came while nothing could be asked. */
  isBehind: boolean
}

const intervals = new Map<string, Interval>()

/** Behind other apps nothing is asked; without a line ever more rarely. */
const canAsk = () => UserService.signedIn() && lifecycle.isOnline() && !lifecycle.isAway() && !lifecycle.isResting()

/** `always`: also while the server, which tells of news, has none. */
function onInterval(key: string, fn: () => unknown, ms: number, always = false) {
  if (intervals.has(key)) return
  let ranAt = -Infinity
  function run() {
    interval.isBehind = !canAsk()
    if (interval.isBehind || !(always || serverNews.canBeSince(ranAt))) return
    ranAt = Date.now()
    callSafely('interval triggered', key, fn, undefined)
  }
  const interval: Interval = { timer: setInterval(run, ms), run, isBehind: false }
  intervals.set(key, interval)
}

function removeInterval(key: string) {
  clearInterval(intervals.get(key)?.timer)
  intervals.delete(key)
}

function catchUp() {
  for (const { isBehind, run } of intervals.values()) if (isBehind) run()
}

export const repeating = { onInterval, removeInterval, catchUp }
