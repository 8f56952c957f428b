import { shallowRef } from 'vue'
import { statusBar } from '@/device/statusBar'
import { ColorService } from './ColorService'
import { softColor, textOn } from './look'
import { effectiveColor, isColor } from './tenantColors'
import type { TenantProperties } from './TenantProperties'

interface Entry {
  color: string
  sideMenu?: boolean
}

/** What lies over the page, lowest first: each dialog and side menu tints the browser's bars or the status bar. */
let stack: Entry[] = []
/** What the app is painted with: an administrator sees new colours before they are saved. */
let painted: TenantProperties = {}

function setThemeColor(color: string) {
  statusBar.setColor(color, ColorService.getContrastColor(color) !== 'white')
}

/** Light colours would glare over a dark page: there they keep their hue only. */
function adapt(color: string) {
  const glares = ColorService.hexToHslObject(color).l > 25 && document.body.classList.contains('dark')
  return glares ? softColor(color, true) : color
}

/**
 * The colours of dialogs, for their boxes alone: on the page itself, each change would make browsers work out the style of
 * everything on it.
 */
export const dialogColors = shallowRef<Record<`--${string}`, string>>({})

function show(color: string, secondaryColor = '') {
  const shown = adapt(color === 'white' ? '#ffffff' : color)
  setThemeColor(shown)
  const showsInScrollbar = color !== 'white' && !ColorService.isLightColor(color)
  dialogColors.value = {
    ...dialogColors.value,
    '--zvModalCustomColorPrimary': shown,
    '--zv-on-dialog-header': shown && textOn(shown),
    '--zvModalCustomColorSecondary': secondaryColor,
    ...(showsInScrollbar && { '--zvModalCustomColorScrollbar': shown }),
  }
}

function push(entry: Entry, secondaryColor?: string) {
  stack.push(entry)
  show(entry.color, secondaryColor)
  return entry
}

function showTop() {
  const top = stack.at(-1)
  if (top) show(top.color, top.color)
  else setThemeColor(effectiveColor(painted, 'topBarBackgroundColor'))
}

/** After a change of the colours, or between light and dark. */
export function repaintThemeColor(record: TenantProperties) {
  painted = record
  showTop()
}

/** For a side menu that closes. Dialogs that are still open keep their colour. */
export function setThemeColorDefault() {
  stack = stack.filter((entry) => !entry.sideMenu)
  showTop()
}

export const pushThemeColorSidemenuOpen = () =>
  push({ color: document.body.classList.contains('dark') ? '#252728' : '#fdfdfd', sideMenu: true })

/** For a dialog that opens; it hands the result to `removeThemeColorFromStack` when it closes. */
export function pushThemeColorPrimaryColor() {
  const { primaryColor, primaryColorLight } = painted
  // The light colour that is derived for an organisation without one of its own is too loud for such a large area.
  const color = isColor(primaryColorLight) ? primaryColorLight : primaryColor && softColor(primaryColor, false)
  return push({ color: color ?? '' }, primaryColor)
}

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
