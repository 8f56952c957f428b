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
import { firstAfter, firstNew, holdsBeginning, isConfirmed, isNewerThanDisplay, newestOf } from './messageRules'
import * as messageStore from './messageStore'
import { live } from './messageStore'
import { readingPlaces, type ReadingPlace } from './readingPlaces'
import { unsentMessages } from './unsentMessages'

/** The chat screen is in front. */
let viewActive = false
/** It can come a moment before its chat is the open one here: nobody sees the chat that was open until then. */
let unseenId: Id | undefined

/** What was new at last, by group. The badges are gone as soon as the chat is seen, often before all of it is loaded. */
const lastNews = new Map<Id, BadgeEntry[]>()

/** The newest message that the reader of a half-read chat knew when they came, by group. */
const knownBefore = new Map<Id, Ms>()

function knownUntil(groupId: Id) {
  const known = knownBefore.get(groupId) ?? readingPlaces.of(groupId)?.knownUntil ?? Infinity
  knownBefore.set(groupId, known)
  return known
}

/**
 * The new messages of a group, those that aren't loaded yet included. They begin with what has come since the last visit,
 * else where the user has stopped reading.
 */
export function newsOf(groupId: Id): (BadgeEntry & Partial<ReadingPlace>)[] {
  const { messageNewList = [] } = GroupCacheService.getGroupWrapper(groupId)?.badges ?? {}
  if (messageNewList.length) lastNews.set(groupId, messageNewList)
  const news = lastNews.get(groupId) ?? []
  const place = readingPlaces.of(groupId)
  if (!place) return news
  const after = (moment: Ms) => news.filter(({ createdAt }) => createdAt && Date.parse(createdAt) > moment)
  const since = after(knownUntil(groupId))
  if (since.length) return since
  const heard = firstSince(groupId) // it was counted here, without a date
  return heard ? [entryOf(heard)] : [place, ...after(Date.parse(place.createdAt))]
}
const entryOf = ({ id, creationDate }: CachedMessage) => ({ id, createdAt: new Date(creationDate).toISOString() })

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

/** The message at which the user has stopped reading, or the next one when it was deleted. Nothing when it isn't loaded. */
function stoppedAt(groupId: Id) {
  const place = readingPlaces.of(groupId)
  const list = messageStore.listOf(groupId)
  if (!place || (messageStore.entry(groupId)?.moreOldMessagesAvailable && !holdsBeginning(list, [place])))
    return undefined
  return firstAfter(list, Date.parse(place.createdAt) - 1, UserService.getUserId())
}

/** What has come since the last visit goes before what was passed over there: to that a button leads. */
const firstSince = (groupId: Id) =>
  firstAfter(messageStore.listOf(groupId), knownUntil(groupId), UserService.getUserId())

export const firstNewOf = (groupId: Id) =>
  firstSince(groupId) ??
  stoppedAt(groupId) ??
  firstNew(
    messageStore.listOf(groupId),
    newsOf(groupId),
    GroupCacheService.getGroupWrapper(groupId)?.badges?.documentNewList,
  )

/** The user has read up to a message, or everything. */
export function stopAt(groupId: Id, message?: CachedMessage) {
  if (!message) return readingPlaces.set(groupId)
  const isWhole = !messageStore.entry(groupId)?.skipped
  const count = isWhole ? countFrom(groupId, message.id) : countNews(groupId)
  readingPlaces.set(groupId, { ...entryOf(message), count, knownUntil: readingPlaces.of(groupId)?.knownUntil })
}

/** The reader has had all that is here by now. What this visit has begun with stays. */
export function knowAll(groupId: Id) {
  knownUntil(groupId)
  readingPlaces.knows(groupId, messageStore.listOf(groupId).findLast(isConfirmed)?.creationDate)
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
  lastNews.set(groupId, (lastNews.get(groupId) ?? []).filter(isLater))
  stopAt(groupId)
  set(groupId)
}

/** Makes a message the first new one of its group, or none. */
export function set(groupId: Id, message?: CachedMessage) {
  const entry = messageStore.entry(groupId)
  if (!entry || (!message && !entry.firstNewMessage)) return
  for (const marked of messageStore.listOf(groupId)) if (marked.isNewMessage) delete live(marked).isNewMessage
  if (message) live(message).isNewMessage = true
  entry.firstNewMessage = message
  messageStore.changed()
}

/** The user goes back to what was passed over. */
export function goBack(groupId: Id) {
  knownBefore.set(groupId, Infinity)
  forget(groupId)
}

