/** Follows which messages the user has seen. */
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { Id, Ms } from '@/shell/records'
import type { BadgeEntry } from '@/shell/Badge'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import type { ChatMessage } from '@/group/Group'
import type { GroupWrapper } from '@/group/GroupWrapper'
import type { CachedMessage } from './CachedMessage'
import * as messageGaps from './messageGaps'
import { isConfirmed, isNewerThanDisplay, newestOf } from './messageRules'
import * as messageStore from './messageStore'
import { live } from './messageStore'
import { beginning, entryOf, following, type Chat } from './newMessages'
import { readingPlaces } from './readingPlaces'
import { unsentMessages } from './unsentMessages'

/** The chat screen is in front. */
let viewActive = false
/** It can come a moment before its chat is the open one here: nobody sees the chat that was open until then. */
let unseenId: Id | undefined

/** What somebody's visit to a chat has begun with. */
interface Visit extends Pick<Chat, 'knownUntil' | 'begin' | 'isSettled'> {
  /** The badges are gone as soon as the chat is seen, often before all of it is loaded. */
  news: BadgeEntry[]
  /** So far the user has read; nothing until they have seen something. */
  readUntil?: Ms
  /** They have been where they had stopped, and not gone past it. */
  isThere?: boolean
}
const visits = new Map<Id, Visit>()

function visitOf(groupId: Id) {
  const { knownUntil } = readingPlaces.of(groupId) ?? {}
  const visit = visits.get(groupId) ?? { news: [], knownUntil, begin: Infinity }
  visits.set(groupId, visit)
  return visit
}

function beginningOf(groupId: Id) {
  const visit = visitOf(groupId)
  const { messageNewList = [], documentNewList } = GroupCacheService.getGroupWrapper(groupId)?.badges ?? {}
  if (messageNewList.length) visit.news = messageNewList
  const [list, place] = [messageStore.listOf(groupId), readingPlaces.of(groupId)]
  return beginning({ ...visit, list, place, documents: documentNewList, myId: UserService.getUserId() })
}

/** The new messages of a group, those that aren't loaded yet included. */
export const newsOf = (groupId: Id) => beginningOf(groupId).news

/** The messages from this moment on are new to whoever has opened the chat. */
export const beginOf = (groupId: Id) => visitOf(groupId).begin
/** Others have written since the user has left the chat: the next visit begins there, not where they had stopped. */
export function hasNews(groupId: Id) {
  const id = messageStore.entry(groupId)?.firstNewMessage?.id
  return Boolean(id) && id !== readingPlaces.of(groupId)?.id
}

/** How many messages there are here from one on. */
function countFrom(groupId: Id, messageId?: Id) {
  const list = messageId ? messageStore.listOf(groupId) : []
  const at = list.findIndex(({ id }) => id === messageId)
  return at < 0 ? 0 : list.length - at
}

/** How many messages there are from the first new one on. The one that is marked stays when its reader has come further. */
export function countNews(groupId: Id) {
  const news = newsOf(groupId)
  const marked = countFrom(groupId, messageStore.entry(groupId)?.firstNewMessage?.id)
  return Math.max(news.length, news[0]?.count ?? 0, marked)
}

function readingOf(groupId: Id) {
  const { readUntil, begin } = visitOf(groupId)
  const list = messageStore.listOf(groupId)
  const stopped = Date.parse(readingPlaces.of(groupId)?.createdAt ?? '') || Infinity
  const until = readUntil ?? Math.min(stopped, begin, newestOf(list)!.creationDate + 1) - 1
  return { until, ...following(until, list, UserService.getUserId(), messageStore.entry(groupId)) }
}

/** The chat goes to another place by itself. */
export const jump = (groupId: Id) => void (visitOf(groupId).isThere = false)

