import { caches, type GroupReference } from '@/shell/caches'
import type { Id } from '@/shell/records'
import { appEvents, type PushMessage } from '@/shell/events'
import { subjects } from '@/shell/subjects'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { ChangedGroup, GroupWrapper } from '@/group/GroupWrapper'
import type { CachedMessage } from './CachedMessage'
import * as deletedMessages from './deletedMessages'
import { deleteMessage } from './messageDeletion'
import * as messageDisplay from './messageDisplay'
import * as messageGaps from './messageGaps'
import * as messageLoading from './messageLoading'
import * as messageMarker from './messageMarker'
import * as messageReceipt from './messageReceipt'
import { hasDuplicates, holdsBeginning, isConfirmed, isUnconfirmed, newestPage } from './messageRules'
import * as messageSearch from './messageSearch'
import * as messageSending from './messageSending'
import * as messageStore from './messageStore'
import { MessagesWebsocketService } from './MessagesWebsocketService'
import * as skippedMessages from './skippedMessages'
import { unsentMessages } from './unsentMessages'
import { ZvSystemMessageService } from './ZvSystemMessageService'

/** In milliseconds. */
const GO_ON_EVERY = 30_000
/** In milliseconds: most people have opened a chat by then. */
const FOLLOW_AFTER = 30_000

/** Makes a group's chat the open one. */
function loadAndInitMessages(groupWrapper?: GroupWrapper) {
  const left = messageStore.active()
  const staysOpen = left && left.group.id === groupWrapper?.group.id // as at a start, where its news can be counted already
  if (left && !staysOpen) leave(left)
  messageMarker.setOpen(groupWrapper)
  if (!groupWrapper) return
  const { id } = groupWrapper.group
  messageGaps.open(id)
  if (!showStored(groupWrapper, !staysOpen)) void messageLoading.loadInitially(id)

  void ZvUpdateService.callWithDelayAndLowPrioGroupSpecific('messages_load_missed_new_messages', id, 0, async () => {
    if (ZvUpdateService.isOnline()) await messageLoading.catchUp(id, true) // else the connection that comes does it
  })
  MessagesWebsocketService.receive(messageReceipt.receive)
  MessagesWebsocketService.connectToGroup(id, () => {
    messageLoading.connected(id)
    messageSending.goOn()
    unsentMessages.takeFailed()
  })
}

function leave(groupWrapper: GroupWrapper) {
  messageMarker.forget(groupWrapper.group.id)
  messageMarker.resetBadgeWhileSeen(groupWrapper)
  cutToPage(groupWrapper.group.id)
}

/** Older pages load again when somebody looks for them: thousands of messages would be stored with each change. */
function cutToPage(groupId: Id) {
  skippedMessages.giveUp(groupId)
  const entry = messageStore.entry(groupId)
  const held = messageStore.listOf(groupId)
  const list = newestPage(held, messageLoading.pageSizeOf(groupId))
  if (!entry || list.length === held.length) return
  entry.moreOldMessagesAvailable = true
  messageStore.setList(groupId, list)
}

/** Shows what is held of the group; false when there is nothing, nothing sound, or too little for all that is new. */
function showStored(groupWrapper: GroupWrapper, opens: boolean) {
  const { id } = groupWrapper.group
  cutToPage(id)
  if (!messageStore.entry(id) || hasDuplicates(messageStore.listOf(id))) {
    messageStore.createEntry(id)
    return false
  }
  for (const message of messageStore.listOf(id)) messageDisplay.initMessage(id, message)
  if (!messageLoading.isLoading(id)) messageStore.setStatus(id, 'messages_loaded')
  messageMarker.markFirstNewMessage(groupWrapper, opens)
  return holdsBeginning(messageStore.listOf(id), messageMarker.newsOf(id))
}

function clearAndInit(groupId: Id) {
  messageStore.createEntry(groupId)
  return messageLoading.loadInitially(groupId)
}

function signedOut() {
  unsentMessages.restore()
  messageStore.clear()
  messageStore.setActive()
  MessagesWebsocketService.close()
}

function signedIn() {
  const opened = messageStore.active() // a link can have led there already
  signedOut()
  if (opened) loadAndInitMessages(opened)
  messageSending.goOn()
}

/** The open group hears of new messages over the socket, while there is one. */
async function pushed({ messageId, groupId, groupWrapperPromise }: PushMessage) {
  if (!messageId || typeof groupId !== 'string') return
  if (groupId === messageStore.activeId() && MessagesWebsocketService.isConnected()) return
  await groupWrapperPromise
  if (messageStore.entry(groupId)) return messageLoading.catchUp(groupId)
  messageStore.createEntry(groupId)
  await messageLoading.loadInitially(groupId)
}

function showUnsent(groupId: Id) {
  if (messageStore.entry(groupId)) messageStore.showUnsent(groupId)
  for (const message of unsentMessages.of(groupId)) messageDisplay.initMessage(groupId, message)
}

