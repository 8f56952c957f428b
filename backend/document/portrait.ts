/*
 * Draws a simple face from a seed and a hair flag, and the same input gives the same picture.
 * Forms are functions that tell how deep a point lies inside them, and they are combined by
 * smallest value and change of sign. `formsOf` pairs them with colours, and `drawPortrait` lays
 * them over the background for each pixel that `drawPng` asks for.
 */
import type { Bytes } from '../frame/store/keptBytes'
import { drawPng, mix, rgb, type Colour } from './png'

const backgrounds = ['#bcdee0', '#c4d4ee', '#dcceea', '#f2ced4', '#f6d8be', '#cee2c8', '#d8dce4', '#f2e4b4'].map(rgb)
const skins = ['#f6d0b4', '#e2ae8a', '#f0c4a4', '#b07854', '#fadac4'].map(rgb)
const hairs = ['#3a2a24', '#7c4e2c', '#d6a85c', '#1e1c22', '#a8542c', '#969496', '#543828'].map(rgb)
const clothes = [
  '#0a6c74',
  '#2f5d9e',
  '#e66e28',
  '#785096',
  '#3e485c',
  '#a83e54',
  '#3e703e',
  '#c49628',
  '#1e4a6e',
  '#c85454',
  '#607882',
].map(rgb)
const yellow = rgb('#f8be28')
const dark = rgb('#342828')

/** How far a point lies within a form, on a picture of 100 by 100. */
type Form = (x: number, y: number) => number

/**
 * The depth is 0 on the edge and negative outside. `oval(50, 46, 18, 22)` gives 18 at its centre
 * and 0 at (68, 46).
 */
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
/**
 * Together with `both` this cuts one form out of another, as the mouth is cut from two ovals.
 */
const without =
  (form: Form): Form =>
  (x, y) =>
    -form(x, y)

/** From back to front. */
function formsOf(seed: number, hasLongHair: boolean): [Form, Colour][] {
  // The seed has to be a whole number from 0 up. The lists have 5, 7 and 11 entries, so doubling
  // still reaches each one: seed 3 takes indexes 1, 6 and 6.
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
      // Measured in pixels at the pixel's middle, so edges blend over about one pixel at any size:
      // a depth of 0.1 at size 200 gives 0.1 * 2 + 0.5 = 0.7 of the colour.
      const share = form((x + 0.5) / unit, (y + 0.5) / unit) * unit + 0.5
      if (share <= 0) return under
      return share < 1 ? mix(under, colour, share) : colour
    }, background),
  )
}
