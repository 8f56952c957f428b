const OWN_GESTURES =
  'input, textarea, select, canvas, [contenteditable="true"], .q-slider, .q-carousel, [data-own-swipe]'

/** True when something under the finger has been scrolled to the side, and can be scrolled back. */
export function isScrolledAside(target: EventTarget | null | undefined) {
  for (let element = target instanceof Element ? target : null; element; element = element.parentElement) {
    if (element.scrollLeft > 0) return true
  }
  return false
}

/** True when a swipe to the right belongs to what lies under the finger, such as a table scrolled to the side. */
export const ownsSwipe = (target: EventTarget | null | undefined) =>
  target instanceof Element && (!!target.closest(OWN_GESTURES) || isScrolledAside(target))
