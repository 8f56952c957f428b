/*
 * Turns a drawing's seed into SVG text: a portrait, a range of hills or a harbour. `svgOf` finds
 * the function by `shows`, and joins the elements it returns in painting order, so that later ones
 * cover earlier ones. Nothing is random or kept: colours and places come from the seed, mostly by
 * remainders, so the same drawing gives the same text again. Coordinates run from 0 to 100 both
 * ways and are stretched to the real size.
 */
import type { Drawing } from './content'

const backgrounds = ['#bcdee0', '#c4d4ee', '#dcceea', '#f2ced4', '#f6d8be', '#cee2c8', '#d8dce4', '#f2e4b4']
const skins = ['#f6d0b4', '#e2ae8a', '#f0c4a4', '#b07854', '#fadac4']
const hairs = ['#3a2a24', '#7c4e2c', '#d6a85c', '#1e1c22', '#a8542c', '#969496', '#543828']
const clothes = '#0a6c74 #2f5d9e #e66e28 #785096 #3e485c #a83e54 #3e703e #c49628 #1e4a6e #c85454 #607882'.split(' ')
const containers = ['#c45c3c', '#387682', '#dea84a', '#5c6ca0']
const yellow = '#f8be28'
const dark = '#342828'
const sun = '#fff6dc'

/** Sky above, sky at the horizon, land or water in front. */
const moods = [
  ['#5696cc', '#ece2ce', '#124a5c'],
  ['#3a4278', '#faa878', '#242242'],
  ['#78bad6', '#f4f4e8', '#26684e'],
  ['#beccd6', '#f4eee6', '#425262'],
  ['#1e2c54', '#7486b0', '#0a162c'],
  ['#f0b874', '#fee8be', '#763e32'],
] as const

/**
 * The remainder lets whole numbers from 0 up choose: of the five skins, 7 gives the third. A
 * negative number could give undefined.
 */
const pick = <T>(choices: readonly T[], number: number) => choices[number % choices.length]!

/**
 * Share 0 gives `from` and 1 gives `to`; black to white at 0.5 is rgb(128,128,128). Both must be
 * "#rrggbb", so a result can't be mixed again.
 */
function mix(from: string, to: string, share: number) {
  const partsOf = (colour: string) => [1, 3, 5].map((at) => parseInt(colour.slice(at, at + 2), 16))
  const end = partsOf(to)
  return `rgb(${partsOf(from)
    .map((part, at) => Math.round(part + (end[at]! - part) * share))
    .join()})`
}

const shape = (path: string, colour: string) => `<path d="${path}" fill="${colour}"/>`
const oval = (x: number, y: number, width: number, height: number, colour: string, more = '') =>
  `<ellipse cx="${x}" cy="${y}" rx="${width}" ry="${height}" fill="${colour}" ${more}/>`
const box = (left: number, top: number, width: number, height: number, colour: string) =>
  `<rect x="${left}" y="${top}" width="${width}" height="${height}" fill="${colour}"/>`

/** As much of a face as a small circle shows. */
function portrait({ seed, hasLongHair }: Drawing) {
  // Both lists have odd lengths, so the doubled seed still reaches each of their colours.
  const [skin, hair] = [pick(skins, seed * 2), pick(hairs, seed * 2)]
  const [height, slope] = [34 + (seed % 3), pick([17.5, -15, 5], seed)]
  const helmet = shape('M28 35A22 21 0 0 1 72 35Z', yellow) + oval(50, 35, 25, 2.5, yellow)
  // Cuts the hair along a slanting line, so that the face shows below it. Seed 0 has height 34 and
  // slope 17.5: the line runs from 16.5 at the left edge to 51.5 at the right.
  const fringe = `<clipPath id="fringe"><path d="M0 0H100V${height + slope}L0 ${height - slope}Z"/></clipPath>`
  return [
    box(0, 0, 100, 100, pick(backgrounds, seed)),
    hasLongHair ? shape('M34.7 80A27 34 0 1 1 65.3 80Z', hair) : '',
    oval(50, 112, 40, 38, pick(clothes, seed * 2)),
    shape('M44.6 82A9 20 0 1 1 55.4 82Z', mix(skin, dark, 0.18)),
    oval(50, 46, 18, 22, skin),
    oval(43, 47, 2, 2, dark),
    oval(57, 47, 2, 2, dark),
    shape('M43.1 54A7 7 0 0 0 56.9 54H56.3A7 7 0 0 1 43.7 54Z', dark),
    seed % 6 === 2 ? helmet : fringe + oval(50, 41, 20.5, 23, hair, 'clip-path="url(#fringe)"'),
  ]
}

