/** Somebody who scrolls through thousands of rows only waits for the pictures where the scrolling ends. */
const DWELL = 100
/** What lies so near is loaded before it is in sight. */
const MARGIN = '100px'

const waiting = new WeakMap<Element, { callback: () => void; timer?: ReturnType<typeof setTimeout> }>()
let observer: IntersectionObserver | undefined

function observe(entries: IntersectionObserverEntry[]) {
  for (const { target, isIntersecting } of entries) {
    const entry = waiting.get(target)
    if (!entry) continue
    clearTimeout(entry.timer)
    if (isIntersecting) entry.timer = setTimeout(() => leave(target)?.callback(), DWELL)
  }
}

function leave(element: Element) {
  const entry = waiting.get(element)
  clearTimeout(entry?.timer)
  waiting.delete(element)
  observer?.unobserve(element)
  return entry
}

/** Calls back once, when the element has been on screen for a moment. The returned function ends the wait. */
export function whenSeen(element: Element, callback: () => void) {
  // Nearly everything scrolls in a box of its own, for which only the second margin counts.
  observer ??= new IntersectionObserver(observe, { rootMargin: MARGIN, scrollMargin: MARGIN })
  waiting.set(element, { callback })
  observer.observe(element)
  return () => void leave(element)
}

/** Calls back once, before everything is seen at once: for lists that draw only what is near. */
export const whenAllSeen = (element: Element, callback: () => void) => void waiting.set(element, { callback })

/** On paper everything is seen, also what nobody has scrolled to. */
export function seeAll(box: Element) {
  for (const element of box.querySelectorAll('*')) leave(element)?.callback()
}
