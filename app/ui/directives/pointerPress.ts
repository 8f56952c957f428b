/** A touch that becomes no click tells of no release: after so many milliseconds it counts as released. */
const NO_CLICK = 300

let isPressed = false
let timer: ReturnType<typeof setTimeout> | undefined
const waiting: (() => void)[] = []

export function start() {
  const listen = (name: keyof DocumentEventMap, react: () => void) =>
    document.addEventListener(name, react, { capture: true })
  listen('pointerdown', () => {
    clearTimeout(timer)
    isPressed = true
  })
  // On touch screens this comes when the finger has left, right before the click.
  listen('mouseup', release)
  listen('pointercancel', release)
  listen('pointerup', () => (timer = setTimeout(release, NO_CLICK)))
}

function release() {
  clearTimeout(timer)
  isPressed = false
  for (const work of waiting.splice(0)) work()
}

/**
 * Whoever presses a button leaves the input above it. What that shows or hides there must wait for the release: else the
 * button moves away under the pointer, and the click is lost.
 */
export const afterPress = (work: () => void) => void (isPressed ? waiting.push(work) : work())
