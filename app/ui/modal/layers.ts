import { Platform } from 'quasar'
import { nextTick } from 'vue'
import { backEntry } from '@/shell/backEntry'
import { noteRevealed } from '../directives/clickGuard'
import { focusScreen } from '../keyboard/focusScreen'
import { giveFocus } from '../keyboard/giveFocus'
import { keptFocus } from '../keyboard/keptFocus'
import { notice } from './notice'

/**
 * A question or a choice of actions is void when the dialog or screen is left that asked it; a message stays until it has
 * been read.
 */
export type LayerKind = 'dialog' | 'question' | 'message'

interface Layer {
  kind: LayerKind
  dismiss(): void
  /** Where the keyboard was before, newest first; some of it may be gone when the layer closes. */
  returnTo: (Element | null)[]
  /** Gives the keyboard on beside the opener, when that was deleted meanwhile. */
  goOnBeside(): void
}

/** What lies over the page, topmost last. */
const layers: Layer[] = []

/** Puts a layer on top of all others; the returned function takes it away and gives the focus back. */
export function openLayer(kind: LayerKind, dismiss: () => void) {
  const returnTo = [document.activeElement, ...(layers.at(-1)?.returnTo ?? [])]
  const layer: Layer = { kind, dismiss, returnTo, goOnBeside: keptFocus.hold() }
  layers.push(layer)
  if (kind !== 'message') backEntry.hold()

  return async function leave() {
    const at = layers.indexOf(layer)
    if (at < 0) return
    layers.splice(at, 1)
    noteRevealed()
    const left = document.activeElement
    const frame = left?.closest('.q-dialog__inner')
    await nextTick()
    const above = layers[at]
    if (above) above.returnTo.push(...layer.returnTo)
    // A chat that was opened from here has the cursor by now.
    // In a dialog that closes, it may just have gone on beside a field that went first.
    else if ([left, document.body].includes(document.activeElement) || frame?.contains(document.activeElement))
      giveBack(layer)
  }
}

/** Whether something lies over the page, or it is busy: what only mentions news stays away then. */
export const isPageCovered = () => layers.length > 0 || notice.value?.kind === 'spinner'

/** Whether nothing lies over the layer that this dismisses. */
export const isOnTop = (dismiss: () => void) => layers.at(-1)?.dismiss === dismiss

function giveBack({ returnTo, goOnBeside }: Layer) {
  // Under a dialog that is still open, the page can't take the keyboard.
  const canTakeIt = (candidate: Element | null, at: number) =>
    candidate?.isConnected && (!at || !layers.length || candidate.closest('.q-dialog'))
  const element = returnTo.find(canTakeIt) as HTMLElement | undefined
  if (element === document.body) return // nothing had it
  if (element) giveFocus(element)
  if (element && document.activeElement === element) return
  // The element can be hidden: some tools show only while the keyboard is among them.
  const left = document.activeElement
  goOnBeside()
  // It was the screen as a whole, or has gone with the screen before.
  const screen = document.querySelector('main')
  if (screen && !layers.length && document.activeElement === left) focusScreen(screen)
}

/**
 * For what takes the keyboard by itself when it appears: whoever is in a dialog over it writes on there, and it gets the
 * keyboard when that has closed. False when nothing is in the way.
 */
export function waitsForDialog(element: HTMLElement) {
  const [lowest] = layers
  const isBelow = lowest && document.activeElement?.closest('.q-dialog') && !element.closest('.q-dialog')
  if (isBelow) lowest.returnTo.unshift(element)
  return Boolean(isBelow)
}

/** Takes back what the open dialogs have asked, or all that has been asked. */
export function dismissQuestions(alsoOfPage: boolean) {
  const lowest = alsoOfPage ? 0 : layers.findIndex((layer) => layer.kind === 'dialog')
  if (lowest < 0) return
  for (const { kind, dismiss } of layers.slice(lowest).reverse()) if (kind === 'question') dismiss()
}

function dismissTopLayer() {
  const top = layers.at(-1)
  top?.dismiss()
  return Boolean(top)
}

/** What lies on top, when it is no layer: a menu, the emojis, or the button (`data-back`) that closes a card or form of the page. */
function findOpened() {
  const kinds = ['.q-menu:not([class*=leave-active])', 'emoji-picker', '.q-dialog']
  if (!layers.length) kinds.push('[data-back]')
  const top = [...document.querySelectorAll<HTMLElement>(kinds.join())].at(-1)
  return top?.matches('.q-dialog') ? undefined : top
}

/**
 * The back button of a device: closes what lies on top, and says whether there was something. A dialog whose work isn't
 * done yet stays, as it does for a key or a press.
 */
export function closeTop() {
  if (layers.length && notice.value?.kind === 'spinner') return true
  const top = findOpened()
  if (!top) return dismissTopLayer()
  if (top.matches('[data-back]')) top.click()
  // A menu closes as by a press beside it.
  else
    for (const press of ['pointerdown', 'mousedown'])
      document.body.dispatchEvent(new MouseEvent(press, { bubbles: true }))
  return true
}

/**
 * Quasar listens to Escape on desktops only, but tablets have keyboards too. As there, it is for what lies on top, and
 * whatever has used the key when it went down keeps it from the rest.
 */
export function watchEscape() {
  let isPressed = false
  window.addEventListener('keydown', ({ key }) => (isPressed = key === 'Escape'))
  window.addEventListener('keyup', ({ key }) => {
    if (key !== 'Escape' || !isPressed || Platform.is.desktop) return
    isPressed = false
    if (layers.length || document.querySelector('.q-menu')) closeTop()
  })
}

/** The browser's back button closes what lies on top before it leaves the page. Messages alone don't hold up a way back. */
export const watchBrowserBack = () =>
  backEntry.takeOver({
    wants: () => layers.some(({ kind }) => kind !== 'message') || Boolean(findOpened()),
    act: closeTop,
  })
