import type { MapPin } from '../mapProvider'
import { toWorld, worldSize, type Point } from './mercator'

/** One pin, or several that would cover each other; it lies in their middle. */
export interface Cluster extends Point {
  pins: MapPin[]
}

/** Pins that are nearer than this, in pixels, become one: fingers couldn't tell them apart. */
const NEAR = 56
/** Nearer to the ground every pin stands by itself; those of one address, some metres apart, are put in order. */
const LAST_ZOOM = 20
const ONE_ADDRESS = 160

/** Pins at one address, as those of colleagues, form a sunflower: each has room for a finger. */
function fanOut({ x, y, pins }: Cluster, zoom: number): Cluster[] {
  const distance = 26 / worldSize(zoom)
  return pins.map((pin, index) => {
    const angle = index * Math.PI * (3 - Math.sqrt(5))
    const radius = distance * Math.sqrt(index)
    return { x: x + radius * Math.cos(angle), y: y + radius * Math.sin(angle), pins: [pin] }
  })
}

/** Puts pins together for a zoom. Each joins the first cluster that began near it; the grid finds that without a search. */
export function clusterPins(pins: MapPin[], zoom: number): Cluster[] {
  const alone = (pin: MapPin): Cluster => ({ ...toWorld(pin), pins: [pin] })
  const size = worldSize(zoom) / (zoom > LAST_ZOOM ? ONE_ADDRESS : NEAR)
  const cells = new Map<string, { x: number; y: number; members: Cluster[] }>()
  for (const point of pins.filter(({ caption }) => !caption).map(alone)) {
    const [x, y] = [point.x * size, point.y * size]
    const [column, row] = [Math.floor(x), Math.floor(y)]
    const near = [-1, 0, 1]
      .flatMap((right) => [-1, 0, 1].map((down) => cells.get(`${column + right},${row + down}`)))
      .find((cell) => cell && Math.hypot(cell.x - x, cell.y - y) < 1)
    const cluster = near ?? cells.get(`${column},${row}`)
    if (cluster) cluster.members.push(point)
    else cells.set(`${column},${row}`, { x, y, members: [point] })
  }
  const clusters = [...cells.values()].map(({ members }) => ({
    x: members.reduce((sum, { x }) => sum + x, 0) / members.length,
    y: members.reduce((sum, { y }) => sum + y, 0) / members.length,
    pins: members.flatMap((member) => member.pins),
  }))
  const shown = zoom > LAST_ZOOM ? clusters.flatMap((cluster) => fanOut(cluster, zoom)) : clusters
  return [...shown, ...pins.filter(({ caption }) => caption).map(alone)]
}
