/** Keeps the lists as the server has them. */
import type { Id } from '@/shell/records'
import type { BadgeEntry } from '@/shell/Badge'
import { sameSession, watchSession } from '@/shell/session/sameSession'
import { Config } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { findDeleted } from '@/group/data/findDeleted'
import { MessagesDataService } from '@/group/data/MessagesDataService'
import { olderPages } from '@/group/data/olderPages'
import type { ChatMessage } from '@/group/Group'
import type { CachedMessage, GroupMessageCache } from './CachedMessage'
import * as deletedMessages from './deletedMessages'
import * as messageGaps from './messageGaps'
import * as messageMarker from './messageMarker'
import * as messageReceipt from './messageReceipt'
import {
  findFault,
  firstBadged,
  isConfirmed,
  isNewerThanDisplay,
  lastHeard,
  newestOf,
  oldestConfirmed,
  pageSizeFor,
  sortByDate,
} from './messageRules'
import * as messageStore from './messageStore'
import * as skippedMessages from './skippedMessages'

/** How many missed messages are asked for at once. */
const CATCH_UP = 20

/** So many older messages are loaded above the first new one. */
const SEEN_BEFORE = 5
/** When more messages were missed, the newest page takes the place of the list. */
const MOST = 100
/** So many new messages are loaded at once. Of more, as after a holiday, only the first ones and the newest. */
const MOST_NEW = 400
/** So long, in milliseconds, a chat waits for the badges, which tell where the new messages begin. */
const BADGES = 1000

/** How many messages fill the screen. */
let pageSize = 10

/** How many messages the newest page has: it begins before the first new one. */
export function pageSizeOf(groupId: Id) {
  const count = messageMarker.countNews(groupId)
  return Math.max(pageSize, count > MOST_NEW ? MOST : count + SEEN_BEFORE)
}

/** The initial or catch-up load of each group. */
const running = new Map<Id, Promise<void>>()

/** Resolves when the badges are there: after a start or a long pause they can be later than the messages. */
function badges() {
  appEvents.send('refresh-badges')
  return Promise.race([
    BadgeCacheService.getLoadingBadgePromise().catch(() => undefined),
    new Promise<void>((resolve) => setTimeout(resolve, BADGES)),
  ])
}

const newestPage = async (groupId: Id, size: number, anchor?: Id): Promise<ChatMessage[]> =>
  (await sameSession(MessagesDataService.listNew(groupId, size, anchor))).messages

interface Newest extends Pick<GroupMessageCache, 'skipped'> {
  shown: CachedMessage[]
  newestId?: Id
  hasOlder: boolean
}

/**
 * What is shown of the newest messages, from before the first new one on. What isn't, such as the answers to an event, can lie
 * between the new messages, or fill whole pages.
 */
async function loadNewest(groupId: Id): Promise<Newest> {
  const size = pageSizeOf(groupId)
  const newest = sortByDate((await newestPage(groupId, size + 1)) as CachedMessage[])
  const newestId = newest.at(-1)?.id
  messageMarker.hearOwn(groupId, newest as ChatMessage[])
  const shown = messageReceipt.visible(groupId, newest)
  if (newest.length <= size) return { shown, newestId, hasOlder: false }

  await sameSession(badges())
  const news = messageMarker.newsOf(groupId)
  const firstNew = Math.min(...news.map(({ createdAt = '' }) => Date.parse(createdAt)))
  const isEnough = (oldest: ChatMessage) => shown.length >= SEEN_BEFORE && oldest.creationDate < firstNew
  let oldest = newest[0]!
  if (isEnough(oldest)) return { shown, newestId, hasOlder: true }
  let loaded = newest.length
  for await (const { page, isLast } of messageMarker.countNews(groupId) > MOST_NEW
    ? []
    : olderPages(groupId, oldest.id)) {
    shown.unshift(...messageReceipt.visible(groupId, page))
    loaded += page.length
    oldest = (page[0] as CachedMessage | undefined) ?? oldest
    if (isLast || isEnough(oldest)) return { shown, newestId, hasOlder: !isLast }
    if (loaded >= 2 * MOST_NEW) break
  }
  return { ...(await skippedMessages.addFirstNew(groupId, news, shown, oldest)), newestId, hasOlder: true }
}

const confirmedOf = (groupId: Id) => new Set(messageStore.listOf(groupId).filter(isConfirmed))

/** Runs the only load of its group; a failure ends in the group's status. */
function run(groupId: Id, load: () => Promise<void>, name: string): Promise<void> {
  const isOver = watchSession()
  const end = () => void (running.get(groupId) === promise && running.delete(groupId))
  const promise = load().then(
    () => {
      end()
      messageStore.setStatus(groupId, 'messages_loaded')
      if (messageGaps.of(groupId)) void catchUp(groupId) // the connection came back during the load
    },
    (error) => {
      end()
      if (isOver()) return
      reportFailure(error, `MessagesCacheService: ${name}`)
      messageStore.setStatus(groupId, 'messages_loading_error')
    },
  )
  running.set(groupId, promise)
  return promise
}

