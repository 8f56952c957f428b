/*
 * Runs addFiles with its uploads, deletions and popups under spies, so that a test decides how a
 * file fares and then checks what the sender is told and which stored entries go. The picked files
 * and entries are cast fragments with few fields, so code that starts to read another field finds
 * undefined here. The progress behind uploadInto and the shortening done by namesToTell are
 * checked as well.
 */
import { expect, test, vi } from 'vitest'
import type { VNode } from 'vue'
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { UploadDocumentService } from '@/document/upload/UploadDocumentService'
import { UserService } from '@/shell/session/UserService'
import { notice } from '@/ui/modal/notice'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { DocumentDispatchMapping, DocumentDispatchMappingEntry } from '../data/Dispatch'
import { DocumentDispatchCacheService } from '../data/DocumentDispatchCacheService'
import { addFiles, namesToTell, uploadInto } from './addFiles'

test('a file that fails leaves the others alone, and the one that it should have replaced', async () => {
  const batch = { id: 'dm1' } as DocumentDispatchMapping
  const entries = ['a', 'b'].map((documentName) => ({ id: `old ${documentName}`, documentName }))
  const picked = ['a', 'b', 'c'].map((filename) => ({ fileInfo: { filename } }) as DocumentForUploadResult)
  const upload = vi.spyOn(UploadDocumentService, 'addPickedDispatchMappingDocument')
  upload.mockImplementation((_batch, { fileInfo: { filename } }) => ({
    record: { galleryId: '' },
    done: filename === 'a' ? Promise.reject(new Error('too large')) : Promise.resolve({ galleryId: filename }),
  }))
  const remove = vi.spyOn(DocumentDispatchCacheService, 'deleteDocumentDispatchMappingEntry').mockResolvedValue()
  vi.spyOn(ZvPopupService, 'show').mockResolvedValue('REPLACE')
  const tell = vi.spyOn(ZvPopupService, 'alert')

  expect(await addFiles(batch, entries as DocumentDispatchMappingEntry[], picked)).toBe(true)
  expect(upload).toHaveBeenCalledTimes(3)
  // A deletion waits for the upload of its own file: a rejects before it gets there, b is stored
  // and takes out its predecessor, and c had no namesake in the batch.
  expect(remove.mock.calls.map(([, { id }]) => id)).toEqual(['old b'])
  expect(tell).toHaveBeenCalledOnce()
})

test.each([
  { state: 'NEW', lines: 1, offered: 'REPLACE' },
  { state: 'DELIVERED', lines: 2, offered: 'SKIP' },
])('before $state files are replaced the loss of those delivered is told', async ({ state, lines, offered }) => {
  const ask = vi.spyOn(ZvPopupService, 'show').mockResolvedValue('CANCEL')
  const entries = [{ documentName: 'a', state }] as DocumentDispatchMappingEntry[]
  const picked = [{ fileInfo: { filename: 'a' } }] as DocumentForUploadResult[]
  // Cancelling returns before an upload begins, so this test needs no spy on the upload service.
  expect(await addFiles({ id: 'dm1' } as DocumentDispatchMapping, entries, picked)).toBe(false)
  const [, body, { buttons }] = ask.mock.lastCall!
  expect((body as () => VNode[])()).toHaveLength(lines)
  // Exactly one button may be the main one: replacing while the namesakes are NEW, skipping as
  // soon as one of them is DELIVERED.
  expect(buttons.filter(({ isMain }) => isMain).map(({ onTap }) => onTap?.())).toEqual([offered])
})

test('of files whose answers were lost only those that the batch lacks are told', async () => {
  const picked = ['here.pdf', 'lost.pdf', 'lost.pdf'].map(
    (filename) => ({ fileInfo: { filename } }) as DocumentForUploadResult,
  )
  // Every upload rejects here, so only a look at the stored entries can tell which files have
  // arrived.
  vi.spyOn(UploadDocumentService, 'addPickedDispatchMappingDocument').mockImplementation(() => ({
    record: { galleryId: '' },
    done: Promise.reject(Object.assign(new Error('lost'), { status: 0 })),
  }))
  // Two stored entries face three picks. The first lost.pdf claims the stored one by its gallery
  // id, so the second finds none left and is told; without that claim both would pass as stored.
  const stored = ['here.pdf', 'lost.pdf'].map((documentName) => ({ documentName, documentGalleryId: documentName }))
  vi.spyOn(DocumentDispatchCacheService, 'loadDocumentDispatchMappingEntries').mockResolvedValue(
    stored as DocumentDispatchMappingEntry[],
  )
  const tell = vi.spyOn(ZvPopupService, 'alert')
  await addFiles({ id: 'dm1' } as DocumentDispatchMapping, [], picked)
  const told = (tell.mock.lastCall![1] as () => VNode)().children as string
  expect(told.match(/\w+\.pdf/g)).toEqual(['lost.pdf'])
})

test('who is signed out meanwhile finds no spinner over the way in', async () => {
  vi.spyOn(UploadDocumentService, 'addPickedDispatchMappingDocument').mockImplementation(() => {
    expect(notice.value?.kind).toBe('spinner')
    // The session changes during the upload, after addFiles has begun to watch it; addFiles then
    // returns false before it tells of the failed file.
    vi.spyOn(UserService, 'getSession').mockReturnValue(-1)
    return { record: { galleryId: '' }, done: Promise.reject(new Error('signed out')) }
  })
  const picked = [{ fileInfo: { filename: 'a' } }] as DocumentForUploadResult[]
  expect(await addFiles({ id: 'dm1' } as DocumentDispatchMapping, [], picked)).toBe(false)
  expect(notice.value).toBeUndefined()
})

test('a batch says how many files are still on their way into it, also to a sender who has not waited for them', async () => {
  const arrive: (() => void)[] = []
  vi.spyOn(UploadDocumentService, 'addPickedDispatchMappingDocument').mockImplementation(() => ({
    record: { galleryId: '' },
    done: new Promise((resolve) => arrive.push(() => resolve({ galleryId: '' }))),
  }))
  const picked = ['a', 'b'].map((filename) => ({ fileInfo: { filename } }) as DocumentForUploadResult)
  const isAdded = addFiles({ id: 'dm1' } as DocumentDispatchMapping, [], picked)
  // With no known names addFiles reaches the uploads without waiting, so both resolvers are in the
  // list by now. The second file arrives first, as progress counts finished files in whatever
  // order they end.
  arrive[1]!()
  // The count rises some promise steps after the upload resolves, hence the waiting.
  await vi.waitFor(() => expect(uploadInto('dm1')).toEqual({ done: 1, all: 2 }))
  arrive[0]!()
  await isAdded
  expect(uploadInto('dm1')).toBeUndefined()
})

test('of many names the first and the last are told', () => {
  const names = Array.from({ length: 25 }, (_name, number) => `${number}.pdf`)
  // 25 names become 22 lines: 0.pdf to 19.pdf, the dots and 24.pdf. Exactly 20 names stay as they
  // are.
  expect(namesToTell(names)).toEqual([...names.slice(0, 20), '...', '24.pdf'])
  expect(namesToTell(names.slice(0, 20))).toHaveLength(20)
})
