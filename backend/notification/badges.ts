import { newsSums, otherNews, type BadgeKey, type TopType } from '@/shell/Badge'
import type { Id, Iso } from '@/shell/records'
import type { User } from '@/user/data/User'
import { showToAll } from '../frame/groupList'
import { membersOf } from '../frame/membership'
import { now, ownParts, ownRecords, touch, type Tenant } from '../frame/tenant'

export interface BadgeEntry {
  id: Id
  createdAt: Iso
  parentId?: Id
  originatorUserId?: Id
}
export interface BadgeList {
  values: BadgeEntry[]
  lastModified: Iso
}
/** The badge lists of one group, channel …, by key ("messageNew"). */
export interface Top {
  lists: Record<string, BadgeList>
  lastModifiedDisplay: Iso
  /** False until somebody who was added has opened the group. */
  groupSeen: boolean
}

export interface HistoryEntry extends BadgeEntry {
  topType: TopType
  topId: Id
  type: string
  seen: boolean
}

const HISTORY_LENGTH = 200
const NEVER = new Date(0).toISOString()

interface UserBadges extends Record<TopType, Map<Id, Top>> {
  /** Newest first. */
  history: HistoryEntry[]
  lastDisplay: Iso
}

const badgesOf = ownRecords('badges', () => new Map<Id, UserBadges>())
const topTypes = Object.keys({ ...newsSums, ...otherNews }) as TopType[]

export function badgesOfUser(tenant: Tenant, userId: Id) {
  const all = badgesOf(tenant)
  const badges =
    all.get(userId) ?? ({ history: [], lastDisplay: new Date(now()).toISOString() } as unknown as UserBadges)
  // Badges of an earlier version lack the subjects that had no news then.
  for (const topType of topTypes) badges[topType] ??= new Map()
  all.set(userId, badges)
  return badges
}

export function topOf(tenant: Tenant, userId: Id, topType: TopType, topId: Id): Top {
  const tops = badgesOfUser(tenant, userId)[topType]
  if (!tops.has(topId)) tops.set(topId, { lists: {}, lastModifiedDisplay: NEVER, groupSeen: true })
  return tops.get(topId)!
}

/**
 * Lists what users have besides groups, with the moment of the newest entry: it decides the place on the start page.
 */
type Lister = (user: User) => Iterable<[id: Id, newest: Iso]>
/** Whether the user may still open what an entry tells of. */
type Check = (user: User, id: Id) => boolean
const listersOf = ownParts(() => new Map<TopType, { lister: Lister; mayOpen: Check }>())
/** To be called by whoever keeps the channels, form templates … */
export const listTops = (tenant: Tenant, topType: TopType, lister: Lister, mayOpen: Check = () => true) =>
  void listersOf(tenant).set(topType, { lister, mayOpen })
export const mayOpen = (tenant: Tenant, user: User, topType: TopType, id: Id) =>
  listersOf(tenant).get(topType)?.mayOpen(user, id) ?? true

/** The badge lists of everything of a kind that the user has. */
export function topsOf(tenant: Tenant, user: User, topType: TopType) {
  const listed = listersOf(tenant).get(topType)
  const held: Iterable<[Id, Iso]> = listed
    ? listed.lister(user)
    : [...badgesOfUser(tenant, user.id)[topType].keys()].map((id) => [id, ''])
  return [...held].map(([id, newest]): [Id, Top] => {
    const top = topOf(tenant, user.id, topType, id)
    const lists = Object.entries(top.lists).map(([key, list]) => {
      const values = list.values.filter((entry) => mayOpen(tenant, user, topType, entry.id))
      return [key, { ...list, values }]
    })
    const lastModifiedDisplay = newest > top.lastModifiedDisplay ? newest : top.lastModifiedDisplay
    return [id, { ...top, lists: Object.fromEntries(lists), lastModifiedDisplay }]
  })
}

export interface News {
  topType: TopType
  topId: Id
  /** The badge list, "messageNew". */
  key: BadgeKey
  id: Id
  parentId?: Id
  /** Who has caused the news, and gets no badge for it. */
  by?: Id
  /** The moment, for what happened before the start, and for what nobody may know the time of; news come in their order. */
  at?: Iso
  /** Nothing new has happened: what the start page tells of the group keeps its time. */
  isReminder?: boolean
}

/**
 * Tells users about something new: a badge entry and an entry in their history. When the same person causes the same
 * again, it takes the place of what the user hasn't seen yet.
 */
