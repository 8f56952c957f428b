import type { RouteLocation } from 'vue-router'
import { router } from '@/shell/router'
import { setActive } from './moves'
import { navigationHistory } from './navigationHistory'
import { areas, type AreaType, type NavigationHistoryEntry } from './places'

function placeOf({ name, params }: Pick<RouteLocation, 'name' | 'params'>): NavigationHistoryEntry | undefined {
  const state = String(name)
  if (state.startsWith('app-admin.'))
    return { type: 'app-admin-realm', id: state, params: params as Record<string, string> }
  const area = Object.entries(areas).find(
    ([, place]) => place.state === state || ('below' in place && place.below === state),
  )
  if (!area) return undefined
  const [type, place] = area as [AreaType, { fixedId?: string; param?: string }]
  return { type, id: place.fixedId ?? String(params[place.param!]) }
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
