/*
 * Runs the gallery cache against a hand-operated server: a test decides when a metadata request is
 * answered, and with what, then looks at the list, the loading state and the requests sent.
 * `start` loads fresh modules and points `gallery`, `events` and `storage` at them, so a test must
 * use these variables and import anything further only afterwards. `open` makes a group current;
 * the tests then ask for pictures themselves instead of waiting for the delayed load.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, shallowRef } from 'vue'
import type { ImageMetadata } from './GalleryDataService'
import { later } from '@/testing/later'

// Enough while the open group stays the same: on a change, the controller would call
// `scrollToBottom`, which is absent here.
vi.mock('./useGalleryScroll', () => ({ useGalleryScroll: () => ({}) }))
// Creating the controller thereby counts as opening the tab, which sends a request at once.
vi.mock('@/shell/useViewEvents', () => ({ useViewEvents: ({ entered }: { entered: () => void }) => entered() }))
const minutely: (() => unknown)[] = []
vi.mock('@/shell/update/refreshWhileShown', () => ({
  useRefreshWhileShown: (_key: string, refresh: () => unknown) => void minutely.push(refresh),
}))

/**
 * Ids answer with pictures, an error rejects, and nothing stands for a response without a list.
 */
type Answer = (images?: string[] | Error) => Promise<void>

let gallery: (typeof import('./GalleryCacheService'))['GalleryCacheService']
let events: (typeof import('@/shell/events'))['appEvents']
let storage: Record<string, unknown>
let userId = 'me'
/** What was asked for, as "group after picture", each with its answer. */
let asked: [request: string, answer: Answer][]

/**
 * The digits of the id become the day in March, so 'i2' is uploaded on 2026-03-02 and the order of
 * ids is the order of uploads.
 */
const image = (galleryId: string): ImageMetadata => ({
  galleryId,
  width: 3,
  height: 2,
  userId: 'u1',
  uploadAt: `2026-03-${galleryId.slice(1).padStart(2, '0')}T12:00:00Z`,
})

/**
 * The cache keeps its lists and deleted ids in module variables, so only a new module instance
 * forgets them. Storage has to be filled before `gallery.start()`, which restores from it.
 */
async function start(stored: Record<string, unknown> = {}) {
  vi.resetModules()
  asked = []
  const { zvStorage } = await import('@/shell/storage/zvStorage')
  storage = Object.assign(zvStorage.p, stored)
  const { UserService } = await import('@/shell/session/UserService')
  vi.spyOn(UserService, 'signedIn').mockReturnValue(true)
  vi.spyOn(UserService, 'getUserId').mockImplementation(() => userId)
  const { zvRemoteLogger } = await import('@/shell/remoteLogger')
  vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  const { ZvUpdateService } = await import('@/shell/update/ZvUpdateService')
  ZvUpdateService.start()
  const { GalleryDataService } = await import('./GalleryDataService')
  vi.spyOn(GalleryDataService, 'findGroupGalleryMetadata').mockImplementation((groupId, galleryId) => {
    const { promise, resolve, reject } =
      later<Awaited<ReturnType<typeof GalleryDataService.findGroupGalleryMetadata>>>()
    const answer: Answer = async (images) => {
      if (images instanceof Error) reject(images)
      else resolve(images?.map(image))
      // Lets the cache digest the answer, so that a test can check the result right after awaiting
      // it.
      await flushPromises()
    }
    asked.push([[groupId, galleryId].filter(Boolean).join(' after '), answer])
    return promise
  })
  gallery = (await import('./GalleryCacheService')).GalleryCacheService
  events = (await import('@/shell/events')).appEvents
  gallery.start()
}

const open = (id: string) => events.send('groups:change-group', { newActiveGroupWrapper: { group: { id } } })
const shown = () => gallery.getImagesForActiveGroup()?.map(({ galleryId }) => galleryId)
const state = () => gallery.getGalleryMetaData().imagesLoadingState
const requests = () => asked.map(([request]) => request)

