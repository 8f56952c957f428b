import { lineOf, type BadgeKey, type TopType } from '@/shell/Badge'
import type { Id, Iso } from '@/shell/records'
import type { User } from '@/user/data/User'
import { showToAll } from '../frame/groupList'
import { isMember, membersOf } from '../frame/membership'
import { rolesOf } from '../frame/rights'
import { announceChange } from '../frame/socket'
import { LargeMap } from '../frame/store/large'
import { newId, now, ownParts, ownRecords, type Tenant } from '../frame/tenant'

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
/** What is new to a user in one group, channel …, by key ("messageNew"). */
export interface Top {
  lists: Partial<Record<BadgeKey, BadgeList>>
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
  /** Nothing new is there to be read, as after a like: what the start page tells of the group or channel keeps its time. */
  isReminder?: boolean
}

const HISTORY_LENGTH = 200
/** Of the news of one key. A chat opens where its new messages begin, also after a long holiday. */
const MOST = 1000
const NEVER = new Date(0).toISOString()

/** One of the news, for all who are told of it. */
interface Item extends News {
  at: Iso
  audience: string
}
/** What a user has done with those of one group, channel … */
interface Look {
  /** Up to these numbers the user has seen all news of a key … */
  until?: Partial<Record<BadgeKey, number>>
  /** … and of what came later these. */
  seen: string[]
  /** What came up to this number is none of the user's any more. */
  after?: number
  isUnopened?: boolean
  /** When the user has come into the group. */
  addedAt?: Iso
}

/** All news by their number, oldest first. */
const itemsOf = ownRecords('news', () => new LargeMap<Item>())
/** Those who are told of something together: mostly the members of a group, at hundreds of messages. */
const audiencesOf = ownRecords('newsAudiences', () => new LargeMap<Id[]>())
const looksOf = ownRecords('newsLooks', () => new LargeMap<Look>())
const displaysOf = ownRecords('newsDisplays', () => new LargeMap<Iso>())

/** The numbers of the news of one kind in one group, channel …, oldest first, by what they tell. */
type Alike = Map<string, string>
const kindOf = ({ topType, topId, key }: News) => `${topType} ${topId} ${key}`
const contentOf = ({ id, by }: News) => `${id} ${by}`

/** The way from users to their news. */
function createIndex(tenant: Tenant) {
  const index = {
    lastNumber: 0,
    audiences: new Map<string, string>(),
    byUser: new Map<Id, Set<string>>(),
    byAudience: new Map<string, Map<string, Alike>>(),
  }
  for (const [audience, userIds] of audiencesOf(tenant)) addAudience(index, audience, userIds)
  for (const [number, item] of itemsOf(tenant)) {
    alikeOf(index, item).set(contentOf(item), number)
    index.lastNumber = Math.max(index.lastNumber, Number(number))
  }
  return index
}
type Index = ReturnType<typeof createIndex>

const knownOf = ownParts((tenant) => ({ index: createIndex(tenant), undone: itemsOf(tenant).undone }))
function indexOf(tenant: Tenant) {
  const known = knownOf(tenant)
  const { undone } = itemsOf(tenant)
  if (known.undone !== undone) Object.assign(known, { index: createIndex(tenant), undone })
  return known.index
}

function alikeOf({ byAudience }: Index, item: Readonly<Item>) {
  const kinds = byAudience.get(item.audience)!
  const kind = kindOf(item)
  if (!kinds.has(kind)) kinds.set(kind, new Map())
  return kinds.get(kind)!
}

function addAudience({ audiences, byUser, byAudience }: Index, audience: string, userIds: readonly Id[]) {
  audiences.set(userIds.join(' '), audience)
  byAudience.set(audience, new Map())
  for (const userId of userIds) {
    if (!byUser.has(userId)) byUser.set(userId, new Set())
    byUser.get(userId)!.add(audience)
  }
}

function audienceOf(tenant: Tenant, userIds: Id[]) {
  const index = indexOf(tenant)
  const known = index.audiences.get(userIds.join(' '))
  if (known) return known
  const audience = newId('a')
  audiencesOf(tenant).set(audience, userIds)
  addAudience(index, audience, userIds)
  return audience
}

function removeItem(tenant: Tenant, number: string) {
  const item = itemsOf(tenant).get(number)!
  const { audience } = item
  const index = indexOf(tenant)
  const { audiences, byUser, byAudience } = index
  itemsOf(tenant).delete(number)
  const alike = alikeOf(index, item)
  alike.delete(contentOf(item))
  if (alike.size) return
  byAudience.get(audience)!.delete(kindOf(item))
  if (byAudience.get(audience)!.size) return
  const userIds = audiencesOf(tenant).get(audience)!
  byAudience.delete(audience)
  audiences.delete(userIds.join(' '))
  for (const userId of userIds) byUser.get(userId)!.delete(audience)
  audiencesOf(tenant).delete(audience)
}