export function setViewActive(isActive: boolean) {
  if (!isActive) knownBefore.clear()
  viewActive = isActive
  const openId = messageStore.activeId()
  const isShown = openId === GroupCacheService.getGroupsMetaData().activeGroupWrapper?.group.id
  unseenId = isActive && !isShown ? openId : undefined
}

/** Makes a group's chat the open one. */
export function setOpen(groupWrapper?: GroupWrapper) {
  if (groupWrapper?.group.id !== messageStore.activeId()) knownBefore.clear()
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

/**
 * Finds the first message that the user hasn't seen. While the chat is in front its marker stays, unless `recompute` is
 * set.
 */
export function markFirstNewMessage(groupWrapper: GroupWrapper, recompute = false, forceReset = false) {
  const { id } = groupWrapper.group
  const entry = messageStore.entry(id)
  if (!entry) return
  const list = messageStore.listOf(id)
  if (viewActive && entry.firstNewMessage && !recompute) {
    const marked = entry.firstNewMessage.id
    set(
      id,
      list.find((message) => message.id === marked),
    )
    if (forceReset) resetBadgeWhileSeen(groupWrapper)
    return
  }
  const { badges } = groupWrapper
  if (!badges) return
  if (recompute) {
    lastNews.delete(id)
    knownBefore.delete(id)
  }
  const first = firstNewOf(id)
  if (first) set(id, first)
  else if (!isNewerThanDisplay(newestOf(list), badges)) set(id)
  if (entry.firstNewMessage) resetBadgeWhileSeen(groupWrapper)
}

/** The first new message can be among those that have just come. */
export function othersCame(groupId: Id) {
  const marked = messageStore.entry(groupId)?.firstNewMessage
  const first = marked && firstNewOf(groupId)
  if (!first) return
  const isPassedOver = first === firstSince(groupId) && marked.creationDate <= knownBefore.get(groupId)!
  if (isPassedOver || first.creationDate < marked.creationDate) set(groupId, first)
}

/** Somebody has written into the open chat. Whoever has left it half-read comes back for that. */
export function oneCame(groupId: Id, message: CachedMessage) {
  if (!messageStore.entry(groupId)!.firstNewMessage) set(groupId, message)
  else if (!viewActive) othersCame(groupId)
}

/** The user has seen the group, and left it: the mark goes to where the reading has stopped. */
export function forget(groupId: Id) {
  lastNews.delete(groupId)
  set(groupId, stoppedAt(groupId))
}

/**
 * Messages have come unseen. A mark that the user has read past moves on to them, or the view would follow them to their
 * end; any other moves only to one that is older.
 */
export function moveToMissed(
  groupId: Id,
  now: readonly CachedMessage[],
  before: readonly CachedMessage[],
  { isReadPast }: { isReadPast: boolean },
) {
  const markedId = messageStore.entry(groupId)?.firstNewMessage?.id
  const marked = before.find(({ id }) => id === markedId)
  if (!marked) return
  const known = new Set(before.map(({ id }) => id))
  const first = now.find(
    ({ id, userId, creationDate }) =>
      !known.has(id) && userId !== UserService.getUserId() && creationDate > before[0]!.creationDate,
  )
  if (!first || (!isReadPast && first.creationDate > marked.creationDate)) return
  forget(groupId)
  set(groupId, first)
}

/** Messages were deleted: the mark of one of them goes to the next new one. */
export function passOn(groupId: Id, before: readonly CachedMessage[]) {
  const markedId = messageStore.entry(groupId)?.firstNewMessage?.id
  const list = messageStore.listOf(groupId)
  if (!markedId || list.some(({ id }) => id === markedId)) return
  const behind = before.slice(before.findIndex(({ id }) => id === markedId) + 1)
  set(
    groupId,
    behind.find((message) => list.includes(message) && message.userId !== UserService.getUserId()),
  )
}

/** Nothing in the group is new, so nothing is marked. */
export function unmarkSeen({ group, badges }: GroupWrapper) {
  if (newsOf(group.id).length) return
  if (badges?.messageSum === 0 && !isNewerThanDisplay(newestOf(messageStore.listOf(group.id)), badges)) set(group.id)
}

export const forgetNews = () => lastNews.clear()
/** The user looks at the open chat, or would if the app were in front. */
export const isViewActive = () => viewActive && !ModalPresenterService.isModalDialogOpen()
