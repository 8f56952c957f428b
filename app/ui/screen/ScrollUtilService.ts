import { router } from '@/shell/router'
import { ZvUtilsService } from '../utilities/ZvUtilsService'

interface ShowAndHide {
  show(): void
  hide(): void
}
interface Registration {
  showAndHideCallback: ShowAndHide
  hideInNormalArea: boolean
  hideInAppAdminArea: boolean
}
type AreaFlag = 'hideInNormalArea' | 'hideInAppAdminArea'

/** The frames whose screens are watched, by element id. */
const FRAMES: [id: string, area: AreaFlag][] = [
  ['home-main', 'hideInNormalArea'],
  ['app-admin-home-main', 'hideInAppAdminArea'],
]
/** A new screen has been drawn by then; milliseconds, as all times here. */
const AFTER_NAVIGATION = 500
const QUIET = 100
const MAX_WAIT = 500
/** In pixels; less is no scrolling. */
const MIN_MOVE = 150

const registrations = new Map<string, Registration>()
const stopWatching = new Map<string, () => void>()
let isWatching = false

function setHidden(area: AreaFlag, hidden: boolean) {
  for (const registration of registrations.values()) {
    if (registration[area]) registration.showAndHideCallback[hidden ? 'hide' : 'show']()
  }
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
function watchFrame(id: string, area: AreaFlag) {
  const frame = document.getElementById(id)
  if (!frame) return
  stopWatching.get(id)?.()
  stopWatching.delete(id)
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
    setHidden(area, isDown)
  })
  box.addEventListener('scroll', onScroll, { passive: true })
  stopWatching.set(id, () => box.removeEventListener('scroll', onScroll))
}

function watchScreens() {
  const watchSoon = () => setTimeout(() => FRAMES.forEach((frame) => watchFrame(...frame)), AFTER_NAVIGATION)
  router.afterEach((_to, _from, failure) => {
    if (!failure) watchSoon()
  })
  watchSoon()
}

function registerHideFunctionOnScrollDown(
  key: string,
  showAndHideCallback: ShowAndHide,
  hideInNormalArea: boolean,
  hideInAppAdminArea: boolean,
) {
  registrations.set(key, { showAndHideCallback, hideInNormalArea, hideInAppAdminArea })
  if (isWatching) return
  isWatching = true
  watchScreens()
}

/** Hides floating buttons and bars while the user scrolls down, and shows them again on the way up. */
export const ScrollUtilService = {
  registerHideFunctionOnScrollDown,
  registerHideElementOnScrollDown(elementId: string, hideInNormalArea: boolean, hideInAppAdminArea: boolean) {
    const element = {
      show: () => ZvUtilsService.showElement(elementId),
      hide: () => ZvUtilsService.hideElement(elementId),
    }
    registerHideFunctionOnScrollDown(elementId, element, hideInNormalArea, hideInAppAdminArea)
  },
  manualShowElements: () => setHidden('hideInNormalArea', false),
}
