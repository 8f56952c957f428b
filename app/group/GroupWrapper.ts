import type { GroupBadgeSummary, ServerBadges } from '@/shell/Badge'
import type { Id, Iso, Ms } from '@/shell/records'
import type { SmallProfile } from '@/user/data/User'
import type { ChatMessage, Group } from './Group'

/** The line under a group: its newest message. */
export interface NewestEntry {
  /** Absent until the user is there, and for the system's own lines. The name follows when it changes. */
  author?: SmallProfile
  text: string
  /** Which message it is about. */
  message?: Pick<ChatMessage, 'id' | 'creationDate'> & Partial<Pick<ChatMessage, 'userId'>>
  /** The id of the newest message, which can have no line of its own. */
  until?: Id
}

/** A group with what the screens show of it. There is one such object per group; lists and screens hold the same one. */
export interface GroupWrapper {
  group: Group
  /** This and the next two are written by the badge cache only. */
  badges?: GroupBadgeSummary
  badgesFromServer?: ServerBadges
  newestBadgeDate?: Iso
  /** What the group's events and documents ask of the user. */
  userHasToVote?: boolean
  userHasToRSVP?: boolean
  hasUnreadAndImportantDocument?: boolean
  /** A chat that the user has taken off the lists. Its events stay, and it opens where it is found. */
  isHidden?: boolean
  /** In chats the names of the others; empty until they are known. */
  displayName: string
  /** This and the next five are for chats only. */
  displayNameWithSuffixYourself?: string
  otherPersonUserId?: Id
  rapidGroupAvatarImageUrls?: string[]
  /** With the signed-in user; absent until the members were loaded. */
  rapidGroupMemberCount?: number
  oneToOneAndMemberDeactivated?: boolean
  /** The members could not be loaded once; they are asked for again with each load. */
  rapidGroupLoadingError?: boolean
  /** When the request left that brought the record. */
  beginLoading?: Ms
  createdByUserDisplayName?: string
  isCurrentUserGroupOwner?: boolean
  isCurrentUserGroupAuthor?: boolean
  backgroundColor?: string
  backgroundColorLight?: string
  brightBackgroundColorLight?: boolean
  groupSmallSquareImageUrl?: string
  /** True for the group on screen only. */
  active?: boolean
  newestEntry?: NewestEntry
}

/** A chat whose members aren't known yet: its name only says so. */
export const isUnnamedChat = ({ group, rapidGroupMemberCount }: GroupWrapper) =>
  group.rapid && rapidGroupMemberCount === undefined
/** Its name follows: its members are still to come. */
export const isBeingNamed = (wrapper: GroupWrapper) => isUnnamedChat(wrapper) && !wrapper.rapidGroupLoadingError

type GroupsLoadingState =
  | 'groups_loading'
  | 'groups_refreshing'
  | 'groups_loaded'
  | 'groups_loading_error'
  | 'groups_refreshing_error'

export interface GroupsMetaData {
  /** The group on screen: the same object as in the list. */
  activeGroupWrapper?: GroupWrapper
  groupsLoadingState: GroupsLoadingState
  alreadyInitializedLatestMessages?: boolean
  /** Something is new, but the start page that shows it wasn't on screen. */
  hasUnshownNews?: boolean
  /** Whose groups these are. */
  userId?: Id
}

/** What "groups:change-group" carries. */
export interface ChangedGroup {
  newActiveGroupWrapper: GroupWrapper
}
