import { serverClock } from '@/shell/http/serverClock'
import type { Id, Iso, Ms } from '@/shell/records'
import type { BadgeEntry } from '@/shell/Badge'
import type { CachedMessage } from './CachedMessage'

type Numbered = Pick<CachedMessage, 'userId' | 'cmId'>

/** The rules of message lists. Lists are sorted by date, oldest first, and never changed here. */
type Messages = readonly CachedMessage[]

export const TEMPORARY_ID = 'temp_id_'

/** An own message that has no id from the server yet. */
export const isUnconfirmed = ({ id }: { id: Id }) => id.startsWith(TEMPORARY_ID)
export const isConfirmed = (message: { id: Id }) => !isUnconfirmed(message)

/** The message is on its way, or will be. */
export const isWaiting = ({ state }: CachedMessage) => state?.state === 'sending'
export const hasFailed = ({ state }: CachedMessage) => state?.state === 'error'

/** Only a line is missing. It stays so for its readers while the app tries again. */
export const waitsForLine = (message: CachedMessage) =>
  isUnconfirmed(message) && Boolean(message.isCutOff) && [-1, 1].includes(message.state?.key ?? 0)

/** After so many milliseconds words can have lost their sense, such as "I'm at the door": their writer is asked first. */
const ASKS_AFTER = 2 * 60 * 60_000
export const isLate = ({ creationDate, isMeant }: Pick<CachedMessage, 'creationDate' | 'isMeant'>) =>
  !isMeant && serverClock.now() - creationDate > ASKS_AFTER

/** The files that a message doesn't name yet, so that nobody else would see them. They were attached without a line. */
export function filesToSend({
  addedDocuments = [],
  imageEmbeddedGalleryIds = [],
  documentEmbeddedGalleryIds = [],
}: CachedMessage) {
  const named = [...imageEmbeddedGalleryIds, ...documentEmbeddedGalleryIds]
  return addedDocuments.filter(({ keptAs, galleryId }) => keptAs && !named.includes(galleryId))
}

/** It waits for a file that the server doesn't have yet, or is one itself. */
export const needsUpload = (message: CachedMessage) => message.messageType !== 'TEXT' || filesToSend(message).length > 0

/** Clocks differ, so what the server doesn't have yet stands behind all that it has. */
const compare = (a: CachedMessage, b: CachedMessage) =>
  Number(isUnconfirmed(a)) - Number(isUnconfirmed(b)) || a.creationDate - b.creationDate

/** Messages with equal dates keep their order. */
export function sortByDate(list: Messages): CachedMessage[] {
  const isSorted = list.every((message, index) => !index || compare(list[index - 1]!, message) <= 0)
  return isSorted ? [...list] : list.toSorted(compare)
}

/** Whether each message is the first one of its day, by the clock of this device. */
export function firstOfDays(list: Messages): boolean[] {
  let dayEnd = -Infinity
  return list.map(({ creationDate }) => {
    if (creationDate < dayEnd) return false
    dayEnd = new Date(creationDate).setHours(24, 0, 0, 0)
    return true
  })
}

export interface Merge {
  /** The list with the new messages, not sorted yet. */
  list: CachedMessage[]
  added: CachedMessage[]
  /** Own messages that the server has now, each with the server's copy. */
  echoes: [own: CachedMessage, copy: CachedMessage][]
}

/** Its sender has numbered it. */
export const isSame = (one: Numbered, other: Numbered) =>
  one.userId === other.userId && String(one.cmId) === String(other.cmId)

/** The message that was written here and of which this is the server's copy. */
const findOwn = (list: Messages, copy: CachedMessage, myId: Id | null) =>
  copy.userId === myId
    ? list.findLast((own) => own.selfSubmitted && isSame(own, copy) && (isUnconfirmed(own) || own.id === copy.id))
    : undefined

/** The server's copy of a message that was written here. */
export const findCopy = (list: Messages, own: CachedMessage) =>
  list.find((copy) => isConfirmed(copy) && isSame(copy, own))

/** Puts what came from the server into a list, each message once. */
export function merge(list: Messages, incoming: Messages, myId: Id | null): Merge {
  const result: Merge = { list: [...list], added: [], echoes: [] }
  for (const message of incoming) {
    const own = findOwn(result.list, message, myId)
    if (own) {
      if (own.state?.state !== 'received_from_websocket') result.echoes.push([own, message])
    } else if (!result.list.some(({ id }) => id === message.id)) {
      result.list.push(message)
      result.added.push(message)
    }
  }
  return result
}

