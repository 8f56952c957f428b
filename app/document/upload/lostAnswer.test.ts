// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { expect, test, vi } from 'vitest'
import * as unfinishedUploads from './unfinishedUploads'
import { UploadDocumentService } from './UploadDocumentService'

const backend = useBackend(undefined, { plain: true })

const form = { templateId: 't4', formId: 'new' }
test.each([
  ["a visitor's form", undefined, (file: File) => UploadDocumentService.addFormDocumentOnBrowser(form, file)],
  ['an event', 'mara', (file: File) => UploadDocumentService.addGroupEventDocumentOnBrowser('g1', file)],
])('nobody chooses the file for %s again because an answer was lost', async (_place, name, upload) => {
  // Without a name nobody signs in, as with a visitor.
  if (name) await backend.signInHere(name)
  await backend.cause('lose', { match: '/multipart' })
  const film = new File(['Harbour'], 'harbour.mp4', { type: 'video/mp4' }) // goes without a question
  // The record starts with an empty `galleryId`, so a filled one shows that the answer of the
  // server has arrived in it.
  expect((await upload(film).done)?.galleryId).toMatch(/\w/)
})

test.each([
  [521, 1],
  [503, 3],
])('a file that meets an answer %i goes out all the same, also when it comes %i times', async (status, times) => {
  await backend.signInHere('mara')
  // From the second refusal on, `upload` awaits `nextTry` before it sends again. Here that is over
  // at once, so three answers of 503 cost the test no waiting. After the first refusal the file
  // goes out again without it, as long as the server answers other requests.
  vi.spyOn(unfinishedUploads, 'nextTry').mockResolvedValue()
  await backend.cause('fail', { match: '/multipart', status, times })
  const film = new File(['Harbour'], 'harbour.mp4', { type: 'video/mp4' })
  expect((await UploadDocumentService.addGroupEventDocumentOnBrowser('g1', film).done)?.galleryId).toMatch(/\w/)
})
