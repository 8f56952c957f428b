import { Config } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'

export type ScreenDimensions = NonNullable<typeof Config.ScreenDimensions>
type ScreenCallback = (width: number, height: number, isPhone: boolean, isTablet: boolean, isDesktop: boolean) => void
type ElementCallback = (width: number, height: number) => void
interface Size {
  width: number
  height: number
}
interface WatchedElement {
  element: HTMLElement
  size?: Size
  callbacks: ElementCallback[]
}

/** Widest phone and widest tablet, in CSS pixels. They follow the window, not the kind of device. */
const PHONE_WIDTH = 530
const TABLET_WIDTH = 768

let current: ScreenDimensions | undefined
const screenCallbacks: ScreenCallback[] = []
const elements = new Map<string, WatchedElement>()

function getScreenDimensions(): ScreenDimensions {
  const page = document.documentElement
  const width = page.clientWidth || window.innerWidth || document.body.clientWidth
  const height = page.clientHeight || window.innerHeight || document.body.clientHeight
  const isPhone = width <= PHONE_WIDTH
  const isTablet = !isPhone && width <= TABLET_WIDTH
  return { width, height, isPhone, isTablet, isDesktop: !isPhone && !isTablet }
}

const measure = (element: HTMLElement): Size => ({ width: element.offsetWidth, height: element.offsetHeight })

function hasChanged(before: Size | undefined, now: Size) {
  return !before?.width || !before.height || before.width !== now.width || before.height !== now.height
}

const tellScreen = (callback: ScreenCallback, { width, height, isPhone, isTablet, isDesktop }: ScreenDimensions) =>
  callback(width, height, isPhone, isTablet, isDesktop)

/** A size without width or height comes from a page that isn't laid out: it is logged and told to nobody. */
function isUsable(kind: string, { width, height }: Size) {
  if (width && height) return true
  zvRemoteLogger.error(
    `ZvScreenDimensionsService: Error getting ${kind} dimensions, ${kind} width: ${width}, height: ${height}`,
  )
  return false
}

function onResize() {
  const reading = getScreenDimensions()
  if (hasChanged(current, reading)) {
    current = reading
    if (isUsable('screen', reading))
      setTimeout(() => screenCallbacks.forEach((callback) => tellScreen(callback, reading)))
  }
  for (const watched of elements.values()) {
    const size = measure(watched.element)
    if (!hasChanged(watched.size, size)) continue
    watched.size = size
    if (isUsable('element', size)) setTimeout(() => watched.callbacks.forEach((tell) => tell(size.width, size.height)))
  }
}

/** Calls back at once, and again after every resize that changed the size of the page. */
function onInitAndResize(callback: ScreenCallback) {
  current ??= getScreenDimensions()
  tellScreen(callback, current)
  screenCallbacks.push(callback)
}

/** As `onInitAndResize`, for one element. A key that has a size already keeps it. */
function onInitAndResizeElement(key: string, element: HTMLElement, callback: ElementCallback) {
  const watched = elements.get(key) ?? { element, callbacks: [] }
  elements.set(key, watched)
  watched.element = element
  watched.size ??= measure(element)
  callback(watched.size.width, watched.size.height)
  watched.callbacks.push(callback)
}

function removeCallback(callback: ScreenCallback) {
  const at = screenCallbacks.indexOf(callback)
  if (at >= 0) screenCallbacks.splice(at, 1)
}

export const ZvScreenDimensionsService = {
  start: () => window.addEventListener('resize', onResize),
  onInitAndResize,
  onInitAndResizeElement,
  getScreenDimensions,
  removeCallback,
}
