import { BaseUrl } from '@/shell/config'
import { http } from '@/shell/http/http'
import { UserService } from '@/shell/session/UserService'
import type { Dated, Id } from '@/shell/records'
import type { DocumentMetadata, ServerDocument } from './DocumentMetadata'
import { getRefId } from './documentReference'
import { documentUrl, getChannelDocumentUrl, getDocumentUrl, getGroupDocumentUrl, uploadUrls } from './documentUrls'

interface Answer<T = ServerDocument> {
  documentMetadata: T
}

/** The documents of a post by their kind, and how many there are of each. */
export interface ArticleDocuments {
  images: Answer[]
  videos: Answer[]
  documents: Answer[]
  totalImages: number
  totalVideos: number
  totalDocs: number
}

const get = async <T>(address: string) => (await http.get<T>(address)).data
const put = async <T>(address: string, body: unknown) => (await http.put<T>(address, body)).data
const query = (name: string, value?: string) => (value ? `?${name}=${encodeURIComponent(value)}` : '')
const metadata = async (address: string) => (await get<Answer>(address)).documentMetadata
const change = async (address: string, body: unknown) => (await put<Answer>(address, body)).documentMetadata

async function getDocument(document: DocumentMetadata, forPublicArea = false) {
  const { galleryId, type = '', mimeType = '' } = document
  const address = getDocumentUrl(getRefId(document), galleryId, type, true, true, forPublicArea)
  if (!address) throw new Error(`There are no documents of the type ${type}`)
  const zvTakesPage = mimeType.startsWith('text/html')
  return (await http.get<ArrayBuffer>(address, { responseType: 'arraybuffer', zvTakesPage })).data
}

const articleDocuments =
  (suffix: string[]) =>
  async (
    channelId: Id,
    galleryIds: Id[],
    fetchLimitImages: number,
    fetchLimitVideos: number,
    fetchLimitDocuments: number,
  ) => {
    const address = documentUrl('channel', channelId, 'article', 'gallery', 'priority', 'metadata', ...suffix)
    const wanted = { galleryIds, fetchLimitImages, fetchLimitVideos, fetchLimitDocuments }
    return put<ArticleDocuments>(address, wanted)
  }

/** The document service's calls and addresses. */
export const DocumentDataService = {
  getDocumentUrl,
  getChannelDocumentUrl,
  ...uploadUrls,

  /** The bytes of the whole file. */
  getDocument,
  updateDocument: (
    groupId: Id,
    galleryId: Id,
    name: string,
    {
      lastModified,
      ...meta
    }: Dated & Pick<ServerDocument, 'important' | 'comment' | 'dueDate' | 'reminders' | 'active'>,
  ) => change(getGroupDocumentUrl(groupId, galleryId), { name, meta, lastModified }),
  deleteDocument: (groupId: Id, galleryId: Id) =>
    http.put(documentUrl('group', groupId, 'gallery', galleryId, 'user', UserService.getUserId() ?? ''), {
      markedAsTrash: true,
    }),
  putDocumentOfAnotherUserAsReadOrUnread: (groupId: Id, galleryId: Id, userId: Id, read: boolean) =>
    change(documentUrl('group', groupId, 'gallery', galleryId, 'read'), { userId, read }),
  setActiveStateOfDocument: (groupId: Id, galleryId: Id, enabled: boolean) =>
    change(documentUrl('group', groupId, 'gallery', galleryId, 'active'), { enabled }),

  findGroupGalleryMetadata: async (groupId: Id) =>
    (await get<Partial<Answer<ServerDocument[]>>>(documentUrl('group', groupId, 'gallery', 'metadata')))
      .documentMetadata,
  /** What has changed since the mark that the last answer gave; without one everything. */
  loadDocumentsSinceLastUpdate: (lastUpdate?: string) =>
    get<Partial<Answer<ServerDocument[]>> & { lastUpdate?: string }>(
      documentUrl('user', UserService.getUserId() ?? '') + query('lastUpdate', lastUpdate),
    ),
  async findMetadataForEventDocument(groupId: Id, galleryId: Id) {
    if (!groupId) throw new Error('DocumentDataService: Group id is not set')
    return metadata(documentUrl('group', groupId, 'gallery', galleryId, 'event', 'metadata'))
  },
  findMetadataForFormDocument: (templateId: Id, formId: Id, itemId: Id, galleryId: Id) =>
    metadata(documentUrl('template', templateId, 'form', formId, 'item', itemId, 'gallery', galleryId, 'metadata')),
  findMetadataForArticleDocument: (channelId: Id, galleryId: Id) =>
    metadata(`${getChannelDocumentUrl(channelId, galleryId)}/metadata`),
  findMetadataForArticleDocumentsWithLimit: articleDocuments([]),
  findMetadataForArticleDocumentsForPublicAreaWithLimit: articleDocuments(['public']),

  /** Every document that the user can see, wherever it was posted. */
  loadAllUserDocuments: () => get<ServerDocument[]>(`${BaseUrl.content}search/document`),
  /** Those that the user still has to open. */
  loadImportantUnreadDocuments: () => get<ServerDocument[]>(`${BaseUrl.content}search/document/important/unread`),
}
