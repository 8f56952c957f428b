import type { Position } from '../mapProvider'

/** A place on the flat world, which is 1 wide and 1 high and begins in the north-west. */
export interface Point {
  x: number
  y: number
}

/** Further north and south other web maps end, too. */
const LAST_LATITUDE = 85.05

/** The projection of other web maps. */
export function toWorld({ latitude, longitude }: Position): Point {
  const angle = (Math.max(-LAST_LATITUDE, Math.min(LAST_LATITUDE, latitude)) * Math.PI) / 180
  return { x: longitude / 360 + 0.5, y: 0.5 - Math.log(Math.tan(Math.PI / 4 + angle / 2)) / (2 * Math.PI) }
}

/** The way back, for the lines of latitude. */
export const latitudeOf = (y: number) => (Math.atan(Math.sinh(Math.PI * (1 - 2 * y))) * 180) / Math.PI

/** How wide the world is on screen, in pixels. */
export const worldSize = (zoom: number) => 256 * 2 ** zoom
