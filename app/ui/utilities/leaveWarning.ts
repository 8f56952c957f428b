import { onScopeDispose } from 'vue'
import { Config } from '@/shell/config'
import { router } from '@/shell/router'
import { useViewEvents } from '@/shell/useViewEvents'

const askBeforeUnload = (event: Event) => event.preventDefault()

/**
 * For what would be lost with the page: until the returned function is called, the browser asks before it reloads or
 * leaves the page, provided that `isNeeded` says so then.
 */
export function askBeforeReload(isNeeded = () => true) {
  const ask = (event: Event) => void (isNeeded() && askBeforeUnload(event))
  if (Config.IsBuildTargetBrowser) addEventListener('beforeunload', ask)
  return () => removeEventListener('beforeunload', ask)
}

/** Keeps the browser's back button from leaving the screen; the returned function ends that. */
function blockBackButton() {
  let goingBack = false
  const ends = [
    router.options.history.listen((_to, _from, { direction }) => (goingBack = direction === 'back')),
    router.beforeEach(() => !goingBack),
    router.afterEach(() => void (goingBack = false)),
  ]
  return () => ends.forEach((end) => end())
}

/**
 * While the calling screen is shown, the browser asks before it reloads or leaves the page. A dialog, which is never
 * hidden and shown again, sets `onDestroyOnly`.
 */
export function warnOnReloadPageAndDisableBackButton(onDestroyOnly = false, blockBack = false) {
  if (!Config.IsBuildTargetBrowser || Config.UA.isIe) return
  let unblock: (() => void) | undefined

  function arm() {
    addEventListener('beforeunload', askBeforeUnload)
    if (blockBack) unblock ??= blockBackButton()
  }
  function disarm() {
    removeEventListener('beforeunload', askBeforeUnload)
    unblock?.()
    unblock = undefined
  }

  arm()
  onScopeDispose(disarm)
  if (!onDestroyOnly) useViewEvents({ entered: arm, left: disarm })
}
