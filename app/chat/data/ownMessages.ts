/** The states of messages that were written here. */
import type { Id } from '@/shell/records'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import * as keptFiles from '@/document/upload/keptFiles'
import { isPassing } from '@/document/upload/uploadFailures'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { writtenWords } from '@/shell/session/writtenWords'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { ChatMessage } from '@/group/Group'
import { MessageSendState, type CachedMessage } from './CachedMessage'
import * as messageDisplay from './messageDisplay'
import { isUnconfirmed } from './messageRules'
import * as messageStore from './messageStore'
import { live } from './messageStore'
import { readingPlaces } from './readingPlaces'
import { unsentMessages } from './unsentMessages'

const SHOWS_JUST_SENT = 2000

export function enter(message: CachedMessage, state: keyof typeof MessageSendState) {
  const record = live(message)
  record.state = MessageSendState[state]
  unsentMessages.changed(message)
  if (state === 'SENT' || state === 'RECEIVED') {
    record.justSent = true
    setTimeout(() => delete record.justSent, SHOWS_JUST_SENT)
  }
  messageStore.changed()
}

/** The server doesn't want this message; too many requests and a slow one say nothing about it. */
export function isRefusal(error: unknown) {
  const status = ServerErrorService.getStatusCode(error) ?? 0
  return status >= 400 && status < 500 && status !== 408 && status !== 429
}

/** It has found no server, or a busy one. */
export const isCutOff = (error: unknown) => !ServerErrorService.getStatusCode(error) || isPassing(error)

export function fail(message: CachedMessage, error: unknown) {
  Object.assign(live(message), { isCutOff: isCutOff(error), isRefused: isRefusal(error) })
  enter(message, 'ERROR')
}

/** Its writer would rather not send it now. It stays in its chat. */
export function letWait(message: CachedMessage) {
  Object.assign(live(message), { isCutOff: false, isRefused: true })
  enter(message, 'ERROR')
}

/**
 * A message that was on its way when the session ended goes out after the next sign-in. When it ends that one as well, the
 * fault is its own, such as words that a firewall refuses: by itself it would sign its writer out for ever.
 */
export function endedSession(message: CachedMessage) {
  if (!writtenWords.areKept() || !isUnconfirmed(message)) return
  if (message.hasEndedSession) return enter(message, 'ERROR')
  live(message).hasEndedSession = true
  unsentMessages.changed(message)
}

/** The server's copy arrives twice, as the answer to our request and over the socket, in either order. */
export function confirm(
  groupId: Id,
  message: CachedMessage,
  { id, content, creationDate, quote }: Pick<ChatMessage, 'id' | 'content' | 'creationDate' | 'quote'>,
  state: 'SENT' | 'RECEIVED',
) {
  const record = live(message)
  const { addedDocuments = [], documentEmbeddedGalleryIds = [] } = message
  const documents = addedDocuments.filter(({ galleryId }) => documentEmbeddedGalleryIds.includes(galleryId))
  if (isUnconfirmed(message)) ZvDocumentCacheService.addSentDocuments(groupId, documents)
  Object.assign(record, { id, content, creationDate, quote })
  readingPlaces.knows(groupId, creationDate)
  unsentMessages.remove(message)
  if (addedDocuments.length || message.messageDocumentMetaData) void keptFiles.dropForgotten()
  messageDisplay.initMessage(groupId, message)
  const current = message.state?.state
  if (current !== 'received_from_websocket' && current !== 'deleting') enter(message, state)
  if (messageStore.entry(groupId)) {
    const others = messageStore.listOf(groupId).filter((other) => other === message || other.id !== id)
    messageStore.setList(groupId, others)
  }
  tellSent(groupId, message)
}

export function tellSent(groupId: Id, message: CachedMessage) {
  const activeGroupWrapper = GroupCacheService.getGroupWrapper(groupId)
  if (!activeGroupWrapper) return
  appEvents.send('message:new-message-sent', { newSentMessage: live(message) as ChatMessage, activeGroupWrapper })
}