/** The newest messages, and all that the server doesn't have yet. */
export function newestPage(list: Messages, size: number) {
  const newest = new Set(list.filter(isConfirmed).slice(-size))
  return list.filter((message) => newest.has(message) || isUnconfirmed(message))
}

export const hasDuplicates = (list: Messages) => new Set(list.map(({ id }) => id)).size < list.length

/** The message from which on older ones are asked for. */
export const oldestConfirmed = (list: Messages) => list.find(isConfirmed)

/**
 * The message after which new ones are asked for. An own message that only the answer to its request has confirmed
 * doesn't count: others may have written before it while we couldn't hear them.
 */
export const lastHeard = (list: Messages) =>
  list.findLast((message) => isConfirmed(message) && message.state?.state !== 'sent')

/**
 * Says what is wrong with a list, given the newest messages that the server has and the confirmed ones that the list held
 * when these were asked for. What came in meanwhile is no fault, on either side.
 */
export function findFault(list: Messages, before: ReadonlySet<CachedMessage>, newest: Messages): string | undefined {
  const onServer = new Set(newest.map(({ id }) => id))
  const held = list.filter((message) => isConfirmed(message) && (before.has(message) || onServer.has(message.id)))
  const end = held.at(-1)?.creationDate ?? Infinity
  const expected = sortByDate(newest).filter(({ creationDate }) => creationDate <= end)
  if (held.length < expected.length || (newest.length && !expected.length))
    return `Cached messages length , ${held.length} is shorter than loaded messages ${newest.length}`
  const index = expected.findLastIndex(({ id }, place) => held[held.length - expected.length + place]!.id !== id)
  return index < 0 ? undefined : `Cached messages are inconsistent, index: ${expected.length - 1 - index}`
}

/** The newest message by its date: a waiting one at the end can be older than what others have written since. */
export const newestOf = <Message extends { creationDate: number }>(list: readonly Message[]): Message | undefined =>
  list.reduce((a, b) => (b.creationDate >= a.creationDate ? b : a), list[0]!)

/** Whether the message came after the user last looked into the group. */
export const isNewerThanDisplay = (
  message: CachedMessage | undefined,
  badges: { lastModifiedDisplay?: Iso } | undefined,
) => Boolean(message && badges?.lastModifiedDisplay) && Date.parse(badges!.lastModifiedDisplay!) < message!.creationDate

/** The first message that a list of badges names, by its own id or by its file's. */
export function firstBadged(list: Messages, badges: BadgeEntry[]) {
  const ids = new Set(badges.map(({ id }) => id))
  return list.find(({ id, content }) => ids.has(id) || ids.has(content))
}

/**
 * Where the new messages begin. Important messages are counted among the documents: those just before belong to them, also
 * when the group has told of something in between.
 */
export function firstNew(list: Messages, news: BadgeEntry[], newDocuments: BadgeEntry[] = []) {
  const first = firstBadged(list, news)
  if (!first) return undefined
  const before = list.slice(0, list.indexOf(first))
  const seen = before.findLastIndex((message) => !message.systemMessage && !firstBadged([message], newDocuments))
  return firstBadged(list.slice(seen + 1), [...newDocuments, ...news])
}

/** The first message of others that came after a moment. Of what the server tells by itself only what it counts is news. */
export const firstAfter = (list: Messages, moment: Ms, myId: Id | null, news: BadgeEntry[] = []) =>
  list.find(
    ({ id, creationDate, userId, systemMessage }) =>
      creationDate > moment && userId !== myId && (!systemMessage || news.some((entry) => entry.id === id)),
  )

/** Whether the new messages begin in a list, or behind it. */
export function holdsBeginning(list: Messages, news: BadgeEntry[]) {
  const oldest = oldestConfirmed(list)?.creationDate ?? 0
  return news.every(({ createdAt }) => !createdAt || Date.parse(createdAt) >= oldest)
}

/** How many messages are asked for at once: enough for the screen. */
export const pageSizeFor = (screenHeight: number) => Math.floor(Math.max(10, screenHeight / 60))

/** A number for a new message, by which its sender knows it again; none that another own message has. */
export function drawNumber(list: Messages, myId: Id | null, random = Math.random): string {
  const number = String(Math.floor(random() * 1_000_000))
  const isTaken = list.some(({ userId, cmId }) => userId === myId && String(cmId) === number)
  return isTaken ? drawNumber(list, myId, random) : number
}
