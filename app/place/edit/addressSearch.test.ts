/*
 * Runs the address search on reactive infos with findPosition replaced, so that each test decides
 * when and how an answer comes. Addresses are changed in place, as a form does it, and finish() is
 * awaited as before saving.
 */
import { nextTick, reactive } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import { later } from '@/testing/later'
import { mapProvider, type Position } from '@/ui/map/mapProvider'
import { isComplete, useAddressSearch, type EditedInfo } from './addressSearch'

afterEach(() => vi.restoreAllMocks())
const at = (latitude: number) => ({ latitude, longitude: 7 })

test('a known place stays, a changed address loses it, and a late answer is no longer taken', async () => {
  const answers = { Old: later<Position | undefined>(), New: later<Position | undefined>() }
  const find = vi
    .spyOn(mapProvider, 'findPosition')
    .mockImplementation((address) => answers[address as keyof typeof answers].promise)
  const infos = reactive<Record<string, EditedInfo>>({ en: { title: 'Office', address: 'Known', ...at(50) } })
  const search = useAddressSearch(() => infos)
  expect(find).not.toHaveBeenCalled()

  infos.en!.address = 'Old'
  // The coordinates go at the moment the address changes, without a tick in between.
  expect(isComplete(infos.en!)).toBe(false)
  infos.en!.address = 'New'
  answers.New.resolve(at(51))
  // Waits for the search of New alone, which has taken the place of Old under the same language.
  // Old is still unanswered here.
  await search.finish()
  answers.Old.resolve(at(52))
  await nextTick()
  expect(infos.en).toMatchObject(at(51))
})

test('says what is wrong, and asks again before saving when nobody could be asked', async () => {
  const find = vi.spyOn(mapProvider, 'findPosition').mockResolvedValueOnce(undefined)
  const infos = reactive<Record<string, EditedInfo>>({ en: { title: 'Office', address: 'Nowhere' } })
  const search = useAddressSearch(() => infos)
  await search.finish()
  expect(search.problemOf('en')).toBe('unknown')

  // The rejection meets the search that the new address starts, at(0) the repeat in finish(). A
  // latitude of 0 counts as found.
  find.mockRejectedValueOnce(new Error('offline')).mockResolvedValue(at(0))
  infos.en!.address = 'Equator'
  await vi.waitFor(() => expect(search.problemOf('en')).toBe('failed'))
  await search.finish()
  expect(search.problemOf('en')).toBeUndefined()
  expect(isComplete(infos.en!)).toBe(true)
})
