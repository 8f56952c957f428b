import type { LocationQueryRaw } from 'vue-router'
import { backEntry } from '@/shell/backEntry'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { navigationHistory } from './navigationHistory'

/**
 * Goes to a state. The app has a history of its own: in the browser's one all moves share a single entry, with the
 * first screen below it, so that the browser's back button reaches us before it leaves the page.
 */
export function goTo(name: string, params: Record<string, string> = {}, query: LocationQueryRaw = {}) {
  const { tenantKey } = router.currentRoute.value.query
  const target = { name, params, query: { tenantKey, ...query } }
  if (backEntry.isMarked() || !navigationHistory.backAvailable()) return router.replace(target)
  return router.push({ ...target, state: { ownHistory: true } })
}

/** The browser's back button goes back in the app's own history, and leaves the page when there is nothing more. */
export function followBrowserBack(goBack: () => boolean) {
  let isLetThrough = false
  function wants() {
    const isOurs = backEntry.isOwn() && !isLetThrough
    isLetThrough = false
    return isOurs
  }
  function act() {
    if (goBack()) return
    if (UserService.signedIn()) return backEntry.leavePage()
    // Signed out there is no history of our own: we go past the entry below, which shows the same screen.
    isLetThrough = true
    history.go(-2)
  }
  backEntry.takeOver({ wants, act })
  router.afterEach((_to, _from, failure) => {
    if (!failure) backEntry.note()
  })
}