/**
 * Tells users about something new: a badge entry and an entry in their history. When the same person causes the same
 * again, it takes the place of what was there.
 */
export function raiseBadge(tenant: Tenant, userIds: Iterable<Id>, news: News) {
  const told = [...userIds]
  if (told.every((userId) => userId === news.by)) return ''
  const hearing = new Set(told)
  announceChange(tenant, (userId) => hearing.has(userId)) // what falls due comes with nobody's call
  const index = indexOf(tenant)
  const items = itemsOf(tenant)
  // By the time, so that none is given again when the newest news have gone: people may have seen those.
  index.lastNumber = Math.max(now(), index.lastNumber + 1)
  const audience = audienceOf(tenant, told)
  const number = String(index.lastNumber)
  const item = { ...news, at: news.at ?? new Date(index.lastNumber).toISOString(), audience }
  items.set(number, item)
  const alike = alikeOf(index, item)
  const same = alike.get(contentOf(item))
  if (same) items.delete(same)
  alike.delete(contentOf(item))
  alike.set(contentOf(item), number)
  if (alike.size > MOST) removeItem(tenant, alike.values().next().value!)
  return number
}

/**
 * Tells everybody else in a group of news, but for those to whom all of it is new. Who had hidden the chat sees it again,
 * or the news would reach nobody.
 */
export function raiseGroupBadge(
  tenant: Tenant,
  groupId: Id,
  key: BadgeKey,
  id: Id,
  by: Id | undefined,
  newcomers: Id[] = [],
) {
  showToAll(tenant, groupId)
  const group = tenant.groups.get(groupId)
  if (!group) return
  const told = membersOf(tenant, group)
  for (const newcomer of newcomers) told.delete(newcomer)
  raiseBadge(tenant, told, { topType: 'group', topId: groupId, key, id, by })
}

/** One of the news as one user has it. */
interface Told {
  number: string
  item: Readonly<Item>
  isSeen: boolean
}

const lookKey = (userId: Id, topType: TopType, topId: Id) => `${userId} ${topType} ${topId}`

/** What several audiences were told of counts once, at the place of the newest. */
function together(alikes: Alike[]) {
  if (alikes.length === 1) return alikes[0]!
  const all: Alike = new Map()
  const entries = alikes.flatMap((alike) => [...alike])
  for (const [content, number] of entries.sort(([, a], [, b]) => Number(a) - Number(b))) {
    all.delete(content)
    all.set(content, number)
  }
  return all
}

/** What a user was told of, by group, channel …; of each kind oldest first. */
function toldTo(tenant: Tenant, userId: Id) {
  const { byUser, byAudience } = indexOf(tenant)
  // Each comment can have an audience of its own, since whoever writes one hears of the next.
  const kinds = new Map<string, Alike[]>()
  for (const audience of byUser.get(userId) ?? [])
    for (const [kind, alike] of byAudience.get(audience)!) if (!kinds.get(kind)?.push(alike)) kinds.set(kind, [alike])
  const items = itemsOf(tenant)
  const told = new Map<string, Told[]>()
  for (const alikes of kinds.values()) {
    const alike = together(alikes)
    const [first] = alike.values()
    const { topType, topId, key } = items.get(first!)!
    const place = lookKey(userId, topType, topId)
    const look = looksOf(tenant).get(place)
    const ofTop = told.get(place) ?? []
    for (const number of alike.values()) {
      const item = items.get(number)!
      if (item.by === userId || Number(number) <= (look?.after ?? 0)) continue
      ofTop.push({ number, item, isSeen: isSeenIn(look, key, number) })
    }
    if (ofTop.length) told.set(place, ofTop)
  }
  return told
}

const isSeenIn = (look: Look | undefined, key: BadgeKey, number: string) =>
  Number(number) <= (look?.until?.[key] ?? 0) || Boolean(look?.seen.includes(number))

/** What of a group, channel … is seen, in few words. */
function seenOf(told: Told[], before: Look['until']): Pick<Look, 'until' | 'seen'> {
  const unseen = new Set(told.flatMap(({ item, isSeen }) => (isSeen ? [] : item.key)))
  const until = { ...before }
  for (const { item, number } of told) if (!unseen.has(item.key)) until[item.key] = Number(number)
  const single = told.filter(({ item, isSeen, number }) => isSeen && Number(number) > (until[item.key] ?? 0))
  return { until, seen: single.map(({ number }) => number) }
}

