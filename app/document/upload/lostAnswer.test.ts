// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { expect, test } from 'vitest'
import { UploadDocumentService } from './UploadDocumentService'

const backend = useBackend(undefined, { plain: true })

test.each([
  ['an event', (file: File) => UploadDocumentService.addGroupEventDocumentOnBrowser('g1', file)],
  ['a post', (file: File) => UploadDocumentService.addChannelDocumentOnBrowser('c1', file, false)],
  ['a form', (file: File) => UploadDocumentService.addFormDocumentOnBrowser({ templateId: 't1' }, file)],
])('nobody chooses the file for %s again because an answer was lost', async (_place, upload) => {
  await backend.signInHere('mara')
  await backend.cause('lose', { match: '/multipart' })
  const film = new File(['Harbour'], 'harbour.mp4', { type: 'video/mp4' }) // goes without a question
  expect((await upload(film).done)?.galleryId).toMatch(/\w/)
})