/** Goes over from one colour to another between two heights, and fills all below. */
const fade = (top: number, bottom: number, from: string, to: string) =>
  `<linearGradient id="fade${top}" gradientUnits="userSpaceOnUse" x2="0" y1="${top}" y2="${bottom}">
    <stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>
  ${box(0, top, 100, 100, `url(#fade${top})`)}`

/**
 * The picture is stretched to its proportion afterwards. The sun's half width is multiplied by the
 * same number, so it comes out round.
 */
function skyOf({ seed, proportion = 1 }: Drawing) {
  const [above, horizon] = pick(moods, seed)
  return fade(0, 60, above, horizon) + oval(25 + ((seed * 37) % 50), 34, 8 * proportion, 8, sun)
}

/** A sun and three ranges of hills, for groups and events. */
function landscape(drawing: Drawing) {
  const { seed } = drawing
  const [, horizon, land] = pick(moods, seed)
  // From the farthest range to the nearest: each stands 14 lower, takes more of the land's colour
  // and covers the foot of the one before.
  const hills = [0.45, 0.72, 1].map((depth, range) => {
    const wave = (x: number) =>
      5 * Math.sin(x * (3 + range) + seed * 1.7 + range * 2) + 2 * Math.sin(x * (9 - range) + seed)
    const ridge = Array.from({ length: 101 }, (_, x) => `L${x} ${58 + range * 14 + wave(x / 100)}`)
    return shape(`M0 100${ridge.join('')}V100Z`, mix(horizon, land, depth))
  })
  return [skyOf(drawing), ...hills]
}

/** Cranes on a quay, and a ship in front of it. */
function harbour(drawing: Drawing) {
  const { seed } = drawing
  const [, horizon, land] = pick(moods, seed)
  const far = mix(horizon, land, 0.7)
  // One to three cranes. Their beams are 24 wide and they stand 24 apart, so neighbouring beams
  // meet; the last ends at 97 at most.
  const cranes = Array.from({ length: 1 + (seed % 3) }, (_, index) => {
    const left = 14 + ((seed * 29) % 20) + index * 24
    return [
      box(left, 40, 1.2, 32, far),
      box(left + 8, 40, 1.2, 32, far),
      box(left - 8, 40, 24, 2.2, far),
      box(left + 4, 28, 1, 13, far),
      box(left - 5, 42, 0.4, 12, far),
    ]
  })
  const bow = 10 + ((seed * 17) % 40)
  const load = Array.from({ length: 14 }, (_, index) => {
    // Steps of three through four colours: neighbours differ, and so do containers on top of each
    // other, which are seven apart.
    const colour = mix(pick(containers, index * 3 + seed), land, 0.25)
    return box(bow + 3 + (index % 7) * 4.5, 70 - Math.floor(index / 7) * 3.5, 4.3, 3.3, colour)
  })
  return [
    skyOf(drawing),
    fade(76, 100, mix(horizon, land, 0.45), mix(horizon, land, 0.78)),
    ...cranes.flat(),
    box(0, 71, 100, 5, far),
    box(bow, 73.5, 42, 6.5, land),
    ...load,
    box(bow + 36, 62, 4, 12, mix(sun, land, 0.15)),
  ]
}

const draw = { portrait, landscape, harbour }

/** The picture as SVG. Its parts are placed by hundredths of its width and height. */
export const svgOf = (drawing: Drawing, width: number) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${width * (drawing.proportion ?? 1)}"
    viewBox="0 0 100 100" preserveAspectRatio="none">${draw[drawing.shows](drawing).join('')}</svg>`