const entryOf = ({ id, at, parentId, by }: Readonly<Item>): BadgeEntry => ({
  id,
  createdAt: at,
  parentId,
  originatorUserId: by,
})
/** There can be a thousand of these, at each request; nobody asks who has written them. */
const shortEntryOf = ({ id, at }: Readonly<Item>): BadgeEntry => ({ id, createdAt: at })
const historyTypeOf = (key: BadgeKey) => (key === 'articleNew' ? 'articlePublished' : key)

/** All that is new to a user, or was. */
export function newsOf(tenant: Tenant, userId: Id) {
  const told = toldTo(tenant, userId)
  return {
    top(topType: TopType, topId: Id): Top {
      const place = lookKey(userId, topType, topId)
      const { isUnopened, addedAt = NEVER } = looksOf(tenant).get(place) ?? {}
      const top: Top = { lists: {}, lastModifiedDisplay: addedAt, groupSeen: !isUnopened }
      for (const { item, isSeen } of told.get(place) ?? []) {
        if (!item.isReminder && item.at > top.lastModifiedDisplay) top.lastModifiedDisplay = item.at
        const list = (top.lists[item.key] ??= { values: [], lastModified: item.at })
        if (!isSeen) list.values.push(item.key === 'messageNew' ? shortEntryOf(item) : entryOf(item))
        list.lastModified = item.at
      }
      return top
    },
    topIds: (topType: TopType) =>
      Array.from(told.values(), ([first]) => first!.item)
        .filter((item) => item.topType === topType)
        .map(({ topId }) => topId),
    /**
     * Newest first, each thing once for each kind. Of some only the day is known: among the others' moments the place would
     * tell theirs.
     */
    history(isHeld: (entry: HistoryEntry) => boolean): HistoryEntry[] {
      const lines = new Map<string, HistoryEntry>()
      const all = [...told.values()]
        .flat()
        .sort((a, b) =>
          a.item.at === b.item.at ? Number(b.number) - Number(a.number) : a.item.at < b.item.at ? 1 : -1,
        )
      for (const { item, isSeen } of all) {
        const { topType, topId, key } = item
        const about = `${topType} ${topId} ${lineOf(key, item)}`
        const line = lines.get(about)
        if (line && (isSeen || !line.seen)) continue
        const entry = { ...entryOf(item), topType, topId, type: historyTypeOf(key), seen: isSeen }
        if (isHeld(entry)) lines.set(about, { ...entry, ...line, seen: isSeen })
      }
      return [...lines.values()].slice(0, HISTORY_LENGTH)
    },
  }
}

/** When the user has last looked at the list of news. Before that all of them are new. */
export const lastDisplayOf = (tenant: Tenant, userId: Id) => displaysOf(tenant).get(userId) ?? NEVER
export const noteDisplay = (tenant: Tenant, userId: Id, at = new Date(now()).toISOString()) =>
  void displaysOf(tenant).set(userId, at)

function changeLook(tenant: Tenant, place: string, change: Partial<Look>) {
  const look: Look = { seen: [], ...looksOf(tenant).get(place), ...change }
  looksOf(tenant).set(place, { ...look, seen: look.seen.filter((number) => itemsOf(tenant).has(number)) })
}

const added = () => ({ isUnopened: true, addedAt: new Date(now()).toISOString() })

/** Somebody was added to a group, or has opened it. */
export const noteOpened = (tenant: Tenant, userId: Id, groupId: Id, isOpened: boolean) =>
  changeLook(tenant, lookKey(userId, 'group', groupId), isOpened ? { isUnopened: false } : added())

/**
 * Changes profiles or a user group. Whoever comes into groups by that finds them marked as new and on top, like those to which
 * somebody has added them.
 */
export function changeUserGroups(tenant: Tenant, users: User[], change: () => void) {
  const groups = [...tenant.groups.values()].filter((group) => rolesOf(group).some((role) => role.userGroupIds.length))
  const memberships = () =>
    groups.flatMap((group) =>
      users.filter((user) => isMember(tenant, group, user)).map(({ id }) => lookKey(id, 'group', group.id)),
    )
  const before = new Set(memberships())
  change()
  for (const place of memberships()) if (!before.has(place)) changeLook(tenant, place, added())
}

export type Seen = Pick<News, 'topType' | 'topId'> & { number: string }
/** Marks news as seen that stand anywhere. */
export function noteSeen(tenant: Tenant, userId: Id, news: Seen[]) {
  const numbers = new Map<string, string[]>()
  for (const { topType, topId, number } of news) {
    const place = lookKey(userId, topType, topId)
    numbers.set(place, [...(numbers.get(place) ?? []), number])
  }
  for (const [place, seen] of numbers) changeLook(tenant, place, { seen })
}

