import { expect, test } from 'vitest'
import { pinsOf, viewOf } from './locations'

const at = (latitude: number, longitude: number) => ({ latitude, longitude })

test.each([
  [[], at(0, 0), 8],
  [[at(50, 7), at(51, 8)], at(50.5, 7.5), 9],
  [[at(50, 7)], at(50, 7), 8],
  [[at(50, 7), at(50, 9), at(50, 8)], at(50, 9), 8],
  [[at(50, 7), at(50.00001, 7.00001)], at(50.000005, 7.000005), 21],
  [[at(0, 0), at(10, 10)], at(5, 5), 6],
])('%j', (positions, center, zoom) => {
  const view = viewOf(positions, { width: 1000, height: 800 })
  expect(view.latitude).toBeCloseTo(center.latitude, 6)
  expect(view.longitude).toBeCloseTo(center.longitude, 6)
  expect(view.zoom).toBe(zoom)
})

test('two locations at one address stand a few metres apart, always in the same places', () => {
  const infos = { en: { title: 'Office', address: 'Main Street', ...at(50, 7) } }
  const map = { types: [], entries: ['e1', 'e2'].map((entryId) => ({ entryId, infos })) }
  const [first, second] = pinsOf(map)
  expect(first!.latitude).not.toBe(second!.latitude)
  for (const pin of [first!, second!]) {
    expect(Math.abs(pin.latitude - 50)).toBeLessThanOrEqual(1 / 32_000)
    expect(Math.abs(pin.longitude - 7)).toBeLessThanOrEqual(1 / 32_000)
  }
  expect(pinsOf(map)).toEqual([first, second])
})
