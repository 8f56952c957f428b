import { statusBar } from '@/device/statusBar'
import { ColorService } from './ColorService'
import { effectiveColor } from './tenantColors'
import { tenant } from './tenantRecord'

interface Entry {
  color: string
  sideMenu?: boolean
}

/** What lies over the page, lowest first: each dialog and side menu tints the browser's bars or the status bar. */
let stack: Entry[] = []

export function setThemeColor(color: string) {
  statusBar.setColor(color, ColorService.getContrastColor(color) !== 'white')
}

function show(color: string, secondaryColor = '') {
  setThemeColor(color)
  const { style } = document.documentElement
  style.setProperty('--zvModalCustomColorPrimary', color)
  style.setProperty('--zvModalCustomColorSecondary', secondaryColor)
  if (color !== 'white' && !ColorService.isLightColor(color)) style.setProperty('--zvModalCustomColorScrollbar', color)
}

function push(entry: Entry, secondaryColor?: string) {
  stack.push(entry)
  show(entry.color, secondaryColor)
  return entry
}

function showTop() {
  const top = stack.at(-1)
  if (top) show(top.color, top.color)
  else setThemeColor(effectiveColor(tenant.value, 'topBarBackgroundColor'))
}

/** For a side menu that closes. Dialogs that are still open keep their colour. */
export function setThemeColorDefault() {
  stack = stack.filter((entry) => !entry.sideMenu)
  showTop()
}

export const pushThemeColorSidemenuOpen = () =>
  push({ color: document.body.classList.contains('dark') ? '#252728' : '#fdfdfd', sideMenu: true })

/** For a dialog that opens; it hands the result to `removeThemeColorFromStack` when it closes. */
export const pushThemeColorPrimaryColor = () =>
  push({ color: effectiveColor(tenant.value, 'primaryColorLight') }, tenant.value.primaryColor)

/** Gives the topmost dialog colours of its own. */
export function pushThemeColorToStack(color: string, secondaryColor?: string) {
  const top = stack.at(-1)
  if (!top) return push({ color }, secondaryColor)
  top.color = color
  show(color, secondaryColor)
  return top
}

/** Dialogs don't always close in their order, so each names its own entry; without one the topmost leaves. */
export function removeThemeColorFromStack(entry = stack.at(-1)) {
  stack = stack.filter((other) => other !== entry)
  showTop()
}