/** Loads the newest page in place of the group's list. After a load that is running, if there is one. */
export async function loadInitially(groupId: Id): Promise<void> {
  while (running.has(groupId)) await running.get(groupId)
  return run(groupId, () => replaceList(groupId), '_loadInitialMessagesForGroup() - Error loading messages: ')
}

async function replaceList(groupId: Id) {
  messageStore.setStatus(groupId, 'messages_loading')
  const gap = messageGaps.of(groupId)
  const before = confirmedOf(groupId)
  const { shown, newestId, hasOlder, skipped } = await loadNewest(groupId)
  // What came in during the request, and what the server doesn't have yet, isn't on the page.
  const others = messageStore.listOf(groupId).filter((message) => !before.has(message))
  messageReceipt.take(groupId, others, shown)
  Object.assign(messageStore.entry(groupId)!, { moreOldMessagesAvailable: hasOlder, skipped })
  messageGaps.close(groupId, gap, newestId)
  const groupWrapper = messageStore.active()
  if (groupWrapper?.group.id !== groupId) return
  messageMarker.markFirstNewMessage(groupWrapper)
  appEvents.send('update:new-message-entry', { groupWrapper, receivedInThePast: true })
}

/** Loads what came since the last message. Nothing happens while the group loads already. */
export async function catchUp(groupId?: Id, showRefreshing = false): Promise<void> {
  if (!groupId || running.has(groupId)) return
  if (showRefreshing) messageStore.setStatus(groupId, 'messages_refreshing')
  const name = '_loadMissedNewMessagesForGroup() - Error loading missed messages'
  const [isOver, gap] = [watchSession(), messageGaps.of(groupId)]
  let isComplete = false
  // A request from before the connection came back can hang in the old one until its time is over.
  const again = (error: unknown) => {
    if (isOver() || messageGaps.of(groupId) === gap) throw error
    return loadMissed(groupId)
  }
  await run(groupId, async () => void (isComplete = await loadMissed(groupId).catch(again)), name)
  if (isComplete) await repair(groupId)
}

/** Resolves when what the server had at the call is here, or can't be loaded. */
export const upToDate = (groupId: Id) => running.get(groupId) ?? catchUp(groupId)

/** The messages after `anchor`. Nothing when too many were missed, or when the server doesn't know it any more. */
async function missedAfter(groupId: Id, anchor?: Id): Promise<ChatMessage[] | undefined> {
  const page = await newestPage(groupId, CATCH_UP, anchor)
  if (page.length < CATCH_UP) return page
  // Somebody may be reading, so the list stays if it can.
  const all = anchor && (await sameSession(MessagesDataService.listNext(groupId, MOST, anchor)).catch(() => undefined))
  return all && all.messages.length < MOST ? all.messages : undefined
}

/** False when the list was replaced: it needs no check then. */
async function loadMissed(groupId: Id): Promise<boolean> {
  messageStore.ensureEntry(groupId)
  const gap = messageGaps.of(groupId)
  const anchor = gap ? gap.anchor : lastHeard(messageStore.listOf(groupId))?.id
  const page = await missedAfter(groupId, anchor)
  if (!page) {
    await replaceList(groupId)
    return false
  }
  takeMissed(groupId, page)
  messageGaps.close(groupId, gap, newestOf(page)?.id)
  return true
}

function takeMissed(groupId: Id, page: ChatMessage[]) {
  const list = messageStore.listOf(groupId)
  const news = page.filter(({ id }) => !list.some((message) => message.id === id))
  messageMarker.hearOwn(groupId, news)
  const added = messageReceipt.take(groupId, list, messageReceipt.visible(groupId, news, true))

  const first = sortByDate(added).find(({ userId }) => userId !== UserService.getUserId())
  const isNew = isNewerThanDisplay(first, GroupCacheService.getGroupWrapper(groupId)?.badges)
  messageMarker.mark(groupId, isNew ? first : undefined)

  const groupWrapper = messageStore.active()
  if (groupWrapper?.group.id !== groupId || !added.length) return
  appEvents.send('update:new-message-entry', { groupWrapper, receivedInThePast: true })
}

/** Messages that the newest page should hold, if nobody has deleted them. */
function missingOn(page: readonly ChatMessage[], held: ReadonlySet<CachedMessage>) {
  const ids = new Set(page.map(({ id }) => id))
  const begin = Math.min(...page.map(({ creationDate }) => creationDate))
  return [...held].flatMap(({ id, creationDate }) => (creationDate > begin && !ids.has(id) ? [id] : []))
}

/**
 * Compares the end of the list with the server. What was deleted goes without moving whoever is reading; when the list is
 * wrong in another way, it is loaded anew.
 */
