/*
 * Checks the text keys that colours get.
 */
import { expect, test } from 'vitest'
import { colorName } from './colorName'

// "#5d230f" has an orange hue, but its lightness of about 21 makes it brown.
test.each([
  ['white', 'white'],
  ['#d6f5ff', 'blue'],
  ['#1f7a8c', 'turquoise'],
  ['#c95a35', 'orange'],
  ['#5d230f', 'brown'],
  ['#ff0001', 'red'],
  ['#2f3031', 'grey'],
])('%s is called %s', (color, name) => expect(colorName({ color })).toBe(`common.color.${name}`))
