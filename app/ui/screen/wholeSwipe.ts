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
  const { direction, distance } = swipe
  const isAcross = direction === 'left' || direction === 'right'
  const way = direction === 'left' || direction === 'up' ? -1 : 1
  const placeOf = ({ changedTouches: [touch] }: TouchEvent) => way * (isAcross ? touch!.clientX : touch!.clientY)
  const start = placeOf(event) - (isAcross ? distance!.x! : distance!.y!)
  const over = new AbortController()

  function follow(next: TouchEvent) {
    if (next.touches.length > 1) return over.abort() // two fingers enlarge the page
    const isFar = placeOf(next) - start >= FAR
    if (next.type === 'touchmove' && !isFar) return
    over.abort()
    if (isFar && next.type !== 'touchcancel') act(swipe)
  }
  for (const name of ['touchmove', 'touchend', 'touchcancel'] as const)
    (event.target as HTMLElement).addEventListener(name, follow, { capture: true, signal: over.signal })
  follow(event)
}
