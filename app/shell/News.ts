import { shallowReactive } from 'vue'
import type { BadgeKey, NotificationHistoryEntry } from './Badge'
import type { Id } from './records'

type Entry = NotificationHistoryEntry

/** What a subject tells people of its news: in the list at the right edge, and by a notice while the app is open. */
export interface News<Key extends string> {
  /**
   * What has happened, for each kind: the name of a text in `mynotifications.label.notification_description`. It follows the
   * name of whoever has done it, if `isSigned`.
   */
  texts: Record<Key, string | ((entry: Entry, isSigned: boolean) => string)>
  /** What the texts name; nothing when it is gone. */
  names(entry: Entry): Record<string, string> | undefined
  /** Stands in place of the person who has done it. */
  icon(entry: Entry): string
  /** Leads to what the entry tells of. */
  open(entry: Entry): unknown
  /** Nobody is to be named. */
  isUnsigned?(entry: Entry): boolean
  /** Loads what the texts name. The entries are those of all subjects. */
  load?(entries: Entry[]): unknown
  /** Forgets what was loaded: the list begins anew, perhaps for another user. */
  forget?(): void
  /** Tells that there is more than before; nothing while that is on screen. Groups have one notice for all their news. */
  notice?(key: Key, topId: Id): { text: string; open(): void } | undefined
}

/** Of the subjects that have started. */
export const allNews = shallowReactive(new Set<News<string>>())
export const newsOf = (key: string) => [...allNews].find(({ texts }) => key in texts)

/** A subject's news as one of its services. */
export const createNews = <Key extends BadgeKey>(news: News<Key>) => ({ start: () => void allNews.add(news) })

/** The badge of which an entry tells. Personal documents have only one. */
export function keyOf({ topType, type }: Pick<Entry, 'topType' | 'type'>) {
  if (topType === 'dispatch') return 'dispatchMappingEntryNew'
  return type === 'articlePublished' ? 'articleNew' : type
}
