// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { DocumentDispatchCacheService as dispatch } from './DocumentDispatchCacheService'

const backend = useBackend(() => dispatch.start())

// The tests deliver and delete files of the same batch dm2 on the server, so without a reset each
// one would depend on those before it.
beforeEach(() => backend.cause('reset'))
afterEach(() => backend.signOutHere())

/**
 * The state is the cache's name, documentDispatchDefinitions, followed by how far its loading has
 * come.
 */
const isLoaded = () => dispatch.loadingState() === 'documentDispatchDefinitions_loaded'

it('finds a kind right after the sign-in, and nothing of it stays for the next user', async () => {
  await backend.signInHere('lea')
  expect((await dispatch.findOrLoad('dd1'))?.documentDispatchDefinitionDisplayName).toBe('Pay slips')
  expect(await dispatch.findOrLoad('gone')).toBeUndefined()
  expect((await dispatch.getOrLoadCachedDispatchMapping('dd1', 'dm2'))?.stats).toEqual({
    totalCount: 3,
    deliveredCount: 1,
  })
  // From here the server keeps the answer with the list back, so that the sign-out can fall
  // between the request and its answer. Waiting for asked() makes sure that the request has really
  // left before.
  const list = await backend.hold('GET /service/flow/v1/dispatch/definition')
  const late = dispatch.clearCache()
  await list.asked()
  await backend.signOutHere()
  await list.release()
  // Lea's late answer has to be dealt with before Tom signs in. Otherwise the checks below could
  // pass only because it had not come in yet.
  await late
  await backend.signInHere('tom')
  await vi.waitUntil(isLoaded)
  expect(dispatch.find('dd1')).toBeUndefined()
  // A batch still held from Lea would be given from memory without any request. The 404 shows that
  // the server was asked anew.
  await expect(dispatch.getOrLoadCachedDispatchMapping('dd1', 'dm2')).rejects.toMatchObject({ status: 404 })
})

it('takes what another sender has deleted as deleted', async () => {
  await backend.signInHere('lea')
  const batch = (await dispatch.getOrLoadCachedDispatchMapping('dd1', 'dm2'))!
  const remove = () => dispatch.deleteDocumentDispatchMappingEntry(batch, { id: 'de5' })
  await remove()
  // The second deletion meets a file that is gone while its batch can still be read, so what the
  // user wanted is already true and nothing fails.
  await expect(remove()).resolves.toBeUndefined()
})

it('calls nothing deleted that its reader may only not see any more', async () => {
  await backend.signInHere('lea')
  // Lea has to load the batch, because Tom may not. The object outlives her session and goes into
  // his calls.
  const batch = (await dispatch.getOrLoadCachedDispatchMapping('dd1', 'dm2'))!
  await backend.signOutHere()
  await backend.signInHere('tom')
  const told = vi.spyOn(ZvPopupService, 'alert').mockResolvedValue(true)
  await expect(dispatch.deleteDocumentDispatchMapping(batch)).rejects.toMatchObject({ status: 404 })
  await expect(dispatch.deleteDocumentDispatchMappingEntry(batch, { id: 'de5' })).rejects.toMatchObject({ status: 404 })
  // A deletion passes NOTHING_WRITTEN as its reason: nobody has typed a text that could be worth
  // copying.
  const reason = expect.not.stringContaining('copy your text')
  expect(told.mock.calls).toEqual([0, 1].map(() => ['This is no longer possible', reason]))
})

it('a delivery whose answer is lost has worked', async () => {
  await backend.signInHere('lea')
  const batch = (await dispatch.getOrLoadCachedDispatchMapping('dd1', 'dm2'))!
  await backend.cause('lose', { match: 'mapping/delivery' })
  await dispatch.deliverDocumentDispatchMappingEntries(batch)
  const entries = await dispatch.loadDocumentDispatchMappingEntries(batch.id)
  // Files that fit nobody may stay in the state ERROR. Only a file still NEW would show that the
  // delivery has not happened.
  expect(entries.map(({ state }) => state)).not.toContain('NEW')
})

it('who describes a batch leaves alone the title that it was given meanwhile', async () => {
  await backend.signInHere('lea')
  const before = (await dispatch.getOrLoadCachedDispatchMapping('dd1', 'dm2'))!
  // Another user stores the title June directly on the server, so Lea's copy in "before" is out of
  // date from here on.
  const body = { ...before, title: { en: 'June' } }
  await backend.cause('act', {
    userId: 'u3',
    action: 'call',
    method: 'PUT',
    path: 'flow/v1/dispatch/mapping/dm2',
    body,
  })
  // Between the two objects only the description differs. The merge therefore takes that from Lea
  // and the title from the newest batch; sending her whole object would bring the old title back.
  const saved = await dispatch.updateDocumentDispatchMapping({ ...before, description: { en: 'Corrected' } }, before)
  expect([saved?.title, saved?.description]).toEqual([{ en: 'June' }, { en: 'Corrected' }])
})

it('tells an administrator when a new kind could not be stored, also when only its place is not known', async () => {
  const told = vi.spyOn(NotificationFactory, 'unexpectedError').mockImplementation(() => undefined)
  await backend.signInHere('mara')
  await backend.cause('fail', { status: 500, match: 'definition/admin' })
  await expect(dispatch.create({} as never)).rejects.toMatchObject({ status: 500 })
  // Exactly once: the failure reaches the caller as a rejection as well, and must not be told a
  // second time on its way.
  expect(told).toHaveBeenCalledOnce()
  told.mockRestore()
})

it('takes a favourite back when the server refuses', async () => {
  const told = vi.spyOn(NotificationFactory, 'unexpectedError').mockImplementation(() => undefined)
  await backend.signInHere('lea')
  const wrapper = (await dispatch.findOrLoad('dd2'))!
  const isFavourite = () => wrapper.documentDispatchDefinition.favorite
  await backend.cause('fail', { status: 500, match: '/favorite' })
  // Not awaited yet, because the mark has to show before the server has answered.
  const marked = dispatch.markAsFavorite(wrapper)
  expect(isFavourite()).toBe(true)
  await marked
  // The promise resolves although the server refuses, and the mark may be taken back only after
  // that, hence the waiting for both: no mark, and one message.
  await vi.waitFor(() => expect([isFavourite(), told.mock.calls.length]).toEqual([false, 1]))
  await dispatch.markAsFavorite(wrapper)
  expect(isFavourite()).toBe(true)
})
