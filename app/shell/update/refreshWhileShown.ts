import { onActivated, onDeactivated, onMounted, onUnmounted } from 'vue'
import { ZvUpdateService } from './ZvUpdateService'

const INTERVAL = 60_000

/** A screen that somebody leaves open asks for what no badge tells of, such as something that others have deleted. */
export function useRefreshWhileShown(key: string, refresh: () => unknown) {
  const refreshIfSeen = () => document.hidden || refresh() // most tabs lie behind others all day
  const begin = () => ZvUpdateService.onInterval(key, refreshIfSeen, INTERVAL)
  const end = () => ZvUpdateService.removeInterval(key)
  onMounted(begin) // a part can come when its kept screen is there already
  onActivated(begin)
  onDeactivated(end)
  onUnmounted(end)
}
