import { computed, nextTick, watch, type Ref } from 'vue'
import type { MapPin } from '../mapProvider'
import type { Cluster } from './clusters'
import type { MapMotion } from './useMapView'

/** What stays free between the details and the map's end, in pixels. */
const EDGE = 16

interface Sources {
  /** The selected pin. */
  pin: () => MapPin | undefined
  clusters: () => Cluster[]
}

/** Where the details of the selected pin stand: above it, or, on phones, at the lower end of the map. */
export function usePinCard(motion: MapMotion, card: Readonly<Ref<HTMLElement | null>>, { pin, clusters }: Sources) {
  const selectedPin = computed(pin)
  /** Where its pin is drawn; a cluster may have taken it in since. */
  const selectedPoint = computed(
    () => selectedPin.value && clusters().find((cluster) => cluster.pins.includes(selectedPin.value!)),
  )
  const cardPlace = computed(() => {
    if (!selectedPoint.value) return undefined
    const { x, y } = motion.toScreen(selectedPoint.value)
    return { '--x': `${x}px`, '--y': `${y}px` }
  })

  /** Moves the map until the details are in view, and the pin beside them. */
  async function makeRoom() {
    await nextTick()
    if (!card.value || !selectedPoint.value) return
    const details = card.value.getBoundingClientRect()
    const map = card.value.parentElement!.getBoundingClientRect()
    const place = motion.toScreen(selectedPoint.value)
    if (getComputedStyle(card.value).getPropertyValue('--at-pin')) {
      const right = Math.min(0, details.left - map.left - EDGE) + Math.max(0, details.right - map.right + EDGE)
      return motion.glideBy(right, Math.min(0, details.top - map.top - EDGE))
    }
    const free = details.top - map.top
    const high = Math.min(80, free / 2 + 26)
    motion.glideBy(
      Math.min(0, place.x - 40) + Math.max(0, place.x - motion.size.width + 40),
      Math.min(0, place.y - high) + Math.max(0, place.y - free + EDGE),
    )
  }
  // A turned phone shows less of the map, and the details elsewhere.
  watch([() => selectedPin.value?.id, () => motion.size.width], ([id]) => id !== undefined && makeRoom())

  return { selectedPin, cardPlace }
}
