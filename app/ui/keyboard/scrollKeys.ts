const KEYS = ['ArrowDown', 'ArrowUp', 'PageDown', 'PageUp', 'Home', 'End', ' ']

/** What has the keyboard before anything in it was reached: a dialog, a screen, or nothing yet after the start. */
const WHOLE = '.q-dialog__inner, main, body:not(:has(.q-dialog))'
const SCROLLING = '.q-dialog__inner .zv-dialog__content, main .scrollArea'

function pressed({ key, target, defaultPrevented }: KeyboardEvent) {
  if (defaultPrevented || !KEYS.includes(key) || !(target as Element).matches(WHOLE)) return
  const part = (target as Element).querySelector<HTMLElement>(SCROLLING)
  if (!part) return
  part.tabIndex = -1
  part.focus({ preventScroll: true })
}

/**
 * Browsers scroll what has the keyboard or lies around it. What was just opened has it as a whole, and scrolls further in: that
 * part takes the keyboard with the first key that scrolls, and the browser does the rest.
 */
export const scrollKeys = { start: () => document.addEventListener('keydown', pressed) }
