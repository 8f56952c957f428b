/** Holds the messages of each group that was opened. */
import { reactive, shallowRef, toRaw } from 'vue'
import type { Id } from '@/shell/records'
import { isListOf, isMapOf, storedState } from '@/shell/storage/storedState'
import { zvStorage } from '@/shell/storage/zvStorage'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import {
  MessageSendState,
  type CachedMessage,
  type GroupMessageCache,
  type MessagesLoadingStatus,
} from './CachedMessage'
import { findCopy, firstOfDays, isConfirmed, sortByDate } from './messageRules'
import { unsentMessages } from './unsentMessages'

type MessageMap = Record<Id, GroupMessageCache>

const stored = storedState<{ map: MessageMap }>({
  keys: { map: 'cachedMessagesMap' },
  owner: () => (zvStorage.p.groupsMetaData as { userId?: Id } | undefined)?.userId,
  isUsable: (last) => isMapOf(last.map, (entry) => isListOf(entry.cachedSubmittedOrReceivedMessages, ({ id }) => id)),
})

/**
 * Screens read through this proxy, which makes one for each message that they draw. All work on whole lists goes by the
 * raw objects: with 10,000 messages the proxies would take ten times as long.
 */
let entries = reactive<MessageMap>({})
const statuses = reactive<Record<Id, MessagesLoadingStatus>>({})
/** A screen can be there before its group is opened. */
const openGroup = shallowRef<GroupWrapper>()

/** Takes over what the last run has stored, unless it was another user's; tells whether there was anything. */
export function restore(): boolean {
  unsentMessages.restore()
  const state = stored.restore()
  if (!state) {
    clear()
    return false
  }
  Object.values(state.map).forEach(bringBack)
  entries = reactive(state.map)
  Object.keys(state.map).forEach(showUnsent)
  return true
}

function bringBack(entry: GroupMessageCache) {
  // Unsent messages have a store of their own, which is never behind.
  const list = entry.cachedSubmittedOrReceivedMessages.filter(isConfirmed)
  for (const message of list) {
    if (message.state?.state === 'deleting') message.state = MessageSendState.RECEIVED
    delete message.justSent
    delete message.isNewMessage
  }
  entry.cachedSubmittedOrReceivedMessages = list
  // What was new then was seen before the app was closed. What is new now is found when the chat opens.
  delete entry.firstNewMessage
}

/** Puts the unsent messages of a group into its list. */
export function showUnsent(groupId: Id) {
  const list = listOf(groupId)
  // Some have arrived: their page was closed before the answer came.
  for (const own of unsentMessages.of(groupId)) if (findCopy(list, own)) unsentMessages.remove(own)
  const missing = unsentMessages.of(groupId).filter((message) => !list.includes(message))
  if (missing.length) setList(groupId, [...list, ...missing])
}

/** Screens go on following the same map, empty now. */
export function clear() {
  for (const groupId of Object.keys(entries)) delete entries[groupId]
  for (const groupId of Object.keys(statuses)) delete statuses[groupId]
  stored.reset({ map: entries })
}

export function forget(groupId: Id) {
  delete entries[groupId]
  delete statuses[groupId]
  changed()
}

/** To be called after a change of a message or an entry. */
export const changed = () => stored.changed('map')

/** Gives a group an empty entry, in which only its unsent messages stand. */
export function createEntry(groupId: Id) {
  entries[groupId] = { cachedSubmittedOrReceivedMessages: [], moreOldMessagesAvailable: true }
  setList(groupId, unsentMessages.of(groupId))
  return entries[groupId]!
}

export const ensureEntry = (groupId: Id) => entries[groupId] ?? createEntry(groupId)

/** The raw messages of a group, for reading only. */
export const listOf = (groupId: Id): readonly CachedMessage[] =>
  toRaw(toRaw(entries)[groupId]?.cachedSubmittedOrReceivedMessages) ?? []

/** Puts the messages in order and gives them to the group. */
export function setList(groupId: Id, messages: readonly CachedMessage[]) {
  const list = sortByDate(messages)
  firstOfDays(list).forEach((newDay, index) => {
    const message = list[index]!
    if (Boolean(message.newDay) !== newDay) live(message).newDay = newDay || undefined
  })
  ensureEntry(groupId).cachedSubmittedOrReceivedMessages = list
  changed()
}

export function removeMessage(groupId: Id, messageId: Id) {
  if (!toRaw(entries)[groupId]) return
  setList(
    groupId,
    listOf(groupId).filter(({ id }) => id !== messageId),
  )
}

/** The form of a message through which screens notice its changes. */
export const live = <T extends object>(message: T) => reactive(message) as T

/** The sentences of system messages are written once, when they arrive: in another language they begin anew. */
export function rewriteSystemMessages(write: (groupId: Id, message: CachedMessage) => void) {
  for (const groupId of Object.keys(toRaw(entries)))
    for (const message of listOf(groupId)) if (message.payload) write(groupId, live(message))
  changed()
}

export const map = () => entries
export const entry = (groupId: Id): GroupMessageCache | undefined => entries[groupId]
export const status = (groupId: Id) => statuses[groupId]
export const setStatus = (groupId: Id, status: MessagesLoadingStatus) => void (statuses[groupId] = status)
/** The group that is open, or was open last. */
export const active = () =>
  openGroup.value && (GroupCacheService.getGroupWrapper(openGroup.value.group.id) ?? openGroup.value)
export const activeId = () => openGroup.value?.group.id
export const setActive = (groupWrapper?: GroupWrapper) => void (openGroup.value = groupWrapper)
