import { useElementSize } from '../../utilities/useElementSize'
import { onScopeDispose, reactive, type Ref } from 'vue'
import { transitionDuration } from '../../modal/dialogFrame'
import type { MapView } from '../mapProvider'
import { toWorld, worldSize, type Point } from './mercator'

const [FARTHEST, NEAREST] = [2, 21]
const within = (value: number, low: number, high: number) => Math.max(low, Math.min(high, value))

/** What part of the world a map shows, and how it moves. Distances and places on screen are in pixels. */
export function useMapView(box: Readonly<Ref<HTMLElement | null>>) {
  const size = useElementSize(box)
  const view = reactive({ x: 0.5, y: 0.5, zoom: 4 })
  let frame = 0
  const stop = () => cancelAnimationFrame(frame)
  onScopeDispose(stop)

  function set({ x, y, zoom }: typeof view) {
    view.zoom = within(zoom, FARTHEST, NEAREST)
    view.x = within(x, 0, 1)
    view.y = within(y, 0, 1)
  }

  /** Moves to another view so that people can follow, unless it is too far. */
  function glide(to: typeof view) {
    stop()
    const from = { ...view }
    const duration = transitionDuration()
    const isFar = Math.hypot(to.x - from.x, to.y - from.y) * worldSize(Math.min(from.zoom, to.zoom)) > 3000
    if (!duration || isFar) return set(to)
    const begin = performance.now()
    const step = (now: number) => {
      const part = within((now - begin) / duration, 0, 1)
      const done = part * (2 - part)
      const zoom = from.zoom + (to.zoom - from.zoom) * done
      // In proportion to what the screen shows, or the goal would leave it on the way.
      const grown = 2 ** (from.zoom - to.zoom)
      const way = grown === 1 ? done : (1 - 2 ** (from.zoom - zoom)) / (1 - grown)
      set({ x: from.x + (to.x - from.x) * way, y: from.y + (to.y - from.y) * way, zoom })
      if (part < 1) frame = requestAnimationFrame(step)
    }
    frame = requestAnimationFrame(step)
  }

  const moved = (right: number, down: number) => {
    const world = worldSize(view.zoom)
    return { x: view.x + right / world, y: view.y + down / world, zoom: view.zoom }
  }

  /** Zoomed so that what lies at a point of the screen stays there. */
  function zoomed(levels: number, at: Point = { x: size.width / 2, y: size.height / 2 }) {
    const zoom = within(view.zoom + levels, FARTHEST, NEAREST)
    const change = 1 / worldSize(view.zoom) - 1 / worldSize(zoom)
    return { x: view.x + (at.x - size.width / 2) * change, y: view.y + (at.y - size.height / 2) * change, zoom }
  }

  return {
    view,
    size,
    show: ({ zoom, ...center }: MapView) => (stop(), set({ ...toWorld(center), zoom })),
    glide,
    glideBy: (right: number, down: number) => glide(moved(right, down)),
    glideZoom: (levels: number, at?: Point) => glide(zoomed(levels, at)),
    moveBy: (right: number, down: number) => (stop(), set(moved(right, down))),
    zoomBy: (levels: number, at?: Point) => (stop(), set(zoomed(levels, at))),
    /** Comes near enough to tell points apart. */
    spread(points: Point[]) {
      const [left, right] = [Math.min(...points.map(({ x }) => x)), Math.max(...points.map(({ x }) => x))]
      const [top, bottom] = [Math.min(...points.map(({ y }) => y)), Math.max(...points.map(({ y }) => y))]
      const fit = Math.min((size.width - 120) / (right - left), (size.height - 160) / (bottom - top))
      const zoom = Math.floor(Math.log2(fit / 256))
      glide({ x: (left + right) / 2, y: (top + bottom) / 2, zoom: within(zoom, view.zoom + 1, NEAREST) })
    },
    toScreen({ x, y }: Point): Point {
      const world = worldSize(view.zoom)
      return { x: (x - view.x) * world + size.width / 2, y: (y - view.y) * world + size.height / 2 }
    },
  }
}
export type MapMotion = ReturnType<typeof useMapView>
