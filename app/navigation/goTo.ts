import { Platform } from 'quasar'
import type { LocationQueryRaw } from 'vue-router'
import { backEntry } from '@/shell/backEntry'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { isPageCovered } from '@/ui/modal/layers'
import * as navigationHistory from './navigationHistory'

/**
 * Goes to a state. The app has a history of its own: in the browser's one all moves share a single entry, with the
 * first screen below it, so that the browser's back button reaches us before it leaves the page.
 */
export function goTo(name: string, params: Record<string, string> = {}, query: LocationQueryRaw = {}) {
  const { tenantKey } = router.currentRoute.value.query
  const target = { name, params, query: { tenantKey, ...query } }
  if (backEntry.isMarked() || !navigationHistory.backAvailable()) return router.replace(target)
  return router.push({ ...target, state: backEntry.mark() })
}

/** The browser's back button goes back in the app's own history, and leaves the page when there is nothing more. */
export function followBrowserBack(goBack: () => boolean) {
  function act() {
    if (goBack()) return
    if (UserService.signedIn()) backEntry.leavePage()
    else backEntry.goPastOwn() // signed out there is no history of our own
  }
  backEntry.takeOver({ wants: backEntry.isOwn, act })
  router.afterEach((_to, _from, failure) => {
    if (!failure) backEntry.note()
  })
}

/**
 * The mouse's button and the keys for "forward" go on in the app's own history, too: above the entry that all moves share the
 * browser has nothing, unless somebody has gone back from a typed address.
 */
export function followBrowserForward(goForward: () => void) {
  // The router doesn't know of typed addresses, and older browsers don't tell.
  const hasMore = () => (window.navigation as Navigation | undefined)?.canGoForward ?? history.state?.forward
  const follow = (isForward: boolean) => void (isForward && !hasMore() && !isPageCovered() && goForward())
  window.addEventListener('mouseup', ({ button }) => follow(button === 4))
  // On a Mac these keys move the cursor.
  window.addEventListener('keydown', ({ key, altKey, ctrlKey }) =>
    follow(key === 'ArrowRight' && altKey && !ctrlKey && !Platform.is.mac),
  )
}
