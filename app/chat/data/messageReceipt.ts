import type { Id } from '@/shell/records'
import { appEvents } from '@/shell/events'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import type { ChatMessage } from '@/group/Group'
import type { GroupWrapper } from '@/group/GroupWrapper'
import type { CachedMessage } from './CachedMessage'
import * as deletedMessages from './deletedMessages'
import * as messageDisplay from './messageDisplay'
import { GalleryCacheService } from '@/group/gallery/GalleryCacheService'
import * as messageMarker from './messageMarker'
import { merge } from './messageRules'
import * as messageStore from './messageStore'
import * as ownMessages from './ownMessages'
import { ZvSystemMessageService } from './ZvSystemMessageService'

/** System messages that have told the caches: after a lost connection they come again. */
const told = new Set<Id>()

function hearSystemMessage(groupId: Id, message: CachedMessage, how?: { wasMissed: boolean }) {
  const isNews = !told.has(message.id)
  told.add(message.id)
  return ZvSystemMessageService.handleSystemMessage(groupId, message, isNews, how)
}

const isShown = ({ shouldBeFiltered, id }: CachedMessage) => !shouldBeFiltered && !deletedMessages.isDeleted(id)

/** Those of a page that are shown. `isLive`: they have just come, so that system messages tell the caches. */
export function visible(groupId: Id, page: ChatMessage[], isLive = false): CachedMessage[] {
  return (page as CachedMessage[]).filter((message) => {
    if (message.systemMessage && isLive) hearSystemMessage(groupId, message, { wasMissed: true })
    else if (message.systemMessage) ZvSystemMessageService.handleSystemMessage(groupId, message)
    return isShown(message)
  })
}

/** Puts messages from the server into a list of the group, which becomes its list. Gives those that are new. */
export function take(groupId: Id, list: readonly CachedMessage[], incoming: CachedMessage[]): CachedMessage[] {
  const merged = merge(list, incoming, UserService.getUserId())
  for (const message of merged.added) messageDisplay.initMessage(groupId, message)
  messageStore.setList(groupId, merged.list)
  for (const [own, copy] of merged.echoes) ownMessages.confirm(groupId, own, copy, 'RECEIVED')
  return merged.added
}

/** Somebody writes into the open chat, perhaps the user. */
export function receive(frame: ChatMessage, groupId: Id) {
  const groupWrapper = messageStore.active()
  if (groupWrapper?.group.id !== groupId) return
  const newest = { ...frame } // system messages get another content for the chat
  const message = frame as CachedMessage
  if (message.messageType === 'IMAGE' || message.imageEmbeddedGalleryIds?.length)
    void GalleryCacheService.imagesChanged(groupId)
  const isOwn = message.systemMessage ? hearSystemMessage(groupId, message) : message.userId === UserService.getUserId() // written on another device of the user
  if (!isShown(message)) return
  messageMarker.hearOwn(groupId, [frame])
  if (!take(groupId, messageStore.listOf(groupId), [message]).length) return
  if (!isOwn) {
    announce(groupWrapper, message)
    messageMarker.mark(groupId, message)
  }
  appEvents.send('update:new-message-entry', { groupWrapper, message: newest })
}

/** Raises the numbers until the server's own count comes. */
function announce(groupWrapper: GroupWrapper, { messageType, content, id, eventMessage }: CachedMessage) {
  if (messageType === 'DOCUMENT') BadgeCacheService.increaseBadgeDocument(groupWrapper, content)
  else if (eventMessage) return
  else if (messageMarker.isViewActive() && !ZvUpdateService.isPaused()) messageMarker.readAsItComes()
  else BadgeCacheService.increaseBadgeMessage(groupWrapper, id)
}
