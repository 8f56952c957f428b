/*
 * Checks the addresses that are built for stored files and for uploads, and the references that
 * records yield for them. The functions are taken off DocumentDataService and called without it,
 * so they have to work without `this`. Most cases need no user; the last test signs one in
 * halfway, and its expectations depend on that order.
 */
import { expect, test, vi } from 'vitest'
import { BaseUrl } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { authToken } from '@/shell/session/testToken'
import { UserService } from '@/shell/session/UserService'
import { DocumentDataService } from './DocumentDataService'
import type { DocumentRefId } from './DocumentMetadata'
import { getRefId } from './documentReference'

const { getDocumentUrl, getFormDocumentUploadUrl, getGroupMessageDocumentUploadUrl } = DocumentDataService
const form = { templateId: 'T', formId: 'F', itemId: 'I' }

// The columns are reference, type, isStreaming, isLarge, isPublic and the path expected behind the
// base address. 'Event' is matched without regard to case but keeps its capital in the path. The
// dispatch row sets both streaming and public, and neither shows in its address.
test.each<[DocumentRefId, string, boolean, boolean, boolean, string]>([
  ['G', '', false, false, false, 'group/G/gallery/D?size=410'],
  ['G', '', false, true, false, 'group/G/gallery/D'],
  ['G', 'event', true, false, false, 'group/G/gallery/D/event/stream?size=410'],
  ['G', 'Event', false, true, false, 'group/G/gallery/D/Event'],
  ['C', 'article', true, true, true, 'channel/C/article/gallery/D/stream/public'],
  [form, 'survey', false, true, false, 'template/T/form/F/item/I/gallery/D'],
  [{ templateId: 'T' }, 'form', false, true, true, 'template/T/gallery/D/public'],
  ['X', 'dispatch_mapping', true, true, true, 'dispatch/document/D'],
  ['../user?', '', false, true, false, 'group/..%2Fuser%3F/gallery/D'],
])('%o of type "%s"', (refId, type, isStreaming, isLarge, isPublic, path) => {
  expect(getDocumentUrl(refId, 'D', type, isStreaming, isLarge, isPublic)).toBe(BaseUrl.document + path)
})

test('references that lead nowhere', () => {
  const log = vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  // Plain objects inherit a member called 'toString', so a lookup by type in one would find
  // something. Such a type has to end as undefined with one log entry, while missing ids throw.
  expect(getDocumentUrl('G', 'D', 'toString')).toBeUndefined()
  expect(log).toHaveBeenCalledTimes(1)
  expect(() => getDocumentUrl('G', '', '')).toThrow('Gallery id is null')
  expect(() => getDocumentUrl({}, 'D', 'form')).toThrow('Template id is not set')
  expect(() => getRefId({ galleryId: 'D' })).toThrow('Unknown document')
  expect(() => getGroupMessageDocumentUploadUrl('')).toThrow('Nothing to upload to')
})

test('what a document belongs to, in both forms of the answers', () => {
  const keys = { galleryId: 'D', firstLevelKey: 'T', secondLevelKey: 'F', thirdLevelKey: 'I' }
  expect(getRefId({ ...keys, type: 'campaign' })).toEqual(form)
  // The keys are the same as in the line above: the type alone decides between an object and the
  // bare first key.
  expect(getRefId({ ...keys, type: 'article' })).toBe('T')
  expect(getRefId({ galleryId: 'D', ...form })).toEqual(form)
  expect(getRefId({ galleryId: 'D', channelId: 'C' })).toBe('C')
})

test('visitors upload to public addresses', () => {
  // Nobody is signed in yet, which adds '/public'. After signIn that ending is gone, and a
  // reference without a form names the user instead.
  expect(getFormDocumentUploadUrl(form)).toBe(`${BaseUrl.document}template/T/form/F/item/I/multipart/public`)
  UserService.signIn(authToken({ id: 'u1' }))
  expect(getFormDocumentUploadUrl({ templateId: 'T' })).toBe(`${BaseUrl.document}template/T/user/u1/multipart`)
})
