/*
 * Checks the arithmetic of the crop area with plain numbers, without a page. Most resizing cases
 * pull the same square in a picture of 400 by 300, so that each expected area can be worked out
 * from `from`, the handle and the distance.
 */
import { expect, test } from 'vitest'
import { largestArea, moveArea, resizeArea, type CropArea, type Handle } from './cropArea'

const picture = { width: 400, height: 300 }
const area = (x: number, y: number, width: number, height: number): CropArea => ({ x, y, width, height })

test('begins with the largest area and moves it inside the picture', () => {
  expect(largestArea(picture)).toEqual(area(0, 0, 400, 300))
  // The height limits the square to 300, which leaves (400 - 300) / 2 = 50 on either side.
  expect(largestArea(picture, 1)).toEqual(area(50, 0, 300, 300))
  // Here the width is the limit: 300 / 2 = 150 high, with (400 - 150) / 2 = 125 above.
  expect(largestArea({ width: 300, height: 400 }, 2)).toEqual(area(0, 125, 300, 150))
  expect(moveArea(area(100, 100, 200, 100), 30, -20, picture)).toEqual(area(130, 80, 200, 100))
  expect(moveArea(area(100, 100, 200, 100), 900, -900, picture)).toEqual(area(200, 0, 200, 100))
})

/**
 * Pulled at the bottom right it has room for 300 by 200, at the top left for 200 by 200.
 */
const from = area(100, 100, 100, 100)
const bottomRight: Handle = { x: 1, y: 1 }
const topLeft: Handle = { x: -1, y: -1 }

// With a shape, the tighter side decides: a square pulled 900 to the right stops at 200, the room
// below. At shape 2 the smallest area is 80 by 40, so that its height still reaches 40.
test.each([
  ['a corner', undefined, bottomRight, 50, 20, area(100, 100, 150, 120)],
  ['the opposite corner stays', undefined, topLeft, -50, 20, area(50, 120, 150, 80)],
  ['one edge', undefined, { x: 1, y: 0 }, 50, 20, area(100, 100, 150, 100)],
  ['not beyond the picture', undefined, bottomRight, 900, 900, area(100, 100, 300, 200)],
  ['nor beyond its start', undefined, topLeft, -900, -900, area(0, 0, 200, 200)],
  ['not too small', undefined, topLeft, 900, 900, area(160, 160, 40, 40)],
  ['a square stays one', 1, bottomRight, 50, 20, area(100, 100, 150, 150)],
  ['also at the edge', 1, bottomRight, 900, 0, area(100, 100, 200, 200)],
  ['and at the start', 1, topLeft, -900, 0, area(0, 0, 200, 200)],
  ['a wide area stays one', 2, bottomRight, 100, 0, area(100, 100, 200, 100)],
  ['also where the picture ends', 2, topLeft, 0, -900, area(0, 100, 200, 100)],
  ['and when it is small', 2, bottomRight, -900, -900, area(100, 100, 80, 40)],
] as [string, number | undefined, Handle, number, number, CropArea][])(
  'resizes: %s',
  (_, shape, handle, byX, byY, expected) => {
    expect(resizeArea(from, handle, byX, byY, { picture, shape, smallest: 40 })).toEqual(expected)
  },
)

test('a picture smaller than the smallest area can still be cropped', () => {
  const tiny = { width: 20, height: 10 }
  const whole = largestArea(tiny)
  // The smallest size gives way to the room: a width of 15 goes back to 20, not up to 40.
  expect(resizeArea(whole, bottomRight, -5, 5, { picture: tiny, smallest: 40 })).toEqual(whole)
})
