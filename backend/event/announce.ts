import type { KeyIn } from '@/shell/Badge'
import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { postSystemMessage, type EventNotice, type SystemMessage } from '../chat/systemMessages'
import { membersOf } from '../frame/membership'
import { userIdsOf } from '../frame/rights'
import type { Tenant } from '../frame/tenant'
import { newsOf, raiseBadge, raiseGroupBadge } from '../notification/badges'
import type { StoredEvent } from './events'
import { withdrawReminders } from './reminders'

type EventKind = Extract<SystemMessage, { value: EventNotice }>['type']

const badgeKeyOf = (type: string) =>
  type.toLowerCase().replace(/_([a-z])/g, (_part, letter: string) => letter.toUpperCase()) as KeyIn<'eventSum'>

/** Tells the group what somebody has done with an event: by a line in the chat, and a badge for the others. */
export function announceChange(tenant: Tenant, event: StoredEvent, by: User, type: EventKind, note = '') {
  const openVote = event.state === 'VOTE'
  const value: EventNotice = {
    id: event.id,
    name: event.name,
    date: event.selectedDate,
    lastModifiedBy: by.id,
    fromVote: openVote || event.fromVote,
    openVote,
    personalNote: note.trim() || undefined,
  }
  const line = postSystemMessage(tenant, event.groupId, { type, value })
  withdrawReminders(tenant, event)
  // Nothing of a deleted event is left to be marked: the line in the chat is the news.
  if (type === 'EVENT_DELETED')
    return raiseGroupBadge(tenant, event.groupId, 'messageNew', line.id, by.id, knowOfEnd(tenant, event))
  // The author's words stand in the chat only, and whoever comes by the event's badge would miss them.
  if (value.personalNote) raiseGroupBadge(tenant, event.groupId, 'messageNew', line.id, by.id)
  // An event that was never a poll is new to everybody when its date is told.
  const key = type === 'EVENT_FINALIZED' && !event.fromVote ? 'eventNew' : badgeKeyOf(type)
  raiseGroupBadge(tenant, event.groupId, key, event.id, by.id)
}

/** The members who have seen that the event is called off. */
function knowOfEnd(tenant: Tenant, { id, groupId, canceled }: StoredEvent) {
  const isNewsTo = (userId: Id) =>
    newsOf(tenant, userId)
      .top('group', groupId)
      .lists.eventCanceled?.values.some((entry) => entry.id === id)
  return canceled ? [...membersOf(tenant, tenant.groups.get(groupId)!)].filter((userId) => !isNewsTo(userId)) : []
}

type ReplyKind = Extract<SystemMessage, { value: { eventName: string } }>['type']

/** Tells the group of a vote or an answer; the badge is for its owners, and for whoever has made the event. */
export function announceReply(tenant: Tenant, event: StoredEvent, userId: Id, type: ReplyKind) {
  const { id, groupId, name, createdBy } = event
  postSystemMessage(tenant, groupId, { type, value: { userId, eventId: id, eventName: name } })
  const group = tenant.groups.get(groupId)!
  const told = userIdsOf(tenant, group.ownerRestriction)
  if (membersOf(tenant, group).has(createdBy)) told.add(createdBy)
  raiseBadge(tenant, told, { topType: 'group', topId: groupId, key: badgeKeyOf(type), id, by: userId })
}
