import { Hono } from 'hono'
import { quoteOf, type Quote } from '@/group/Group'
import { bytesOf } from '../document/content'
import { addFile, changeFile, findFile, readUpload, trashFile } from '../document/files'
import { bodyOf, isRecord, refuse, signedIn, signedInAs, textOf, textsOf, type CallEnv } from '../frame/call'
import { groupsOf } from '../frame/groupList'
import { chatOfCall, groupOfCall, isOwner } from '../frame/membership'
import { newId, now, type Tenant } from '../frame/tenant'
import { raiseGroupBadge, withdrawBadge } from '../notification/badges'
import { chatOf, dateOfMessage, deleteMessage, messagesOf, writeMessage, type StoredMessage } from './messages'
import { tellOpenChats } from './systemMessages'

/** A sender's numbers of messages come again after a while; until then the same number and content is the same message. */
const SAME_MESSAGE = 24 * 3600 * 1000
const LARGEST_PAGE = 500

export const messageService = new Hono<CallEnv>()

/** The message that the caller has sent before, when an answer was lost on the way. */
const sentBefore = (
  messages: readonly StoredMessage[],
  userId: string,
  cmId: number,
  isSame: (message: StoredMessage) => boolean,
) => {
  const since = now() - SAME_MESSAGE
  const last = messages.findLast(
    (message) =>
      message.creationDate <= since || (message.cmId === cmId && message.userId === userId && isSame(message)),
  )
  return last && last.creationDate > since ? last : undefined
}

const cmIdOf = (value: unknown) => {
  const cmId = Number(value ?? Number.NaN)
  return Number.isInteger(cmId) && cmId >= 0 ? cmId : refuse(400, 'cmId is missing')
}

/** The message that a client quotes: it must be one of this chat, and is quoted only as it stands. */
function quoteFrom(messages: readonly StoredMessage[], quote: unknown): Quote | undefined {
  const quoted = isRecord(quote) ? messages.find(({ id }) => id === quote.id) : undefined
  return quoted && !quoted.systemMessage ? quoteOf(quoted) : undefined
}

/** The group gets what the writer of a message has attached to it. The message tells of it, unless everybody has to open it. */
function shareFiles(tenant: Tenant, groupId: string, userId: string, galleryIds: string[]) {
  for (const [place, galleryId] of galleryIds.entries()) {
    const file = findFile(tenant, groupId, galleryId)
    if (!file?.unsent || file.uploadBy !== userId) continue
    const uploadAt = new Date(now() + place).toISOString() // the gallery shows them in the message's order
    changeFile(tenant, file, { unsent: undefined, uploadAt })
    if (file.details?.important) raiseGroupBadge(tenant, groupId, 'galleryDocumentNew', galleryId, userId)
  }
}

messageService.post('/group/:groupId', async (call) => {
  const body = await bodyOf(call)
  const { tenant, me, group } = chatOfCall(call)
  const messages = messagesOf(tenant, group.id)
  const cmId = cmIdOf(body.cmId)
  const content = textOf(body.content)
  const documentEmbeddedGalleryIds = textsOf(body.documentEmbeddedGalleryIds)
  const imageEmbeddedGalleryIds = textsOf(body.imageEmbeddedGalleryIds)
  if (!content && !documentEmbeddedGalleryIds.length && !imageEmbeddedGalleryIds.length) refuse(400, 'empty message')
  const stored = sentBefore(messages, me.id, cmId, (message) => message.content === content)
  if (!stored) shareFiles(tenant, group.id, me.id, [...documentEmbeddedGalleryIds, ...imageEmbeddedGalleryIds])
  const message =
    stored ??
    writeMessage(tenant, group.id, {
      cmId,
      userId: me.id,
      content,
      messageType: 'TEXT',
      documentEmbeddedGalleryIds,
      imageEmbeddedGalleryIds,
      quote: quoteFrom(messages, body.quote),
    })
  return call.json(message)
})

/** An important message (a PDF file) or a voice message. */
messageService.post('/group/:groupId/user/:userId/cm/:cmId/document', async (call) => {
  signedInAs(call, call.req.param('userId'))
  chatOfCall(call)
  const { bytes, details, cmId: _cmId, ...upload } = await readUpload(call)
  const { tenant, me, group } = chatOfCall(call) // the rights may have changed during the upload
  const messages = messagesOf(tenant, group.id)
  const cmId = cmIdOf(call.req.param('cmId'))
  const isSame = ({ content }: StoredMessage) => {
    const sent = findFile(tenant, group.id, content)
    return sent !== undefined && Buffer.compare(bytesOf(sent), bytes) === 0
  }
  if (!sentBefore(messages, me.id, cmId, isSame)) {
    const galleryId = newId('d')
    addFile(tenant, { ...upload, galleryId, groupId: group.id, uploadBy: me.id, details })
    const messageType = details.voice ? 'VOICE' : 'DOCUMENT'
    writeMessage(tenant, group.id, { cmId, userId: me.id, content: galleryId, messageType })
  }
  return call.json({})
})

