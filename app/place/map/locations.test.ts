/*
 * Checks how locations become pins, which part of the world they need, and when the map page moves
 * its view. The first tests call viewOf and pinsOf directly. The page test runs the controller
 * outside a component, with view events silenced and the refresh started by hand, and the last one
 * asks MapCacheService which entries are shown.
 */
import { expect, test, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { tenant } from '@/tenant/tenantRecord'
import type { MapEntry, MapWrapper } from '../data/Map'
import { MapCacheService } from '../data/MapCacheService'
import { pinsOf, viewOf } from './locations'
import { useMapPageController } from './MapPageController'

let follow: () => Promise<void>
vi.mock('@/shell/useViewEvents', () => ({ useViewEvents() {} }))
// Keeps the callback instead of calling it, so that a test can play the refresh of a shown map.
vi.mock('@/shell/update/refreshWhileShown', () => ({
  useRefreshWhileShown: (_key: string, refresh: typeof follow) => (follow = refresh),
}))

const at = (latitude: number, longitude: number) => ({ latitude, longitude })

// The smaller zoom of height and width counts. For 50,7 and 51,8 the height gives log2(2.5 /
// 0.00437) = 9.2 and the width log2(3.125 * 360) = 10.1, rounded down to 9 and 10, so 9. Positions
// that share a latitude or longitude get zoom 8 at the southern and eastern edge, and very close
// ones stop at 21.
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
    // Each half of the hash becomes a number from -1 to just below 1, divided by 32,000: at most
    // 0.00003125 degrees.
    expect(Math.abs(pin.latitude - 50)).toBeLessThanOrEqual(1 / 32_000)
    expect(Math.abs(pin.longitude - 7)).toBeLessThanOrEqual(1 / 32_000)
  }
  expect(pinsOf(map)).toEqual([first, second])
})

test('a location that somebody else adds leaves the part of the map that is looked at; an own one shows', async () => {
  const location = (entryId: string, latitude: number) => ({
    entryId,
    infos: { en: { title: entryId, address: entryId, ...at(latitude, latitude) } },
  })
  const wrapper = reactive({ map: { id: 'm1', types: [], entries: [location('e1', 50)] } }) as unknown as MapWrapper
  const add = (latitude: number) => void wrapper.map.entries.push(location(`at ${latitude}`, latitude))
  vi.spyOn(MapCacheService, 'find').mockReturnValue(wrapper)
  vi.spyOn(MapCacheService, 'refresh').mockImplementation(async () => add(51))
  const page = effectScope().run(() => useMapPageController('m1'))!
  // This is the view object from before the refresh, so toBe below proves that no new one was set.
  const { view } = page

  await follow()
  expect(page.pins).toHaveLength(2)
  expect(page.view).toBe(view)
  // Added outside the refresh, so the view is set anew over 50 to 52, with its middle at 51.
  add(52)
  await nextTick()
  expect(page.view?.latitude).toBeCloseTo(51)
})

test('without a directory a map shows nobody, whatever the server sends', () => {
  const entries = [{ entryId: 'e1' }, { entryId: 'e2', userId: 'u4', automatic: true }] as MapEntry[]
  const shown = () => MapCacheService.shownEntries({ entries }).map(({ entryId }) => entryId)
  tenant.value = { userDirectoryEnabled: true }
  expect(shown()).toEqual(['e1', 'e2'])
  tenant.value = { userDirectoryEnabled: false }
  expect(shown()).toEqual(['e1'])
})