/** Whether what is in sight lies behind messages that were passed over: it counts once its reader has been at the first of them. */
export function passes(groupId: Id, seen: readonly CachedMessage[]) {
  const visit = visitOf(groupId)
  const { until, isCut, next } = readingOf(groupId)
  const first = isCut ? until : (next?.creationDate ?? Infinity)
  visit.isThere ||= !seen.every(({ creationDate }) => creationDate > first)
  return !visit.isThere
}

/**
 * The user has read these messages, too, and knows all that is here. `isOpening`: what comes belongs to what was new before
 * this visit.
 */
export function readOn(groupId: Id, seen: readonly CachedMessage[], isOpening = false) {
  const visit = visitOf(groupId)
  visit.readUntil = Math.max(readingOf(groupId).until, ...seen.map(({ creationDate }) => creationDate))
  const { isCut, next } = readingOf(groupId)
  if (!isCut) stopAt(groupId, next)
  if (isOpening) return
  visit.isSettled = true
  readingPlaces.knows(groupId, messageStore.listOf(groupId).findLast(isConfirmed)?.creationDate)
}

/** Whether there is something to read further down, behind messages that were read. */
export function isBelow(groupId: Id, seen: readonly CachedMessage[]) {
  const { until, isCut, next } = readingOf(groupId)
  return (isCut || Boolean(next)) && seen.every(({ creationDate }) => creationDate < until)
}

/** The user has read up to a message, or everything. */
export function stopAt(groupId: Id, message?: CachedMessage) {
  if (!message) return readingPlaces.set(groupId)
  const isWhole = !messageStore.entry(groupId)?.skipped
  const count = isWhole ? countFrom(groupId, message.id) : countNews(groupId)
  readingPlaces.set(groupId, { ...entryOf(message), count, knownUntil: readingPlaces.of(groupId)?.knownUntil })
}

/** Whoever has written on another device has been at the end of the chat there. What came later is new by its badges. */
export function hearOwn(groupId: Id, messages: readonly ChatMessage[]) {
  const known = readingPlaces.of(groupId)?.knownUntil ?? Infinity
  const isFromElsewhere = ({ userId, systemMessage, creationDate, cmId }: ChatMessage) =>
    userId === UserService.getUserId() &&
    !systemMessage &&
    creationDate > known &&
    !unsentMessages.isOneOf(groupId, cmId)
  const readUntil = Math.max(...messages.filter(isFromElsewhere).map(({ creationDate }) => creationDate))
  if (readUntil < 0) return
  const isLater = ({ createdAt = '' }: BadgeEntry) => Date.parse(createdAt) > readUntil
  stopAt(groupId)
  visits.set(groupId, { news: visitOf(groupId).news.filter(isLater), begin: Infinity })
  mark(groupId)
}

/** Puts the line over the first new message. `came`: one that is new, whether it has been counted or not. */
export function mark(groupId: Id, came?: CachedMessage) {
  const visit = visitOf(groupId)
  const begin = Math.min(beginningOf(groupId).begin, came?.creationDate ?? Infinity)
  if (begin < visit.begin) Object.assign(visit, { isThere: false, readUntil: undefined })
  visit.begin = begin
  const [entry, list] = [messageStore.entry(groupId), messageStore.listOf(groupId)]
  if (!entry) return
  const isHeld = !entry.moreOldMessagesAvailable || (list[0]?.creationDate ?? 0) <= visit.begin
  const isNew = ({ creationDate, userId }: CachedMessage) =>
    creationDate >= visit.begin && userId !== UserService.getUserId()
  const first = isHeld ? list.find(isNew) : undefined
  if (first ? first.isNewMessage : !entry.firstNewMessage) return
  for (const marked of list) if (marked.isNewMessage) delete live(marked).isNewMessage
  if (first) live(first).isNewMessage = true
  entry.firstNewMessage = first
  messageStore.changed()
}

/** A visit is over: the line goes to where the next one begins. */
export function forget(groupId: Id) {
  visits.delete(groupId)
  mark(groupId)
}