/** Takes entries out of a user's lists and marks them as seen in the history. */
export function clearBadges(
  tenant: Tenant,
  userId: Id,
  topType: TopType,
  topId: Id,
  applies: (key: BadgeKey, entry: BadgeEntry) => boolean,
) {
  const place = lookKey(userId, topType, topId)
  markSeen(tenant, place, toldTo(tenant, userId).get(place), (item) => applies(item.key, entryOf(item)))
}

/** Takes news of something, or those of one key, back from some of those who were told: they can be thousands. */
export function takeBack(
  tenant: Tenant,
  news: Omit<News, 'key'> & Partial<Pick<News, 'key'>>,
  isFor: (userId: Id) => boolean,
) {
  const hearing = new Set<Id>()
  for (const [number, item] of itemsOf(tenant)) {
    if (item.id !== news.id || kindOf(item) !== kindOf({ ...item, ...news })) continue
    for (const userId of audiencesOf(tenant).get(item.audience)!) {
      const place = lookKey(userId, item.topType, item.topId)
      const look = looksOf(tenant).get(place)
      if (!isFor(userId) || isSeenIn(look, item.key, number)) continue
      changeLook(tenant, place, { seen: [...(look?.seen ?? []), number] })
      hearing.add(userId)
    }
  }
  announceChange(tenant, (userId) => hearing.has(userId)) // what is over ends with nobody's call
}

function markSeen(tenant: Tenant, place: string, before: Told[] = [], applies: (item: Readonly<Item>) => boolean) {
  if (!before.some(({ item, isSeen }) => !isSeen && applies(item))) return
  const after = before.map((one) => ({ ...one, isSeen: one.isSeen || applies(one.item) }))
  changeLook(tenant, place, seenOf(after, looksOf(tenant).get(place)?.until))
}

export function clearAllBadges(tenant: Tenant, userId: Id) {
  for (const [place, told] of toldTo(tenant, userId)) markSeen(tenant, place, told, () => true)
  for (const [place, { isUnopened }] of looksOf(tenant))
    if (isUnopened && place.startsWith(`${userId} `)) changeLook(tenant, place, { isUnopened: false })
}

function removeWhere(tenant: Tenant, applies: (item: Readonly<Item>) => boolean) {
  for (const [number, item] of itemsOf(tenant)) if (applies(item)) removeItem(tenant, number)
}

/** Takes the badges of something that is gone for everybody, such as a deleted message, and of what belongs to it. */
export const withdrawBadge = (tenant: Tenant, topType: TopType, topId: Id, id: Id) =>
  removeWhere(
    tenant,
    (item) => item.topId === topId && item.topType === topType && (item.id === id || item.parentId === id),
  )

/** Takes the badges of a group, channel … that a user no longer has, or nobody any more. */
export function forgetTop(tenant: Tenant, topType: TopType, topId: Id, userIds?: Iterable<Id>) {
  if (!userIds) return removeWhere(tenant, (item) => item.topId === topId && item.topType === topType)
  for (const userId of userIds)
    looksOf(tenant).set(lookKey(userId, topType, topId), { seen: [], after: indexOf(tenant).lastNumber })
}

/**
 * Lists what users have besides groups, with the moment of the newest entry: it decides the place on the start page.
 * `toldOf` are those that the user has news of.
 */
type Lister = (user: User, toldOf: Id[]) => Iterable<[id: Id, newest: Iso]>
/** Whether the user may still open what an entry tells of. */
type Check = (user: User, id: Id) => boolean
const onlyTold: Lister = (_user, toldOf) => toldOf.map((id) => [id, ''])
const listersOf = ownParts(() => new Map<TopType, { lister: Lister; mayOpen: Check }>())
/** To be called by whoever keeps the channels, form templates … */
export const listTops = (tenant: Tenant, topType: TopType, lister = onlyTold, mayOpen: Check = () => true) =>
  void listersOf(tenant).set(topType, { lister, mayOpen })
export const mayOpen = (tenant: Tenant, user: User, topType: TopType, id: Id) =>
  listersOf(tenant).get(topType)?.mayOpen(user, id) ?? true

/** The badge lists of everything of a kind that the user has. */
export function topsOf(tenant: Tenant, user: User, topType: TopType, news = newsOf(tenant, user.id)) {
  const { lister } = listersOf(tenant).get(topType) ?? { lister: onlyTold }
  return [...lister(user, news.topIds(topType))].map(([id, newest]): [Id, Top] => {
    const top = news.top(topType, id)
    const lists = Object.entries(top.lists).map(([key, list]) => {
      const values = list.values.filter((entry) => mayOpen(tenant, user, topType, entry.id))
      return [key, { ...list, values }]
    })
    const lastModifiedDisplay = newest > top.lastModifiedDisplay ? newest : top.lastModifiedDisplay
    return [id, { ...top, lists: Object.fromEntries(lists), lastModifiedDisplay }]
  })
}
