/*
 * Checks the pure rules behind the grid: merging pictures, splitting them into months, choosing
 * columns, and finding lines by height. Items come from `addImages`, as in the cache, and go
 * through `layOut` without any DOM.
 */
import { expect, it } from 'vitest'
import { addImages } from './GalleryItem'
import { columnsFor, layOut, rowsBetween, samePlace } from './galleryLayout'

const image = (galleryId: string, uploadAt: Date) => ({
  galleryId,
  width: 800,
  height: 600,
  userId: 'u1',
  uploadAt: uploadAt.toISOString(),
})
/**
 * At 960 pixels a line holds five pictures, so each small month here fits in one string after its
 * '*'.
 */
const headed = (items: ReturnType<typeof addImages>) =>
  layOut(items, 960).rows.map((row) => (row.isHeading ? '*' : row.items.map(({ galleryId }) => galleryId).join('')))

it('orders pictures by upload and begins a month at its first one, in local time', () => {
  const first = addImages(
    [],
    [
      image('c', new Date(2025, 1, 1, 0, 5)),
      image('a', new Date(2024, 1, 3)),
      image('b', new Date(2025, 0, 31, 23, 55)),
    ],
  )
  expect(headed(first)).toEqual(['*', 'a', '*', 'b', '*', 'c'])

  // 'c' is known already and is dropped; 'd' joins its month without a second heading.
  const more = addImages(first, [image('d', new Date(2025, 1, 2)), image('c', new Date(2025, 1, 1, 0, 5))])
  expect(headed(more)).toEqual(['*', 'a', '*', 'b', '*', 'cd'])
  expect(headed(more.filter(({ galleryId }) => galleryId !== 'c'))).toEqual(['*', 'a', '*', 'b', '*', 'd'])
})

it.each([
  [529, 3],
  [530, 4],
  [767, 4],
  [768, 5],
])('at a width of %i there are %i columns', (width, columns) => expect(columnsFor(width)).toBe(columns))

it('draws the lines in sight only, and finds the same picture in another width', () => {
  // `Date` cuts off fractions of a day, so ten pictures share each date, and the stable sort must
  // keep their order.
  const day = (index: number) => new Date(2020, 0, 1 + index / 10)
  const items = addImages(
    [],
    Array.from({ length: 5000 }, (_, index) => image(`i${index}`, day(index))),
  )
  const [wide, narrow] = [layOut(items, 960), layOut(items, 390)]
  expect(wide.rows.flatMap((row) => (row.isHeading ? [] : row.items))).toEqual(items)

  for (const layout of [wide, narrow]) {
    const drawn = rowsBetween(layout, 10_000, 10_800)
    // Lines are 192.8 pixels high in the wide layout and about 131.3 in the narrow one, so 800
    // pixels need few of them.
    expect(drawn.length).toBeLessThan(10)
    expect(drawn[0]!.top).toBeLessThanOrEqual(10_000)
    expect(drawn.at(-1)!.top + drawn.at(-1)!.height).toBeGreaterThanOrEqual(10_800)
  }

  const seen = rowsBetween(wide, 10_000, 10_000)[0]!.items[0]
  const place = samePlace(wide, narrow, 10_000)
  expect(rowsBetween(narrow, place, place)[0]!.items).toContain(seen)
})
