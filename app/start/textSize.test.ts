/*
 * Checks that the scale stays at 1 up to 17 pixels, then grows, and ends at 2.
 */
import { expect, test } from 'vitest'
import { textScale } from './textSize'

test.each([
  ['a Mac', 13, 1],
  ['an iPhone with small text', 14, 1],
  ['an iPhone as it comes', 17, 1],
  ['one with larger text', 25.5, 1.5],
  ['one with the largest text', 53, 2],
])('the text on %s', (_, systemSize, scale) => expect(textScale(systemSize)).toBe(scale))
