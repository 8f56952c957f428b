import { onActivated, onDeactivated, onMounted, onUnmounted } from 'vue'
import { callSafely } from './callbackRegistry'
import { lifecycle } from './lifecycle'
import { ZvUpdateService } from './ZvUpdateService'

const INTERVAL = 60_000

/**
 * A screen that somebody leaves open asks for what no badge tells of, such as something that others have deleted. One that
 * was kept out of sight for longer asks when it is back: most visits are over before the next turn.
 */
export function useRefreshWhileShown(key: string, refresh: () => unknown) {
  let askedAt = Date.now()
  function refreshIfSeen() {
    if (document.hidden) return undefined // most tabs lie behind others all day
    askedAt = Date.now()
    return refresh()
  }
  const begin = () => ZvUpdateService.onInterval(key, refreshIfSeen, INTERVAL)
  const end = () => ZvUpdateService.removeInterval(key)
  onMounted(begin) // a part can come when its kept screen is there already
  onActivated(begin)
  onActivated(() => {
    const isBehind = Date.now() - askedAt >= INTERVAL
    if (isBehind && lifecycle.isOnline()) callSafely('screen is back', key, refreshIfSeen, undefined)
  })
  onDeactivated(end)
  onUnmounted(end)
}
