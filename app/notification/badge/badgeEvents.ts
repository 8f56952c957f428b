import type { ChatMessage } from '@/group/Group'
import type { Id } from '@/shell/records'
import type { BadgeChange, BadgeKey, BadgeTotals, BadgedChannel, OtherTop } from '@/shell/Badge'

interface DocumentBadge {
  groupId: Id
  galleryId: Id
  type: 'galleryDocumentNew' | 'galleryDocumentUnread'
}

export type NotificationKind =
  | 'group-message'
  | 'group-member'
  | 'group-event'
  | 'group-gallery'
  | 'channel-article'
  | 'form-instance'
  | `${OtherTop}-entry`

declare module '@/shell/events' {
  interface AppEvents {
    'badges:channels': BadgeChange
    'badges:forms': BadgeChange
    /** A group, channel, form template or other subject has more news of these kinds than before: `sum` in all. */
    'badges:news': { topId: Id; keys: BadgeKey[]; sum: number }
    /** Nothing is new any more in a group, channel …: it was read, perhaps on another device. */
    'badges:none': Id
    /** The user has looked at something: all notices of it can go. */
    'badges:seen': { kind: NotificationKind; id?: Id; subId?: Id }
    'badges:new-badges': BadgeTotals
    /** The server has told what is new to the user, also when that is the same as before. */
    'badges:loaded': undefined
    'badges:documents:new': DocumentBadge
    'badges:documents:reminder': DocumentBadge
    'badges:new-document-dispatch-entries': undefined
    /** There are badges of form templates that aren't held. */
    'form-template:new': { newFormTemplateIds: Id[] }
    'update:new-message-entry': {
      groupWrapper: { group: { id: Id } }
      receivedInThePast?: boolean
      /** The message as the server has it, when it has just come from there. */
      message?: ChatMessage
    }
    'update:new-article-published': { channelWrapper: BadgedChannel }
    /** Something about a document is different. For groups `type` is empty and `refId` the group. */
    'update:document-updated': {
      type?: string
      refId?: Id
      firstLevelKey?: Id
      secondLevelKey?: Id
      thirdLevelKey?: Id
      galleryId?: Id
      currentUserRead?: boolean
      /** The server doesn't have the file any more. */
      fileAlreadyDeleted?: boolean
    }
  }
}
