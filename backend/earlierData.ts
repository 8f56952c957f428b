/*
 * Converts a tenant's stored data in place, from arrays and records per user to the maps and
 * shared news that the current code reads. Messages, sendings, events, posts and dispatch batches
 * are rebuilt first, then settings and daily counts, and the badges come last. Those are merged
 * across users into one piece of news for each happening and raised again through the notification
 * functions. The data has to be in the earlier form: a sending without its `forms`, for one, makes
 * the conversion throw.
 */
import type { BadgeKey, TopType } from '@/shell/Badge'
import type { Id, Iso } from '@/shell/records'
import type { ChatMessage } from '@/group/Group'
import { postsOf, type Post } from './channel/posts'
import { dispatchOf } from './dispatch/dispatch'
import { allEvents } from './event/events'
import { formsOf, type Sending, type StoredForm } from './form/forms'
import { LargeMap } from './frame/store/large'
import type { Tenant } from './frame/tenant'
import {
  noteDisplay,
  noteOpened,
  noteSeen,
  raiseBadge,
  type BadgeEntry,
  type HistoryEntry,
  type News,
  type Seen,
  type Top,
} from './notification/badges'
import { historyOf, type DayActs } from './report/history'
import { changeSettings } from './user/settings'

/** In earlier versions each user had all news in records of their own. */
type EarlierTops = Record<TopType, Map<Id, Pick<Top, 'lists' | 'groupSeen'>>>
type EarlierBadges = EarlierTops & { history: HistoryEntry[]; lastDisplay: Iso }

/** Brings what an earlier version has kept into the form that it has now. */
export function bringUpToDate(tenant: Tenant) {
  for (const [groupId, messages] of tenant.messages as Map<Id, unknown>)
    tenant.messages.set(groupId, new LargeMap((messages as ChatMessage[]).map((message) => [message.id, message])))
  // A sending keeps only the ids of its forms. They are read out before `forms` is overwritten
  // with undefined.
  for (const sending of formsOf(tenant).sendings.values()) {
    const { forms } = sending as Sending & { forms?: StoredForm[] }
    Object.assign(sending, { formIds: forms!.map(({ id }) => id), forms: undefined })
  }
  for (const event of allEvents(tenant)) {
    event.answers = new LargeMap(event.answers)
    for (const choice of [...event.dates, ...event.places]) choice.votes = new LargeMap(choice.votes)
  }
  for (const post of postsOf(tenant).values()) {
    // Only who has read the post is carried over: each reader becomes a key with the value true,
    // and any other detail is dropped.
    const { userReadDetails } = post as Post & { userReadDetails?: { userId: Id }[] }
    const readers = userReadDetails!.map(({ userId }) => [userId, true] as const)
    const apart = { readers: new LargeMap(readers), likes: new LargeMap(post.likes) }
    Object.assign(post, apart, { userReadDetails: undefined })
  }
  for (const batch of dispatchOf(tenant).batches.values()) batch.entries = new LargeMap(batch.entries)
  takeSettings(tenant)
  takeCounts(tenant)
  // The old records are taken off the tenant before the news is raised again, so they don't stay
  // beside the new ones.
  const badges = tenant.own.badges as Map<Id, EarlierBadges> | undefined
  delete tenant.own.badges
  if (badges) takeNews(tenant, badges)
}

function takeSettings(tenant: Tenant) {
  const all = tenant.own.userSettings as Map<Id, Record<'groups' | 'devices', Map<string, never>>> | undefined
  for (const [userId, { groups, devices }] of all ?? [])
    changeSettings(tenant, userId, { groups: Object.fromEntries(groups), devices: Object.fromEntries(devices) })
}

/** Each act had the counts of all days. The first versions counted nothing. */
function takeCounts(tenant: Tenant) {
  const history = historyOf(tenant)
  // Counts that are in a `LargeMap` already have the new form and must not be read as arrays.
  if (history.acts instanceof LargeMap) return
  const counts = Object.entries(history.acts as unknown as Record<keyof DayActs, number[]>)
  history.acts = new LargeMap()
  for (const [act, ofDays] of counts)
    for (const [index, times] of ofDays.entries()) {
      // The place in the array is the distance from `firstDay`. With a first day of 100, the
      // counts [0, 3] of an act give only day "101" with 3; days without a count get no entry from
      // that act. Spreading the day's record keeps the acts that were added before.
      const day = String(history.firstDay + index)
      if (times) history.acts.set(day, { ...history.acts.get(day), [act]: times })
    }
}

/** What each user was told of, and what of it is still new. */
function takeNews(tenant: Tenant, badges: Map<Id, EarlierBadges>) {
  // One entry for each happening, whoever was told. If u1 still has it as new from 10:00 and u2
  // has seen it at 10:05, the result is one piece of news at 10:05, to u1 and u2, seen by u2.
  const all = new Map<string, News & { at: Iso; to: Id[]; seenBy: Id[] }>()
  const add = (userId: Id, topType: TopType, topId: Id, key: BadgeKey, entry: BadgeEntry, isSeen = false) => {
    const { id, createdAt, parentId, originatorUserId: by } = entry
    const same = [topType, topId, key, id, by].join(' ')
    const news = all.get(same) ?? { topType, topId, key, id, parentId, by, at: createdAt, to: [], seenBy: [] }
    all.set(same, news)
    if (createdAt > news.at) news.at = createdAt
    if (!news.to.includes(userId)) news.to.push(userId)
    if (isSeen) news.seenBy.push(userId)
  }
  for (const [userId, { history, lastDisplay, ...tops }] of badges) {
    noteDisplay(tenant, userId, lastDisplay)
    for (const [topType, ofType] of Object.entries(tops))
      for (const [topId, { lists, groupSeen }] of ofType) {
        if (!groupSeen) noteOpened(tenant, userId, topId, false)
        for (const [key, { values }] of Object.entries(lists))
          for (const entry of values) add(userId, topType as TopType, topId, key as BadgeKey, entry)
      }
    // The history adds only what was seen; what stands in the lists above counts as still new. The
    // user joins `to` here as well, because seen news must have been raised for them first.
    for (const { topType, topId, type, seen, ...entry } of history)
      if (seen)
        add(userId, topType, topId, (type === 'articlePublished' ? 'articleNew' : type) as BadgeKey, entry, true)
  }
  const seen = new Map<Id, Seen[]>()
  // News is raised from the oldest to the newest. The number that `raiseBadge` returns is needed
  // to mark it as seen, so `noteSeen` can run only after this loop, once for each user with their
  // whole list.
  for (const { to, seenBy, ...news } of [...all.values()].sort((a, b) => (a.at < b.at ? -1 : 1))) {
    const number = raiseBadge(tenant, to, news)
    for (const userId of seenBy) seen.set(userId, [...(seen.get(userId) ?? []), { ...news, number }])
  }
  for (const [userId, ofUser] of seen) noteSeen(tenant, userId, ofUser)
}
