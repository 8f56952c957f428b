import { is } from 'quasar'
import type { Id } from '@/shell/records'
import { appEvents } from '@/shell/events'
import { subjects } from '@/shell/subjects'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { isSwitchedOff } from '@/tenant/inUse'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import {
  newsSums,
  otherNews,
  type BadgedWrapper,
  type OtherTop,
  type ServerBadges,
  type UserBadges,
} from '@/shell/Badge'
import { channelKind, formKind, groupKind, type BadgeKind } from './badgeKinds'
import { entriesOf, groupSummary, newlyListed } from './badgeRules'
import * as badgeTotals from './badgeTotals'

/** The badges of groups that aren't held, as they were told. These are told of again when they change. */
const announcedGroups = new Map<Id, ServerBadges>()
/** The groups to which the user was added while the app was open: the first badges there are news. */
const joinedGroups = new Set<Id>()
/** The groups of the last answer. The list of groups can have brought a new one before its badges. */
let lastGroups: Set<Id> | undefined
const announcedChannels = new Set<Id>()
const announcedForms = new Set<Id>()

function noteJoinedGroups(groups: Set<Id>) {
  if (lastGroups) for (const id of groups) if (!lastGroups.has(id)) joinedGroups.add(id)
  lastGroups = groups
}

/** Gives the wrappers of one kind their badges; returns those that nobody holds. */
function mergeKind<Wrapper extends BadgedWrapper>(
  kind: BadgeKind<Wrapper>,
  badges: Record<Id, ServerBadges | null> = {},
  beforeUpdate?: (id: Id, badges: ServerBadges, held?: ServerBadges) => void,
) {
  const wrappers = new Map(kind.wrappers().map((wrapper) => [kind.idOf(wrapper), wrapper]))
  const unknown: [Id, ServerBadges][] = []
  for (const [id, answer] of Object.entries(badges)) {
    const wrapper = wrappers.get(id)
    if (!answer) {
      const name = kind.name[0]!.toUpperCase() + kind.name.slice(1)
      zvRemoteLogger.error(`BadgeCacheService: ${name} badges from server are not available, ${kind.name} id: ${id}`)
      continue
    }
    const listed = kind.read(id, answer)
    if (!wrapper) {
      unknown.push([id, listed])
      continue
    }
    beforeUpdate?.(id, listed, kind.held(wrapper))
    wrapper.newestBadgeDate = listed.lastModifiedDisplay
    kind.update(wrapper, listed)
  }
  return unknown
}

/** Tells the caches of documents, events and members what to load anew. */
function announceNews(groupId: Id, badges: ServerBadges, held?: ServerBadges) {
  if (joinedGroups.delete(groupId) && !held)
    GroupCacheService.getGroupWrapper(groupId)!.badges = groupSummary({ groupSeen: true })
  for (const { id } of newlyListed('galleryDocumentNew', badges, held))
    appEvents.send('badges:documents:new', { groupId, galleryId: id, type: 'galleryDocumentNew' })
  for (const { id } of newlyListed('galleryDocumentUnread', badges, held))
    appEvents.send('badges:documents:reminder', { groupId, galleryId: id, type: 'galleryDocumentUnread' })
  for (const type of newsSums.group.eventSum)
    for (const { id } of newlyListed(type, badges, held))
      appEvents.send('badges:event:changed', { groupId, eventId: id, type })
  if (!badges.groupSeen) return
  for (const type of newsSums.group.memberSum)
    for (const { id } of newlyListed(type, badges, held))
      appEvents.send('badges:member:changed', { groupId, memberId: id, type })
}

function announceGroup([groupId, badges]: [Id, ServerBadges]) {
  const held = GroupCacheService.getGroupWrapper(groupId)
  // One that is held but not shown is a hidden chat that is back.
  if (
    GroupCacheService.isOff(groupId) ||
    (held && !held.isHidden) ||
    is.deepEqual(announcedGroups.get(groupId), badges)
  )
    return
  announcedGroups.set(groupId, badges)
  const isListLoaded = Boolean(GroupCacheService.getGroupsMetaData().userId)
  if (isListLoaded) joinedGroups.add(groupId)
  appEvents.send('group:new', { groupId })
}

/** The groups that are held here and missing in the server's last answer. */
let missingGroups = new Set<Id>()

/**
 * Finds groups that the user has lost: the server names every group, and only an open chat tells that its group has
 * gone.
 */
function findLostGroups(badges: Record<Id, unknown>) {
  const before = missingGroups
  const held = GroupCacheService.getGroupWrappers().map(({ group }) => group.id)
  missingGroups = new Set(held.filter((id) => !(id in badges)))
  if ([...missingGroups].some((id) => !before.has(id))) appEvents.send('group:lost')
}

/** Forgets what the user has lost, so that it is news when it is given back. */
function forgetLost(announced: Set<Id> | Map<Id, unknown>, listed?: Record<Id, unknown>) {
  if (listed) for (const id of announced.keys()) if (!(id in listed)) announced.delete(id)
}

function addNew(announced: Set<Id>, unknown: [Id, ServerBadges][]) {
  const ids = unknown.map(([id]) => id).filter((id) => !announced.has(id))
  for (const id of ids) announced.add(id)
  return ids
}

function mergeOthers(top: OtherTop, answer: Pick<UserBadges, (typeof otherNews)[OtherTop]['lists']>) {
  const { keys, lists } = otherNews[top]
  const all = (!isSwitchedOff(top) && answer[lists]) || []
  const entriesOfKind = (key: (typeof keys)[number]) => all.flatMap((badges) => entriesOf(badges, key))
  badgeTotals.setOthers(
    top,
    keys.flatMap((key) => entriesOfKind(key).map(({ id }) => ({ key, id }))),
  )
}

/** Channels and forms start after the first screen: what is new there is taken over once they are there. */
export const canMergeAll = () => Boolean(subjects.channel && subjects.form)

/** Takes over what the server says is new to the user, and tells what has become new since the last time. */
export function merge({ badges, channelBadges, formBadges, ...others }: UserBadges) {
  forgetLost(announcedGroups, badges)
  forgetLost(announcedChannels, channelBadges)
  forgetLost(announcedForms, formBadges)
  if (badges) noteJoinedGroups(new Set(Object.keys(badges)))
  mergeKind(groupKind, badges, announceNews).forEach(announceGroup)
  if (badges) findLostGroups(badges)

  if (subjects.channel) {
    const newChannelIds = addNew(announcedChannels, mergeKind(channelKind, channelBadges))
    for (const channelId of newChannelIds) appEvents.send('channel:new', { channelId })
  }
  if (subjects.form) {
    const newFormTemplateIds = addNew(announcedForms, mergeKind(formKind, formBadges))
    if (newFormTemplateIds.length) appEvents.send('form-template:new', { newFormTemplateIds })
  }

  for (const top of Object.keys(otherNews) as OtherTop[]) mergeOthers(top, others)
  badgeTotals.compare()
}

export function reset() {
  announcedGroups.clear()
  joinedGroups.clear()
  lastGroups = undefined
  missingGroups.clear()
  announcedChannels.clear()
  announcedForms.clear()
}
