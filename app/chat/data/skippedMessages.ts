import type { BadgeEntry } from '@/shell/Badge'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { sameSession } from '@/shell/session/sameSession'
import { MessagesDataService } from '@/group/data/MessagesDataService'
import type { CachedMessage, GroupMessageCache } from './CachedMessage'
import { messageReceipt } from './messageReceipt'
import { isUnconfirmed, sortByDate } from './messageRules'
import { messageStore } from './messageStore'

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
async function addFirstNew(groupId: Id, news: readonly BadgeEntry[], newest: CachedMessage[], oldest: CachedMessage) {
  const page = await loadFirstNew(groupId, news)
  const { id, creationDate } = page?.at(-1) ?? oldest
  const first = (page ?? []).filter((message) => message.creationDate < oldest.creationDate)
  return {
    shown: [...messageReceipt.visible(groupId, first), ...newest],
    skippedAfter: creationDate < oldest.creationDate ? { id, creationDate } : undefined,
  }
}

/** Loads what follows on the first new messages, while somebody reads there; tells whether that has worked. */
async function loadNext(groupId: Id) {
  const after = messageStore.entry(groupId)?.skippedAfter
  if (!after) return false
  const load = (id: Id) => sameSession(MessagesDataService.listNext(groupId, 2 * AROUND, id))
  try {
    const { messages } = await load(after.id).catch((error) => {
      const held = messageStore.listOf(groupId).findLast((message) => !isBehind(message, after))
      if (ServerErrorService.notFound(error) && held) return load(held.id) // it was deleted
      throw error
    })
    const entry = messageStore.entry(groupId)
    if (entry?.skippedAfter?.id !== after.id) return false
    const list = messageStore.listOf(groupId)
    const page = sortByDate(messages as CachedMessage[])
    const isWhole = page.length < 2 * AROUND || list.some(({ id }) => id === page.at(-1)!.id)
    const { id, creationDate } = page.at(-1) ?? after
    entry.skippedAfter = isWhole ? undefined : { id, creationDate }
    messageReceipt.take(groupId, list, messageReceipt.visible(groupId, page))
    return true
  } catch (error) {
    zvRemoteLogger.error('MessagesCacheService: Problems loading more messages', error)
    return false
  }
}

/** Whoever goes on to the newest messages gives up the first ones. They load again for those who look for them. */
function giveUp(groupId: Id) {
  const entry = messageStore.entry(groupId)
  const after = entry?.skippedAfter
  if (!after) return
  Object.assign(entry, { skippedAfter: undefined, moreOldMessagesAvailable: true })
  const newest = messageStore.listOf(groupId).filter((message) => isBehind(message, after))
  messageStore.setList(groupId, newest)
}

const isBehind = (message: CachedMessage, after: Pick<CachedMessage, 'creationDate'>) =>
  isUnconfirmed(message) || message.creationDate > after.creationDate

/**
 * For a chat with more new messages than anybody wants to load at once: it holds their beginning and the newest ones, and
 * shows the beginning until the reader has come through, or goes to the end.
 */
export const skippedMessages = {
  addFirstNew,
  loadNext,
  giveUp,
  /** The messages that can be shown together. */
  inOnePiece: (list: readonly CachedMessage[], after: GroupMessageCache['skippedAfter']) =>
    after ? list.filter((message) => !isBehind(message, after)) : list,
}
