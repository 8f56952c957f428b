import type { KeyUnder } from '@/shell/languages/texts'
import { shallowReactive } from 'vue'
import type { BadgeKey, NotificationHistoryEntry } from './Badge'
import type { Id } from './records'

type Entry = NotificationHistoryEntry

export type NewsText = KeyUnder<'mynotifications.label.notification_description'>

/** What a subject tells people of its news: in the list at the right edge, and by a notice while the app is open. */
export interface News<Key extends string> {
  /**
   * Tells for each kind what has happened, by the name of a text in `mynotifications.label.notification_description`. The text
   * follows the name of whoever has done it, if the entry `isSigned`.
   */
  texts: Record<Key, NewsText | ((entry: Entry, isSigned: boolean) => NewsText)>
  /** Gives the names in the text; nothing when what they name is gone. */
  names(entry: Entry): Record<string, string> | undefined
  /** The icon stands where nobody is named who has done it. */
  icon(entry: Entry): string
  /** Tells whether the entry is about what the organisation has switched off. */
  isOff?(entry: Entry): boolean
  /** Leads to what the entry tells of. */
  open(entry: Entry): unknown
  /** Tells whether the entry hides who has done it. */
  isUnsigned?(entry: Entry): boolean
  /** Loads the names in the texts. The entries are those of all subjects. */
  load?(entries: Entry[]): unknown
  /** Forgets the loaded names: the list begins anew, perhaps for another user. */
  forget?(): void
  /** Gives the notice for more news than before; none while they are on screen. Groups have one notice for all their news. */
  notice?(key: Key, topId: Id): { text: string; open(): void } | undefined
  /** The user's switch for push notifications of these news. */
  push?: 'channelArticlePushEnabled' | 'templateFormPushEnabled'
}

/** The news of the subjects that have started. */
export const allNews = shallowReactive(new Set<News<string>>())
export const newsOf = (key: string) => [...allNews].find(({ texts }) => key in texts)

/** Makes a subject's news one of its services. */
export const createNews = <Key extends BadgeKey>(news: News<Key>) => ({ start: () => void allNews.add(news) })

/** Gives the badge of which an entry tells. Personal documents have only one. */
export function keyOf({ topType, type }: Pick<Entry, 'topType' | 'type'>) {
  if (topType === 'dispatch') return 'dispatchMappingEntryNew'
  return type === 'articlePublished' ? 'articleNew' : type
}
