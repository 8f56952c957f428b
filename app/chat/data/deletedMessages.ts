/** Follows what is deleted in the chats. */
import { shallowReactive } from 'vue'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import { findDeleted } from '@/group/data/findDeleted'
import { GalleryCacheService } from '@/group/gallery/GalleryCacheService'
import { emptyQuote, isEmptyQuote } from '@/group/Group'
import { appEvents, type AppEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { singleFlight } from '@/shell/singleFlight'
import { createTurns, UNFINISHED } from '@/shell/update/intervals'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { CachedMessage } from './CachedMessage'
import * as messageMarker from './messageMarker'
import { isConfirmed } from './messageRules'
import * as messageStore from './messageStore'
import { live } from './messageStore'
import { unsentMessages } from './unsentMessages'

/** In milliseconds, from one stored chat to the next. */
const STORED = 30_000

/** A page that was asked for before still holds them, and some back ends repeat their words in each answer to them. */
const deleted = shallowReactive(new Set<Id>())

export const isDeleted = (messageId: Id) => deleted.has(messageId)

function dropFiles(groupId: Id, message: CachedMessage) {
  const { messageType, content, imageEmbeddedGalleryIds, documentEmbeddedGalleryIds } = message
  for (const galleryId of messageType === 'IMAGE' ? [content] : (imageEmbeddedGalleryIds ?? []))
    GalleryCacheService.removeImage(groupId, galleryId)
  for (const galleryId of messageType === 'DOCUMENT' ? [content] : (documentEmbeddedGalleryIds ?? []))
    ZvDocumentCacheService.removeDocumentFromCache(groupId, galleryId)
}

/** Takes the words of a deleted message out of an answer to it. */
export function emptyQuoteOf(message: CachedMessage) {
  if (!message.quote || !isDeleted(message.quote.id) || isEmptyQuote(message.quote)) return
  live(message).quote = emptyQuote(message.quote)
  unsentMessages.changed(message)
}

/** Messages were deleted, here or elsewhere: nothing of them stays, on the screen or stored. */
function letGo({ groupId, messageIds }: AppEvents['update:deleted-message-entry']) {
  const news = messageIds.filter((id) => isConfirmed({ id }) && !isDeleted(id)) // others have got another id since
  for (const id of news) deleted.add(id)
  const list = messageStore.entry(groupId) ? messageStore.listOf(groupId) : []
  // Which pictures went with an older message, only the server knows.
  if (!news.every((id) => list.some((message) => message.id === id))) void GalleryCacheService.imagesChanged(groupId)
  if (!list.length) return
  for (const message of list) {
    if (isDeleted(message.id)) dropFiles(groupId, message)
    else emptyQuoteOf(message)
  }
  const others = list.filter(({ id }) => !isDeleted(id))
  messageStore.setList(groupId, others)
  messageMarker.mark(groupId)
}

export const tell = (groupId: Id, messageIds: Id[]) =>
  void (messageIds.length && appEvents.send('update:deleted-message-entry', { groupId, messageIds }))

const quotedInTurn = createTurns<Id>(String)
/** Quoted messages can be anywhere in the chat, so that each one takes a request: they are looked for in turn. */
function nextQuoted(messages: readonly CachedMessage[], askedFor: Id[]) {
  const quotes = messages.flatMap(({ quote }) => (quote && !isEmptyQuote(quote) ? [quote.id] : []))
  return quotedInTurn(quotes.filter((id) => !askedFor.includes(id)))
}

/** Asks whether the server still has messages that somebody is looking at. */
const looks = singleFlight(async (isOver, groupId: Id, messages: readonly CachedMessage[]) => {
  const ids = messages.filter((message) => isConfirmed(message) && !isDeleted(message.id)).map(({ id }) => id)
  const { item: quoted, rest } = nextQuoted(messages, ids)
  try {
    tell(groupId, await findDeleted(groupId, quoted ? [...ids, quoted] : ids))
  } catch (error) {
    if (!isOver()) reportFailure(error, 'MessagesCacheService: Error looking for deleted messages')
  }
  return rest
})

const chatsInTurn = createTurns<Id>(String)
/** What is held of each chat is stored for the next start, which can be without a line: they are looked through in turn. */
function lookAtStored() {
  if (document.hidden) return UNFINISHED
  const { item: groupId, rest } = chatsInTurn(Object.keys(messageStore.map()))
  if (groupId) void looks.joinNext(groupId, messageStore.listOf(groupId))
  return rest
}

export function start() {
  appEvents.on('update:deleted-message-entry', letGo)
  ZvUpdateService.onInterval('stored-messages', lookAtStored, STORED)
}

export const look = looks.joinNext
