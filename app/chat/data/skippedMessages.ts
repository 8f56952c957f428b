/**
 * For a chat with more new messages than anybody wants to load at once: it holds their beginning and the newest ones, and
 * shows the beginning until the reader has come through, or goes to the end. It is the same with an old message that somebody
 * has searched.
 */
import type { BadgeEntry } from '@/shell/Badge'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { sameSession } from '@/shell/session/sameSession'
import type { ChatMessage } from '@/group/Group'
import { MessagesDataService } from '@/group/data/MessagesDataService'
import type { CachedMessage, Skipped } from './CachedMessage'
import * as messageReceipt from './messageReceipt'
import { isUnconfirmed, sortByDate } from './messageRules'
import * as messageStore from './messageStore'

/** So many messages are loaded on each side of the first new one, and twice as many whenever the reader needs more. */
const AROUND = 30
/** Some news are named by their file, and some back ends go on counting what was deleted. */
const TRIES = 5

/** The messages around the first new one, the oldest first. */
async function loadFirstNew(groupId: Id, news: readonly BadgeEntry[]) {
  const byDate = news.toSorted((a, b) => (a.createdAt ?? '').localeCompare(b.createdAt ?? ''))
  for (const { id } of byDate.slice(0, TRIES)) {
    const around = sameSession(MessagesDataService.listSurround(groupId, AROUND, id))
    const page = await around.catch((error) => {
      if (!ServerErrorService.notFound(error)) throw error
    })
    const place = page?.messages.length ? sortByDate(page.messages as CachedMessage[]) : []
    if (place.some((message) => message.id === id)) return place
  }
  return undefined
}

/** Puts the first new messages before the newest ones, of which `oldest` is the first that was loaded. */
export async function addFirstNew(
  groupId: Id,
  news: readonly BadgeEntry[],
  newest: CachedMessage[],
  oldest: CachedMessage,
) {
  const page = await loadFirstNew(groupId, news)
  const last = page?.at(-1) ?? oldest
  const [from, to] = [last.creationDate, oldest.creationDate]
  const first = (page ?? []).filter(({ creationDate }) => creationDate < to)
  return {
    shown: [...messageReceipt.visible(groupId, first), ...newest],
    skipped: from < to ? { lastId: last.id, from, to } : undefined,
  }
}

/**
 * Puts an old message before the newest ones, together with those around it, which came from the server. False when it has
 * been deleted.
 */
export function addAround(groupId: Id, messageId: Id, around: ChatMessage[]) {
  const page = sortByDate(around as CachedMessage[])
  const last = page.at(-1)
  if (!last || !page.some(({ id }) => id === messageId)) return false
  giveUp(groupId)
  const newest = messageStore.listOf(groupId)
  const to = newest.find((message) => !isUnconfirmed(message))?.creationDate ?? 0
  const skipped = last.creationDate < to ? { lastId: last.id, from: last.creationDate, to } : undefined
  Object.assign(messageStore.ensureEntry(groupId), { skipped, moreOldMessagesAvailable: true })
  messageReceipt.take(groupId, newest, messageReceipt.visible(groupId, page))
  return true
}

/**
 * Loads what follows on the first new messages, while somebody reads there; tells whether that has worked. `isReplaced`: the
 * list begins anew, and would get a hole.
 */
export async function loadNext(groupId: Id, isReplaced: () => boolean) {
  const skipped = messageStore.entry(groupId)?.skipped
  if (!skipped || isReplaced()) return false
  const load = (id: Id) => sameSession(MessagesDataService.listNext(groupId, 2 * AROUND, id))
  try {
    const { messages } = await load(skipped.lastId).catch((error) => {
      const held = inOnePiece(messageStore.listOf(groupId), skipped).at(-1)
      if (ServerErrorService.notFound(error) && held) return load(held.id) // it was deleted
      throw error
    })
    const entry = messageStore.entry(groupId)
    if (isReplaced() || entry?.skipped?.lastId !== skipped.lastId) return false
    const page = sortByDate(messages as CachedMessage[])
    const last = page.at(-1)
    const isWhole = !last || page.length < 2 * AROUND || last.creationDate >= skipped.to
    entry.skipped = isWhole ? undefined : { ...skipped, lastId: last.id, from: last.creationDate }
    messageReceipt.take(groupId, messageStore.listOf(groupId), messageReceipt.visible(groupId, page))
    return true
  } catch (error) {
    zvRemoteLogger.error('MessagesCacheService: Problems loading more messages', error)
    return false
  }
}

const isBehind = (message: CachedMessage, { from }: Skipped) => isUnconfirmed(message) || message.creationDate > from

/** The messages that can be shown together. */
export const inOnePiece = (list: readonly CachedMessage[], skipped?: Skipped) =>
  skipped ? list.filter((message) => !isBehind(message, skipped)) : list

/** Whoever goes on to the newest messages gives up the first ones. They load again for those who look for them. */
export function giveUp(groupId: Id) {
  const entry = messageStore.entry(groupId)
  const skipped = entry?.skipped
  if (!skipped) return
  Object.assign(entry, { skipped: undefined, moreOldMessagesAvailable: true })
  const isNewest = (message: CachedMessage) => isUnconfirmed(message) || message.creationDate >= skipped.to
  const newest = messageStore.listOf(groupId).filter(isNewest)
  messageStore.setList(groupId, newest)
}
