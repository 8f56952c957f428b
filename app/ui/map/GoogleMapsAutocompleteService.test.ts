/*
 * Checks getPlaces with fake timers and a spied map provider: when it searches, whose answer
 * arrives, and how a place's terms become its description. The pending timer is shared by the
 * whole module, so each call replaces the one before.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { GoogleMapsAutocompleteService } from './GoogleMapsAutocompleteService'
import { mapProvider, type PlacePrediction } from './mapProvider'
import { later } from '@/testing/later'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})
const { getPlaces } = GoogleMapsAutocompleteService

test('one search per pause, and no late answer in place of a newer one', async () => {
  const answers = { Spri: later<PlacePrediction[]>(), Sprin: later<PlacePrediction[]>() }
  const find = vi
    .spyOn(mapProvider, 'findPlaces')
    .mockImplementation((text) => answers[text as keyof typeof answers].promise)
  const arrived: unknown[] = []
  const search = (text: string) => void getPlaces(text).then((places) => arrived.push(places?.[0]?.placeId))
  search('Spr')
  // One millisecond short of the pause, so the next call still cancels this search and the
  // provider never hears of "Spr".
  await vi.advanceTimersByTimeAsync(349)
  search('Spri')
  await vi.advanceTimersByTimeAsync(350)
  search('Sprin')
  await vi.advanceTimersByTimeAsync(350)
  // The newer answer comes first. The one for "Spri" then finds another timer waiting, and its
  // promise stays open instead of adding to the list.
  for (const text of ['Sprin', 'Spri'] as const) answers[text].resolve([{ placeId: text, terms: [text] }])
  await vi.runAllTimersAsync()
  expect(find.mock.calls.flat()).toEqual(['Spri', 'Sprin'])
  expect(arrived).toEqual(['Sprin'])
})

test.each([
  [['Hall 3', 'Main Street', 'Springfield', 'Country'], 'Hall 3, Main Street, Springfield'],
  [['Springfield', 'Country'], 'Springfield, Country'],
  [['Country'], 'Country'],
])('%j', async (terms, description) => {
  vi.spyOn(mapProvider, 'findPlaces').mockResolvedValue([{ placeId: 'p', terms }])
  const places = getPlaces('x')
  await vi.advanceTimersByTimeAsync(350)
  expect(await places).toEqual([{ placeId: 'p', description }])
})
