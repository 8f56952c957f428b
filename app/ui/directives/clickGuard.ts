/** A second click within this time after an accepted one is a slip of the finger, in milliseconds. */
const GUARD_TIME = 500

const CLICKABLE = 'button, a, [role=button], .q-item--clickable, [data-click]'
/** Here people click fast on purpose, to the next month or hour for example. */
const FAST = '[zv-allow-fastclick=true], .q-date, .q-time, .q-carousel, .q-color-picker'

const accepted = new WeakMap<Element, number>()

function guard(event: Event) {
  const clicked = event.target instanceof Element && event.target.closest(CLICKABLE)
  if (!clicked || clicked.closest(FAST)) return
  const now = performance.now()
  if (now - (accepted.get(clicked) ?? -GUARD_TIME) >= GUARD_TIME) {
    accepted.set(clicked, now)
    return
  }
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** Enter in a field presses the form's button: the focus stays with who types (Quasar would move it to the button). */
function keepFocus(event: MouseEvent & { qAvoidFocus?: boolean }) {
  if (!event.detail) event.qAvoidFocus = true
}

/** Keeps double clicks from doing things twice, on every clickable element of the page. */
export function startClickGuard() {
  document.addEventListener('click', guard, { capture: true })
  document.addEventListener('click', keepFocus, { capture: true })
}
