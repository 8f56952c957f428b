import type { Bytes } from './content'
import { drawPng, mix, type Colour } from './png'

const backgrounds: Colour[] = [
  [188, 222, 224],
  [196, 212, 238],
  [220, 206, 234],
  [242, 206, 212],
  [246, 216, 190],
  [206, 226, 200],
  [216, 220, 228],
  [242, 228, 180],
]
const skins: Colour[] = [
  [246, 208, 180],
  [226, 174, 138],
  [240, 196, 164],
  [176, 120, 84],
  [250, 218, 196],
]
const hairs: Colour[] = [
  [58, 42, 36],
  [124, 78, 44],
  [214, 168, 92],
  [30, 28, 34],
  [168, 84, 44],
  [150, 148, 150],
  [84, 56, 40],
]
const clothes: Colour[] = [
  [10, 108, 116],
  [47, 93, 158],
  [230, 110, 40],
  [120, 80, 150],
  [62, 72, 92],
  [168, 62, 84],
  [62, 112, 62],
  [196, 150, 40],
  [30, 74, 110],
  [200, 84, 84],
  [96, 120, 130],
]
const yellow: Colour = [248, 190, 40]
const dark: Colour = [52, 40, 40]

/** How far a point lies within a form, on a picture of 100 by 100. */
type Form = (x: number, y: number) => number

const oval =
  (left: number, top: number, width: number, height = width): Form =>
  (x, y) =>
    (1 - Math.sqrt(((x - left) / width) ** 2 + ((y - top) / height) ** 2)) * Math.min(width, height)
const above =
  (height: number, slope = 0): Form =>
  (x, y) =>
    height + slope * (x - 50) - y
const both =
  (first: Form, second: Form): Form =>
  (x, y) =>
    Math.min(first(x, y), second(x, y))
const without =
  (form: Form): Form =>
  (x, y) =>
    -form(x, y)

/** From back to front. */
function formsOf(seed: number, hasLongHair: boolean): [Form, Colour][] {
  const pick = <T>(choices: T[]) => choices[(seed * 2) % choices.length]!
  const [skin, hair, cloth] = [pick(skins), pick(hairs), pick(clothes)]
  const head = oval(50, 46, 18, 22)
  const forms: [Form, Colour][] = [
    [oval(50, 112, 40, 38), cloth],
    [both(oval(50, 66, 9, 20), above(82)), mix(skin, dark, 0.18)],
    [head, skin],
    [oval(43, 47, 2), dark],
    [oval(57, 47, 2), dark],
    [both(both(oval(50, 53, 7), without(oval(50, 51, 7))), without(above(54))), dark],
  ]
  if (hasLongHair) forms.unshift([both(oval(50, 52, 27, 34), above(80)), hair])
  if (seed % 6 === 2) forms.push([both(oval(50, 36, 22, 21), above(35)), yellow], [oval(50, 35, 25, 2.5), yellow])
  else forms.push([both(oval(50, 41, 20.5, 23), above(34 + (seed % 3), [0.35, -0.3, 0.1][seed % 3])), hair])
  return forms
}

/** A square picture for a person: as much of a face as a small circle shows. */
export function drawPortrait(seed: number, hasLongHair: boolean, size: number): Bytes {
  const forms = formsOf(seed, hasLongHair)
  const background = backgrounds[seed % backgrounds.length]!
  const unit = size / 100
  return drawPng(size, size, (x, y) =>
    forms.reduce<Colour>((under, [form, colour]) => {
      const share = form((x + 0.5) / unit, (y + 0.5) / unit) * unit + 0.5
      if (share <= 0) return under
      return share < 1 ? mix(under, colour, share) : colour
    }, background),
  )
}
