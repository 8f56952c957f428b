import type { KeyUnder } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { appEvents } from '@/shell/events'
import { subjects } from '@/shell/subjects'
import { BackgroundUpdateService } from '@/shell/update/BackgroundUpdateService'

/** What a system message tells; which fields are there depends on its kind. */
export interface SystemMessageValue {
  /** Events: the event. */
  id: Id
  name?: string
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

type EventNotice =
  | 'notifyAboutEventNew'
  | 'notifyAboutEventUpdated'
  | 'notifyAboutEventCanceled'
  | 'notifyAboutEventFinalized'
  | 'notifyAboutEventDeleted'

/** The user's own deed, perhaps on another device: this one looks what is new. */
const followOwnDeed = () => void subjects.event?.refreshEvents()

const event = (
  sentence: SystemMessageKind['sentence'],
  notice: EventNotice,
  state: SystemMessageKind['event'] = 'open',
): SystemMessageKind => ({
  sentence,
  event: state,
  causedBy: 'lastModifiedBy',
  notify({ id, lastModifiedBy }, { myId, groupId }) {
    if (lastModifiedBy === myId) followOwnDeed()
    else BackgroundUpdateService[notice](id, lastModifiedBy, groupId)
  },
})

const answer = (
  notice: 'notifyAboutEventUserHasVoted' | 'notifyAboutEventUserHasChangedParticipation',
): SystemMessageKind => ({
  causedBy: 'userId',
  notify({ eventId, userId }, { myId, groupId }) {
    if (userId === myId) followOwnDeed()
    else BackgroundUpdateService[notice](eventId, userId, groupId)
  },
})

/** What has just come is newer than all that was loaded, though this device's clock can be fast. */
const membersChanged = (memberId: Id, { groupId, creationDate, wasMissed }: Context) =>
  BackgroundUpdateService.notifyAboutChangedMembers(memberId, groupId, wasMissed ? creationDate : Date.now())

const participation = answer('notifyAboutEventUserHasChangedParticipation')

const kinds = {
  EVENT_NEW: event(() => 'event_poll_new', 'notifyAboutEventNew'),
  EVENT_UPDATED_VOTE: event(() => 'event_poll_updated', 'notifyAboutEventUpdated'),
  EVENT_UPDATED_FINALIZED: event(() => 'event_updated', 'notifyAboutEventUpdated'),
  EVENT_FINALIZED: event(({ fromVote }) => (fromVote ? 'event_finalized' : 'event_new'), 'notifyAboutEventFinalized'),
  EVENT_CANCELED: event(
    ({ openVote }) => (openVote ? 'event_poll_canceled' : 'event_canceled'),
    'notifyAboutEventCanceled',
  ),
  EVENT_DELETED: event(
    ({ openVote }) => (openVote ? 'event_poll_canceled_and_deleted' : 'event_canceled_and_deleted'),
    'notifyAboutEventDeleted',
    'gone',
  ),
  GROUP_TRASHED: {
    sentence: () => 'group_trashed',
    causedBy: 'lastModifiedBy',
    notify({ lastModifiedBy }, context) {
      if (lastModifiedBy === context.myId) return
      if (context.wasMissed) membersChanged(lastModifiedBy, context)
      else BackgroundUpdateService.notifyAboutTrashedGroup(lastModifiedBy, context.groupId)
    },
  },

  EVENT_UPDATED_VOTE_POLL: answer('notifyAboutEventUserHasVoted'),
  EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_YES: participation,
  EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_YES_ADDITIONAL_SINGLE_PERSON: participation,
  EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_YES_ADDITIONAL_PEOPLE: participation,
  EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_MAYBE: participation,
  EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_MAYBE_ADDITIONAL_SINGLE_PERSON: participation,
  EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_MAYBE_ADDITIONAL_PEOPLE: participation,
  EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_NO: participation,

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
      const { myId, groupId, creationDate } = context
      if (lastModifiedBy !== myId) membersChanged(memberId, context)
      if (memberId === myId) BackgroundUpdateService.notifyAboutCurrentUserIsOwnerNow(memberId, groupId, creationDate)
    },
  },
  GROUP_MEMBER_REMOVED: {
    causedBy: 'memberId',
    notify({ memberId, lastModifiedBy }, context) {
      const { myId, groupId, creationDate, wasMissed } = context
      if (memberId === myId && !wasMissed)
        BackgroundUpdateService.notifyAboutCurrentUserWasRemovedFromGroup(memberId, groupId, creationDate)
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
