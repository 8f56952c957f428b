import type { Id, Ms } from '@/shell/records'
import type { BadgeEntry } from '@/shell/Badge'
import type { CachedMessage, GroupMessageCache } from './CachedMessage'
import { firstAfter, firstNew } from './messageRules'
import type { ReadingPlace } from './readingPlaces'

type News = BadgeEntry & Partial<ReadingPlace>

/** What is known of a chat. */
export interface Chat {
  list: readonly CachedMessage[]
  /** What the server counts as new, and the new documents of the group. */
  news: News[]
  documents?: BadgeEntry[]
  /** Where the user has stopped reading, and the newest message that was there at the end of their last visit. */
  place?: ReadingPlace
  knownUntil?: Ms
  /** The messages from here on stand below the line over the new ones. */
  begin: Ms
  /** Its reader has had all that is here. */
  isSettled?: boolean
  myId: Id | null
}

/** What follows on the messages that were read. */
export function following(readUntil: Ms, list: readonly CachedMessage[], myId: Id | null, entry?: GroupMessageCache) {
  const { skipped, moreOldMessagesAvailable } = entry ?? {}
  const follows = list.find(({ creationDate }) => creationDate > readUntil)
  const isSkipped = skipped && readUntil < skipped.to && (follows?.creationDate ?? Infinity) >= skipped.to
  return {
    next: firstAfter(list, readUntil, myId),
    /** It isn't here, as when somebody looks at an old message, or of very many at the newest. */
    isCut: isSkipped || (moreOldMessagesAvailable && follows === list[0]),
  }
}

export const entryOf = ({ id, creationDate }: CachedMessage) => ({
  id,
  createdAt: new Date(creationDate).toISOString(),
})

/**
 * A chat opens at what has come since the last visit; else where its reader has stopped; else, when all was read here, at what
 * the server counts as new; else at its end. There stands the line over the new messages, which only goes up while somebody
 * reads, to what loads late. Gives its place, and the new messages from there on, also those that aren't loaded yet.
 */
export function beginning({ list, news, documents, place, knownUntil = Infinity, begin, isSettled, myId }: Chat) {
  const after = (moment: Ms) => news.filter(({ createdAt }) => createdAt && Date.parse(createdAt) > moment)
  const since = place ? after(knownUntil) : news
  // What was counted here has no date.
  const first = place ? firstAfter(list, knownUntil, myId, since) : firstNew(list, news, documents)
  const stopped = place && !first && !since.length ? Date.parse(place.createdAt) : undefined
  const opensAt = first?.creationDate ?? stopped ?? begin
  const rest: News[] = since.length || !first ? since : [entryOf(first)]
  return {
    begin: place && !isSettled ? opensAt : Math.min(begin, opensAt),
    news: stopped ? [place!, ...after(stopped)] : rest,
  }
}
