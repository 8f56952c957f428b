import { computed, shallowRef, watch } from 'vue'
import type { MapPin } from '../mapProvider'
import { clusterPins, type Cluster } from './clusters'
import { worldSize, type Point } from './mercator'
import type { MapMotion } from './useMapView'

/** How far beside a pin a finger may come down, in pixels. */
const REACH = 30

/** Which pins and clusters are drawn, and where. */
export function usePinLayer(motion: MapMotion, pins: () => MapPin[]) {
  const { view, size } = motion

  /** Where the layer of pins was drawn: as long as the map isn't moved far, the layer moves as a whole. */
  const drawn = shallowRef({ x: view.x, y: view.y, zoom: view.zoom })
  watch(
    () => {
      const world = worldSize(view.zoom)
      const isFar =
        Math.abs(view.x - drawn.value.x) * world > size.width / 4 ||
        Math.abs(view.y - drawn.value.y) * world > size.height / 4
      return view.zoom !== drawn.value.zoom || isFar
    },
    (isOld) => isOld && (drawn.value = { ...view }),
    { immediate: true, flush: 'sync' },
  )
  const toLayer = computed(() => {
    const { x, y, zoom } = drawn.value
    const world = worldSize(zoom)
    return (point: Point): Point => ({ x: (point.x - x) * world, y: (point.y - y) * world })
  })
  const layerPlace = computed(() => {
    const { x, y } = motion.toScreen(drawn.value)
    return `translate(${x}px, ${y}px)`
  })

  const level = computed(() => Math.round(view.zoom))
  const clusters = computed(() => clusterPins(pins(), level.value))
  /** The pins and clusters in view, and as far beyond it as the layer moves. */
  const nearby = computed(() =>
    clusters.value.filter((cluster) => {
      const { x, y } = toLayer.value(cluster)
      return Math.abs(x) < size.width * 0.75 + 40 && Math.abs(y) < size.height * 0.75 + 40
    }),
  )

  /** Among close neighbours the one under the middle of the finger is meant. */
  function nearest(place: Point) {
    const distance = (cluster: Cluster) => {
      const { x, y } = motion.toScreen(cluster)
      return Math.hypot(x - place.x, y - (cluster.pins.length > 1 ? 0 : 24) - place.y)
    }
    const near = nearby.value.map((cluster) => ({ cluster, distance: distance(cluster) }))
    return near.filter((one) => one.distance < REACH).toSorted((a, b) => a.distance - b.distance)[0]?.cluster
  }

  return { clusters, nearby, nearest, toLayer, layerPlace }
}
