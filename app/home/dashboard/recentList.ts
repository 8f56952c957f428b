/*
 * Lets groups and channels share one list by hiding where each keeps its id and name. Sorting
 * compares dates as text, so they need one common format; a missing date becomes an empty text,
 * which is smaller than any date.
 */
import type { ChannelWrapper } from '@/channel/ChannelWrapper'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { findByName } from '@/ui/utilities/findText'

/** A group, chat or channel. */
export type RecentEntry = GroupWrapper | ChannelWrapper

/**
 * The presence of the property decides, not its value.
 */
export const isChannel = (entry: RecentEntry): entry is ChannelWrapper => 'channel' in entry
export const idOf = (entry: RecentEntry) => (isChannel(entry) ? entry.channel.id : entry.group.id)
/**
 * A channel can lack a name: the empty text keeps the search working on strings.
 */
const nameOf = (entry: RecentEntry) => (isChannel(entry) ? (entry.name ?? '') : entry.displayName)

/** Newest activity first; things that were never active keep their order at the end. */
export const byActivity = <Entry extends RecentEntry>(
  entries: readonly Entry[],
  dateOf = ({ newestBadgeDate }: Entry) => newestBadgeDate,
) =>
  entries
    .map((entry) => ({ entry, date: dateOf(entry) ?? '' }))
    .sort((a, b) => (a.date === b.date ? 0 : a.date < b.date ? 1 : -1))
    .map(({ entry }) => entry)

export const matching = <Entry extends RecentEntry>(entries: readonly Entry[], text: string) =>
  findByName(entries, text, nameOf)
