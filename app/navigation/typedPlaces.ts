import type { RouteLocation } from 'vue-router'
import { router } from '@/shell/router'
import { setActive } from './moves'
import * as navigationHistory from './navigationHistory'
import { placeAt, type NavigationHistoryEntry } from './places'

function placeOf(route: RouteLocation): NavigationHistoryEntry | undefined {
  const state = String(route.name)
  return state.startsWith('app-admin.')
    ? { type: 'app-admin-realm', id: state, params: route.params as Record<string, string> }
    : placeAt(route)
}

/** Places that a link or a typed address opens are noted too: back would else lead past them. Groups and channels do it themselves. */
export function noteTypedPlaces() {
  navigationHistory.lead('there') // the app was opened with an address
  router.options.history.listen(() => {
    const { state } = window.event as PopStateEvent // none at an entry that is new
    navigationHistory.lead(state ? 'back' : 'there')
  })
  router.afterEach((to, _from, failure) => {
    const place = navigationHistory.isLed() && !failure && placeOf(to)
    if (!place) return
    navigationHistory.recordShown(place)
    navigationHistory.lead()
    setActive() // the group of the last run isn't on screen: its news must be told
  })
}