// The user comes first, because the storage test leaves another one behind.
beforeEach(async () => {
  userId = 'me'
  await start()
})
afterEach(() => vi.restoreAllMocks())

it('loads once for all who ask, and after an absence only what is new', async () => {
  open('g')
  // The same promise twice means that the second caller joined the running load.
  expect(gallery.refreshGallery(true)).toBe(gallery.refreshGallery(true))
  await asked[0]![1](['i2', 'i1'])
  expect([shown(), state()]).toEqual([['i1', 'i2'], 'gallery_loaded'])

  // Without `force`, and with no absence before it, this resolves without a request.
  await gallery.refreshGallery()
  expect(requests()).toEqual(['g'])
  window.dispatchEvent(new Event('online'))
  void gallery.refreshGallery()
  expect(requests()).toEqual(['g', 'g after i2'])
  await asked[1]![1](['i3'])
  expect(shown()).toEqual(['i1', 'i2', 'i3'])
})

it('a failure keeps the pictures, and so does an answer without a list', async () => {
  open('g')
  void gallery.refreshGallery(true)
  await asked[0]![1](['i1'])
  // The error ends in the `catch` of the load, the missing list in its `else` branch; neither
  // touches the list.
  for (const answer of [new Error('500'), undefined]) {
    const loading = gallery.refreshGallery(true).catch(() => undefined)
    await asked.at(-1)![1](answer)
    await loading
    expect([shown(), state()]).toEqual([['i1'], 'gallery_error_refreshing'])
  }
})

it('an answer for another group is kept there and says nothing about the open one', async () => {
  open('g')
  void gallery.refreshGallery(true)
  open('h')
  await asked[0]![1](['i1'])
  expect([shown(), state()]).toEqual([undefined, 'gallery_first_loading'])
  open('g')
  expect(shown()).toEqual(['i1'])
})

it('a picture that was deleted or posted during a load is gone or there afterwards', async () => {
  open('g')
  void gallery.refreshGallery(true)
  await asked[0]![1](['i1', 'i2'])
  void gallery.refreshGallery(true)
  gallery.removeImage('g', 'i1')
  // Waits for the running load, then asks again, so the third request exists only once the second
  // is answered.
  void gallery.imagesChanged('g')
  await asked[1]![1](['i1', 'i2'])
  expect(shown()).toEqual(['i2'])
  await asked[2]![1](['i2', 'i3'])
  expect(shown()).toEqual(['i2', 'i3'])
})

it('pictures that somebody else has deleted are gone when the gallery is opened, and leave one that stays open', async () => {
  open('g')
  void gallery.refreshGallery(true)
  await asked[0]![1](['i1', 'i2', 'i3'])
  const { useGalleryController } = await import('./GalleryController')
  const scope = effectScope()
  scope.run(() => useGalleryController(shallowRef(null), shallowRef(null)))
  await asked[1]![1](['i2', 'i3'])
  expect(shown()).toEqual(['i2', 'i3'])
  // Stands in for the timer; a forced load replaces the whole list, so 'i2' disappears.
  for (const refresh of minutely) refresh()
  await asked[2]![1](['i3'])
  expect(shown()).toEqual(['i3'])
  scope.stop()
})

it('takes over what was stored, but not from another user or layout', async () => {
  open('g')
  void gallery.refreshGallery(true)
  await asked[0]![1](['i1'])
  const stored = JSON.parse(
    JSON.stringify({ ...storage, groupsMetaData: { userId, activeGroupWrapper: { group: { id: 'g' } } } }),
  )
  // `Object.assign` copies the top level only; without a clone, the runs would share the nested
  // objects.
  await start(structuredClone(stored))
  expect([shown(), state()]).toEqual([['i1'], 'gallery_loaded'])
  // The cache expects '1.4', so it resets instead of restoring.
  await start({ ...structuredClone(stored), currentGalleryCacheVersion: '1.3' })
  expect(storage.cachedGalleryMap).toEqual({})
  userId = 'somebody'
  await start(structuredClone(stored))
  expect(storage.cachedGalleryMap).toEqual({})
})
