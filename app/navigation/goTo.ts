import type { LocationQueryRaw } from 'vue-router'
import { router } from '@/shell/router'
import { navigationHistory } from './navigationHistory'

/** The entry of the browser's history on which the app moves along its own history. */
const isWalkEntry = () => (history.state as { ownHistory?: boolean } | null)?.ownHistory === true
let onWalkEntry = false

/**
 * Goes to a state. The app has a history of its own: in the browser's one all moves share a single entry, with the
 * first screen below it, so that the browser's back button reaches us before it leaves the page.
 */
export function goTo(name: string, params: Record<string, string> = {}, query: LocationQueryRaw = {}) {
  const { tenantKey } = router.currentRoute.value.query
  const target = { name, params, query: { tenantKey, ...query } }
  if (isWalkEntry() || !navigationHistory.backAvailable()) return router.replace(target)
  return router.push({ ...target, state: { ownHistory: true } })
}

/** The browser's back button goes back in the app's own history, and leaves the page when there is nothing more. */
export function followBrowserBack(goBack: () => void) {
  let isBack = false
  router.options.history.listen((_to, _from, { direction }) => (isBack = direction === 'back'))
  router.beforeEach(() => {
    const takesOver = isBack && onWalkEntry && navigationHistory.backAvailable()
    isBack = false
    if (!takesOver) return true
    // The router first returns to the entry that was left.
    window.addEventListener('popstate', () => setTimeout(goBack), { once: true })
    return false
  })
  router.afterEach((_to, _from, failure) => {
    if (!failure) onWalkEntry = isWalkEntry()
  })
}
