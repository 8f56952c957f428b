import { shallowRef, type Ref } from 'vue'
import { ownsSwipe } from '@/ui/modal/ownsSwipe'

/** So far a message follows the finger; from two thirds of it on, letting go quotes the message. */
const REACH = 56

/** A swipe to the right quotes a message. */
export function useQuoteSwipe(isActive: Readonly<Ref<boolean>>, quote: () => void) {
  const shift = shallowRef(0)
  let start: { x: number; y: number } | undefined
  let isSwipe = false

  function touchstart({ touches, target }: TouchEvent) {
    const [touch] = touches
    start =
      isActive.value && touches.length === 1 && touch && !ownsSwipe(target)
        ? { x: touch.clientX, y: touch.clientY }
        : undefined
    isSwipe = false
  }

  function touchmove({ touches }: TouchEvent) {
    const [touch] = touches
    if (!start || !touch) return
    const [x, y] = [touch.clientX - start.x, touch.clientY - start.y]
    // The first movement tells whether somebody scrolls.
    if (!isSwipe && Math.hypot(x, y) < 12) return
    if (!isSwipe && x < 2 * Math.abs(y)) return void (start = undefined)
    isSwipe = true
    shift.value = Math.max(0, Math.min(REACH, x))
  }

  function end(event: Event) {
    if (event.type === 'touchend' && shift.value > (REACH * 2) / 3) quote()
    shift.value = 0
    start = undefined
  }
  return { shift, touchstart, touchmove, touchend: end, touchcancel: end }
}
