import { Config } from '@/shell/config'
import { router, watchWay } from '@/shell/router'

/** A second click within this time after an accepted one is a slip of the finger, in milliseconds. */
const GUARD_TIME = 500
/** Whoever double-clicks slowly can give themselves so much time in Windows, which then counts the second click as one. */
const SLOW_TIME = 1000
const timeFor = ({ detail }: MouseEvent) => (detail === 2 ? SLOW_TIME : GUARD_TIME)
/** So far, in pixels, a finger moves between the clicks of a double click. */
const SAME_PLACE = 20

/** A blank or Enter that follows a character within this time belongs to what is being typed. */
const TYPING_TIME = 1000

/** What is guarded. Choices belong to it: a second click would take back what the first has ticked. */
const CLICKABLE =
  'button, a, [role=button], [role=checkbox], [role=switch], [type=checkbox], [type=radio], [role=option], [data-click]'
/** What a text's tool switches on or opens, a second click would take back too. */
const FAST_TOOL = '.zv-tool:not([aria-pressed], [aria-haspopup])'
/** Here people click fast on purpose: to the next month, hour or picture, into a map, and to take back words. */
const FAST = `[zv-allow-fastclick=true], .q-carousel, .zv-month > header > .q-btn, .zv-month-view, .zv-pin-map__zoom, ${FAST_TOOL}, .pswp`

let accepted = new WeakMap<Element, number>()
let last: { element: Element; at: number; x: number; y: number; isDone?: boolean } | undefined

/** In milliseconds: until then nobody has seen what slides under their finger. */
const NOTICING_TIME = 600
/** When the finger came down: some rest long on the glass, and what it hits can change meanwhile. */
let touchedAt = 0
let opened: { element: Element; at: number } | undefined

/** The last press has led somewhere. What shows later comes from something else, such as "back", and may be pressed at once. */
const endPress = () => last && (last.isDone = true)

/** Until the next screen has loaded, the one before shows, also from under the menu that has led on. */
let isOnTheWay = false

/** On a slow phone people press again while a dialog is on its way, and would change what it has there. */
export function noteOpened(element: Element) {
  opened = { element, at: performance.now() }
  isOnTheWay = false // a question can hold up the way, and wants its answer
  endPress()
}

/** In milliseconds: what shows by then may be pressed at once. */
const PROMPT = 300
/** They also press again while a dialog is saving or a screen loads, and would hit what shows then. */
export function noteRevealed() {
  const now = performance.now()
  if (last && !last.isDone && now - last.at >= PROMPT) opened = { element: document.body, at: now }
}

/** The second click of a double click. iOS doesn't count them. */
const isSecond = ({ detail }: MouseEvent) => detail > 1 || (detail === 1 && (Config.OS.isIOS || Config.OS.isBrowserIOS))

/** What the first click has opened lies under the pointer by now: the second one isn't meant for it. */
function hitsOther(target: Element, event: MouseEvent) {
  if (!last || !event.detail) return false // a key presses what has the focus, wherever that lies
  const now = performance.now()
  const isUnseen = isOnTheWay || (opened?.element.contains(target) && touchedAt - opened.at < NOTICING_TIME)
  if (!isUnseen && (!isSecond(event) || now - last.at >= timeFor(event))) return false
  if (last.element.contains(target) || Math.hypot(event.clientX - last.x, event.clientY - last.y) > SAME_PLACE)
    return false
  const area = target.closest(FAST)
  return !area?.contains(last.element)
}

let lastChoice: Element | undefined

/** People go over choices with the arrow keys, and come back at once when they have gone too far. */
function isOtherChoice(clicked: Element) {
  if (!clicked.matches('[type=radio]') || clicked === lastChoice) return false
  lastChoice = clicked
  return true
}

export function swallow(event: Event) {
  event.preventDefault()
  event.stopImmediatePropagation()
}

function guard(event: MouseEvent) {
  if (!(event.target instanceof Element)) return
  if (hitsOther(event.target, event)) return swallow(event)
  const clicked = event.target.closest(CLICKABLE)
  if (!clicked) return
  const now = performance.now()
  const isMeant = isOtherChoice(clicked) || clicked.closest(FAST)
  if (!isMeant && now - (accepted.get(clicked) ?? -Infinity) < timeFor(event)) return swallow(event)
  accepted.set(clicked, now)
  last = event.detail ? { element: clicked, at: now, x: event.clientX, y: event.clientY } : undefined
}

/** Dialogs close when the button goes down beside them. */
const guardPress = (event: MouseEvent) =>
  event.target instanceof Element && hitsOther(event.target, event) && swallow(event)

let typedAt = -Infinity

/** A popup takes the keyboard from somebody who is typing: the next blank or Enter would answer it unread. */
function guardTyping(event: KeyboardEvent) {
  const { key, target, timeStamp } = event
  const presses = key === ' ' || key === 'Enter'
  const isMeant = timeStamp - typedAt >= TYPING_TIME || !(target as Element).closest?.('.zv-popup button')
  if (presses && !isMeant) swallow(event)
  else if (key === 'Enter' || key === 'Tab') typedAt = -Infinity // done with the text
  else if (!presses && key?.length === 1) typedAt = timeStamp
}

/** Enter in a field presses the form's button: the focus stays with who types (Quasar would move it to the button). */
function keepFocus(event: MouseEvent & { qAvoidFocus?: boolean }) {
  if (!event.detail) event.qAvoidFocus = true
}

let pressed = { x: 0, y: 0 }
const notePress = ({ clientX: x, clientY: y }: MouseEvent) => (pressed = { x, y })

/** A mouse that slips on the words of a choice marks a letter of them, and browsers choose nothing then. */
function chooseAfterSlip(event: MouseEvent) {
  const way = Math.hypot(event.clientX - pressed.x, event.clientY - pressed.y)
  const label = (event.target as Element).closest<HTMLLabelElement>('a, label') // links in it stay links
  const choice = event.detail && way && way <= SAME_PLACE && label?.control
  if (!choice || choice === event.target || !choice.matches(':is([type=checkbox], [type=radio]):enabled')) return
  event.preventDefault()
  getSelection()?.empty()
  choice.focus()
  choice.click()
}

/** Who has written something new since then means the next press: some send a word, and at once another. */
const noteText = (event: Event) => event instanceof InputEvent && (accepted = new WeakMap())

/**
 * Keeps double clicks from doing things twice, or something else, on every clickable element of the page, and lets clicks
 * of an unsteady hand count.
 */
export function startClickGuard() {
  watchWay((is) => (isOnTheWay = is))
  router.afterEach(noteRevealed)
  router.afterEach(endPress)
  document.addEventListener('pointerdown', () => (touchedAt = performance.now()), { capture: true })
  document.addEventListener('mousedown', notePress, { capture: true })
  document.addEventListener('mousedown', guardPress, { capture: true })
  document.addEventListener('keydown', guardTyping, { capture: true })
  document.addEventListener('input', noteText, { capture: true })
  document.addEventListener('click', guard, { capture: true })
  document.addEventListener('click', keepFocus, { capture: true })
  document.addEventListener('click', chooseAfterSlip)
}
