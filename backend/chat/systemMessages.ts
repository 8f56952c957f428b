import type { SystemMessageType } from '@/chat/data/systemMessageKinds'
import type { Id, ServerDate } from '@/shell/records'
import { publishMessage } from '../frame/socket'
import { newId, now, type Tenant } from '../frame/tenant'
import { addLine } from './messages'

/** What the lines about an event say. */
export interface EventNotice {
  id: Id
  name: string
  /** When it is, unless that is still to be found. */
  date?: ServerDate
  lastModifiedBy: Id
  /** The event is or was a poll. */
  fromVote: boolean
  /** It is a poll now. */
  openVote: boolean
  personalNote?: string
}

type ReplyKind = Extract<SystemMessageType, `${string}_PARTICIPATION_${string}` | 'EVENT_UPDATED_VOTE_POLL'>
type EventKind = Exclude<Extract<SystemMessageType, `EVENT_${string}`>, ReplyKind>
export type MemberKind = 'GROUP_INVITATION_JOINED' | 'GROUP_ADMIN_ADDED' | 'GROUP_MEMBER_REMOVED'

/** The app leaves out lines of a kind that it doesn't know. */
type Known<Message extends { type: SystemMessageType }> = Message

export type SystemMessage = Known<
  | { type: EventKind; value: EventNotice }
  | { type: ReplyKind; value: { userId: Id; eventId: Id; eventName: string } }
  | { type: MemberKind; value: { memberId: Id; lastModifiedBy: Id } }
  | { type: 'GROUP_INVITATION'; value: { userId: Id; invitedFromUserWithId: Id } }
  | { type: 'GROUP_TRASHED'; value: { lastModifiedBy: Id } }
  | { type: 'MESSAGE_DELETED'; value: { messageId: Id; lastModifiedBy: Id } }
>

/** Who caused the line: it is no news to that person. */
function causeOf({ type, value }: SystemMessage): Id {
  if (type === 'GROUP_INVITATION') return value.invitedFromUserWithId
  return 'lastModifiedBy' in value ? value.lastModifiedBy : value.userId
}

/** The line of a chat by which open clients learn what has happened in the group. */
export const systemLine = (message: SystemMessage) => ({
  userId: causeOf(message),
  content: JSON.stringify(message),
  messageType: 'TEXT' as const,
  systemMessage: true,
})

/** Tells all who have the chat open, and leaves nothing in it. */
export const tellOpenChats = (tenant: Tenant, groupId: Id, message: SystemMessage) =>
  publishMessage(tenant, groupId, { ...systemLine(message), id: newId('m'), creationDate: now() })

export const postSystemMessage = (tenant: Tenant, groupId: Id, message: SystemMessage) =>
  addLine(tenant, groupId, systemLine(message))
