const OWN_GESTURES =
  'input, textarea, select, canvas, [contenteditable="true"], .q-slider, .q-carousel, [data-own-swipe]'

/** True when a swipe to the right belongs to what lies under the finger, such as a table scrolled to the side. */
export function ownsSwipe(target: EventTarget | null | undefined) {
  if (!(target instanceof Element)) return false
  if (target.closest(OWN_GESTURES)) return true
  for (let element: Element | null = target; element; element = element.parentElement) {
    if (element.scrollLeft > 0) return true
  }
  return false
}
