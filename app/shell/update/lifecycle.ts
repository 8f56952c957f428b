import { Config } from '../config'
import { lineState } from './lineState'

/**
 * Why the callbacks run: the device app came back from the background, the iOS app became active again, the network
 * came back, the browser window got the focus again, or the first click found the app marked as paused.
 */
export type ResumeReason = 'Resume' | 'Active' | 'Online' | 'Resume_Browser' | 'Click'

interface Reactions {
  resumed: (reason: ResumeReason) => void
  browserPausedOrResumed: (paused: boolean) => void
}

/** iOS tells of one return to the app twice, as "resume" and as "active", in either order. */
const SAME_RETURN = 2000

let online = true
let paused = false
let locked = false
let lastResume = -Infinity
let lastActive = -Infinity
let lastWindowEvent: 'blur' | 'focus' | undefined
let resumed: Reactions['resumed'] = () => {}

/** Called when the line or the app is back, before everybody loads anew. */
const returnCallbacks = new Set<() => void>()

function isBack(reason: 'Resume' | 'Active' | 'Online') {
  for (const callback of returnCallbacks) callback()
  resumed(reason)
}

/** Devices set their clocks, also back. */
const isRecent = (time: number) => Math.abs(Date.now() - time) < SAME_RETURN

/** In milliseconds: where single calls fail again and again, the others must not make everything load anew each time. */
const QUIET_AFTER_RETURN = 10_000
let isLineLost = false
let lastReturn = -Infinity

/** In milliseconds: after each failure in a row, what nobody waits for is asked for later. */
const PAUSES = [2000, 5000, 10_000, 20_000, 40_000]
const LONGEST_PAUSE = 60_000
export const pauseAfter = (failures: number) => PAUSES[failures - 1] ?? LONGEST_PAUSE
let losses = 0
let restsUntil = -Infinity
const isResting = () => performance.now() < restsUntil

function endRest() {
  losses = 0
  restsUntil = -Infinity
}

function lineIsBack() {
  endRest()
  isLineLost = false
  lastReturn = performance.now()
  isBack('Online')
}

/** A line or server can be gone for a moment of which the device doesn't tell: it is back with the next answer. */
function noteAnswer(hasCome: boolean) {
  lineState.note(hasCome)
  if (hasCome) {
    endRest()
    if (isLineLost && performance.now() - lastReturn >= QUIET_AFTER_RETURN) lineIsBack()
    return
  }
  isLineLost = true
  if (!isResting()) restsUntil = performance.now() + pauseAfter(++losses) // else it was on its way with the last one
}

/** Behind its screen lock the app is still away: nobody has seen what comes there. */
function setLocked(isLocked: boolean) {
  if (locked === isLocked) return
  locked = isLocked
  if (locked) return
  lastResume = Date.now()
  isBack('Resume')
}

/** Listens to what the device shell (it sends its events to the document), the network and the window tell. */
function start({ browserPausedOrResumed, ...reactions }: Reactions) {
  resumed = reactions.resumed
  function windowChanged(type: 'blur' | 'focus') {
    if (type === lastWindowEvent) return
    lastWindowEvent = type
    paused = type === 'blur'
    browserPausedOrResumed(paused)
    if (!paused) resumed('Resume_Browser')
  }

  if (Config.IsBuildTargetBrowser) {
    window.addEventListener('blur', () => windowChanged('blur'))
    window.addEventListener('focus', () => windowChanged('focus'))
    // Links open tabs behind the one in front, and browsers bring many back at once: nobody has seen what comes there.
    if (document.hidden) {
      paused = true
      document.addEventListener('visibilitychange', () => windowChanged('focus'), { once: true })
    }
  } else {
    // Only here: browsers send a "resume" of their own when they wake a sleeping tab.
    document.addEventListener('pause', () => void (paused = true))
    document.addEventListener('resume', () => {
      paused = false
      if (!locked && !isRecent(lastActive)) isBack('Resume')
      lastResume = Date.now()
    })
    document.addEventListener('active', () => {
      paused = false
      if (!locked && !isRecent(lastResume)) isBack('Active')
      lastActive = Date.now()
    })
  }

  online = navigator.onLine // no event tells of it when the app starts without a network
  window.addEventListener('offline', () => {
    online = false
    lineState.note(false)
  })
  window.addEventListener('online', () => {
    online = true
    lineIsBack()
  })

  const firstClick = () => {
    if (!paused) return
    paused = false
    resumed('Click')
  }
  document.addEventListener('click', firstClick, { once: true, capture: true })
}

export const lifecycle = {
  start,
  isOnline: () => online,
  isPaused: () => paused || locked,
  /** A phone lies in a pocket, or has another app in front. A browser's window can be seen beside others. */
  isAway: () => !Config.IsBuildTargetBrowser && (paused || locked),
  /** For longer than a moment. */
  isLineGone: () => losses > 1,
  isResting,
  setLocked,
  noteAnswer,
  /** The returned function ends it. */
  onReturn(callback: () => void) {
    returnCallbacks.add(callback)
    return () => returnCallbacks.delete(callback)
  },
}
