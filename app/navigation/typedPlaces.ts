import type { RouteLocation } from 'vue-router'
import { router } from '@/shell/router'
import { setActive } from './moves'
import { navigationHistory } from './navigationHistory'
import { placeAt, type NavigationHistoryEntry } from './places'

function placeOf(route: RouteLocation): NavigationHistoryEntry | undefined {
  const state = String(route.name)
  return state.startsWith('app-admin.')
    ? { type: 'app-admin-realm', id: state, params: route.params as Record<string, string> }
    : placeAt(route)
}

/** Places that a link or a typed address opens are noted too: back would else lead past them. Groups and channels do it themselves. */
export function noteTypedPlaces() {
  let isTyped = true // the app was opened with an address
  router.options.history.listen(() => void (isTyped = true))
  router.afterEach((to, _from, failure) => {
    const place = isTyped && !failure && placeOf(to)
    isTyped = false
    if (!place) return
    navigationHistory.recordShown(place)
    setActive() // the group of the last run isn't on screen: its news must be told
  })
}
