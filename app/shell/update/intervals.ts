import type { Id } from '../records'
import { UserService } from '../session/UserService'
import { callSafely, isPromise } from './callbackRegistry'
import { lifecycle } from './lifecycle'
import { serverNews } from './serverNews'

interface Interval {
  timer: ReturnType<typeof setInterval>
  run: () => void
  /** Its turn came while nothing could be asked. */
  isBehind: boolean
}

const intervals = new Map<string, Interval>()

/** Given by work that hasn't asked for everything: it goes on at its next turn, also without further news. */
export const UNFINISHED = Symbol('unfinished')

/** For what is asked for one by one, at each turn the next. `rest` is what the work gives then. */
export function createTurns<Item>(idOf: (item: Item) => Id) {
  const asked = new Set<Id>()
  return (items: readonly Item[]) => {
    const [item, ...others] = items.filter((each) => !asked.has(idOf(each)))
    if (item) asked.add(idOf(item))
    if (!others.length) for (const each of items) asked.delete(idOf(each))
    return { item, rest: others.length ? UNFINISHED : undefined }
  }
}

/** Behind other apps nothing is asked; without a line ever more rarely. */
const canAsk = () => UserService.signedIn() && lifecycle.isOnline() && !lifecycle.isAway() && !lifecycle.isResting()

/** In milliseconds: for what no badge tells of, such as new names and addresses of groups, channels and links. */
const SELDOM = 600_000
/** In milliseconds: what comes so soon after the app's start is loaded then anyway, and needs no first turn. */
const LOADED_AFTER = 120_000

/** `always`: also while the server, which tells of news, has none. */
export function onInterval(key: string, fn: () => unknown, ms = SELDOM, always = false) {
  if (intervals.has(key)) return
  /** When the work began that has asked for everything, or is to do so. */
  let begunAt = ms === SELDOM ? LOADED_AFTER : -Infinity
  let isUnfinished = false
  function run() {
    interval.isBehind = !canAsk()
    if (interval.isBehind || !(always || isUnfinished || serverNews.canBeSince(begunAt))) return
    if (!isUnfinished) begunAt = performance.now()
    const note = (result: unknown) => void (isUnfinished = result === UNFINISHED)
    const result = callSafely('interval triggered', key, fn, undefined)
    if (isPromise(result)) result.then(note, () => note(UNFINISHED))
    else note(result)
  }
  const interval: Interval = { timer: setInterval(run, ms), run, isBehind: false }
  intervals.set(key, interval)
}

export function removeInterval(key: string) {
  clearInterval(intervals.get(key)?.timer)
  intervals.delete(key)
}

export function catchUp() {
  for (const { isBehind, run } of intervals.values()) if (isBehind) run()
}
