/*
 * Checks the bar sizes that setLayoutWithoutInsets writes to the root element: the header is
 * larger at 700 px than at 500, the footer only at 1024.
 */
import { expect, test } from 'vitest'
import { setLayoutWithoutInsets } from './pageClasses'

test.each([
  [500, '4rem', '6.6rem'],
  [700, '5rem', '6.6rem'],
  [1024, '5rem', '7.6rem'],
])('a window of %i px without safe areas', (width, header, footer) => {
  setLayoutWithoutInsets(width)
  const { style } = document.documentElement
  expect(style.getPropertyValue('--barHeaderSize')).toBe(header)
  expect(style.getPropertyValue('--chatFooterBarHeight')).toBe(footer)
  expect(style.getPropertyValue('--chatFooterBarHeightNegative')).toBe(`-${footer}`)
})