/** The user goes back to what was passed over. */
export function goBack(groupId: Id) {
  visits.set(groupId, { news: [], knownUntil: Infinity, begin: Infinity })
  mark(groupId)
}

export function setViewActive(isActive: boolean) {
  viewActive = isActive
  const openId = messageStore.activeId()
  if (!isActive && openId) forget(openId)
  const isShown = openId === GroupCacheService.getGroupsMetaData().activeGroupWrapper?.group.id
  unseenId = isActive && !isShown ? openId : undefined
}

/** Makes a group's chat the open one. */
export function setOpen(groupWrapper?: GroupWrapper) {
  messageStore.setActive(groupWrapper)
  unseenId = undefined
}

/** Whether the chat that is open is also in front. */
const isInFront = ({ group }: GroupWrapper) =>
  viewActive && group.id === messageStore.activeId() && group.id !== unseenId

/** False while something hasn't come over a bad line yet, or has come below a dialog. */
export const isAllInSight = ({ group, badges }: GroupWrapper) =>
  messageGaps.isHeard(group.id) && !(badges?.messageSum && ModalPresenterService.isModalDialogOpen())

/** What the user is looking at, or was until now, counts as seen. */
export function resetBadgeWhileSeen(groupWrapper: GroupWrapper) {
  if (isInFront(groupWrapper) && isAllInSight(groupWrapper) && !ZvUpdateService.isPaused())
    BadgeCacheService.resetBadgeMessageNew(groupWrapper, true)
}

/** In milliseconds: what comes one after the other is told to the server together. */
const READING = 1000
let reading: ReturnType<typeof setTimeout> | undefined

/** A message has come into the open chat. The user's other devices needn't call it new, whatever becomes of this one. */
export function readAsItComes() {
  reading ??= setTimeout(() => {
    reading = undefined
    const open = messageStore.active()
    if (open) resetBadgeWhileSeen(open)
  }, READING)
}

/** Finds the first message that the user hasn't seen. `recompute`: they come back, perhaps from another device. */
export function markFirstNewMessage(groupWrapper: GroupWrapper, recompute = false) {
  const { id } = groupWrapper.group
  const entry = messageStore.entry(id)
  if (!entry) return
  const [visit, marked] = [visitOf(id), entry.firstNewMessage]
  if (recompute) visits.delete(id)
  mark(id)
  const isUncounted = isNewerThanDisplay(newestOf(messageStore.listOf(id)), groupWrapper.badges)
  if (marked && !entry.firstNewMessage && isUncounted) {
    visits.set(id, visit)
    mark(id)
  }
  if (entry.firstNewMessage) resetBadgeWhileSeen(groupWrapper)
}

/**
 * Messages have come unseen. A line that the user has read past moves on to them, or the view would follow them to their
 * end; any other moves only to one that is older.
 */
export function moveToMissed(
  groupId: Id,
  now: readonly CachedMessage[],
  before: readonly CachedMessage[],
  { isReadPast }: { isReadPast: boolean },
) {
  const known = new Set(before.map(({ id }) => id))
  const first = now.find(
    ({ id, userId, creationDate }) =>
      !known.has(id) && userId !== UserService.getUserId() && creationDate > (before[0]?.creationDate ?? -1),
  )
  if (!first || (!isReadPast && first.creationDate > beginOf(groupId))) return
  visits.delete(groupId)
  mark(groupId, first)
}

/** The user looks at the open chat, or would if the app were in front. */
export const isViewActive = () => viewActive && !ModalPresenterService.isModalDialogOpen()

/** The server has counted again what is new in a group: behind another screen, what was read on another device isn't. */
export function recount(groupWrapper: GroupWrapper) {
  const { systemMessage, messageType } = messageStore.entry(groupWrapper.group.id)?.firstNewMessage ?? {}
  const isCounted = !systemMessage && messageType !== 'DOCUMENT' // else it would go unseen
  if (!viewActive || isViewActive()) markFirstNewMessage(groupWrapper, !viewActive && isCounted)
}
