/*
 * Sends the document calls to the server and unwraps most answers. The small helpers build a query
 * or take documentMetadata out of an answer, and the calls below combine them with the addresses
 * from documentUrls. Nothing is cached or caught here, so a failed request reaches the caller as a
 * rejected promise.
 */
import { BaseUrl } from '@/shell/config'
import { get, put } from '@/shell/http/answers'
import { http } from '@/shell/http/http'
import { UserService } from '@/shell/session/UserService'
import type { Dated, Id } from '@/shell/records'
import type { DocumentMetadata, ServerDocument } from './DocumentMetadata'
import { getRefId } from './documentReference'
import {
  documentUrl,
  getChannelDocumentUrl,
  getDocumentUrl,
  getGroupDocumentUrl,
  storedAt,
  uploadUrls,
} from './documentUrls'

interface Answer<T = ServerDocument> {
  documentMetadata: T
}

/**
 * Leaves the parameter out when there is no value. A value is encoded, because a bare plus, as in
 * 2026-01-01T00:00+01:00, could be read as a space.
 */
const query = (name: string, value?: string) => (value ? `?${name}=${encodeURIComponent(value)}` : '')
const metadata = async (address: string) => (await get<Answer>(address)).documentMetadata
const change = async (address: string, body: unknown) => (await put<Answer>(address, body)).documentMetadata

/**
 * Being async, it turns an unknown type into a rejection rather than a direct throw, so a caller
 * such as renamedAmong handles it like a failed request.
 */
async function getDocument(document: DocumentMetadata, forPublicArea = false) {
  const { galleryId, type = '', mimeType = '' } = document
  const address = getDocumentUrl(getRefId(document), galleryId, type, true, true, forPublicArea)
  if (!address) throw new Error(`There are no documents of the type ${type}`)
  // Also true for a type with a parameter, such as text/html; charset=utf-8, and false when the
  // type is missing.
  const zvTakesPage = mimeType.startsWith('text/html')
  return get<ArrayBuffer>(address, { responseType: 'arraybuffer', zvTakesPage })
}

/** More than a post has. */
const ALL = 999

/** The documents of a post: pictures, then videos, then the others. */
async function findDocumentsOfPost(channelId: Id, galleryIds: Id[], forPublicArea: boolean) {
  const place = documentUrl('channel', channelId, 'article', 'gallery', 'priority', 'metadata')
  const limits = { fetchLimitImages: ALL, fetchLimitVideos: ALL, fetchLimitDocuments: ALL }
  type Kinds = Record<'images' | 'videos' | 'documents', Answer[]>
  const { images, videos, documents } = await put<Kinds>(place + (forPublicArea ? '/public' : ''), {
    galleryIds,
    ...limits,
  })
  // Two pictures, no video and one other file give [[a, b], [], [c]]: an empty kind keeps its
  // place.
  return [images, videos, documents].map((kind) => kind.map(({ documentMetadata }) => documentMetadata))
}

/** The document service's calls and addresses. */
export const DocumentDataService = {
  getDocumentUrl,
  getChannelDocumentUrl,
  ...uploadUrls,

  /** The bytes of the whole file. */
  getDocument,
  // lastModified is split off because it goes beside meta in the body, not into it.
  updateDocument: (
    groupId: Id,
    galleryId: Id,
    name: string,
    {
      lastModified,
      ...meta
    }: Dated & Pick<ServerDocument, 'important' | 'comment' | 'dueDate' | 'reminders' | 'active'>,
  ) => change(getGroupDocumentUrl(groupId, galleryId), { name, meta, lastModified }),
  // Deletes by marking the file as trash, with the user's id in the address; unlike the changes
  // above, the answer is handed on as it is.
  deleteDocument: (groupId: Id, galleryId: Id) =>
    http.put(documentUrl('group', groupId, 'gallery', galleryId, 'user', UserService.getUserId() ?? ''), {
      markedAsTrash: true,
    }),
  putDocumentOfAnotherUserAsReadOrUnread: (groupId: Id, galleryId: Id, userId: Id, read: boolean) =>
    change(documentUrl('group', groupId, 'gallery', galleryId, 'read'), { userId, read }),
  setActiveStateOfDocument: (groupId: Id, galleryId: Id, enabled: boolean) =>
    change(documentUrl('group', groupId, 'gallery', galleryId, 'active'), { enabled }),

  // Can give undefined, since the answer may lack documentMetadata.
  findGroupGalleryMetadata: async (groupId: Id) =>
    (await get<Partial<Answer<ServerDocument[]>>>(documentUrl('group', groupId, 'gallery', 'metadata')))
      .documentMetadata,
  /** What has changed since the mark that the last answer gave; without one everything. */
  loadDocumentsSinceLastUpdate: (lastUpdate?: string) =>
    get<Partial<Answer<ServerDocument[]>> & { lastUpdate?: string }>(
      documentUrl('user', UserService.getUserId() ?? '') + query('lastUpdate', lastUpdate),
    ),
  /** The record of a document that belongs to an event, post or form. */
  findMetadata: (document: DocumentMetadata) =>
    metadata(`${storedAt(getRefId(document), document.galleryId, document.type!)}/metadata`),
  findDocumentsOfPost,

  /** Every document that the user can see, wherever it was posted. */
  loadAllUserDocuments: () => get<ServerDocument[]>(`${BaseUrl.content}search/document`),
  /** Those that the user still has to open. */
  loadImportantUnreadDocuments: () => get<ServerDocument[]>(`${BaseUrl.content}search/document/important/unread`),
}
