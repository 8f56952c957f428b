import { reactive, toRaw } from 'vue'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { sameSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { subjects } from '@/shell/subjects'
import { isSwitchedOff } from '@/tenant/inUse'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { Id } from '@/shell/records'
import { attachProfiles, enrichDocument } from './documentDisplay'
import { DocumentDataService, type ArticleDocuments } from './DocumentDataService'
import type { DocumentMetadata, ServerDocument } from './DocumentMetadata'
import { documentStore } from './documentStore'

/** All documents of a post, by their kind and in the order of its ids. */
export interface ArticleDocumentSelection {
  documentMetaDataImages?: DocumentMetadata[]
  documentMetaDataVideos?: DocumentMetadata[]
  documentMetaDataDocuments: DocumentMetadata[]
}

const SIGNED_OUT = 'already_signed_out'
const ALL = 999

/** Prepares a record that another service has loaded. Visitors get no names. */
function enrichDocumentData(document: DocumentMetadata, loadProfiles = false, forPublicArea = false): DocumentMetadata {
  const live = reactive(document)
  enrichDocument(live, forPublicArea)
  if (loadProfiles && !forPublicArea) attachProfiles([live])
  return live
}

/** Never fails: who shows the document gets a placeholder that offers another try. */
async function loadOne(
  request: () => Promise<ServerDocument>,
  placeholder: Partial<DocumentMetadata> & { galleryId: Id },
  name: string,
) {
  try {
    return enrichDocumentData(await request(), true)
  } catch (error) {
    reportFailure(error, `DocumentCacheService, ${name}`)
    return reactive<DocumentMetadata>({ ...placeholder, loadingDocumentError: true })
  }
}

const findMetadataForEventDocument = (groupId: Id, galleryId: Id) =>
  loadOne(
    () => DocumentDataService.findMetadataForEventDocument(groupId, galleryId),
    { groupId, galleryId, type: 'event' },
    `event document: Error loading metadata for galleryId ${galleryId}`,
  )

async function findMetadataForFormDocument(templateId: Id, formId: Id, itemId: Id, galleryId: Id) {
  if (!UserService.signedIn()) return SIGNED_OUT
  return loadOne(
    () => DocumentDataService.findMetadataForFormDocument(templateId, formId, itemId, galleryId),
    { templateId, formId, itemId, galleryId, type: 'form' },
    `form document: Error loading metadata for galleryId ${galleryId}, templateId ${templateId}, formId ${formId} and itemId ${itemId}`,
  )
}

const articlePlaceholder = (channelId: Id, galleryId: Id) => ({ channelId, galleryId, type: 'article' as const })

async function findMetadataForArticleDocument(channelId: Id, galleryId: Id) {
  if (!UserService.signedIn()) return SIGNED_OUT
  return loadOne(
    () => DocumentDataService.findMetadataForArticleDocument(channelId, galleryId),
    articlePlaceholder(channelId, galleryId),
    `article document: Error loading metadata for galleryId ${galleryId} and channelId ${channelId}`,
  )
}

/** The record of a post's or event's document as the server has it now; nothing of others, or when it can't be loaded. */
async function loadNewest({ type, firstLevelKey, channelId, groupId, galleryId }: DocumentMetadata) {
  if (type !== 'article' && type !== 'event') return undefined
  const loaded =
    type === 'article'
      ? await findMetadataForArticleDocument((firstLevelKey || channelId)!, galleryId)
      : await findMetadataForEventDocument((firstLevelKey || groupId)!, galleryId)
  return typeof loaded === 'string' || loaded.loadingDocumentError ? undefined : loaded
}

async function loadArticleDocuments(
  channelId: Id,
  galleryIds: Id[],
  forPublicArea: boolean,
): Promise<ArticleDocumentSelection> {
  if (!galleryIds.length)
    return { documentMetaDataImages: [], documentMetaDataVideos: [], documentMetaDataDocuments: [] }
  const request = forPublicArea
    ? DocumentDataService.findMetadataForArticleDocumentsForPublicAreaWithLimit
    : DocumentDataService.findMetadataForArticleDocumentsWithLimit
  const placeOf = ({ galleryId }: DocumentMetadata) => galleryIds.indexOf(galleryId)
  const enrich = (list: ArticleDocuments['images']) =>
    list
      .map(({ documentMetadata }) => enrichDocumentData(documentMetadata, true, forPublicArea))
      .sort((a, b) => placeOf(a) - placeOf(b))
  try {
    const { images, videos, documents } = await request(channelId, galleryIds, ALL, ALL, ALL)
    return {
      documentMetaDataImages: enrich(images),
      documentMetaDataVideos: enrich(videos),
      documentMetaDataDocuments: enrich(documents),
    }
  } catch (error) {
    const ids = JSON.stringify(galleryIds, undefined, 2)
    const where = `galleryIds ${ids} and channelId ${channelId}`
    reportFailure(error, `DocumentCacheService, article documents: Error loading metadata for ${where}`)
    return { documentMetaDataDocuments: [{ ...articlePlaceholder(channelId, ''), loadingDocumentError: true }] }
  }
}

/** Whether the organisation uses what the document belongs to. */
export function isOfPartInUse({ type, groupId, firstLevelKey = groupId }: ServerDocument) {
  if (type === 'dispatch_mapping') return !isSwitchedOff('dispatch')
  if (type === 'article') return !isSwitchedOff('channels')
  if (type === 'form' || type === 'campaign' || type === 'survey') return !isSwitchedOff(`${type}s`)
  return !subjects.group?.isOff(firstLevelKey ?? '')
}

/**
 * Prepares the answers of the searches. What concerns the reading comes in a record of its own there, and stays for who
 * looks there.
 */
const found = (documents: ServerDocument[]) =>
  documents.filter(isOfPartInUse).map((document, index) => {
    const { meta } = document
    return enrichDocumentData({ ...document, ...(meta && { ...meta, active: meta.active ?? true }), index })
  })

/** Important documents that the user hasn't opened, as far as the app knows before the server answers. */
function getImportantUnreadDocuments(): DocumentMetadata[] {
  const isUnread = ({ currentUserRead }: DocumentMetadata) => !currentUserRead
  const { importantUnread } = documentStore.state()
  if (!importantUnread)
    return Object.values(documentStore.map())
      .flat()
      .filter((document) => document.important && document.active && !document.fileAlreadyDeleted && isUnread(document))
  const newest = (document: ServerDocument) => documentStore.find(document.groupId, document.galleryId) ?? document
  return found(toRaw(importantUnread).filter((document) => isUnread(newest(document))))
}

async function loadImportantUnreadDocuments() {
  try {
    const documents = await sameSession(DocumentDataService.loadImportantUnreadDocuments())
    documentStore.setImportantUnread(documents)
    return found(documents)
  } catch (error) {
    zvRemoteLogger.error('DocumentCacheService: Error loading important unread documents', error)
    throw error
  }
}

async function loadAllUserDocuments() {
  try {
    return found(await DocumentDataService.loadAllUserDocuments())
  } catch (error) {
    reportFailure(error, 'DocumentCacheService, Error loading all documents for current user.')
    throw error
  }
}

/** Records that aren't kept: of events, forms and posts, and those that a search finds. */
export const documentLookup = {
  enrichDocumentData,
  findMetadataForEventDocument,
  findMetadataForFormDocument,
  findMetadataForArticleDocument,
  loadNewest,
  findMetadataForArticleDocumentsWithLimit: async (channelId: Id, galleryIds: Id[]) =>
    UserService.signedIn() ? loadArticleDocuments(channelId, galleryIds, false) : SIGNED_OUT,
  findMetadataForArticleDocumentsForPublicAreaWithLimit: (channelId: Id, galleryIds: Id[]) =>
    loadArticleDocuments(channelId, galleryIds, true),
  getImportantUnreadDocuments,
  loadImportantUnreadDocuments,
  loadAllUserDocuments,
}
