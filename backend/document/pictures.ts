import type { Bytes } from './files'
import { drawPng, mix, type Colour } from './png'

/** Strokes on a grid, x and y as one digit each; "~" rounds the corners off. */
const letters: Record<string, string> = {
  A: '09 30 69|16 56',
  B: '00 09|~00 50 54 04|~04 64 69 09',
  C: '~62 50 00 09 59 67',
  D: '00 09|~00 60 69 09',
  E: '50 00 09 59|04 44',
  F: '50 00 09|04 44',
  G: '~62 50 00 09 69 65|65 35',
  H: '00 09|60 69|04 64',
  I: '00 09',
  J: '~40 49 09 06',
  K: '00 09|50 05|23 59',
  L: '00 09 59',
  M: '09 00 35 60 69',
  N: '09 00 69 60',
  O: '~30 00 09 69 60 30',
  P: '09 00|~00 60 65 05',
  Q: '~30 00 09 69 60 30|46 69',
  R: '09 00|~00 60 65 05|25 59',
  S: '~62 60 00 04 65 69 09 07',
  T: '00 60|30 39',
  U: '~00 09 69 60',
  V: '00 39 60',
  W: '00 29 42 69 80',
  X: '00 69|60 09',
  Y: '00 34 60|34 39',
  Z: '00 60 09 69',
}
const LETTER_HEIGHT = 9
const GAP = 3.2

type Point = readonly [x: number, y: number]

function cutCorners(points: Point[]): Point[] {
  const cut = points.slice(1).flatMap(([x, y], index): Point[] => {
    const [fromX, fromY] = points[index]!
    const between = (share: number): Point => [fromX + (x - fromX) * share, fromY + (y - fromY) * share]
    return [between(0.25), between(0.75)]
  })
  return [points[0]!, ...cut, points.at(-1)!]
}

/** The strokes of a text as one list of lines, beginning at 0, and how wide it is. */
function linesOf(text: string) {
  const lines: [Point, Point][] = []
  let left = 0
  for (const letter of text) {
    const strokes = letters[letter]!.split('|').map((stroke) => {
      const points = stroke
        .replace('~', '')
        .split(' ')
        .map((pair): Point => [left + Number(pair[0]), Number(pair[1])])
      return stroke.startsWith('~') ? cutCorners(cutCorners(cutCorners(points))) : points
    })
    for (const points of strokes) points.slice(1).forEach((point, index) => lines.push([points[index]!, point]))
    left = Math.max(...strokes.flat().map(([x]) => x)) + GAP
  }
  return { lines, width: Math.max(0, left - GAP) }
}

function distance(x: number, y: number, [[ax, ay], [bx, by]]: [Point, Point]) {
  const [dx, dy] = [bx - ax, by - ay]
  const share = Math.min(1, Math.max(0, ((x - ax) * dx + (y - ay) * dy) / (dx * dx + dy * dy || 1)))
  return Math.hypot(x - ax - share * dx, y - ay - share * dy)
}

/** Dark enough for white letters. */
const backgrounds: Colour[] = [
  [10, 108, 116],
  [47, 93, 158],
  [120, 80, 150],
  [168, 62, 84],
  [164, 78, 34],
  [62, 112, 62],
  [88, 92, 108],
  [128, 90, 30],
]
const white: Colour = [255, 255, 255]
const sun: Colour = [255, 246, 220]

/** The first letters of up to two words, without accents. */
export const initialsOf = (name: string) =>
  name
    .normalize('NFD')
    .replace(/\p{Mark}/gu, '')
    .toUpperCase()
    .split(/[^A-Z]+/)
    .map((word) => word.charAt(0))
    .join('')
    .slice(0, 2)

/** A square picture for a person: initials on a colour. */
export function drawInitials(name: string, seed: number, size: number): Bytes {
  const { lines, width } = linesOf(initialsOf(name))
  const colour = backgrounds[seed % backgrounds.length]!
  const unit = size / 26
  const [left, top] = [(26 - width) / 2, (26 - LETTER_HEIGHT) / 2]
  const ink = new Float32Array(size * size)
  for (const line of lines) {
    const [[ax, ay], [bx, by]] = line
    const reach = (value: number, border: number) => Math.min(size, Math.max(0, Math.round((value + border) * unit)))
    for (let y = reach(Math.min(ay, by) - 1, top); y < reach(Math.max(ay, by) + 1, top); y++)
      for (let x = reach(Math.min(ax, bx) - 1, left); x < reach(Math.max(ax, bx) + 1, left); x++) {
        const away = distance((x + 0.5) / unit - left, (y + 0.5) / unit - top, line)
        ink[y * size + x] = Math.max(ink[y * size + x]!, (0.75 - away) * unit + 0.5)
      }
  }
  return drawPng(size, size, (x, y) => (ink[y * size + x] ? mix(colour, white, ink[y * size + x]!) : colour))
}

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
