import type { Directive } from 'vue'

type Press = TouchEvent | MouseEvent
type Held = (press: Press) => void

/** So many milliseconds make a press a hold. */
const LONG = 600
/** So many pixels a press may slip meanwhile. */
const SLIP = 6
/** The browser selects the text under a finger even a moment after it was lifted. */
const AFTER_HOLD = 10

const positionOf = (press: Press) => ('changedTouches' in press ? press.changedTouches[0]! : press)

/**
 * Calls `held` when the element is held, and keeps the press from being a click too. Only the element's own text can't be
 * selected meanwhile: were it all of the page's, old phones would take longer for this than for what is pressed.
 */
export function onHold(element: HTMLElement, held: Held, starts = ['touchstart', 'mousedown']) {
  let timer: ReturnType<typeof setTimeout> | undefined

  /** What is selected elsewhere stays, as the cursor in a field. */
  function clearSelection() {
    const selection = getSelection()
    if (selection?.anchorNode && element.contains(selection.anchorNode)) selection.empty()
  }

  function begin(press: Press) {
    clearTimeout(timer)
    const isTouch = 'touches' in press
    if (isTouch ? press.touches.length > 1 : press.button) return
    const { clientX, clientY } = positionOf(press)
    const over = new AbortController()
    let isHeld = false
    timer = setTimeout(() => {
      if (!element.isConnected) return
      isHeld = true
      clearSelection()
      held(press)
    }, LONG)

    function move(event: Press) {
      const { clientX: x, clientY: y } = positionOf(event)
      if (Math.hypot(x - clientX, y - clientY) >= SLIP) clearTimeout(timer)
    }
    function end(event: Event) {
      over.abort()
      clearTimeout(timer)
      if (isHeld) {
        clearSelection()
        event.preventDefault()
        event.stopPropagation()
      }
      if (isTouch) setTimeout(() => element.classList.remove('non-selectable'), isHeld ? AFTER_HOLD : 0)
    }

    if (isTouch) element.classList.add('non-selectable')
    const [area, moves, ends] = isTouch
      ? [press.target!, 'touchmove', ['touchend', 'touchcancel']]
      : [document, 'mousemove', ['click']]
    const options = { capture: true, signal: over.signal }
    area.addEventListener(moves, move as EventListener, { ...options, passive: true })
    // A second finger, wherever it is, moves or zooms.
    if (isTouch) document.addEventListener('touchstart', () => clearTimeout(timer), { ...options, passive: true })
    for (const name of ends) area.addEventListener(name, end, { ...options, passive: false })
  }
  for (const name of starts) element.addEventListener(name, begin as EventListener, { passive: true })
}

/** For what has more to offer when a finger rests on it. */
export const vZvHold: Directive<HTMLElement, Held> = {
  mounted: (element, { value }) => onHold(element, value, ['touchstart']),
}
