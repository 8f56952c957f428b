/*
 * Checks how a list of places changes when one is chosen, edited or removed, with the dialog
 * replaced by a mock that answers at once.
 */
import { expect, test, vi } from 'vitest'
import { ZvModalService } from '../modal/ZvModalService'
import { ZvAddLocationService } from './ZvAddLocationService'

test('a changed place is a new one without votes, in its order; without a choice the list stays', async () => {
  const voted = { id: 'l1', location: 'Quay 4', usersPositivelyVoted: ['u1'] }
  const choose = vi.fn<typeof ZvModalService.showAddLocation>(() => Promise.resolve('Arena'))
  ZvModalService.showAddLocation = choose
  // The edited entry is dropped and a bare one added, so its id and votes go. Sorting ignores
  // case: "Arena" comes before "boathouse".
  const places = await ZvAddLocationService.addOrEditLocation([{ location: 'boathouse' }, voted], voted)
  expect(places).toEqual([{ location: 'Arena' }, { location: 'boathouse' }])
  expect(choose.mock.lastCall![0]!.oldLocation).toBe('Quay 4')
  // One that is there already keeps its votes.
  expect(await ZvAddLocationService.addOrEditLocation(places!)).toEqual(places)
  expect(await ZvAddLocationService.addOrEditLocation(places!, places![0])).toEqual(places)
  choose.mockResolvedValue(null as never)
  expect(await ZvAddLocationService.addOrEditLocation(places!)).toBeUndefined()
  // Removal goes by the object itself, so the entry has to come from this very list.
  expect(ZvAddLocationService.removeLocation(places!, places![0])).toEqual([{ location: 'boathouse' }])
})