function foundUnsent(groupId: Id) {
  showUnsent(groupId)
  ZvUpdateService.afterStartup('messages', messageSending.goOn)
}

/** The server's copy takes the place of a message that another tab has sent. */
async function goneElsewhere(groupId: Id, message: CachedMessage) {
  if (!messageStore.listOf(groupId).includes(message)) return
  await messageLoading.upToDate(groupId)
  if (isUnconfirmed(message)) messageStore.removeMessage(groupId, message.id)
}

function resumed() {
  const groupWrapper = messageStore.active()
  if (groupWrapper) {
    messageDisplay.complete(groupWrapper.group.id, messageStore.listOf(groupWrapper.group.id))
    void messageLoading.resumed(groupWrapper)
  }
  messageSending.goOn()
}

function goOn() {
  messageSending.goOn()
  const groupId = messageStore.activeId()
  if (groupId && messageStore.status(groupId) === 'messages_loading_error') void messageLoading.catchUp(groupId)
}

function followNews() {
  const [any] = GroupCacheService.getGroupWrappers()
  if (any) MessagesWebsocketService.followNews(any.group.id)
}

/** Brings back the messages of the last run. Needs the storage, the session and the groups. */
function start() {
  const restored = messageStore.restore()
  unsentMessages.followOtherTabs({ changed: showUnsent, found: foundUnsent, gone: goneElsewhere })
  ZvUpdateService.onStartup('messages', () => {
    messageLoading.setScreenHeight()
    const { activeGroupWrapper } = GroupCacheService.getGroupsMetaData()
    if (!restored) return loadAndInitMessages(activeGroupWrapper)
    messageStore.setActive(activeGroupWrapper)
    if (activeGroupWrapper) messageMarker.forget(activeGroupWrapper.group.id) // the chat opens where its reader has stopped
  })
  ZvUpdateService.afterStartup('messages', messageSending.goOn)
  ZvUpdateService.onSignInAndSignOut('messages', signedIn, signedOut)
  ZvUpdateService.onPushNotification('messages', pushed)
  ZvUpdateService.onChangedLanguage('messages', () =>
    messageStore.rewriteSystemMessages(ZvSystemMessageService.handleSystemMessage),
  )
  ZvUpdateService.onChangeGroup('messages', (data) => loadAndInitMessages((data as ChangedGroup).newActiveGroupWrapper))
  ZvUpdateService.onResumeOrOnline('messages', resumed)
  ZvUpdateService.onInterval('messages', goOn, GO_ON_EVERY, true) // a busy server breaks no line, and restores none
  ZvUpdateService.onInterval('news', followNews, FOLLOW_AFTER)
  appEvents.on('badges:groups', ({ topId, isReset }) => {
    const changed = GroupCacheService.getGroupWrapper(topId)
    // Badges that were reset here need no other reset.
    if (changed && !isReset) messageMarker.recount(changed)
  })
  appEvents.on('group:clearcache', ({ groupId }) => {
    const activeId = messageStore.activeId()
    MessagesWebsocketService.leave(groupId)
    const isLost = !GroupCacheService.existsCachedGroup(groupId) // otherwise the group was only unopened for long
    if (isLost || (activeId && groupId !== activeId)) messageStore.forget(groupId)
    if (isLost) messageMarker.stopAt(groupId)
  })
  appEvents.on('documents:refreshed', messageDisplay.documentsRefreshed)
  subjects.chat = { newestDate: (id) => messageStore.listOf(id).findLast(isConfirmed)?.creationDate }
  deletedMessages.start()
  MessagesWebsocketService.start()
  caches.MessagesCacheService = MessagesCacheService
}

/** The messages of all groups that the user has opened: loads, receives, sends and deletes them. */
export const MessagesCacheService = {
  start,

  /** Live; screens show the list of the open group's entry. */
  getCachedMessagesMap: messageStore.map,
  /** Of the open group. */
  getMessagesLoadingStatus: () => messageStore.status(messageStore.activeId() ?? ''),
  areMoreOldMessagesAvailable: () =>
    messageStore.entry(messageStore.activeId() ?? '')?.moreOldMessagesAvailable ?? false,

  loadAndInitMessages,
  clearAndInit,
  loadMissedNewMessagesForActiveGroup: (showRefreshing = false) =>
    messageLoading.catchUp(messageStore.activeId(), showRefreshing),
  loadMoreMessages: messageLoading.loadMore,

  /** The chat screen is in front, or not any more. */
  setMessageViewActive: () => messageMarker.setViewActive(true),
  setMessageViewInactive: () => messageMarker.setViewActive(false),
  markFirstNewMessage: messageMarker.markFirstNewMessage,

  ...messageSending,
  deleteMessage,
  /** Templates follow. */
  isDeleted: deletedMessages.isDeleted,
  ...messageSearch,

  clearCacheForAllGroups: messageStore.clear,
  clearCacheForGroup: ({ group }: GroupReference) => messageStore.forget(group.id),
  closeGroupConnection: MessagesWebsocketService.close,
}
