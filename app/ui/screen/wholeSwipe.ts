import type { TouchSwipeValue } from 'quasar'

type Swipe = Parameters<NonNullable<TouchSwipeValue>>[0]

/** In pixels. */
const FAR = 50

/**
 * For `v-touch-swipe`, which calls a few pixels a swipe already: a finger that slips while it presses does nothing, one
 * that goes on `act`s.
 */
export const wholeSwipe = (act: (swipe: Swipe) => void) => (swipe: Swipe) => {
  const event = swipe.evt as TouchEvent
  const from = event.changedTouches[0]!
  const before = Math.max(swipe.distance!.x!, swipe.distance!.y!)
  const over = new AbortController()

  function follow({ changedTouches: [touch], type }: TouchEvent) {
    const isFar = before + Math.hypot(touch!.clientX - from.clientX, touch!.clientY - from.clientY) >= FAR
    if (type === 'touchmove' && !isFar) return
    over.abort()
    if (isFar && type !== 'touchcancel') act(swipe)
  }
  for (const name of ['touchmove', 'touchend', 'touchcancel'] as const)
    (event.target as HTMLElement).addEventListener(name, follow, { capture: true, signal: over.signal })
  follow(event)
}
