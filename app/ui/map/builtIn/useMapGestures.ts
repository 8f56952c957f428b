import type { Point } from './mercator'
import type { MapMotion } from './useMapView'

/** A finger that moves less has tapped, in pixels. */
const TAP = 6
const STEP = 120
const keys: Record<string, (motion: MapMotion) => void> = {
  ArrowLeft: ({ glideBy }) => glideBy(-STEP, 0),
  ArrowRight: ({ glideBy }) => glideBy(STEP, 0),
  ArrowUp: ({ glideBy }) => glideBy(0, -STEP),
  ArrowDown: ({ glideBy }) => glideBy(0, STEP),
  '+': ({ glideZoom }) => glideZoom(1),
  '-': ({ glideZoom }) => glideZoom(-1),
}

/** Moves a map by finger, mouse, wheel and keys: listeners for its box. */
export function useMapGestures(motion: MapMotion, box: () => HTMLElement | null) {
  const fingers = new Map<number, Point>()
  let way = 0

  const placeOf = ({ clientX, clientY }: MouseEvent): Point => {
    const { left = 0, top = 0 } = box()?.getBoundingClientRect() ?? {}
    return { x: clientX - left, y: clientY - top }
  }
  /** The middle of all fingers, and how far they are apart. */
  function grip() {
    const all = [...fingers.values()]
    const middle = {
      x: all.reduce((sum, { x }) => sum + x, 0) / all.length,
      y: all.reduce((sum, { y }) => sum + y, 0) / all.length,
    }
    const [first, second] = all
    return { middle, width: first && second ? Math.hypot(first.x - second.x, first.y - second.y) : 0 }
  }

  return {
    placeOf,
    /** The click that ends a move is none. */
    hasMoved: () => way > TAP,
    listeners: {
      pointerdown(event: PointerEvent) {
        if (event.button) return
        if (!fingers.size) way = 0
        fingers.set(event.pointerId, placeOf(event))
      },
      pointermove(event: PointerEvent) {
        const last = fingers.get(event.pointerId)
        if (!last) return
        const before = grip()
        const place = placeOf(event)
        fingers.set(event.pointerId, place)
        const after = grip()
        way += Math.hypot(place.x - last.x, place.y - last.y)
        if (way <= TAP) return
        // From here on the move goes on outside of the map, too. Earlier, a button would lose its click.
        box()?.setPointerCapture(event.pointerId)
        motion.moveBy(before.middle.x - after.middle.x, before.middle.y - after.middle.y)
        if (before.width && after.width) motion.zoomBy(Math.log2(after.width / before.width), after.middle)
      },
      pointerup: ({ pointerId }: PointerEvent) => void fingers.delete(pointerId),
      pointercancel: ({ pointerId }: PointerEvent) => void fingers.delete(pointerId),
      pointerleave: ({ pointerId }: PointerEvent) => void fingers.delete(pointerId),
      wheel(event: WheelEvent) {
        event.preventDefault()
        const lines = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? 30 : 1
        motion.zoomBy(Math.max(-1, Math.min(1, (-event.deltaY * lines) / (event.ctrlKey ? 50 : 250))), placeOf(event))
      },
      keydown(event: KeyboardEvent) {
        const act = event.ctrlKey || event.metaKey || event.altKey ? undefined : keys[event.key]
        if (!act) return
        event.preventDefault()
        act(motion)
      },
    },
  }
}
