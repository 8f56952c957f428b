import { isForeign } from './foreignFocus'
import { stopsIn } from './stops'

/** Browsers reach a single one of the radio buttons that belong together. */
const isSameStop = (a: Element, b?: Element) =>
  a === b || (a instanceof HTMLInputElement && b instanceof HTMLInputElement && a.type === 'radio' && a.name === b.name)

/** At its ends Quasar lets Tab out of a dialog, and takes it back past all fields that have no `tabindex`. */
function goRound(event: KeyboardEvent, target: HTMLElement) {
  const dialog = target.closest('.q-dialog__inner')
  if (!dialog) return
  const stops = stopsIn(dialog)
  if (event.shiftKey) stops.reverse()
  if (!isSameStop(target, stops.at(-1)) && !(event.shiftKey && target === dialog)) return
  event.preventDefault()
  stops[0]?.focus()
}

function chooseInMenu(event: KeyboardEvent, target: HTMLElement) {
  const menu = target.matches('.q-menu, button') && target.closest('.q-menu')
  if (!menu) return
  const stops = stopsIn(menu)
  if (event.key === 'ArrowUp') stops.reverse()
  event.preventDefault()
  ;(stops[stops.indexOf(target) + 1] ?? stops[0])?.focus()
}

/** "Select all" means the dialog, chat or screen that one looks at, without the menus around it. */
function selectPart(event: KeyboardEvent) {
  const [target] = event.composedPath() as HTMLElement[]
  if (target!.isContentEditable || target!.matches('input, textarea') || isForeign(event.target as Element)) return
  const part = [
    ...document.querySelectorAll('main, main [role=log], .q-dialog__inner, .q-dialog__inner .zv-dialog__content'),
  ].at(-1)
  if (!part) return
  event.preventDefault()
  getSelection()?.selectAllChildren(part)
}

function pressed(event: KeyboardEvent) {
  if (event.defaultPrevented || !(event.target instanceof HTMLElement)) return
  if (event.key === 'a' && (event.ctrlKey || event.metaKey) && !event.altKey) selectPart(event)
  if (event.key === 'Tab') goRound(event, event.target)
  else if (event.key === 'ArrowDown' || event.key === 'ArrowUp') chooseInMenu(event, event.target)
}

/** When nothing is left to take back in a dialog or in the field of a menu, browsers go on with what was written behind it. */
function keepTextBehind(event: InputEvent) {
  const focused = document.activeElement
  if (!focused || !event.inputType.startsWith('history')) return
  const layer = focused.closest(focused.matches('input') ? '.q-dialog, .q-menu' : '.q-dialog')
  if (!layer || layer.contains(event.target as Node)) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/**
 * Keys in what lies over the page: Tab goes round in a dialog, the arrow keys go from choice to choice in a menu, Ctrl+Z takes
 * back nothing below, and Ctrl+A marks nothing there.
 */
export const layerKeys = {
  start() {
    document.addEventListener('keydown', pressed)
    document.addEventListener('beforeinput', keepTextBehind, { capture: true })
  },
}
