/*
 * Measures the page and tells subscribers its size, at once when they join and again after window
 * resizes that changed it. The last reading lives in `current`: the first subscriber fills it, and
 * `onResize` replaces it. Resizes are noticed after `start` has been called; direct readings need
 * no start.
 */
import { Config } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { PHONE_WIDTH, TABLET_WIDTH } from './widths'

type ScreenDimensions = NonNullable<typeof Config.ScreenDimensions>
type ScreenCallback = (width: number, height: number, isPhone: boolean, isTablet: boolean, isDesktop: boolean) => void

let current: ScreenDimensions | undefined
const screenCallbacks: ScreenCallback[] = []

function getScreenDimensions(): ScreenDimensions {
  const page = document.documentElement
  // A zero counts as no answer, so the next source is asked.
  const width = page.clientWidth || window.innerWidth || document.body.clientWidth
  const height = page.clientHeight || window.innerHeight || document.body.clientHeight
  // Both limits are inclusive: 530 is a phone, 531 to 768 a tablet, 769 a desktop.
  const isPhone = width <= PHONE_WIDTH
  const isTablet = !isPhone && width <= TABLET_WIDTH
  return { width, height, isPhone, isTablet, isDesktop: !isPhone && !isTablet }
}

function hasChanged(before: ScreenDimensions | undefined, now: ScreenDimensions) {
  return !before?.width || !before.height || before.width !== now.width || before.height !== now.height
}

const tellScreen = (callback: ScreenCallback, { width, height, isPhone, isTablet, isDesktop }: ScreenDimensions) =>
  callback(width, height, isPhone, isTablet, isDesktop)

function onResize() {
  const reading = getScreenDimensions()
  if (!hasChanged(current, reading)) return
  current = reading
  const { width, height } = reading
  // The timer lets the resize event finish first. It reads the list when it fires, so a callback
  // removed in the meantime isn't called.
  if (width && height)
    return void setTimeout(() => screenCallbacks.forEach((callback) => tellScreen(callback, reading)))
  // The page isn't laid out: nobody is told.
  zvRemoteLogger.error(
    `ZvScreenDimensionsService: Error getting screen dimensions, screen width: ${width}, height: ${height}`,
  )
}

/** Calls back at once, and again after every resize that changed the size of the page. */
function onInitAndResize(callback: ScreenCallback) {
  current ??= getScreenDimensions()
  tellScreen(callback, current)
  screenCallbacks.push(callback)
}

function removeCallback(callback: ScreenCallback) {
  // Found by identity: pass the very function that was registered.
  const at = screenCallbacks.indexOf(callback)
  if (at >= 0) screenCallbacks.splice(at, 1)
}

export const ZvScreenDimensionsService = {
  start: () => window.addEventListener('resize', onResize),
  onInitAndResize,
  getScreenDimensions,
  removeCallback,
}
