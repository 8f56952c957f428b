// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { expect, test } from 'vitest'
import { UploadDocumentService } from './UploadDocumentService'

const backend = useBackend(undefined, { plain: true })

const form = { templateId: 't4', formId: 'new' }
test.each([
  ["a visitor's form", undefined, (file: File) => UploadDocumentService.addFormDocumentOnBrowser(form, file)],
  ['an event', 'mara', (file: File) => UploadDocumentService.addGroupEventDocumentOnBrowser('g1', file)],
])('nobody chooses the file for %s again because an answer was lost', async (_place, name, upload) => {
  if (name) await backend.signInHere(name)
  await backend.cause('lose', { match: '/multipart' })
  const film = new File(['Harbour'], 'harbour.mp4', { type: 'video/mp4' }) // goes without a question
  expect((await upload(film).done)?.galleryId).toMatch(/\w/)
})

test('a file that meets the server in maintenance is sent again', async () => {
  await backend.signInHere('mara')
  await backend.cause('fail', { match: '/multipart', status: 521 })
  const film = new File(['Harbour'], 'harbour.mp4', { type: 'video/mp4' })
  expect((await UploadDocumentService.addGroupEventDocumentOnBrowser('g1', film).done)?.galleryId).toMatch(/\w/)
})
