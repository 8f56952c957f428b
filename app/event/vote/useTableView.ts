import { computed, onBeforeUnmount, onMounted, reactive, ref, type Ref } from 'vue'
import { PHONE_WIDTH } from '@/ui/screen/widths'
import { isPrinting } from '@/ui/utilities/printing'
import type { Ballot } from './useBallot'

/** In a lower window the user's votes would be out of sight below their options, or these above them. */
const LOW_WINDOW = 560
/** The size of a person's row, and of the column in the turned table. */
const PERSON = { upright: 40, turned: 56 }
/** So many people are drawn on either side of those in sight, and as many come and go at once. */
const STEP = 8
const ZOOM = { min: 0.3, max: 1.5 }

const distance = ([a, b]: TouchList | Touch[]) => Math.hypot(a!.clientX - b!.clientX, a!.clientY - b!.clientY)

/**
 * How a voting table is scrolled, and zoomed by two fingers: it returns to where it was left, and draws only the people in
 * sight. Options are columns; on phones and for places, which can be long, the table is turned. Paper has room for all people
 * only below each other.
 */
export function useTableView(area: Readonly<Ref<HTMLElement | null>>, { view, options }: Ballot) {
  const size = reactive({ width: innerWidth, height: innerHeight, isLow: innerHeight < LOW_WINDOW })
  const position = ref(0)
  const zoom = ref(view.zoom)
  const isTurned = computed(
    () =>
      !isPrinting.value &&
      (size.width <= PHONE_WIDTH || size.isLow || options.some(({ location }) => location !== undefined)),
  )
  const personSize = computed(() => PERSON[isTurned.value ? 'turned' : 'upright'])
  const range = computed(() => {
    if (isPrinting.value) return [0, Infinity] as const
    const person = zoom.value * personSize.value
    const steps = (length: number) => Math.floor(length / person / STEP)
    const first = Math.max(0, steps(position.value) - 1) * STEP
    return [first, first + (steps(isTurned.value ? size.width : size.height) + 4) * STEP] as const
  })

  function look() {
    const { scrollLeft, scrollTop } = area.value!
    Object.assign(view, { left: scrollLeft, top: scrollTop, zoom: zoom.value })
    position.value = isTurned.value ? scrollLeft : scrollTop
  }

  let pinched: { distance: number; zoom: number } | undefined
  function pinch(event: TouchEvent) {
    if (event.touches.length !== 2) return void (pinched = undefined)
    event.preventDefault()
    const now = distance(event.touches)
    pinched ??= { distance: now, zoom: zoom.value }
    zoom.value = Math.min(Math.max((pinched.zoom * now) / pinched.distance, ZOOM.min), ZOOM.max)
  }

  const observer = new ResizeObserver(([entry]) => {
    const { width, height } = entry!.contentRect
    Object.assign(size, { width, height, isLow: innerHeight < LOW_WINDOW })
    look()
  })
  onMounted(() => {
    const { left, top } = view
    area.value!.scrollTo(left, top)
    observer.observe(area.value!)
    area.value!.addEventListener('touchmove', pinch, { passive: false })
    area.value!.addEventListener('touchend', () => (pinched = undefined))
  })
  onBeforeUnmount(() => observer.disconnect())

  return reactive({ isTurned, personSize, range, zoom, look })
}
