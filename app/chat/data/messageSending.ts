/** Sends what the user writes. */
import { toRaw } from 'vue'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import type { FileInfo } from '@/document/data/MimeTypeService'
import { MAX_MB_IN_CHATS } from '@/document/upload/documentUpload'
import * as keptFiles from '@/document/upload/keptFiles'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { Id } from '@/shell/records'
import { appEvents } from '@/shell/events'
import { serverClock } from '@/shell/http/serverClock'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { quoteOf } from '@/group/Group'
import type { GroupWrapper } from '@/group/GroupWrapper'
import type { CachedMessage } from './CachedMessage'
import * as messageDisplay from './messageDisplay'
import { drawNumber, isSame, isWaiting, TEMPORARY_ID } from './messageRules'
import { canBeSentAgain, embeddedIds } from './fileSending'
import * as messageLoading from './messageLoading'
import * as messageStore from './messageStore'
import * as ownMessages from './ownMessages'
import { lateMessages } from './lateMessages'
import { failedIn, sendWaiting, stillMeantIn, wait, want } from './orderedSending'
import * as patience from './patience'
import { unsentMessages } from './unsentMessages'

function activeGroup(): GroupWrapper {
  const groupWrapper = messageStore.active()
  if (!groupWrapper) throw new Error('MessagesCacheService: No group is open')
  return groupWrapper
}

function createMessage(groupId: Id, fields: Pick<CachedMessage, 'messageType' | 'content'> & Partial<CachedMessage>) {
  messageStore.ensureEntry(groupId)
  const list = messageStore.listOf(groupId)
  const userId = UserService.getUserId()
  const cmId = fields.cmId ?? drawNumber(list, userId)
  const message: CachedMessage = {
    id: TEMPORARY_ID + cmId,
    userId: userId ?? '',
    systemMessage: false,
    // Clocks differ, and waiting messages are sent in the order of their dates.
    creationDate: Math.max(serverClock.now(), (list.at(-1)?.creationDate ?? 0) + 1),
    ...fields,
    cmId,
  }
  return message
}

function add(groupWrapper: GroupWrapper, message: CachedMessage) {
  const groupId = groupWrapper.group.id
  stillMeantIn(groupId).forEach(wait)
  message.selfSubmitted = true
  ownMessages.enter(message, 'SENDING')
  unsentMessages.add(groupWrapper.group, message)
  messageStore.setList(groupId, [...messageStore.listOf(groupId), message])
  messageDisplay.initMessage(groupId, message)
  appEvents.send('update:new-message-entry', { groupWrapper })
}

/**
 * Shows the message at once and sends it. Resolves when the server has answered, also when it has refused. Who writes for
 * a while names the group: another one can be open by the end.
 */
export async function sendTextMessage(
  content: string,
  quotedMessage?: CachedMessage,
  attachments: DocumentMetadata[] = [],
  groupWrapper = activeGroup(),
  /** Of the draft, which another tab may be sending as well. */
  cmId?: string,
): Promise<CachedMessage> {
  const groupId = groupWrapper.group.id
  const own = { userId: UserService.getUserId() ?? '', cmId }
  const twin = messageStore.listOf(groupId).find((other) => cmId && isSame(other, own))
  if (twin && twin.content === content) return twin // another tab has sent the draft just now
  const message = createMessage(groupId, {
    messageType: 'TEXT',
    content,
    cmId: twin ? undefined : cmId,
    ...embeddedIds(attachments),
    quote: quotedMessage && quoteOf(quotedMessage),
    addedDocuments: attachments.length ? attachments.map((file) => toRaw(file)) : undefined,
  })
  add(groupWrapper, message)
  await sendWaiting(groupId)
  return message
}

/** Sends a file as a message: an important one (a PDF file made here) or a recording. It is kept when this returns. */
export async function sendDocumentMessage(
  fileInfo: FileInfo,
  file: File,
  important: boolean,
  voice: boolean,
  groupWrapper = activeGroup(),
) {
  const groupId = groupWrapper.group.id
  const sizeInMb = file.size / 1024 / 1024
  if (sizeInMb > MAX_MB_IN_CHATS) return tellTooLarge(sizeInMb)

  const { mimeType, fileType, category, filename, filenameWithoutExtension } = fileInfo
  const message = createMessage(groupId, {
    messageType: voice ? 'VOICE' : 'DOCUMENT',
    content: '',
    messageDocumentMetaData: {
      mimeType,
      fileType,
      category,
      filename,
      filenameWithoutExtension,
      contentSize: file.size,
      active: true,
      important,
      message: important,
      voice,
      filepath: file.name,
      keptAs: keptFiles.keep(file),
    },
  })
  add(groupWrapper, message)
  await sendWaiting(groupId)
}

function tellTooLarge(sizeInMb: number) {
  const digits = { minimumFractionDigits: 2, maximumFractionDigits: 2 }
  const size = sizeInMb.toLocaleString(ZvLanguageService.getLanguage(), digits)
  const sizes = { max_mb_allowed: MAX_MB_IN_CHATS, file_size_in_mb: size }
  void NotificationFactory.error(
    t('documents.notification.body.file_greater_than_allowed', sizes),
    t('documents.notification.title.file_greater_than_allowed'),
  )
}

/** Sends a failed message again, after all that failed before it in its chat. */
export async function retrySendMessage(wanted: CachedMessage) {
  const message = toRaw(wanted)
  const groupId = unsentMessages.groupOf(message)
  if (!groupId) return
  const failed = failedIn(groupId)
  const before = failed.slice(0, failed.indexOf(message)).filter(({ isRefused }) => !isRefused)
  for (const each of [...before, message]) want(each)
  await sendWaiting(groupId)
}

/**
 * Goes on with what the last run or the last session had no time for, and with what has found no server, before anybody has
 * to ask for it. The server can have a message already: only the answer can have been missing. Without a line, what has failed
 * waits for the next call, and what was on its way says that it has failed, too.
 */
export function goOn() {
  const hasLine = navigator.onLine !== false
  for (const groupId of unsentMessages.groups().keys()) {
    const failed = stillMeantIn(groupId).filter(unsentMessages.isOwn)
    if (hasLine && failed.some(({ isCutOff }) => isCutOff)) failed.forEach(wait)
    if (!unsentMessages.of(groupId).some(isWaiting)) continue
    void Promise.resolve(hasLine && messageLoading.upToDate(groupId)).then(() => {
      if (messageStore.status(groupId) === 'messages_loading_error') patience.renew(unsentMessages.of(groupId))
      return sendWaiting(groupId)
    })
  }
  if (hasLine) void lateMessages.ask()
}

export { canBeSentAgain }
