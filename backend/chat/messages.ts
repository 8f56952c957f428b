import type { Id } from '@/shell/records'
import { emptyQuote, type ChatMessage } from '@/group/Group'
import { publishMessage } from '../frame/socket'
import { LargeMap } from '../frame/store/large'
import { newId, now, ownFollowers, ownRecords, type Tenant } from '../frame/tenant'
import { raiseGroupBadge } from '../notification/badges'

export type NewMessage = Omit<ChatMessage, 'id' | 'creationDate'>

const written = ownFollowers<[groupId: Id, message: ChatMessage]>()
/** For those who answer to messages without a socket, such as the bot. */
export const onMessage = written.add

export type StoredMessage = Readonly<ChatMessage>

export function chatOf(tenant: Tenant, groupId: Id) {
  if (!tenant.messages.has(groupId)) tenant.messages.set(groupId, new LargeMap())
  return tenant.messages.get(groupId)!
}

/** Oldest first. */
export const messagesOf = (tenant: Tenant, groupId: Id) => chatOf(tenant, groupId).records

export const addMessages = (tenant: Tenant, groupId: Id, messages: ChatMessage[]) =>
  messages.forEach((message) => chatOf(tenant, groupId).set(message.id, message))

/** Stores a line in a group's chat and sends it to all who have the chat open. */
export function addLine(tenant: Tenant, groupId: Id, line: NewMessage): ChatMessage {
  const creationDate = Math.max(now(), (messagesOf(tenant, groupId).at(-1)?.creationDate ?? 0) + 1) // clients sort by it
  const message: ChatMessage = { ...line, id: newId('m'), creationDate }
  chatOf(tenant, groupId).set(message.id, message)
  publishMessage(tenant, groupId, message)
  return message
}

/** A message that somebody writes: the others get a badge, and who had hidden the chat sees it again. */
export function writeMessage(tenant: Tenant, groupId: Id, line: Omit<NewMessage, 'systemMessage'>) {
  const message = addLine(tenant, groupId, { ...line, systemMessage: false })
  if (message.messageType === 'DOCUMENT')
    raiseGroupBadge(tenant, groupId, 'galleryDocumentNew', message.content, message.userId)
  else raiseGroupBadge(tenant, groupId, 'messageNew', message.id, message.userId)
  written.tell(tenant, groupId, message)
  return message
}

/** When deleted messages were written: clients that still hold one go on reading from there. */
const deletedOf = ownRecords('deletedMessages', () => new LargeMap<number>())

/** Takes a message out of the chat, and its words out of the answers to it. */
export function deleteMessage(tenant: Tenant, groupId: Id, message: StoredMessage) {
  const chat = chatOf(tenant, groupId)
  chat.delete(message.id)
  for (const answer of chat.values())
    if (answer.quote?.id === message.id) chat.set(answer.id, { ...answer, quote: emptyQuote(answer.quote) })
  deletedOf(tenant).set(message.id, message.creationDate)
}

/** When the message was written; nothing when the chat never had it. */
export const dateOfMessage = (tenant: Tenant, groupId: Id, messageId: Id) =>
  chatOf(tenant, groupId).get(messageId)?.creationDate ?? deletedOf(tenant).get(messageId)
