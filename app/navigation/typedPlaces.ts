import { router } from '@/shell/router'
import { setActive } from './moves'
import { navigationHistory } from './navigationHistory'
import { areas, type AreaType } from './places'

/** Places that a link or a typed address opens are noted too: back would else lead past them. Groups and channels do it themselves. */
export function noteTypedPlaces() {
  let isTyped = true // the app was opened with an address
  router.options.history.listen(() => void (isTyped = true))
  router.afterEach(({ name, params }, _from, failure) => {
    const area = Object.entries(areas).find(([, { state }]) => state === name)
    if (isTyped && area && !failure) {
      const [type, place] = area as [AreaType, { fixedId?: string; param?: string }]
      navigationHistory.recordShown({ type, id: place.fixedId ?? String(params[place.param!]) })
      setActive() // the group of the last run isn't on screen: its news must be told
    }
    isTyped = false
  })
}
