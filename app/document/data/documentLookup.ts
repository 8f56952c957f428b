/** Records that aren't kept: of events, forms and posts, and those that a search finds. */
import { reactive, toRaw } from 'vue'
import { askTogether } from '@/shell/askTogether'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { sameSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { subjects } from '@/shell/subjects'
import { isSwitchedOff } from '@/tenant/inUse'
import { reportFailure, reporting } from '@/ui/modal/reportFailure'
import type { Id } from '@/shell/records'
import { attachProfiles, enrichDocument } from './documentDisplay'
import { DocumentDataService } from './DocumentDataService'
import type { DocumentMetadata, ServerDocument } from './DocumentMetadata'
import * as documentStore from './documentStore'

/** Prepares a record that another service has loaded. Visitors get no names. */
export function enrichDocumentData(
  document: DocumentMetadata,
  loadProfiles = false,
  forPublicArea = false,
): DocumentMetadata {
  const live = reactive(document)
  enrichDocument(live, forPublicArea)
  if (loadProfiles && !forPublicArea) attachProfiles([live])
  return live
}

/** The record of a document of an event, post or form. When it can't be loaded, a placeholder offers another try. */
export async function findMetadata(reference: DocumentMetadata) {
  try {
    return enrichDocumentData(await DocumentDataService.findMetadata(reference), true)
  } catch (error) {
    const { type, galleryId } = reference
    reportFailure(error, `DocumentCacheService, ${type} document: Error loading metadata for galleryId ${galleryId}`)
    return reactive<DocumentMetadata>({ ...reference, loadingDocumentError: true })
  }
}

/** The record of a post's or event's document as the server has it now; nothing of others, or when it can't be loaded. */
export async function loadNewest(document: DocumentMetadata) {
  const isOfPostOrEvent = document.type === 'article' || document.type === 'event'
  const loaded = isOfPostOrEvent && UserService.signedIn() && (await findMetadata(document))
  return loaded && !loaded.loadingDocumentError ? loaded : undefined
}

/** One for each channel. */
const lookups = new Map<string, (ids: Id[]) => ReturnType<typeof DocumentDataService.findDocumentsOfPost>>()
function findInChannel(channelId: Id, galleryIds: Id[], forPublicArea: boolean) {
  const key = `${channelId} ${forPublicArea}`
  const find = (ids: Id[]) => DocumentDataService.findDocumentsOfPost(channelId, ids, forPublicArea)
  const lookup = lookups.get(key) ?? askTogether(find)
  lookups.set(key, lookup)
  return lookup(galleryIds)
}

/** The documents of a post: pictures, then videos, then the others. Nothing when the user has left. */
export async function findDocumentsOfPost(channelId: Id, galleryIds: Id[], forPublicArea = false) {
  if (!forPublicArea && !UserService.signedIn()) return undefined
  if (!galleryIds.length) return []
  const placeOf = ({ galleryId }: DocumentMetadata) => galleryIds.indexOf(galleryId)
  try {
    const kinds = await findInChannel(channelId, galleryIds, forPublicArea)
    return kinds
      .flatMap((kind) => kind.filter((file) => placeOf(file) >= 0).sort((a, b) => placeOf(a) - placeOf(b)))
      .map((document) => enrichDocumentData(document, true, forPublicArea))
  } catch (error) {
    const where = `galleryIds ${galleryIds.join(', ')} and channelId ${channelId}`
    reportFailure(error, `DocumentCacheService, article documents: Error loading metadata for ${where}`)
    return [{ channelId, galleryId: '', type: 'article' as const, loadingDocumentError: true }]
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
export function getImportantUnreadDocuments(): DocumentMetadata[] {
  const isUnread = ({ currentUserRead }: DocumentMetadata) => !currentUserRead
  const { importantUnread } = documentStore.state()
  if (!importantUnread)
    return Object.values(documentStore.map())
      .flat()
      .filter((document) => document.important && document.active && !document.fileAlreadyDeleted && isUnread(document))
  const newest = (document: ServerDocument) => documentStore.find(document.groupId, document.galleryId) ?? document
  return found(toRaw(importantUnread).filter((document) => isUnread(newest(document))))
}

export async function loadImportantUnreadDocuments() {
  try {
    const documents = await sameSession(DocumentDataService.loadImportantUnreadDocuments())
    documentStore.setImportantUnread(documents)
    return found(documents)
  } catch (error) {
    zvRemoteLogger.error('DocumentCacheService: Error loading important unread documents', error)
    throw error
  }
}

export async function loadAllUserDocuments() {
  const request = DocumentDataService.loadAllUserDocuments()
  return found(await reporting(request, 'DocumentCacheService, Error loading all documents for current user.'))
}
