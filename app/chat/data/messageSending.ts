import { toRaw } from 'vue'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import type { FileInfo } from '@/document/data/MimeTypeService'
import { ZvFileSystemService } from '@/document/data/ZvFileSystemService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { Id } from '@/shell/records'
import { UploadService } from '@/document/upload/UploadService'
import { BaseUrl } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { watchSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { MessagesDataService, type NewMessage } from '@/group/data/MessagesDataService'
import type { ChatMessage } from '@/group/Group'
import type { GroupWrapper } from '@/group/GroupWrapper'
import type { CachedMessage, MessageDocument } from './CachedMessage'
import { messageDisplay } from './messageDisplay'
import { drawNumber, isUnconfirmed, TEMPORARY_ID } from './messageRules'
import { live, messageStore } from './messageStore'
import { ownMessages } from './ownMessages'
import { unsentMessages } from './unsentMessages'

const RESEND_AFTER = 1000
/** A request that hangs holds up the next messages for so long. */
const LONGEST_TURN = 3000
const MAX_MB = 50

/** The end of the last request of each chat: messages must arrive in the order in which they were written. */
const turns = new Map<Id, Promise<void>>()

async function inTurn<T>(groupId: Id, send: () => Promise<T>): Promise<T> {
  const before = turns.get(groupId)
  let end = () => {}
  const turn = new Promise<void>((resolve) => (end = resolve))
  turns.set(groupId, turn)
  await before
  const timer = setTimeout(end, LONGEST_TURN)
  try {
    return await send()
  } finally {
    clearTimeout(timer)
    end()
    if (turns.get(groupId) === turn) turns.delete(groupId)
  }
}

function activeGroup(): GroupWrapper {
  const groupWrapper = messageStore.active()
  if (!groupWrapper) throw new Error('MessagesCacheService: No group is open')
  return groupWrapper
}

function createMessage(groupId: Id, fields: Pick<CachedMessage, 'messageType' | 'content'> & Partial<CachedMessage>) {
  const list = messageStore.listOf(groupId)
  const userId = UserService.getUserId()
  const cmId = drawNumber(list, userId)
  const message: CachedMessage = {
    id: TEMPORARY_ID + cmId,
    cmId,
    userId: userId ?? '',
    systemMessage: false,
    // Clocks differ, and a new message belongs to the end.
    creationDate: Math.max(Date.now(), list.at(-1)?.creationDate ?? 0),
    ...fields,
  }
  return message
}

function add(groupWrapper: GroupWrapper, message: CachedMessage) {
  const groupId = groupWrapper.group.id
  message.selfSubmitted = true
  ownMessages.enter(message, 'SENDING')
  unsentMessages.add(groupId, message)
  messageStore.ensureEntry(groupId)
  const others = messageStore.listOf(groupId).filter((other) => other !== message)
  messageStore.setList(groupId, [...others, message])
  messageDisplay.initMessage(groupId, message)
  appEvents.send('update:new-message-entry', { groupWrapper })
}

/**
 * Shows the message at once and sends it. Resolves when the server has answered, also when it has refused. Who writes for
 * a while names the group: another one can be open by the end.
 */
function sendTextMessage(
  content: string,
  quotedMessage?: CachedMessage,
  attachments: DocumentMetadata[] = [],
  groupWrapper = activeGroup(),
): Promise<CachedMessage> {
  const groupId = groupWrapper.group.id
  const idsOf = (isImage: boolean) =>
    attachments.filter((file) => Boolean(file.isImage) === isImage).map(({ galleryId }) => galleryId)
  const message = createMessage(groupId, {
    messageType: 'TEXT',
    content,
    imageEmbeddedGalleryIds: idsOf(true),
    documentEmbeddedGalleryIds: idsOf(false),
    quote: quotedMessage && quoteOf(quotedMessage),
    addedDocuments: attachments.length ? attachments.map((file) => toRaw(file)) : undefined,
  })
  add(groupWrapper, message)
  return post(groupId, message)
}

const quoteOf = ({
  id,
  userId,
  content,
  messageType,
  documentEmbeddedGalleryIds = [],
  imageEmbeddedGalleryIds = [],
}: CachedMessage) => ({ id, userId, content, messageType, documentEmbeddedGalleryIds, imageEmbeddedGalleryIds })

/** The group is the one in which the message was written, whatever is open by now. */
async function post(groupId: Id, message: CachedMessage): Promise<CachedMessage> {
  const isOver = watchSession()
  try {
    const answer = await inTurn(groupId, async () => (isOver() ? undefined : create(groupId, message, isOver)))
    if (answer && !isOver()) ownMessages.confirm(groupId, message, answer, 'SENT')
  } catch {
    // The echo can come although the answer is lost.
    if (!isOver() && isUnconfirmed(message)) ownMessages.enter(message, 'ERROR')
  }
  return message
}

/** What fails for the first time is sent again by itself. The user hears of the second failure, or of a known cause. */
async function create(groupId: Id, message: CachedMessage, isOver: () => boolean): Promise<ChatMessage | undefined> {
  try {
    return await MessagesDataService.create(groupId, message as NewMessage)
  } catch (error) {
    if (isOver() || !isUnconfirmed(message) || ServerErrorService.handleError(error)) throw error
    const retry = Boolean(message.retry)
    zvRemoteLogger.error(`MessagesCacheService: Save new message: An error occurred (retry: ${retry})`, error)
    if (retry) {
      zvRemoteLogger.error('MessagesCacheService: Error saving new message')
      throw error
    }
  }
  live(message).retry = true
  await new Promise((resolve) => setTimeout(resolve, RESEND_AFTER))
  return isOver() || !isUnconfirmed(message) ? undefined : create(groupId, message, isOver)
}

/**
 * Sends a file as a message: an important one (a PDF file made here) or a recording. `file` is the file itself or, on
 * devices, its path.
 */
async function sendDocumentMessage(
  fileInfo: FileInfo,
  file: File | string,
  _uploadSource: unknown,
  important: boolean,
  voice: boolean,
  groupWrapper = activeGroup(),
) {
  const groupId = groupWrapper.group.id
  const isPath = typeof file === 'string'
  const contentSize = isPath ? await ZvFileSystemService.getFileSize(file) : file.size
  const sizeInMb = contentSize / 1024 / 1024
  if (sizeInMb > MAX_MB) return tellTooLarge(sizeInMb)

  const { mimeType, fileType, category, filename, filenameWithoutExtension } = fileInfo
  const message = createMessage(groupId, {
    messageType: voice ? 'VOICE' : 'DOCUMENT',
    content: '',
    voiceUrl: voice && isPath ? file : undefined,
    messageDocumentMetaData: {
      documentMetaDataFromServer: false,
      mimeType,
      fileType,
      category,
      filename,
      filenameWithoutExtension,
      contentSize,
      active: true,
      important,
      message: important,
      voice,
      ...(isPath ? { url: file } : { filepath: file.name }),
    },
  })
  if (!isPath) ownMessages.holdFile(message, file)
  add(groupWrapper, message)
  await upload(groupId, message)
}

function tellTooLarge(sizeInMb: number) {
  const sizes = { max_mb_allowed: MAX_MB, file_size_in_mb: sizeInMb.toFixed(2) }
  void NotificationFactory.error(
    t('documents.notification.body.file_greater_than_allowed', sizes),
    t('documents.notification.title.file_greater_than_allowed'),
  )
}

async function upload(groupId: Id, message: CachedMessage) {
  const isOver = watchSession()
  const path = ['group', groupId, 'user', message.userId, 'cm', String(message.cmId), 'document']
  const url = BaseUrl.message + path.map(encodeURIComponent).join('/')
  const record = toRaw(message.messageDocumentMetaData) as MessageDocument
  try {
    const options = { hideError: true }
    const file = ownMessages.fileOf(message)
    if (file) await UploadService.uploadDocumentOnBrowser(url, file, record, options)
    else await UploadService.uploadDocumentOnDevice(url, record.url!, record, options)
  } catch (error) {
    if (isOver() || !isUnconfirmed(message)) return
    zvRemoteLogger.error('MessagesCacheService: Error uploading the file of a message', error)
    return ownMessages.enter(message, 'ERROR')
  }
  if (isOver() || !isUnconfirmed(message)) return
  // The server's id comes with the echo.
  ownMessages.enter(message, 'SENT')
  ownMessages.tellSent(groupId, message)
}

/** False when the file of the message is gone, since the page was reloaded: it can only be deleted. */
const canBeSentAgain = (message: CachedMessage) =>
  message.messageType === 'TEXT' || Boolean(ownMessages.fileOf(message) ?? message.messageDocumentMetaData?.url)

async function retrySendMessage(wanted: CachedMessage) {
  const message = toRaw(wanted)
  const groupId = unsentMessages.groupOf(message)
  if (!groupId || message.state?.state !== 'error') return
  ownMessages.enter(message, 'SENDING')
  if (message.messageType === 'TEXT') await post(groupId, message)
  else await upload(groupId, message)
}

/** Sends what the user writes. */
export const messageSending = { sendTextMessage, sendDocumentMessage, retrySendMessage, canBeSentAgain }
