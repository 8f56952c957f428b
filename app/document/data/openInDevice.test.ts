/*
 * Tests how a document is downloaded, found on the device and handed to another app. Device,
 * download and notifications are replaced by spies, and `isThere` links them: the fake `find`
 * fails while it is false, and the fake download sets it to true. Each test then checks the number
 * of downloads and openings and the flags left on the record.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { deviceFiles, FILE_NOT_FOUND } from '@/device/files'
import { fileOpener } from '@/device/fileOpener'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { DocumentMetadata } from './DocumentMetadata'
import { openFileInDevice } from './openInDevice'
import { ZvFileCacheService } from './ZvFileCacheService'

/**
 * The folder t__ is the template id 't' joined by underscores with an empty form id and an empty
 * item id. The file name is the gallery id, an underscore and the filename.
 */
const PATH = 'zamvel/doc/form/t__/d1_a.pdf'
/** Whether the file lies where the record says. */
let isThere: boolean
const find = vi.spyOn(deviceFiles, 'find')
const open = vi.spyOn(fileOpener, 'open')
const download = vi.spyOn(ZvFileCacheService, 'downloadOrGetDocumentUrlInLocalFileSystem')
const unexpected = vi.spyOn(NotificationFactory, 'unexpectedError')

// The spies are shared by all tests, so their counts and any answers set by the test before have
// to be cleared here. Otherwise a rejected download would carry over into the next test.
beforeEach(() => {
  vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  vi.spyOn(deviceFiles, 'folders').mockResolvedValue({ data: 'file:///data/', cache: 'file:///cache/' })
  isThere = true
  find.mockReset().mockImplementation(async (uri) => {
    if (!isThere) throw { code: FILE_NOT_FOUND, message: '' }
    return { uri, size: 1 }
  })
  open.mockReset().mockResolvedValue()
  unexpected.mockReset()
  download.mockReset().mockImplementation(async () => {
    isThere = true
    return PATH
  })
})

const record = (more: Partial<DocumentMetadata> = {}): DocumentMetadata => ({
  galleryId: 'd1',
  type: 'form',
  firstLevelKey: 't',
  filename: 'a.pdf',
  mimeType: 'application/pdf',
  ...more,
})
const refId = { templateId: 't' }

it('downloads a document and opens it', async () => {
  const document = record()
  await openFileInDevice(document, true)
  expect(download).toHaveBeenCalledWith(refId, 'd1', 'a.pdf', 'form', true)
  expect(open).toHaveBeenCalledWith(`file:///cache/${PATH}`, 'application/pdf')
  expect(document).toMatchObject({ url: PATH, currentUserRead: true, downloadInProgress: false })
  // The record now has its `url` and the file is there, so opening it again must not add a second
  // download.
  await openFileInDevice(document)
  expect(download).toHaveBeenCalledTimes(1)
})

// The counts run on through all three parts, as nothing is reset between them.
it('fetches a file that the device has removed once more, but not for ever', async () => {
  isThere = false
  await openFileInDevice(record({ url: PATH }), true)
  expect([download.mock.calls.length, open.mock.calls.length]).toEqual([1, 1])

  isThere = false
  // This answer replaces the one that sets `isThere`: the download seems to succeed, yet the file
  // stays missing. One more attempt brings the downloads to 2, the openings stay at 1, and the
  // user is told.
  download.mockResolvedValue(PATH)
  await openFileInDevice(record({ url: PATH }))
  expect([download.mock.calls.length, open.mock.calls.length]).toEqual([2, 1])
  expect(unexpected).toHaveBeenCalledTimes(1)

  const document = record()
  await openFileInDevice(document)
  // A record without a `url` is downloaded, not found, and downloaded once more before it gives
  // up: from 2 to 4.
  expect(download).toHaveBeenCalledTimes(4)
  expect(document).toMatchObject({ downloadInProgress: undefined, downloadError: true })
})

// Only status 404 marks the file as deleted. The other reason is a plain string, the form in which
// a download fails after its last retry.
it.each([
  ['gone', { status: 404 }, { fileAlreadyDeleted: true }],
  ['not to be had', 'Error during download: Connection error', { downloadError: true }],
])('shows on its record that a file is %s', async (_case, reason, flags) => {
  download.mockRejectedValue(reason)
  const document = record()
  await openFileInDevice(document)
  expect(document).toMatchObject(flags)
  expect(open).not.toHaveBeenCalled()
})

it('opens nothing that arrives after its user has left', async () => {
  const opening = openFileInDevice(record())
  // The call above has already run up to its first await, so only a later look at the session gets
  // the raised number. It then seems that someone else has signed in while the file was loading.
  vi.spyOn(UserService, 'getSession').mockReturnValueOnce(UserService.getSession() + 1)
  await opening
  expect(download).toHaveBeenCalledTimes(1)
  expect(open).not.toHaveBeenCalled()
})

it('lets the user choose an app when none is set for the file', async () => {
  // Only the first attempt fails. The second one succeeds with the answer from beforeEach, and its
  // third argument, true, asks for the choice of an app.
  open.mockRejectedValueOnce(new Error('no app'))
  await openFileInDevice(record())
  expect(open).toHaveBeenLastCalledWith(expect.any(String), 'application/pdf', true)
  expect(unexpected).not.toHaveBeenCalled()
})
