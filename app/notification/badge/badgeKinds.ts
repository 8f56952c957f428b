import { is } from 'quasar'
import { toRaw } from 'vue'
import type { Id } from '@/shell/records'
import { appEvents } from '@/shell/events'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import {
  newsSums,
  type BadgedChannel,
  type BadgedFormTemplate,
  type BadgedWrapper,
  type BadgeKey,
  type ChannelBadgeSummary,
  type FormBadgeSummary,
  type GroupBadgeSummary,
  type ServerBadges,
} from '@/shell/Badge'
import { entriesOf, groupSummary, summaryOf, withEmptied, withoutEmptyLists } from './badgeRules'
import { subjects } from '@/shell/subjects'
import * as badgeTotals from './badgeTotals'

/** What differs between groups, channels and form templates. */
interface Traits<Wrapper, Summary> {
  /** The name of the kind in the log. */
  name: string
  /** The kinds of news, by the sum that counts them. */
  sums: Record<string, readonly BadgeKey[]>
  wrappers(): Wrapper[]
  wrappersChanged(): void
  idOf(wrapper: Wrapper): Id
  summaryOf(badges: ServerBadges): Summary
  /** Tells of a change. */
  event: 'badges:groups' | 'badges:channels' | 'badges:forms'
  /** How the server calls the kind in addresses. */
  path: string
}

export interface BadgeKind<Wrapper> extends Omit<Traits<Wrapper, unknown>, 'sums' | 'summaryOf' | 'event'> {
  /** The badges that the server has told last, with what was done to them here since. */
  held(wrapper: Wrapper): ServerBadges | undefined
  /** The server is being asked to empty the list, until the returned function is called. */
  beginReset(id: Id, key: BadgeKey): () => void
  /** The server's answer without empty lists, and without those that it is being asked to empty: they are no news. */
  read(id: Id, answer: ServerBadges): ServerBadges
  /** Gives the wrapper its badges. Whoever shows them hears of a change; the first ones are no news. */
  update(wrapper: Wrapper, badges: ServerBadges, isReset?: boolean): void
}

/** The number of a sum, or of what is in a list. */
const countIn = (value: unknown) => (Array.isArray(value) ? value.length : Number(value))

function createKind<Wrapper extends BadgedWrapper, Summary extends { sum: number }>(
  kind: Traits<Wrapper, Summary>,
): BadgeKind<Wrapper> {
  const held = (wrapper: Wrapper) => toRaw(wrapper.badgesFromServer) as ServerBadges | undefined

  const resets = new Set<[Id, BadgeKey]>()
  /** Whose sums were made in this run. */
  const counted = new WeakSet<Wrapper>()

  function beginReset(...list: [Id, BadgeKey]) {
    resets.add(list)
    return () => void resets.delete(list)
  }

  function read(id: Id, answer: ServerBadges) {
    const seen = [...resets].filter(([resetId]) => resetId === id).map(([, key]) => key)
    return withoutEmptyLists(withEmptied(answer, seen))
  }

  function update(wrapper: Wrapper, badges: ServerBadges, isReset = false) {
    const heldBefore = held(wrapper)
    const isHeld = is.deepEqual(heldBefore, badges)
    // The last run can have counted the same badges otherwise.
    if (isHeld && counted.has(toRaw(wrapper))) return
    counted.add(toRaw(wrapper))
    const before = toRaw(wrapper.badges) as Summary | undefined
    const now = kind.summaryOf(badges)
    const { sum } = now
    const isSame = is.deepEqual(before, now)
    if (isSame && isHeld) return
    wrapper.badgesFromServer = badges
    kind.wrappersChanged()
    if (isSame) return
    wrapper.badges = now
    badgeTotals.changed()
    if (!before) return
    const topId = kind.idOf(wrapper)
    if (!sum) appEvents.send('badges:none', topId)
    const rose = (name: PropertyKey) => countIn(now[name as keyof Summary]) > countIn(before[name as keyof Summary])
    appEvents.send(kind.event, { topId, rose, isReset })
    const isMore = (key: BadgeKey) => entriesOf(badges, key).length > entriesOf(heldBefore, key).length
    const keys = Object.values(kind.sums).flat().filter(isMore)
    if (keys.length) appEvents.send('badges:news', { topId, keys, sum })
  }

  return { ...kind, held, beginReset, read, update }
}

export const groupKind = createKind<GroupWrapper, GroupBadgeSummary>({
  name: 'group',
  sums: newsSums.group,
  wrappers: () => GroupCacheService.getGroupWrappers(),
  wrappersChanged: () => GroupCacheService.wrappersChanged(),
  idOf: ({ group }) => group.id,
  summaryOf: groupSummary,
  path: 'group',
  event: 'badges:groups',
})

export const channelKind = createKind<BadgedChannel, ChannelBadgeSummary>({
  name: 'channel',
  sums: newsSums.channel,
  wrappers: () => subjects.channel?.badges.wrappers() ?? [],
  wrappersChanged: () => subjects.channel?.badges.wrappersChanged(),
  idOf: ({ channel }) => channel.id,
  summaryOf: (badges) => summaryOf('channel', badges),
  path: 'channel',
  event: 'badges:channels',
})

export const formKind = createKind<BadgedFormTemplate, FormBadgeSummary>({
  name: 'form template',
  sums: newsSums.form,
  wrappers: () => subjects.form?.badges.wrappers() ?? [],
  wrappersChanged: () => subjects.form?.badges.wrappersChanged(),
  idOf: ({ formTemplate }) => formTemplate.id,
  summaryOf: (badges) => summaryOf('form', badges),
  path: 'template',
  event: 'badges:forms',
})
