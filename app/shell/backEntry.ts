import { router } from './router'

/** The app has marked this entry: it has made one below, so that "back" reaches the app before it leaves the page. */
const isMarked = () => (history.state as { ownHistory?: boolean } | null)?.ownHistory === true

/** By then the browser has gone back, if there is anything to go back to. */
const GOES_BACK = 1000

/** Whether the app's present entry is its own. The browser has left it already when it tells of "back". */
let isOwn = false
const note = () => void (isOwn = isMarked())

/** Makes the back button reach the app also at its first entry: something lies over the page that it has to close. */
function hold() {
  const { history } = router.options
  if (isMarked()) return
  history.push(history.location, { ownHistory: true })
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

/** Entries of the browser's history, as far as its back button is concerned. */
export const backEntry = { isOwn: () => isOwn, note, isMarked, hold, leavePage }
