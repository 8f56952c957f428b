// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { afterEach, beforeAll, beforeEach, expect, it, onTestFinished, test, vi } from 'vitest'
import { addFile } from '../../../backend/document/files'
import { BaseUrl } from '@/shell/config'
import { appEvents, type AppEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { ImageInMemoryCacheService } from '@/ui/image/ImageInMemoryCacheService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { DocumentDataService } from './DocumentDataService'
import * as documentLoading from './documentLoading'
import type { DocumentMetadata } from './DocumentMetadata'
import * as documentStore from './documentStore'
import { ZvDocumentCacheService as service } from './ZvDocumentCacheService'

const backend = useBackend()
beforeAll(() => service.start())

/**
 * Both lists gather events for as long as the file runs, since their listeners are never removed.
 * beforeEach empties them in place.
 */
const refreshed: AppEvents['documents:refreshed'][] = []
appEvents.on('documents:refreshed', (groups) => void refreshed.push(groups))
const updated: AppEvents['update:document-updated'][] = []
// Copied, because a record can change after the notice was sent, and the tests compare what it
// said at that moment.
appEvents.on('update:document-updated', (notice) => void updated.push({ ...notice }))

// The cache is module state and outlives a test, so it is emptied after the backend is reset and
// Tom has signed in, and only then filled anew. The event lists are emptied last, so that they
// hold only what the test itself causes.
beforeEach(async () => {
  await backend.cause('reset')
  vi.spyOn(NotificationFactory, 'error').mockResolvedValue()
  await backend.signInHere('tom')
  service.clearCacheForAllGroups()
  await service.refreshAllDocuments()
  refreshed.length = updated.length = 0
})
afterEach(() => vi.restoreAllMocks())

/**
 * Makes a group the active one and loads its whole list. The order matters, because the refresh
 * works on whichever group is active.
 */
const open = async (id: string) => {
  documentLoading.changeGroup({ group: { id } }, 0)
  await service.refreshDocumentsForActiveGroup()
  return service.getDocumentsForActiveGroup()!
}
const idsIn = (documents: DocumentMetadata[] | undefined) => documents?.map(({ galleryId }) => galleryId)
/**
 * Looks only in g1 and gives the live record of the store, not a copy. It is undefined while the
 * group has no list.
 */
const find = (galleryId: string) => documentStore.map().g1?.find((document) => document.galleryId === galleryId)
/**
 * A function, so that each check reads the present state.
 */
const state = () => service.getDocumentsMetaData().documentLoadingState
/** A call by another user. */
const act = (userId: string, method: string, path: string, body: unknown) =>
  backend.cause('act', { userId, action: 'call', method, path, body })

// Before a group is opened the store has only gd1 of it, the one document that must still be read.
// Opening brings the other files, and the same six must then appear in the list, in the event and
// in the storage.
it('keeps what must be read; the whole list comes when a group opens', async () => {
  expect(idsIn(documentStore.map().g1)).toEqual(['gd1'])
  expect(idsIn(service.getImportantUnreadDocuments())).toEqual(['gd1'])
  const file = { filename: 'a.pdf', mimeType: 'application/pdf', contentSize: 1, uploadAt: '2026-01-01T00:00:00Z' }
  const ofChannel = { ...file, galleryId: 'x', type: 'article', channelId: 'c1', important: true } as const
  // Replaces a single answer. The list of important documents must then be just x: a new answer
  // takes the place of the old one and is not added to it.
  vi.spyOn(DocumentDataService, 'loadImportantUnreadDocuments').mockResolvedValueOnce([ofChannel])
  await service.loadImportantUnreadDocuments()
  expect(idsIn(service.getImportantUnreadDocuments())).toEqual(['x']) // what the server has told last
  const list = await open('g1')
  expect(idsIn(list)).toEqual(['gd1', 'gd2', 'gd3', 'gd4', 'gd5', 'gd7']) // gd6 is a voice message
  expect(refreshed.at(-1)).toMatchObject([{ groupId: 'g1', documents: { length: 6 } }])
  expect(find('gd3')).toMatchObject({ category: 'image', isImage: true, fileType: 'JPG', uploadByUserId: 'u5' })
  expect(find('gd3')!.imageUrl).toBe(`${BaseUrl.document}group/g1/gallery/gd3?size=410`)
  expect(find('gd4')!.streamingDocumentUrl).toBe(`${BaseUrl.document}group/g1/gallery/gd4/stream?size=410`)
  // The profile of the uploader comes later than the list, so this check has to wait while those
  // above need not.
  await vi.waitFor(() => expect(find('gd3')!.smallProfile?.userDisplayName).toBe('Weiß, Nina'))
  expect(zvStorage.p.cachedDocumentMap).toMatchObject({ g1: { length: 6 } })
})

it('lets go of the portraits of deleted people', () => {
  // The second id begins with the first, so a search for addresses that merely contain u5 would
  // wrongly drop both portraits.
  const [gone, other] = ['u5', 'u55'].map((id) => ImageUrlService.profileAvatar(id, '2026-01-01T00:00:00Z')) as [
    string,
    string,
  ]
  for (const url of [gone, other])
    ImageInMemoryCacheService.holdFile(url, new File(['a'], 'a.png', { type: 'image/png' }))
  appEvents.send('user:gone', { userId: 'u5' })
  expect([gone, other].map(ImageInMemoryCacheService.isInMemoryCache)).toEqual([false, true])
})

// Somebody else makes the changes, so they reach this cache only with the next refresh.
it('follows changes and deletions, and leaves nothing of the old values', async () => {
  await open('g1')
  const document = find('gd1')!
  // Read now, because the record that carries the address is gone after the deletion.
  const preview = find('gd3')!.imageUrl!
  ImageInMemoryCacheService.holdFile(preview, new File(['a'], 'a.png', { type: 'image/png' }))
  expect(ImageInMemoryCacheService.isInMemoryCache(preview)).toBe(true)
  // Leaves out comment, due date and reminders. They must be cleared in the cached record as well,
  // which a plain merge of the answer would fail to do.
  const details = { name: 'Rules.pdf', meta: { important: false } }
  await act('u1', 'PUT', 'document/v1/group/g1/gallery/gd1', details)
  await act('u1', 'PUT', 'document/v1/group/g1/gallery/gd3/user/u1', { markedAsTrash: true })
  await service.refreshAllDocuments()
  // It must be the same object, changed in place, since screens hold on to the record.
  expect(find('gd1')).toBe(document)
  expect(document).toMatchObject({ filename: 'Rules.pdf', filenameWithoutExtension: 'Rules', important: false })
  expect([document.comment, document.dueDate, document.reminders]).toEqual([undefined, undefined, []])
  expect(find('gd3')).toBeUndefined()
  expect(ImageInMemoryCacheService.isInMemoryCache(preview)).toBe(false)
})

it('a badge brings the new document, also when a load runs that has missed it', async () => {
  await open('g1')
  // The prepared answer repeats the present mark. A later mark would let the next real load skip
  // the new document.
  const { lastUpdate } = service.getDocumentsMetaData()
  const request = vi.spyOn(DocumentDataService, 'loadDocumentsSinceLastUpdate')
  request.mockResolvedValueOnce({ lastUpdate, documentMetadata: [] })
  // Not awaited: this load must still be running when the badge arrives, and it answers with no
  // documents.
  void service.refreshAllDocuments()
  const common = { groupId: 'g1', uploadBy: 'u5', uploadAt: new Date().toISOString(), markedAsTrash: false }
  const file = { galleryId: 'new', filename: 'New.pdf', mimeType: 'application/pdf', picture: false }
  addFile(backend.tenant(), { ...common, ...file, content: new Uint8Array(3) })

  appEvents.send('badges:documents:new', { groupId: 'g1', galleryId: 'new', type: 'galleryDocumentNew' })
  // Checked without waiting, because the placeholder has to be there as soon as the event was
  // sent. The real record follows with a later load and takes the mark away.
  expect(find('new')).toMatchObject({ documentIsNotLoadedYet: true })
  await vi.waitFor(() => expect(find('new')).toMatchObject({ filename: 'New.pdf' }))
  expect(find('new')!.documentIsNotLoadedYet).toBeUndefined()
})

// The answer for the whole list is held back while a newer load brings the document. When the
// older answer arrives at last, it must not remove the document again.
it('a document that a message names is found, also when the list that loads was asked for before', async () => {
  const common = { groupId: 'g1', uploadBy: 'u5', uploadAt: new Date().toISOString(), markedAsTrash: false }
  const file = { galleryId: 'new', filename: 'New.pdf', mimeType: 'application/pdf', picture: false }
  const list = await backend.hold('GET /service/document/v1/group/g1/gallery/metadata')
  const opening = open('g1')
  // Makes sure that the list was asked for before the file is added.
  await list.asked()
  addFile(backend.tenant(), { ...common, ...file, content: new Uint8Array(3) })
  const loading = service.loadDocument('g1', 'new')
  await service.refreshAllDocuments(true) // brings the document before the older answer
  await list.release()
  await opening
  expect(await loading).toMatchObject({ filename: 'New.pdf' })
  // The loaded document and the one in the store are one record, so later changes show in both.
  expect(find('new')).toBe(await loading)

  // Whoever shows the record sees that the file is gone.
  const shown = find('new')!
  // After the deletion the record that is still shown gets its mark, while a new search by the
  // same id finds nothing.
  await act('u5', 'PUT', 'document/v1/group/g1/gallery/new/user/u5', { markedAsTrash: true })
  await service.refreshAllDocuments(true)
  expect(shown.fileAlreadyDeleted).toBe(true)
  expect(await service.loadDocument('g1', 'new')).toBeUndefined()
})

// The list waits until the changes have loaded, and two callers that ask at the same time share
// one request.
it('a group that opens while the changes load gets its list afterwards', async () => {
  const request = vi.spyOn(DocumentDataService, 'findGroupGalleryMetadata')
  documentLoading.changeGroup({ group: { id: 'g1' } }, 10_000)
  const changes = service.refreshAllDocuments(true)
  const both = [service.refreshDocumentsForActiveGroup(), service.refreshDocumentsForActiveGroup()]
  expect(request).not.toHaveBeenCalled()
  await Promise.all([changes, ...both])
  expect(request).toHaveBeenCalledTimes(1)
  expect(find('gd5')).toBeDefined()
})

it('the late answer for the group before says nothing of the one that is open now', async () => {
  const answer = await backend.hold('GET /service/document/v1/group/g1/gallery/metadata')
  const before = open('g1')
  await answer.asked()
  // The group changes while the answer for g1 is held. Once that is released, the state must still
  // be that of g2, whose list has not been loaded.
  documentLoading.changeGroup({ group: { id: 'g2' } }, 10_000)
  await answer.release()
  await before
  expect(state()).toBe('documents_first_loading')
})

// completeListOfActiveGroup loads only when the whole list is not there yet, so its second call
// sends nothing. refreshDocumentsForActiveGroup asks each time, which makes the second request.
it('loads the list of a group once when it opens, however it was asked for, and as often as somebody refreshes it', async () => {
  const request = vi.spyOn(DocumentDataService, 'findGroupGalleryMetadata')
  documentLoading.changeGroup({ group: { id: 'g1' } }, 0)
  await service.refreshAllDocuments() // says that all is loaded, but brings no whole list
  await service.completeListOfActiveGroup()
  expect(find('gd5')).toBeDefined()
  await service.completeListOfActiveGroup()
  expect(request).toHaveBeenCalledTimes(1)
  await service.refreshDocumentsForActiveGroup()
  expect(request).toHaveBeenCalledTimes(2)
})

it('an answer to the last user never reaches the next one', async () => {
  const load = service.refreshAllDocuments(true)
  const list = open('g1')
  // Both loads are under way here. Their answers come after the reset and must be dropped, or the
  // documents of one user would show up for the next.
  documentLoading.reset()
  await Promise.all([load, list])
  expect(documentStore.map()).toEqual({})
  expect(state()).toBe('documents_first_loading')
})

it('after a restart a download that ended with the app can begin again, and uploaders have their present names', async () => {
  const [document] = await open('g1')
  await vi.waitFor(() => expect(document!.smallProfile?.userDisplayName).toBe('Lindt, Mara'))
  // Leaves the record as an app that ended in the middle of a download would: the flag still set,
  // and the uploader under an old name.
  document!.downloadInProgress = true
  document!.smallProfile = { ...document!.smallProfile!, userDisplayName: 'Former, Mara' }
  expect(documentStore.restore()).toBe('restored')
  // The flag must be removed altogether; even a value of false would fail here.
  expect(find(document!.galleryId)).not.toHaveProperty('downloadInProgress')
  expect(find(document!.galleryId)!.smallProfile?.userDisplayName).toBe('Lindt, Mara')
})

it('tells failed loads by the state', async () => {
  await backend.cause('fail', { status: 500, times: 2, match: '/document/' })
  await expect(service.refreshAllDocuments()).rejects.toMatchObject({ status: 500 })
  expect(state()).toBe('documents_error_refreshing')
  await expect(service.findMetadata({ type: 'event', groupId: 'g1', galleryId: 'gd1' })).resolves.toMatchObject({
    galleryId: 'gd1',
    loadingDocumentError: true,
  })
  await service.refreshAllDocuments()
  expect(state()).toBe('documents_loaded')

  await open('g1')
  await backend.cause('fail', { status: 500, match: '/document/' })
  await expect(service.refreshAllDocuments()).rejects.toMatchObject({ status: 500 })
  // No document has this id, but the search for it loads the list, and that success replaces the
  // error state.
  await service.loadDocument('g1', 'none') // a message in the chat has the whole list loaded
  expect(state()).toBe('documents_loaded')
})

it('the documents of a post, for users and visitors, and those of a user', async () => {
  expect(await service.findDocumentsOfPost('c1', [])).toEqual([])
  // The picture cd2 comes before cd1 although it was asked for second, because pictures are listed
  // first. For visitors the address of the preview has its public part.
  expect(await service.findDocumentsOfPost('c1', ['cd1', 'cd2'], true)).toMatchObject([
    { galleryId: 'cd2', imageUrl: expect.stringMatching(/gallery\/cd2\/public\?size=410$/) },
    { galleryId: 'cd1' },
  ])
  const all = await service.loadAllUserDocuments()
  expect(idsIn(all)).toEqual(expect.arrayContaining(['gd1', 'cd1', 'pd2']))
  expect(await service.loadImportantUnreadDocuments()).toMatchObject([{ galleryId: 'gd1', important: true, index: 0 }])
  // The search gives importance inside meta, so it is looked for there and not on the record
  // itself.
  expect(all.find(({ galleryId }) => galleryId === 'gd1')!.meta).toMatchObject({ important: true })
})

// A refused change shows an error but still resolves, whereas a refused deletion rejects. In both
// cases the record keeps its values, and no event makes other lists load anew.
it('changes a document, and says when it was not possible', async () => {
  await open('g1')
  const listsLoadAnew = vi.fn<() => void>()
  onTestFinished(appEvents.on('update:document-changed', listsLoadAnew))
  await service.updateDocument('g1', 'gd1', 'New.pdf', { important: true })
  expect(NotificationFactory.error).toHaveBeenCalledTimes(1) // Tom doesn't own it
  expect(find('gd1')!.filename).toBe('Safety rules for the quay.pdf')
  await expect(service.deleteDocument('g1', find('gd1')!)).rejects.toMatchObject({ status: 400 })
  // Set back after the failure, so that the document no longer looks as if it were being deleted.
  expect(find('gd1')!.deleteInProgress).toBe(false)
  expect(listsLoadAnew).not.toHaveBeenCalled()
  // Makes Tom, who is u4, an owner directly in the backend, so that the same calls are now
  // allowed.
  backend.tenant().groups.get('g1')!.ownerRestriction.userIds.push('u4')
  await service.updateDocument('g1', 'gd1', 'New.pdf', { important: true, comment: 'Read me' })
  expect(find('gd1')).toMatchObject({ filename: 'New.pdf', comment: 'Read me' })
  expect(listsLoadAnew).toHaveBeenCalledTimes(1)
  // Gives the list of those who have read the document, which must no longer name u2.
  expect(await service.putDocumentOfAnotherUserAsReadOrUnread('g1', 'gd1', 'u2', false)).not.toContainEqual({
    userId: 'u2',
  })
  await service.deleteDocument('g1', find('gd1')!)
  expect(find('gd1')).toBeUndefined()
  expect(listsLoadAnew).toHaveBeenCalledTimes(2)
})

// The attempts are functions because the table is built before any test has filled the store; find
// may run only inside the test.
it.each<[string, () => Promise<unknown>]>([
  ['to delete it', () => service.deleteDocument('g1', find('gd1')!)],
  ['to change it', () => service.updateDocument('g1', 'gd1', 'New.pdf', { important: true })],
  ['to set it inactive', () => service.setActiveStateOfDocument('g1', 'gd1', false)],
  ['to mark it as read', () => service.putDocumentOfAnotherUserAsReadOrUnread('g1', 'gd1', 'u2', true)],
])('a document that somebody has deleted leaves the list at the next attempt %s', async (_what, attempt) => {
  await open('g1')
  backend.tenant().groups.get('g1')!.ownerRestriction.userIds.push('u4')
  // Goes past the cache, which therefore still lists the document when the attempt begins.
  await DocumentDataService.deleteDocument('g1', 'gd1')
  // Some attempts may reject and others not; what counts here is the list and the single message.
  await attempt().catch(() => undefined)
  expect(find('gd1')).toBeUndefined()
  expect(vi.mocked(NotificationFactory.error).mock.calls).toEqual([
    [t('mynotifications.popup.body.does_not_exist_anymore'), t('mynotifications.popup.title.does_not_exist_anymore')],
  ])
})

/* Opening in a browser */

function fakeWindow() {
  // Gathers each text that is put into the opened window, so that a test can count them.
  const text: string[] = []
  const shown = {
    document: { body: { replaceChildren: (part: string) => text.push(part) } },
    location: { replace: vi.fn<(url: string) => void>() },
    close: vi.fn<() => void>(),
  }
  // Not a spy, so restoreAllMocks leaves it in place; a test that needs fresh records calls
  // fakeWindow again.
  Object.assign(window, { open: () => shown })
  return { text, replace: shown.location.replace, close: shown.close }
}

it('opens a PDF in its window, marks it as read and reads it again', async () => {
  await open('g1')
  const { replace } = fakeWindow()
  const request = vi.spyOn(DocumentDataService, 'loadDocumentsSinceLastUpdate')
  // Hands over a copy, yet the record in the store must get the marks: it has to be found by its
  // id, not by the object.
  await service.openFileInBrowser({ ...find('gd1')! })
  expect(replace).toHaveBeenCalledWith(expect.stringMatching(/^blob:/))
  expect(find('gd1')).toMatchObject({ currentUserRead: true, downloadInProgress: false })
  expect(find('gd1')!.reads).toContainEqual({ userId: 'u4' })
  expect(request).toHaveBeenCalledTimes(1)
  // The first notice still says unread and the second says read. This works only because the
  // listener copies each notice.
  expect(updated.map(({ currentUserRead }) => currentUserRead)).toEqual([false, true])
  expect(updated.at(-1)).toMatchObject({ type: '', refId: 'g1', galleryId: 'gd1' })
})

test('a browser that can’t show a PDF opens no window, and saves it under its name', async () => {
  await open('g1')
  vi.stubGlobal('navigator', Object.assign(Object.create(navigator), { pdfViewerEnabled: false }))
  // restoreAllMocks does not undo stubbed globals, so the browser's own navigator is put back
  // here.
  onTestFinished(() => void vi.unstubAllGlobals())
  const { replace } = fakeWindow()
  // Keeps the click from doing anything, while the mock remembers the link it was called on, and
  // with that the file name.
  const saved = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  await service.openFileInBrowser(find('gd1')!)
  expect(saved.mock.contexts).toMatchObject([{ download: find('gd1')!.filename }])
  expect(replace).not.toHaveBeenCalled()
})

// A missing file is marked as deleted without a popup; any other failure is marked as a download
// error and shows one popup. Either way the document stays unread, and the window gets a second
// text in place of the file.
test.each([
  ['gone', 404, { fileAlreadyDeleted: true }, 0],
  ['failed', 500, { downloadError: true }, 1],
])('a file that is %s', async (_case, status, flags, popups) => {
  await open('g1')
  const { text, replace } = fakeWindow()
  await backend.cause('fail', { status, times: 1, match: 'gd1/stream' })
  await service.openFileInBrowser(find('gd1')!)
  expect(find('gd1')).toMatchObject({ ...flags, downloadInProgress: undefined, currentUserRead: false })
  expect(replace).not.toHaveBeenCalled()
  expect(text).toHaveLength(2)
  expect(NotificationFactory.error).toHaveBeenCalledTimes(popups)
})

test.each([
  ['has signed out', () => UserService.signOut()],
  ['has given way to another', () => UserService.signOut().then(() => backend.signInHere('lea'))],
])('a file on its way leaves no trace when its user %s', async (_case, leave) => {
  // The second case ends with another user signed in, who must not stay for the next test.
  onTestFinished(() => UserService.signOut())
  await open('g1')
  const { replace, close } = fakeWindow()
  const file = await backend.hold('gd1/stream')
  const opening = service.openFileInBrowser(find('gd1')!)
  // The request has to be on its way before the user leaves, otherwise nothing would arrive late.
  await file.asked()
  await leave()
  await file.release()
  await opening
  expect(replace).not.toHaveBeenCalled()
  expect(close).toHaveBeenCalled()
  expect(NotificationFactory.error).not.toHaveBeenCalled()
})

it('closes the window of a PDF when its user signs out', async () => {
  await open('g1')
  const { replace, close } = fakeWindow()
  await service.openFileInBrowser(find('gd1')!)
  expect(replace).toHaveBeenCalled()
  expect(close).not.toHaveBeenCalled()
  // The event alone closes nothing while Tom is still signed in. Only after he has really signed
  // out does the same event close the window, and it does so once.
  appEvents.send('user:signout')
  expect(close).not.toHaveBeenCalled()
  await UserService.signOut()
  appEvents.send('user:signout')
  expect(close).toHaveBeenCalledTimes(1)
})

it('what is shown of an opened file stays when it can not be read again', async () => {
  fakeWindow()
  const document = await service.findMetadata({ type: 'article', channelId: 'c1', galleryId: 'cd1' })
  // Set after the record was loaded, so that the failure hits only the reading that follows the
  // opening.
  await backend.cause('fail', { status: 500, times: 1, match: 'cd1/metadata' })
  await service.openFileInBrowser(document)
  expect(document).toMatchObject({ currentUserRead: true, filename: 'Programm Hafenfest.pdf' })
  expect(document.loadingDocumentError).toBeUndefined()
  expect(UserService.signedIn()).toBe(true)
})
