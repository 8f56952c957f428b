import { toRaw } from 'vue'
import { DocumentDataService } from '@/document/data/DocumentDataService'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { ZvFileCacheService } from '@/document/data/ZvFileCacheService'
import type { Id } from '@/shell/records'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { AppEvents } from '@/shell/events'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { CachedMessage, CachedQuote } from './CachedMessage'
import { messageDocuments } from './messageDocuments'
import { isUnconfirmed } from './messageRules'
import { live, messageStore } from './messageStore'

type Shown = CachedMessage | CachedQuote

/** Fills in what is shown of a message and of its quote; parts of it follow when other caches have them. */
function initMessage(groupId: Id, message: Shown) {
  if (!groupId)
    throw new Error(`MessagesCacheService: groupId is not set, message ${JSON.stringify(message, undefined, 2)}`)
  const record = live(message)
  // An own file that isn't sent yet is shown from what we know of it.
  if (message.messageType === 'TEXT') void showAttachments(groupId, record).then(() => tellMissing(record))
  else if (!isUnconfirmed(message)) showFile(groupId, record)
  void showAuthor(message)
  if ('quote' in message && message.quote) initMessage(groupId, message.quote)
}

function showFile(groupId: Id, message: Shown) {
  const { id, messageType, content } = message
  if (messageType === 'DOCUMENT') void showDocument(groupId, message)
  if (messageType === 'IMAGE') {
    ZvFileCacheService.getGalleryPreviewUrl(groupId, content).then(
      (url) => (message.imageUrl = url),
      (error) => reportFailure(error, `MessagesCacheService: Error loading the picture ${content}`),
    )
  }
  if (messageType !== 'VOICE') return
  if (content) message.voiceUrl = DocumentDataService.getDocumentUrl(groupId, content, '', true, false)
  else zvRemoteLogger.error(`MessagesCacheService: The voice message ${id} has no gallery id`)
}

async function showAuthor(message: Shown) {
  const isSystem = 'systemMessage' in message && message.systemMessage
  const userId = isSystem ? message.triggeringUserId : message.userId
  // Not enumerable, so that it isn't stored with each message.
  if (!Object.hasOwn(message, 'smallProfile'))
    Object.defineProperty(toRaw(message), 'smallProfile', { writable: true, configurable: true })
  const user = userId && (await UserCacheService.getUser(userId).catch(() => undefined)) // logged there
  if (user && typeof user !== 'string') live(message).smallProfile = user.smallProfile
}

async function showAttachments(groupId: Id, message: Shown, isSecondTry = false) {
  const { documentEmbeddedGalleryIds: documentIds = [], imageEmbeddedGalleryIds: imageIds = [] } = message
  if (!documentIds.length && !imageIds.length) return
  await new Promise((resolve) => setTimeout(resolve))
  const previous = message.addedDocuments
  const documents = documentIds.flatMap((id) => {
    const document = messageDocuments.find(groupId, id) ?? previous?.find(({ galleryId }) => galleryId === id)
    return document ? [toRaw(document)] : []
  })
  showDocuments(message, documents)
  for (const galleryId of imageIds) void addImage(groupId, message, galleryId)
  if (documents.length === documentIds.length || previous || isSecondTry) return
  const loaded = await messageDocuments
    .load(groupId)
    .catch((error) => reportFailure(error, 'MessagesCacheService: Error loading documents'))
  const found = loaded?.filter(({ galleryId }) => documentIds.includes(galleryId))
  if (!found?.length) return
  // The second pass takes them from here, also when they belong to a group that the document cache doesn't follow.
  message.addedDocuments = found.map((document) => ({ ...document }))
  await showAttachments(groupId, message, true)
}

/** Until then they may still be on the way. */
function tellMissing(message: Shown) {
  const { documentEmbeddedGalleryIds: ids, addedDocuments = [] } = message
  if (!ids?.length) return
  message.documentMetaDataCouldNotBeLoaded = ids.some((id) => !addedDocuments.some(({ galleryId }) => galleryId === id))
}

function showDocuments(message: Shown, documents: DocumentMetadata[]) {
  const images = message.imageEmbeddedGalleryIds?.length ?? 0
  const videos = documents.filter(({ category }) => category === 'video').length
  message.addedDocuments = documents
  message.messageDocumentImagesAndVideosCount = images + videos
  message.messageDocumentImagesCount = images
  message.messageDocumentVideosCount = videos
  messageStore.changed()
}

async function addImage(groupId: Id, message: Shown, galleryId: Id) {
  try {
    const imageUrl = await ZvFileCacheService.getGalleryPreviewUrl(groupId, galleryId)
    const added = toRaw(message.addedDocuments) ?? []
    if (!added.some((entry) => entry.galleryId === galleryId))
      message.addedDocuments = [...added, { galleryId, isImage: true, imageUrl }]
  } catch (error) {
    reportFailure(error, `MessagesCacheService: Error loading the picture ${galleryId}`)
  }
}

async function showDocument(groupId: Id, message: Shown) {
  const { content: galleryId } = message
  let couldNotBeLoaded = false
  const document =
    messageDocuments.find(groupId, galleryId) ??
    (await messageDocuments.load(groupId).then(
      (documents) => documents.find((record) => record.galleryId === galleryId),
      (error) => {
        couldNotBeLoaded = true
        reportFailure(error, 'MessagesCacheService: Error loading documents')
      },
    ))
  if (document) message.messageDocumentMetaData = { ...document, documentMetaDataFromServer: true }
  message.documentMetaDataAlreadyDeleted = !document && !couldNotBeLoaded
  message.documentMetaDataCouldNotBeLoaded = couldNotBeLoaded
  messageStore.changed()
}

const activeList = (groupId?: Id) =>
  groupId && groupId === messageStore.activeId() ? messageStore.listOf(groupId) : []

/** Marks a deleted file wherever the open chat shows it. */
function documentDeleted({ groupId, galleryId }: AppEvents['update:document-deleted']) {
  for (const message of activeList(groupId)) {
    const attached = message.addedDocuments?.findIndex((document) => document.galleryId === galleryId) ?? -1
    if (attached >= 0) live(message).addedDocuments![attached]!.fileAlreadyDeleted = true
    if (message.messageType === 'DOCUMENT' && message.content === galleryId)
      live(message).documentMetaDataAlreadyDeleted = true
  }
  messageStore.changed()
}

function documentUpdated({ type, refId }: AppEvents['update:document-updated']) {
  if (type) return
  for (const message of activeList(refId))
    if (message.messageType === 'DOCUMENT' || message.documentEmbeddedGalleryIds?.length) initMessage(refId!, message)
}

/** What is shown of a message beside its text. */
export const messageDisplay = { initMessage, documentDeleted, documentUpdated }
