import type { Bytes } from './files'
import { drawPng, mix, type Colour } from './png'

const sun: Colour = [255, 246, 220]

/** Sky above, sky at the horizon, land or water in front. */
const moods: [Colour, Colour, Colour][] = [
  [
    [86, 150, 204],
    [236, 226, 206],
    [18, 74, 92],
  ],
  [
    [58, 66, 120],
    [250, 168, 120],
    [36, 34, 66],
  ],
  [
    [120, 186, 214],
    [244, 244, 232],
    [38, 104, 78],
  ],
  [
    [190, 204, 214],
    [244, 238, 230],
    [66, 82, 98],
  ],
  [
    [30, 44, 84],
    [116, 134, 176],
    [10, 22, 44],
  ],
  [
    [240, 184, 116],
    [254, 232, 190],
    [118, 62, 50],
  ],
]

/** A landscape of a sun and three ranges of hills, for groups and galleries. */
export function drawLandscape(seed: number, width: number, height: number): Bytes {
  const [sky, horizon, land] = moods[seed % moods.length]!
  const wave = (x: number, range: number) =>
    Math.sin(x * (3 + range) + seed * 1.7 + range * 2) * 0.05 + Math.sin(x * (9 - range) + seed) * 0.02
  const ridges = Array.from({ length: width }, (_, x) =>
    [0, 1, 2].map((range) => (0.58 + range * 0.14 + wave(x / width, range)) * height),
  )
  const [sunX, sunY, sunSize] = [(0.25 + ((seed * 37) % 50) / 100) * width, 0.34 * height, 0.08 * height]
  const skies = Array.from({ length: height }, (_, y) => mix(sky, horizon, y / height / 0.6))
  const hills = [0.45, 0.72, 1].map((depth) => mix(horizon, land, depth))
  const skyAt = (x: number, y: number) => {
    const sunshine = Math.abs(y - sunY) > sunSize + 1 ? 0 : sunSize - Math.hypot(x - sunX, y - sunY) + 0.5
    return sunshine > 0 ? mix(skies[y]!, sun, sunshine) : skies[y]!
  }
  const colourAt = (x: number, y: number, range: number): Colour => {
    if (range < 0) return skyAt(x, y)
    const below = y - ridges[x]![range]! + 0.5
    if (below >= 1) return hills[range]!
    return below <= 0 ? colourAt(x, y, range - 1) : mix(colourAt(x, y, range - 1), hills[range]!, below)
  }
  return drawPng(width, height, (x, y) => colourAt(x, y, 2))
}