export function raiseBadge(tenant: Tenant, userIds: Iterable<Id>, news: News) {
  const { topType, topId, key, id, parentId, by, at, isReminder } = news
  for (const userId of userIds) {
    if (userId === by) continue
    const top = topOf(tenant, userId, topType, topId)
    const list = (top.lists[key] ??= { values: [], lastModified: '' })
    if (at) list.lastModified = at
    else touch(list)
    const entry: BadgeEntry = { id, createdAt: list.lastModified, parentId, originatorUserId: by }
    const isSame = (other: BadgeEntry) => other.id === id && other.originatorUserId === by
    list.values = [...list.values.filter((value) => !isSame(value)), entry]
    if (!isReminder && entry.createdAt > top.lastModifiedDisplay) top.lastModifiedDisplay = entry.createdAt
    const badges = badgesOfUser(tenant, userId)
    const type = historyTypeOf(key)
    const earlier = badges.history.filter(
      (other) => other.seen || other.type !== type || other.topId !== topId || !isSame(other),
    )
    // Of some only the day is known: among the others' moments the place would tell theirs.
    const older = earlier.findIndex(({ createdAt }) => createdAt <= entry.createdAt)
    earlier.splice(older < 0 ? earlier.length : older, 0, { ...entry, topType, topId, type, seen: false })
    badges.history = earlier.slice(0, HISTORY_LENGTH)
  }
}

/** Tells everybody else in a group of news. Who had hidden the chat sees it again, or the news would reach nobody. */
export function raiseGroupBadge(tenant: Tenant, groupId: Id, key: BadgeKey, id: Id, by: Id) {
  showToAll(tenant, groupId)
  const group = tenant.groups.get(groupId)
  if (group) raiseBadge(tenant, membersOf(tenant, group), { topType: 'group', topId: groupId, key, id, by })
}

const historyTypeOf = (key: string) => (key === 'articleNew' ? 'articlePublished' : key)

/** Takes entries out of a user's lists and marks them as seen in the history. */
export function clearBadges(
  tenant: Tenant,
  userId: Id,
  topType: TopType,
  topId: Id,
  applies: (key: string, entry: BadgeEntry) => boolean,
) {
  const { [topType]: tops, history } = badgesOfUser(tenant, userId)
  for (const [key, list] of Object.entries(tops.get(topId)?.lists ?? {})) {
    const left = list.values.filter((entry) => !applies(key, entry))
    if (left.length === list.values.length) continue
    list.values = left
    touch(list)
  }
  for (const entry of history)
    if (entry.topType === topType && entry.topId === topId && applies(keyOf(entry), entry)) entry.seen = true
}

const keyOf = ({ type }: HistoryEntry) => (type === 'articlePublished' ? 'articleNew' : type)

/** Takes the badges of something that is gone for everybody, such as a deleted message, and of what belongs to it. */
export function withdrawBadge(tenant: Tenant, topType: TopType, topId: Id, id: Id) {
  for (const [userId, badges] of badgesOf(tenant)) {
    const isGone = (entry: BadgeEntry) => entry.id === id || entry.parentId === id
    clearBadges(tenant, userId, topType, topId, (_key, entry) => isGone(entry))
    badges.history = badges.history.filter((entry) => entry.topId !== topId || !isGone(entry))
    const top = badges[topType].get(topId)
    const newest = badges.history.find((entry) => entry.topType === topType && entry.topId === topId)
    if (top) top.lastModifiedDisplay = newest?.createdAt ?? NEVER
  }
}

/** Takes the badges of a group, channel … that a user no longer has, or nobody any more. */
export function forgetTop(
  tenant: Tenant,
  topType: TopType,
  topId: Id,
  userIds: Iterable<Id> = badgesOf(tenant).keys(),
) {
  for (const userId of userIds) {
    const badges = badgesOfUser(tenant, userId)
    badges[topType].delete(topId)
    badges.history = badges.history.filter((entry) => entry.topType !== topType || entry.topId !== topId)
  }
}

export function clearAllBadges(tenant: Tenant, userId: Id) {
  const badges = badgesOfUser(tenant, userId)
  for (const topType of topTypes)
    for (const [topId, top] of badges[topType]) {
      clearBadges(tenant, userId, topType, topId, () => true)
      top.groupSeen = true
    }
  for (const entry of badges.history) entry.seen = true
}
