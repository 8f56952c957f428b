import type { KeyUnder } from '@/shell/languages/texts'
import type { Id, ServerDate } from '@/shell/records'
import { appEvents, rootEvents, type EventNotice } from '@/shell/events'
import { subjects } from '@/shell/subjects'
import { UserCacheService } from '@/user/data/UserCacheService'

/** What a system message tells; which fields are there depends on its kind. */
export interface SystemMessageValue {
  /** Events: the event. */
  id: Id
  name?: string
  date?: ServerDate
  fromVote?: boolean
  openVote?: boolean
  personalNote?: string
  eventId: Id
  userId: Id
  memberId: Id
  lastModifiedBy: Id
  invitedFromUserWithId: Id
  messageId: Id
}

interface Context {
  myId: Id | null
  groupId: Id
  creationDate: number
  /** It was loaded afterwards, which only members can: a loss of the group that it tells of may be over. */
  wasMissed: boolean
}

export interface SystemMessageKind {
  /** The name of the sentence in the chat; without one the line isn't shown. */
  sentence?: (value: SystemMessageValue) => KeyUnder<'messages.system_message.text'>
  /** The line names an event: one that can be opened, or one that is gone. */
  event?: 'open' | 'gone'
  causedBy?: 'lastModifiedBy' | 'userId' | 'memberId' | 'invitedFromUserWithId'
  /** Tells the caches what has changed, when the message has just come. */
  notify?: (value: SystemMessageValue, context: Context) => void
}

async function nameOf(userId: Id) {
  const user = await UserCacheService.getUser(userId).catch(() => undefined)
  return typeof user === 'object' && !user.userLoadingError ? user.smallProfile.userDisplayName : 'unknown'
}

/** Tells of a deed. After the user's own one, perhaps on another device, this one looks what is new. */
async function tellOfEvent(eventId: Id, userId: Id, { myId, groupId }: Context, change: EventNotice['change']) {
  if (userId === myId) return void subjects.event?.refreshEvents()
  rootEvents.send('update:event', { groupId, eventId, change, userDisplayName: await nameOf(userId) })
}

const event = (
  sentence: SystemMessageKind['sentence'],
  change: EventNotice['change'],
  state: SystemMessageKind['event'] = 'open',
): SystemMessageKind => ({
  sentence,
  event: state,
  causedBy: 'lastModifiedBy',
  notify: ({ id, lastModifiedBy }, context) => void tellOfEvent(id, lastModifiedBy, context, change),
})

const answer: SystemMessageKind = {
  causedBy: 'userId',
  notify: ({ eventId, userId }, context) => void tellOfEvent(eventId, userId, context, 'answered'),
}

/** What has just come is newer than all that was loaded, though this device's clock can be fast. */
const membersChanged = (userId: Id, { groupId, creationDate, wasMissed }: Context) =>
  rootEvents.send('update:members-changed', {
    userId,
    groupId,
    creationDate: wasMissed ? creationDate : Date.now(),
  })

const kinds = {
  EVENT_NEW: event(() => 'event_poll_new', 'new'),
  EVENT_UPDATED_VOTE: event(() => 'event_poll_updated', 'updated'),
  EVENT_UPDATED_FINALIZED: event(() => 'event_updated', 'updated'),
  EVENT_FINALIZED: event(({ fromVote }) => (fromVote ? 'event_finalized' : 'event_new'), 'finalized'),
  EVENT_CANCELED: event(({ openVote }) => (openVote ? 'event_poll_canceled' : 'event_canceled'), 'canceled'),
  EVENT_DELETED: event(
    ({ openVote }) => (openVote ? 'event_poll_canceled_and_deleted' : 'event_canceled_and_deleted'),
    'deleted',
    'gone',
  ),
  GROUP_TRASHED: {
    sentence: () => 'group_trashed',
    causedBy: 'lastModifiedBy',
    notify({ lastModifiedBy }, context) {
      if (lastModifiedBy === context.myId) return
      if (context.wasMissed) membersChanged(lastModifiedBy, context)
      else rootEvents.send('update:group-lost', { groupId: context.groupId })
    },
  },

  EVENT_UPDATED_VOTE_POLL: answer,
  EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_YES: answer,
  EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_YES_ADDITIONAL_SINGLE_PERSON: answer,
  EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_YES_ADDITIONAL_PEOPLE: answer,
  EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_MAYBE: answer,
  EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_MAYBE_ADDITIONAL_SINGLE_PERSON: answer,
  EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_MAYBE_ADDITIONAL_PEOPLE: answer,
  EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_NO: answer,

  GROUP_INVITATION_JOINED: {
    causedBy: 'lastModifiedBy',
    notify({ memberId, lastModifiedBy }, context) {
      if (lastModifiedBy !== context.myId) membersChanged(memberId, context)
    },
  },
  GROUP_INVITATION: {
    causedBy: 'invitedFromUserWithId',
    notify: ({ userId }, context) => membersChanged(userId, context),
  },
  GROUP_ADMIN_ADDED: {
    causedBy: 'lastModifiedBy',
    notify({ memberId, lastModifiedBy }, context) {
      if (lastModifiedBy !== context.myId) membersChanged(memberId, context)
      if (memberId === context.myId) rootEvents.send('update:current-user-is-owner-now')
    },
  },
  GROUP_MEMBER_REMOVED: {
    causedBy: 'memberId',
    notify({ memberId, lastModifiedBy }, context) {
      const { myId, groupId, wasMissed } = context
      if (memberId === myId && !wasMissed) rootEvents.send('update:group-lost', { groupId })
      else if (memberId === myId || lastModifiedBy !== myId) membersChanged(memberId, context)
    },
  },
  GROUP_INVITATION_REJECTED: {},
  MESSAGE_DELETED: {
    notify: ({ messageId }, { groupId }) =>
      appEvents.send('update:deleted-message-entry', { groupId, messageIds: [messageId] }),
  },
} satisfies Record<string, SystemMessageKind>

/** What the server may tell in a chat. */
export type SystemMessageType = keyof typeof kinds
export const systemMessageKinds: Record<string, SystemMessageKind> = kinds
