import { ownsSwipe } from './ownsSwipe'

/** In pixels, and in pixels a millisecond: anything less is no swipe. */
const SHORTEST = 6
const SLOWEST = 0.06

/**
 * A swipe to the right. The browser doesn't get it as well, unless it belongs to what lies under the finger: that could be
 * scrolled to the side otherwise, but never back.
 */
export function useSwipeRight(act: () => void) {
  let start: { x: number; y: number; time: number } | undefined
  let isSwipe = false

  function touchstart({ touches, target, timeStamp: time }: TouchEvent) {
    const [touch] = touches
    start =
      touches.length === 1 && touch && !ownsSwipe(target) ? { x: touch.clientX, y: touch.clientY, time } : undefined
    isSwipe = false
  }

  function touchmove(event: TouchEvent) {
    const [touch] = event.touches
    if (start && touch) {
      const x = touch.clientX - start.x
      const isStraight = x >= SHORTEST && x > Math.abs(touch.clientY - start.y)
      isSwipe = isStraight && x / (event.timeStamp - start.time) > SLOWEST
      start = undefined // the first movement tells
      if (isSwipe) act()
    }
    if (isSwipe) event.preventDefault()
  }
  return { touchstart, touchmove }
}
