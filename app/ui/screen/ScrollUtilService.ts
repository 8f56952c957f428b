import { router } from '@/shell/router'

interface ShowAndHide {
  show(): void
  hide(): void
}

/** The frame whose screens are watched. */
const FRAME_ID = 'home-main'
/** A new screen has been drawn by then; milliseconds, as all times here. */
const AFTER_NAVIGATION = 500
const QUIET = 100
const MAX_WAIT = 500
/** In pixels; less is no scrolling. */
const MIN_MOVE = 150

const registrations = new Map<string, ShowAndHide>()
let stopWatching: (() => void) | undefined
let isWatching = false

function setHidden(hidden: boolean) {
  for (const registration of registrations.values()) registration[hidden ? 'hide' : 'show']()
}

/** Runs at once, then at most every `MAX_WAIT` while the calls continue, and when they have ended. */
function settle(run: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let last = 0
  const runNow = () => {
    last = performance.now()
    run()
  }
  return () => {
    if (timer === undefined || performance.now() - last >= MAX_WAIT) runNow()
    clearTimeout(timer)
    timer = setTimeout(() => {
      timer = undefined
      runNow()
    }, QUIET)
  }
}

/** A hidden screen is not on the page, so the first box is that of the shown one. */
function watchScreen() {
  const frame = document.getElementById(FRAME_ID)
  if (!frame) return
  stopWatching?.()
  stopWatching = undefined
  const box = frame.querySelector('.scrollArea')
  if (!box) return

  let reference = 0
  let isHidden = false
  const onScroll = settle(() => {
    const position = box.scrollTop
    reference ||= position
    if (Math.abs(position - reference) <= MIN_MOVE) return
    const isDown = position > reference
    reference = position
    if (isDown === isHidden) return
    isHidden = isDown
    setHidden(isDown)
  })
  box.addEventListener('scroll', onScroll, { passive: true })
  stopWatching = () => box.removeEventListener('scroll', onScroll)
}

function watchScreens() {
  const watchSoon = () => setTimeout(watchScreen, AFTER_NAVIGATION)
  router.afterEach((_to, _from, failure) => {
    if (!failure) watchSoon()
  })
  watchSoon()
}

function registerHideFunctionOnScrollDown(key: string, showAndHideCallback: ShowAndHide) {
  registrations.set(key, showAndHideCallback)
  if (isWatching) return
  isWatching = true
  watchScreens()
}

/** Hides floating buttons and bars while the user scrolls down, and shows them again on the way up. */
export const ScrollUtilService = {
  registerHideFunctionOnScrollDown,
  manualShowElements: () => setHidden(false),
}
