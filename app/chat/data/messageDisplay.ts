/** What is shown of a message beside its text. */
import { toRaw } from 'vue'
import { DocumentDataService } from '@/document/data/DocumentDataService'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import { ZvFileCacheService } from '@/document/data/ZvFileCacheService'
import type { Id } from '@/shell/records'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { AppEvents } from '@/shell/events'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { CachedMessage, CachedQuote } from './CachedMessage'
import * as deletedMessages from './deletedMessages'
import { isUnconfirmed } from './messageRules'
import * as messageStore from './messageStore'
import { live } from './messageStore'

type Shown = CachedMessage | CachedQuote

const find = (groupId: Id, galleryId: Id) => toRaw(ZvDocumentCacheService.findDocument(groupId, galleryId))

/** What shows without a part that couldn't be loaded; one that is gone doesn't count. */
const incomplete = new WeakSet<Shown>()

function fail(message: Shown, error: unknown, what: string) {
  if (!ServerErrorService.notFound(error)) incomplete.add(toRaw(message))
  reportFailure(error, `MessagesCacheService: Error loading ${what}`)
}

/** The line can be back: loads what has failed, and nothing else. */
export function complete(groupId: Id, messages: readonly CachedMessage[]) {
  for (const shown of messages.flatMap((message) => (message.quote ? [message, message.quote] : [message])))
    if (incomplete.delete(toRaw(shown))) initMessage(groupId, shown)
}

/** Some back ends write `null` for what a message lacks. */
function dropNulls(message: Partial<Record<string, unknown>>) {
  for (const [name, value] of Object.entries(message)) if (value === null) delete message[name]
}

/** Fills in what is shown of a message and of its quote; parts of it follow when other caches have them. */
export function initMessage(groupId: Id, message: Shown) {
  if (!groupId)
    throw new Error(`MessagesCacheService: groupId is not set, message ${JSON.stringify(message, undefined, 2)}`)
  dropNulls(toRaw(message) as object)
  const record = live(message)
  // An own file that isn't sent yet is shown from what we know of it.
  if (message.messageType === 'TEXT')
    void showAttachments(groupId, record).then((isComplete) => tellMissing(record, isComplete))
  else if (!isUnconfirmed(message)) showFile(groupId, record)
  void showAuthor(message)
  if (!('quote' in message) || !message.quote) return
  deletedMessages.emptyQuoteOf(message)
  initMessage(groupId, message.quote)
}

function showFile(groupId: Id, message: Shown) {
  const { id, messageType, content } = message
  if (messageType === 'DOCUMENT') void showDocument(groupId, message)
  if (messageType === 'IMAGE') {
    ZvFileCacheService.getGalleryPreviewUrl(groupId, content).then(
      (url) => (message.imageUrl = url),
      (error) => fail(message, error, `the picture ${content}`),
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
  if (!user || typeof user === 'string') return
  if (user.userLoadingError) incomplete.add(toRaw(message))
  live(message).smallProfile = user.smallProfile
}

/**
 * Shows the files of a message. False when the list of documents couldn't be loaded: what it lacks otherwise was
 * deleted.
 */
async function showAttachments(groupId: Id, message: Shown, isListLoaded = false): Promise<boolean> {
  const { documentEmbeddedGalleryIds: documentIds = [], imageEmbeddedGalleryIds: imageIds = [] } = message
  if (!documentIds.length && !imageIds.length) return true
  await new Promise((resolve) => setTimeout(resolve))
  const previous = message.addedDocuments
  const documents = documentIds.flatMap((id) => {
    const document =
      find(groupId, id) ?? (isListLoaded ? undefined : previous?.find(({ galleryId }) => galleryId === id))
    return document ? [toRaw(document)] : []
  })
  // Pictures that show already stay: they would flicker.
  const pictures = previous?.filter(({ galleryId }) => imageIds.includes(galleryId)) ?? []
  const waiting = previous?.filter(({ galleryId }) => ![...documentIds, ...imageIds].includes(galleryId)) ?? []
  // As long as it isn't sent, its files are named as they were picked.
  const newest = (file: DocumentMetadata) => documents.find(({ galleryId }) => galleryId === file.galleryId) ?? file
  const files = isUnconfirmed(message) && previous ? previous.map(newest) : [...documents, ...pictures, ...waiting]
  showDocuments(message, files.map(toRaw))
  for (const galleryId of imageIds) void addImage(groupId, message, galleryId)
  const missing = documentIds.filter((id) => !find(groupId, id))
  // The group gets the files of a message when it is sent. Until then they are shown from what we know of them.
  if (!missing.length || isListLoaded || isUnconfirmed(message)) return true
  const load = (id: Id) => ZvDocumentCacheService.loadDocument(groupId, id)
  const loaded = await Promise.all(missing.map(load)).catch((error) => fail(message, error, 'documents'))
  return loaded ? showAttachments(groupId, message, true) : false
}

/** Says that files are missing, once the list of documents is there: until then they may still be on the way. */
function tellMissing(message: Shown, isComplete: boolean) {
  const { documentEmbeddedGalleryIds: ids, addedDocuments = [] } = message
  if (!ids?.length) return
  const isMissing = ids.some((id) => !addedDocuments.some(({ galleryId }) => galleryId === id))
  message.documentMetaDataAlreadyDeleted = isMissing && isComplete
  message.documentMetaDataCouldNotBeLoaded = isMissing && !isComplete
}

function showDocuments(message: Shown, documents: DocumentMetadata[]) {
  message.addedDocuments = documents
  messageStore.changed()
}

async function addImage(groupId: Id, message: Shown, galleryId: Id) {
  try {
    const imageUrl = await ZvFileCacheService.getGalleryPreviewUrl(groupId, galleryId)
    const added = toRaw(message.addedDocuments) ?? []
    if (!added.some((entry) => entry.galleryId === galleryId))
      message.addedDocuments = [...added, { galleryId, isImage: true, imageUrl }]
  } catch (error) {
    fail(message, error, `the picture ${galleryId}`)
  }
}

async function showDocument(groupId: Id, message: Shown) {
  const { content: galleryId } = message
  let couldNotBeLoaded = false
  const document =
    find(groupId, galleryId) ??
    (await ZvDocumentCacheService.loadDocument(groupId, galleryId).catch((error) => {
      couldNotBeLoaded = true
      fail(message, error, 'documents')
      return undefined
    }))
  if (document) message.messageDocumentMetaData = document
  message.documentMetaDataAlreadyDeleted = !document && !couldNotBeLoaded
  message.documentMetaDataCouldNotBeLoaded = couldNotBeLoaded
  messageStore.changed()
}

/** Messages share their records with the document cache, which may have got other objects since. */
export function documentsRefreshed(groups: AppEvents['documents:refreshed']) {
  const groupId = messageStore.activeId()
  if (!groupId || !groups.some((group) => group.groupId === groupId)) return
  const current = <T extends Partial<DocumentMetadata>>(document: T) =>
    toRaw(((document.galleryId && find(groupId, document.galleryId)) || document) as T)
  for (const message of messageStore.listOf(groupId).flatMap((line) => (line.quote ? [line, line.quote] : [line]))) {
    const { addedDocuments, messageDocumentMetaData: file } = message
    const isOld = [...(addedDocuments ?? []), ...(file ? [file] : [])].some((held) => current(held) !== toRaw(held))
    if (!isOld) continue
    if (addedDocuments) live(message).addedDocuments = addedDocuments.map(current)
    if (file) live(message).messageDocumentMetaData = current(file)
    messageStore.changed()
  }
}
