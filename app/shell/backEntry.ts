import type { RouteLocation } from 'vue-router'
import { router } from './router'

/**
 * Whether the app has marked the present entry: it has made one below, so that "back" reaches the app before it leaves the
 * page.
 */
const isMarked = () => (history.state as { ownHistory?: boolean } | null)?.ownHistory === true

/**
 * What marks an entry. Browsers go past one at which nobody has pressed anything, and so out of the app: above one that was
 * made without a press, as for a link, the first press makes another.
 */
const mark = () => ({ ownHistory: true, isSkipped: navigator.userActivation?.isActive === false })

function holdAgain({ altKey, metaKey }: MouseEvent | KeyboardEvent) {
  if (altKey || metaKey) return // the keys for "back" begin so, and it would end at the same screen
  const { history: routes } = router.options
  const { isSkipped } = (history.state ?? {}) as { isSkipped?: boolean }
  if (!isSkipped || !navigator.userActivation.isActive) return
  routes.replace(routes.location, { isSkipped: false })
  routes.push(routes.location, mark())
}

/** After so many milliseconds the browser has gone back, if there is anything to go back to. */
const GOES_BACK = 1000

/** Whether the app's present entry is its own. The browser has left it already when it tells of "back". */
let isOwn = false
const note = () => void (isOwn = isMarked())

/** Makes the back button reach the app also at its first entry: something lies over the page that it has to close. */
function hold() {
  const { history } = router.options
  if (isMarked()) return
  history.push(history.location, mark())
  note()
}

/** Leaves the page for what was there before the app, past all entries that the app has made. */
function leavePage() {
  const { history } = router.options
  let timer: ReturnType<typeof setTimeout>
  function goOn() {
    clearTimeout(timer)
    timer = setTimeout(stay, GOES_BACK)
    history.go(-1, false) // the router shows nothing of what lies in between
  }
  /** There was nothing before the app. */
  function stay() {
    window.removeEventListener('popstate', goOn)
    history.replace(router.currentRoute.value.fullPath)
    note()
  }
  window.addEventListener('popstate', goOn)
  goOn()
}

/**
 * Goes past the entry below the marked ones, which shows the same screen. It gets that screen's address: whoever comes back
 * there by the browser's way forward would else be sent to what was open before, perhaps as a user.
 */
function goPastOwn() {
  const { history } = router.options
  function arrived() {
    if (isMarked()) return history.go(-1, false)
    window.removeEventListener('popstate', arrived)
    history.replace(router.currentRoute.value.fullPath)
    note()
    history.go(-1)
  }
  window.addEventListener('popstate', arrived)
  history.go(-1, false)
}

/** Somebody who acts on the browser's back button in place of the router. */
interface Taker {
  wants(): boolean
  act(): void
}
const takers: Taker[] = []

/**
 * The first taker who wants it gets the next press of the browser's back button. By then the router has returned to the entry
 * that was left: what opens now finds the history as it was.
 */
function takeOver(taker: Taker) {
  if (!takers.length) watch()
  takers.push(taker)
}

/** The browser is at another entry already, and the router still decides whether to follow. */
let isAhead = false

/**
 * For a guard that asks before a screen is left. A question that opens while the browser is ahead would take the wrong
 * entry for its own: true when the guard has to refuse, since the router returns first and then begins anew.
 */
function returnFirst({ fullPath }: RouteLocation) {
  if (!isAhead) return false
  window.addEventListener('popstate', () => setTimeout(() => void router.replace(fullPath)), { once: true })
  return true
}

function watch() {
  for (const press of ['click', 'keydown'] as const) window.addEventListener(press, holdAgain, true)
  let isBack = false
  router.options.history.listen((_to, _from, { direction }) => {
    isBack = direction === 'back'
    isAhead = true
  })
  router.afterEach(() => void (isAhead = false))
  router.beforeEach(() => {
    const taker = isBack ? takers.find(({ wants }) => wants()) : undefined
    isBack = false
    if (!taker) return true
    window.addEventListener('popstate', () => setTimeout(taker.act), { once: true })
    return false
  })
}

/** Entries of the browser's history, as far as its back button is concerned. */
export const backEntry = { isOwn: () => isOwn, note, isMarked, mark, hold, goPastOwn, leavePage, takeOver, returnFirst }
