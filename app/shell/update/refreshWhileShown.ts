import { onActivated, onDeactivated, onMounted, onUnmounted } from 'vue'
import { callSafely } from './callbackRegistry'
import { UNFINISHED } from './intervals'
import { lifecycle, type ResumeReason } from './lifecycle'
import { ZvUpdateService } from './ZvUpdateService'

const MINUTE = 60_000

function whileShown(begin: () => void, end: () => void) {
  onMounted(begin) // a part can come when its kept screen is there already
  onActivated(begin)
  onDeactivated(end)
  onUnmounted(end)
}

/** Tells a screen, or a part of it, that its user is back from another app, or online again. */
export function useResumeWhileShown(key: string, resumed: (reason: ResumeReason) => unknown) {
  whileShown(
    () => ZvUpdateService.onResumeOrOnline(key, resumed, true),
    () => ZvUpdateService.removeResumeOrOnline(key),
  )
}

/** Repeats something as long as a screen, or a part of it, is shown. */
export function useIntervalWhileShown(key: string, work: () => unknown, ms: number, always = false) {
  whileShown(
    () => ZvUpdateService.onInterval(key, work, ms, always),
    () => ZvUpdateService.removeInterval(key),
  )
}

/** Tells once that what has opened is being looked at: a tapped notification also opens it behind the screen lock. */
export function useOnceSeen(key: string, seen: () => void) {
  let isSeen = false
  function look() {
    if (isSeen || ZvUpdateService.isPaused()) return
    isSeen = true
    seen()
  }
  onMounted(look)
  useResumeWhileShown(key, look)
}

/**
 * A screen that somebody leaves open asks for what no badge tells of, such as something that others have deleted. One that
 * was kept out of sight for longer asks when it is back: most visits are over before the next turn.
 */
export function useRefreshWhileShown(key: string, refresh: () => unknown, interval = MINUTE) {
  let askedAt = Date.now()
  function refreshIfSeen() {
    if (document.hidden) return UNFINISHED // most tabs lie behind others all day
    askedAt = Date.now()
    return refresh()
  }
  useIntervalWhileShown(key, refreshIfSeen, interval)
  onActivated(() => {
    const isBehind = Date.now() - askedAt >= interval
    if (isBehind && lifecycle.isOnline()) callSafely('screen is back', key, refreshIfSeen, undefined)
  })
}
