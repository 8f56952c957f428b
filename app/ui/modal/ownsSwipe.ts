import { isEnlarged } from '../screen/enlarged'

const OWN_GESTURES =
  'input, textarea, select, canvas, [contenteditable="true"], .q-slider, .q-toggle__inner, .q-carousel, [data-own-swipe]'
/** So much sticks out of many an element without anybody seeing it, in pixels. */
const LEEWAY = 8

/** True when a swipe to the right belongs to what lies under the finger, such as a wide table. */
export function ownsSwipe(target: EventTarget | null | undefined) {
  if (!(target instanceof Element)) return false
  if (isEnlarged() || target.closest(OWN_GESTURES)) return true
  for (let element: Element | null = target; element; element = element.parentElement) {
    if (scrollsToSide(element)) return true
  }
  return false
}

/** Also where it is back at its start: people push once more than they need. */
const scrollsToSide = (element: Element) =>
  element.scrollWidth > element.clientWidth + LEEWAY && /auto|scroll/.test(getComputedStyle(element).overflowX)