/** What goes with a message. A text can name any file: only those count that its writer has put into the chat. */
function filesOfMessage(tenant: Tenant, groupId: string, message: StoredMessage) {
  const { messageType, content, userId, documentEmbeddedGalleryIds = [], imageEmbeddedGalleryIds = [] } = message
  if (messageType !== 'TEXT') return [content]
  return [...documentEmbeddedGalleryIds, ...imageEmbeddedGalleryIds].filter((galleryId) => {
    const file = findFile(tenant, groupId, galleryId)
    return file?.uploadBy === userId && !file.owner
  })
}

messageService.delete('/group/:groupId/user/:userId/message/:messageId', (call) => {
  signedInAs(call, call.req.param('userId'))
  const { tenant, me, group } = groupOfCall(call)
  const message = chatOf(tenant, group.id).get(call.req.param('messageId'))
  if (!message) return call.body(null, 204) // deleted before
  const isOwn = message.userId === me.id && !message.systemMessage
  // Everybody owns a chat, and so its files, but nobody the words of another.
  const isFile = message.messageType === 'IMAGE' || message.messageType === 'DOCUMENT'
  const isOwners = isOwner(tenant, group, me) && (!group.rapid || isFile)
  if (!isOwn && !isOwners) refuse(400, 'not your own message')
  deleteMessage(tenant, group.id, message)
  withdrawBadge(tenant, 'group', group.id, message.id)
  for (const galleryId of filesOfMessage(tenant, group.id, message)) {
    trashFile(tenant, group.id, galleryId)
    withdrawBadge(tenant, 'group', group.id, galleryId)
  }
  const value = { messageId: message.id, lastModifiedBy: me.id }
  tellOpenChats(tenant, group.id, { type: 'MESSAGE_DELETED', value })
  return call.body(null, 204)
})

/** Pages of a chat, as seen from the message that the client names. */
const pages: Record<
  string,
  (messages: readonly StoredMessage[], date: number | undefined, size: number) => StoredMessage[]
> = {
  new: (messages, date, size) => (date === undefined ? messages.slice(-size) : after(messages, date).slice(0, size)),
  old: (messages, date, size) => before(messages, date ?? notFound()).slice(-size),
  next: (messages, date, size) => after(messages, date ?? notFound()).slice(0, size),
  surround(messages, date = notFound(), size) {
    const anchor = messages.filter((message) => message.creationDate === date)
    return [...before(messages, date).slice(-size), ...anchor, ...after(messages, date).slice(0, size)]
  },
}
const notFound = () => refuse(404, 'no such message')
const before = (messages: readonly StoredMessage[], date: number) =>
  messages.filter((message) => message.creationDate < date)
const after = (messages: readonly StoredMessage[], date: number) =>
  messages.filter((message) => message.creationDate > date)

messageService.get('/group/:groupId/:page{new|old|next|surround}', (call) => {
  const { tenant, group } = groupOfCall(call)
  const date = dateOfMessage(tenant, group.id, call.req.query('fromMessageId') ?? '')
  const size = Math.min(Math.max(Math.trunc(Number(call.req.query('fetchSize'))) || 1, 1), LARGEST_PAGE)
  return call.json({ messages: pages[call.req.param('page')]!(messagesOf(tenant, group.id), date, size) })
})

messageService.get('/group/latest', (call) => {
  const { tenant, me } = signedIn(call)
  const latest = groupsOf(tenant, me).map(({ id }) => [id, messagesOf(tenant, id).at(-1)])
  return call.json({ latest: Object.fromEntries(latest) })
})

/** Stands in for a translation: the language's code before the text, inside its first paragraph. */
messageService.put('/group/:groupId/message/:messageId/translation', async (call) => {
  const language = textOf((await bodyOf(call)).isoCode639_1)
  const { tenant, group } = groupOfCall(call)
  if (!/^[a-z]{2}$/i.test(language)) refuse(400, 'no translation')
  const message = chatOf(tenant, group.id).get(call.req.param('messageId'))
  if (!message) refuse(404, 'no such message')
  return call.json({ content: message.content.replace(/^(?:<[^>]+>)*/, `$&[${language}] `) })
})
