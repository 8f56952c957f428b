import type { Id, Iso } from './records'

/** Something that is new to the user. Entries that the app adds itself only have an id. */
export interface BadgeEntry {
  id: Id
  createdAt?: Iso
  /** The post of a comment or like. */
  parentId?: Id
  /** Who has caused the news of a member or an event. */
  originatorUserId?: Id
}
export interface BadgeList {
  values?: BadgeEntry[]
  lastModified?: Iso
}

export const PARTICIPATION_KEYS = [
  'eventUpdatedFinalizedParticipationStateYes',
  'eventUpdatedFinalizedParticipationStateYesAdditionalPeople',
  'eventUpdatedFinalizedParticipationStateYesAdditionalSinglePerson',
  'eventUpdatedFinalizedParticipationStateMaybe',
  'eventUpdatedFinalizedParticipationStateMaybeAdditionalPeople',
  'eventUpdatedFinalizedParticipationStateMaybeAdditionalSinglePerson',
  'eventUpdatedFinalizedParticipationStateNo',
] as const
export const EVENT_KEYS = [
  'eventNew',
  'eventCanceled',
  'eventUpdatedVote',
  'eventUpdatedFinalized',
  'eventFinalized',
  'eventUpdatedVotePoll',
  ...PARTICIPATION_KEYS,
] as const

export type GroupBadgeKey =
  | (typeof EVENT_KEYS)[number]
  | 'messageNew'
  | 'memberNew'
  | 'memberAdminNew'
  | 'galleryNew'
  | 'galleryDocumentNew'
  | 'galleryDocumentUnread'
export type ChannelBadgeKey = 'articleNew' | 'articleCommentNew' | 'articleReactionNew'
type FormBadgeKey = 'templateFormAssignment' | 'templateFormConfirm' | 'templateFormCancel'
export type BadgeKey = GroupBadgeKey | ChannelBadgeKey | FormBadgeKey

/** What the server holds of one group, channel or form template. */
export type ServerBadges<Key extends BadgeKey = BadgeKey> = Partial<Record<Key, BadgeList>> & {
  /** When something last happened in the group, channel or form template. */
  lastModifiedDisplay?: Iso
  /** Groups: false while the user hasn't opened the group since being added. */
  groupSeen?: boolean
}

export interface UserBadges {
  badges: Record<Id, ServerBadges<GroupBadgeKey> | null>
  /** Without these lists, channels and form templates keep the badges that they have. */
  channelBadges?: Record<Id, ServerBadges<ChannelBadgeKey> | null>
  formBadges?: Record<Id, ServerBadges<FormBadgeKey> | null>
  /** Personal documents; without the list there are no new ones. */
  dispatchMappingBadges?: { dispatchMappingEntryNew?: BadgeList }[]
}

export interface NotificationHistoryEntry extends BadgeEntry {
  topType: 'group' | 'channel' | 'form' | 'dispatch'
  topId: Id
  /** The badge key; "articlePublished" for new posts. */
  type: string
  createdAt: Iso
  seen: boolean
}
export interface NotificationHistory {
  /** When the user last looked at the list. */
  lastDisplay?: Iso
  /** Newest first. */
  badges?: NotificationHistoryEntry[]
}

interface Summary {
  lastModifiedDisplay?: Iso
  sum: number
}
export interface GroupBadgeSummary extends Summary {
  /** The user hasn't opened the group since being added. */
  newGroup: boolean
  messageSum: number
  memberSum: number
  gallerySum: number
  galleryDocumentSum: number
  eventSum: number
  messageNewList: BadgeEntry[]
  memberNewList: BadgeEntry[]
  memberAdminNewList: BadgeEntry[]
  galleryNewList: BadgeEntry[]
  documentNewList: BadgeEntry[]
  documentRemindedUnreadList: BadgeEntry[]
  eventNewList: BadgeEntry[]
  eventCanceledList: BadgeEntry[]
  eventUpdatedVoteList: BadgeEntry[]
  eventUpdatedFinalizedList: BadgeEntry[]
  eventFinalizedList: BadgeEntry[]
  eventSomebodyVotedList: BadgeEntry[]
  eventSomebodyChangedParticipationList: BadgeEntry[]
}
export interface ChannelBadgeSummary extends Summary {
  articleSum: number
  articleCommentSum: number
  articleReactionSum: number
  articleNewList: BadgeEntry[]
  articleCommentNewList: BadgeEntry[]
  articleReactionNewList: BadgeEntry[]
}
export interface FormBadgeSummary extends Summary {
  formAssignmentSum: number
  formConfirmSum: number
  formCancelSum: number
  formAssignmentList: BadgeEntry[]
  formConfirmList: BadgeEntry[]
  formCancelList: BadgeEntry[]
}

/** What is new everywhere. */
export interface BadgeTotals {
  groupBadgeCount: number
  rapidGroupBadgeCount: number
  channelBadgeCount: number
  formBadgeCount: number
  campaignBadgeCount: number
  surveyBadgeCount: number
  allFormsCampaignsSurveysBadgeCount: number
  /** Absent until the first load. */
  dispatchMappingBadgeCount?: number
  allBadgeCount: number
}

/** What the badge cache writes on groups, channels and form templates, and nobody else. */
export interface BadgedWrapper {
  badges?: { sum?: number }
  badgesFromServer?: unknown
  newestBadgeDate?: Iso
}
export interface BadgedChannel extends BadgedWrapper {
  channel: { id: Id }
}
export interface BadgedFormTemplate extends BadgedWrapper {
  formTemplate: { id: Id }
}

/** What "badges:groups" carries. The flags tell what there is more of than before. */
export interface GroupBadgeChange {
  groupWrapper: { group: { id: Id } }
  newGroup: boolean
  newMessage: boolean
  newMember: boolean
  newEventChanges: boolean
  /** The badges have changed because the user has seen something, in this tab. */
  triggeredByReset: boolean
}
