/*
 * Draws the landscape and the harbour pixel by pixel as PNG, for a given seed and size. Both first
 * work out what depends on a row or column alone, such as sky colours and ridge heights, and then
 * give `drawPng` a function that tells the colour at x and y. Measures are parts of the width or
 * height until they are turned into pixels.
 */
import type { Bytes } from '../frame/store/keptBytes'
import { drawPng, mix, rgb, type Colour } from './png'

const sun = rgb('#fff6dc')

/** Sky above, sky at the horizon, land or water in front. */
const moods = [
  ['#5696cc', '#ece2ce', '#124a5c'],
  ['#3a4278', '#faa878', '#242242'],
  ['#78bad6', '#f4f4e8', '#26684e'],
  ['#beccd6', '#f4eee6', '#425262'],
  ['#1e2c54', '#7486b0', '#0a162c'],
  ['#f0b874', '#fee8be', '#763e32'],
].map((colours) => colours.map(rgb) as [Colour, Colour, Colour])

/** The colours of a sky with its sun. */
function skyOf(seed: number, width: number, height: number) {
  const [sky, horizon] = moods[seed % moods.length]!
  const [sunX, sunY, sunSize] = [(0.25 + ((seed * 37) % 50) / 100) * width, 0.34 * height, 0.08 * height]
  // One colour for each row. The share reaches 1 at 60% of the height and grows beyond it below:
  // of 100 rows, row 30 gets 0.5.
  const skies = Array.from({ length: height }, (_, y) => mix(sky, horizon, y / height / 0.6))
  return (x: number, y: number) => {
    // How much of the pixel the sun covers, for a soft rim: with a radius of 8, a distance of 8
    // gives 0.5 and 8.5 gives 0. Rows too far away skip the root.
    const sunshine = Math.abs(y - sunY) > sunSize + 1 ? 0 : sunSize - Math.hypot(x - sunX, y - sunY) + 0.5
    return sunshine > 0 ? mix(skies[y]!, sun, sunshine) : skies[y]!
  }
}

/** A landscape of a sun and three ranges of hills, for groups and events. */
export function drawLandscape(seed: number, width: number, height: number): Bytes {
  const [, horizon, land] = moods[seed % moods.length]!
  const wave = (x: number, range: number) =>
    Math.sin(x * (3 + range) + seed * 1.7 + range * 2) * 0.05 + Math.sin(x * (9 - range) + seed) * 0.02
  // In pixels, once for each column, since `colourAt` needs them for each pixel.
  const ridges = Array.from({ length: width }, (_, x) =>
    [0, 1, 2].map((range) => (0.58 + range * 0.14 + wave(x / width, range)) * height),
  )
  const hills = [0.45, 0.72, 1].map((depth) => mix(horizon, land, depth))
  const skyAt = skyOf(seed, width, height)
  // Looks from the nearest range back to the sky, which is range -1. A ridge at 60.2 covers row 60
  // by 0.3, so the hill is mixed with what lies behind it.
  const colourAt = (x: number, y: number, range: number): Colour => {
    if (range < 0) return skyAt(x, y)
    const below = y - ridges[x]![range]! + 0.5
    if (below >= 1) return hills[range]!
    return below <= 0 ? colourAt(x, y, range - 1) : mix(colourAt(x, y, range - 1), hills[range]!, below)
  }
  return drawPng(width, height, (x, y) => colourAt(x, y, 2))
}

/** Left, top, width and height as parts of the picture. */
type Box = [left: number, top: number, width: number, height: number, colour: Colour]

const containers = ['#c45c3c', '#387682', '#dea84a', '#5c6ca0'].map(rgb)

/** Cranes on a quay, and a ship in front of it. */
export function drawHarbour(seed: number, width: number, height: number): Bytes {
  const [, horizon, land] = moods[seed % moods.length]!
  const far = mix(horizon, land, 0.7)
  const skyAt = skyOf(seed, width, height)
  const cranes = Array.from({ length: 1 + (seed % 3) }, (_, index): Box[] => {
    const left = 0.14 + ((seed * 29) % 20) / 100 + index * 0.24
    return [
      [left, 0.4, 0.012, 0.32, far],
      [left + 0.08, 0.4, 0.012, 0.32, far],
      [left - 0.08, 0.4, 0.24, 0.022, far],
      [left + 0.04, 0.28, 0.01, 0.13, far],
      [left - 0.05, 0.42, 0.004, 0.12, far],
    ]
  })
  const bow = 0.1 + ((seed * 17) % 40) / 100
  const load = Array.from({ length: 14 }, (_, index): Box => {
    const colour = mix(containers[(index * 3 + seed) % containers.length]!, land, 0.25)
    return [bow + 0.03 + (index % 7) * 0.045, 0.7 - Math.floor(index / 7) * 0.035, 0.043, 0.033, colour]
  })
  // Later boxes overwrite earlier ones: the ship must come after the quay.
  const boxes: Box[] = [
    ...cranes.flat(),
    [0, 0.71, 1, 0.05, far],
    [bow, 0.735, 0.42, 0.065, land],
    ...load,
    [bow + 0.36, 0.62, 0.04, 0.12, mix(sun, land, 0.15)],
  ]
  // Undefined where no box stands. Both edges of a box are rounded, so a very thin one can vanish
  // in a small picture. A negative left edge becomes 0, because `fill` would count it from the
  // end.
  const rows = Array.from({ length: height }, () => Array.from<Colour | undefined>({ length: width }))
  for (const [left, top, wide, high, colour] of boxes)
    for (const row of rows.slice(Math.round(top * height), Math.round((top + high) * height)))
      row.fill(colour, Math.max(0, Math.round(left * width)), Math.round((left + wide) * width))
  // Rows above the water get a colour too, but it isn't read.
  const water = rows.map((_row, y) => mix(mix(horizon, land, 0.45), land, (y / height - 0.76) * 2.5))
  return drawPng(width, height, (x, y) => rows[y]![x] ?? (y >= Math.round(0.76 * height) ? water[y]! : skyAt(x, y)))
}