async function repair(groupId: Id) {
  const isOver = watchSession()
  const name = 'MessagesCacheService: _analyseAndRepairMessagesForGroup() -'
  try {
    const before = confirmedOf(groupId)
    const page = await newestPage(groupId, pageSize)
    const newest = messageReceipt.visible(groupId, page)
    deletedMessages.tell(groupId, await findDeleted(groupId, missingOn(page, before)))
    if (!messageStore.entry(groupId)) return
    const fault = findFault(messageStore.listOf(groupId), before, newest)
    if (!fault) return
    zvRemoteLogger.error(`${name} ${fault}`)
    await loadInitially(groupId)
  } catch (error) {
    if (!isOver()) zvRemoteLogger.error(`${name} Error loading messages`, error)
  }
}

/** The next older messages that are shown. Without a message to begin at, all of the newest ones are hidden. */
async function loadOlder(groupId: Id, anchor?: Id) {
  for await (const { page, isLast } of olderPages(groupId, anchor, pageSize)) {
    const shown = messageReceipt.visible(groupId, page)
    if (shown.length || groupId !== messageStore.activeId()) return { shown, isLast }
  }
  return { shown: [], isLast: true }
}

/** Puts the next older page before the messages of the open chat. */
export async function loadMore(): Promise<'success' | 'group_changed' | undefined> {
  const groupId = messageStore.activeId()
  const entry = groupId && messageStore.entry(groupId)
  if (!entry || running.has(groupId) || !entry.moreOldMessagesAvailable)
    throw new Error('MessagesCacheService: There are no more messages to load now')
  const anchor = oldestConfirmed(messageStore.listOf(groupId))?.id
  try {
    const { shown, isLast } = await loadOlder(groupId, anchor)
    const list = messageStore.listOf(groupId)
    // A list that was replaced meanwhile would get a hole.
    if (groupId !== messageStore.activeId() || oldestConfirmed(list)?.id !== anchor) return 'group_changed'
    if (isLast) messageStore.entry(groupId)!.moreOldMessagesAvailable = false
    messageReceipt.take(groupId, list, shown)
    messageMarker.mark(groupId)
    return 'success'
  } catch (error) {
    zvRemoteLogger.error('MessagesCacheService: Problems loading more messages', error)
    return undefined
  }
}

/** Goes on towards the newest messages where some were left out. */
export const loadNewer = (groupId: Id) => skippedMessages.loadNext(groupId, () => running.has(groupId))

/** So many messages are loaded on each side of one that was searched. */
const AROUND = 30

/** Loads an old message of the open chat with those around it; tells whether it is there. */
export async function loadAround(groupId: Id, messageId: Id) {
  try {
    const { messages } = await sameSession(MessagesDataService.listSurround(groupId, AROUND, messageId))
    while (running.has(groupId)) await running.get(groupId) // it can replace the list
    return groupId === messageStore.activeId() && skippedMessages.addAround(groupId, messageId, messages)
  } catch (error) {
    zvRemoteLogger.error('MessagesCacheService: Problems loading a message', error)
    return false
  }
}

/** We hear the open chat again, from now on. */
export function connected(groupId: Id) {
  messageGaps.open(groupId)
  setTimeout(() => void catchUp(messageStore.activeId(), true))
}

/**
 * A line that has died while the app slept looks connected for some seconds more. So nothing counts as seen until the badges
 * have told whether something is missing.
 */
export async function resumed(groupWrapper: GroupWrapper) {
  const groupId = groupWrapper.group.id
  const mark = () => messageMarker.markFirstNewMessage(groupWrapper, true)
  if (!messageGaps.isHeard(groupId)) return mark() // the connection that comes loads what was missed
  messageGaps.open(groupId)
  const [isOver, gap] = [watchSession(), messageGaps.of(groupId)]
  const heardUntil = lastHeard(messageStore.listOf(groupId))?.creationDate ?? 0
  const isMissing = (entry: BadgeEntry) =>
    Date.parse(entry.createdAt ?? '') >= heardUntil && !firstBadged(messageStore.listOf(groupId), [entry])
  appEvents.send('refresh-badges')
  const isComplete = await BadgeCacheService.getLoadingBadgePromise().then(
    () => {
      mark() // not sooner: only what came one by one while the app was away is counted by then
      return !messageMarker.newsOf(groupId).some(isMissing)
    },
    () => false,
  )
  if (isComplete || isOver()) messageGaps.close(groupId, gap)
  else await catchUp(groupId, true)
}

/** The newest message that somebody has seen in a chat without a line. */
let seenId: Id | undefined

/** To be called regularly while there is no line. What has come is read, unless the chat is unwatched. */
export async function followByAsking(groupId: Id, isUnwatched: () => boolean) {
  const [newest] = await newestPage(groupId, 1).catch(() => [])
  if (!newest || newest.id === seenId) return
  await catchUp(groupId)
  const open = messageStore.active()
  if (messageStore.status(groupId) !== 'messages_loaded' || open?.group.id !== groupId || isUnwatched()) return
  seenId = newest.id
  BadgeCacheService.resetBadgeMessageNew(open, true)
}

export const setScreenHeight = () => void (pageSize = pageSizeFor(Config.ScreenDimensions?.height ?? 0))
export const isLoading = (groupId: Id) => running.has(groupId)
