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

const PARTICIPATION_KEYS = [
  'eventUpdatedFinalizedParticipationStateYes',
  'eventUpdatedFinalizedParticipationStateYesAdditionalPeople',
  'eventUpdatedFinalizedParticipationStateYesAdditionalSinglePerson',
  'eventUpdatedFinalizedParticipationStateMaybe',
  'eventUpdatedFinalizedParticipationStateMaybeAdditionalPeople',
  'eventUpdatedFinalizedParticipationStateMaybeAdditionalSinglePerson',
  'eventUpdatedFinalizedParticipationStateNo',
] as const

/** An event asks somebody to vote or to answer in time, or is about to begin. */
const EVENT_REMINDER_KEYS = ['eventVoteReminder', 'eventParticipationReminder', 'eventDateReminder'] as const

/**
 * Every kind of news about groups, channels and form templates, under the sum that counts it. A sum is the number of one
 * place in the app: a look at that place clears all kinds of the sum.
 */
export const newsSums = {
  group: {
    messageSum: ['messageNew'],
    memberSum: ['memberNew', 'memberAdminNew'],
    galleryDocumentSum: ['galleryDocumentNew', 'galleryDocumentUnread'],
    eventSum: [
      'eventNew',
      'eventCanceled',
      'eventUpdatedVote',
      'eventUpdatedFinalized',
      'eventFinalized',
      'eventUpdatedVotePoll',
      ...PARTICIPATION_KEYS,
      ...EVENT_REMINDER_KEYS,
    ],
  },
  channel: {
    articleSum: ['articleNew'],
    articleCommentSum: ['articleCommentNew'],
    articleReactionSum: ['articleReactionNew'],
  },
  form: {
    formAssignmentSum: ['templateFormAssignment'],
    formConfirmSum: ['templateFormConfirm'],
    formCancelSum: ['templateFormCancel'],
  },
} as const

/** The same news in lists, as screens mark their records by them. */
export const newsLists = {
  group: {
    messageNewList: ['messageNew'],
    memberNewList: ['memberNew'],
    memberAdminNewList: ['memberAdminNew'],
    documentNewList: ['galleryDocumentNew'],
    documentRemindedUnreadList: ['galleryDocumentUnread'],
    eventNewList: ['eventNew'],
    eventCanceledList: ['eventCanceled'],
    eventUpdatedVoteList: ['eventUpdatedVote'],
    eventUpdatedFinalizedList: ['eventUpdatedFinalized'],
    eventFinalizedList: ['eventFinalized'],
    eventSomebodyVotedList: ['eventUpdatedVotePoll'],
    eventSomebodyChangedParticipationList: PARTICIPATION_KEYS,
    eventRemindedList: EVENT_REMINDER_KEYS,
  },
  channel: {
    articleNewList: ['articleNew'],
    articleCommentNewList: ['articleCommentNew'],
    articleReactionNewList: ['articleReactionNew'],
  },
  form: {
    formAssignmentList: ['templateFormAssignment'],
    formConfirmList: ['templateFormConfirm'],
    formCancelList: ['templateFormCancel'],
  },
} as const

/**
 * Kinds of news of all other subjects, whose records carry no numbers of their own: `total` counts them for the user. The
 * server lists them as `lists` and clears them at `path`.
 */
export const otherNews = {
  dispatch: {
    keys: ['dispatchMappingEntryNew'],
    lists: 'dispatchMappingBadges',
    total: 'dispatchMappingBadgeCount',
    path: ['dispatch', 'mapping'],
  },
} as const

const answers: ReadonlySet<string> = new Set(PARTICIPATION_KEYS)

/**
 * Whatever happens to one thing is one line for each kind, however many have caused it. A like is about its post, a vote about
 * its event, new members and messages are about the group itself. Answers to an event are one kind, whatever they say.
 */
export function lineOf(key: BadgeKey, { id, parentId = id }: BadgeEntry) {
  const thing = key === 'messageNew' || key === 'memberNew' || key === 'memberAdminNew' ? '' : parentId
  return `${answers.has(key) ? 'answer' : key} ${thing}`
}

type GroupSums = typeof newsSums.group
type ChannelSums = typeof newsSums.channel
type FormSums = typeof newsSums.form
type Sums = GroupSums & ChannelSums & FormSums
/** The kinds of news that one of these sums counts. */
export type KeyIn<Sum extends keyof Sums> = Sums[Sum][number]
/** New pictures are counted, but nobody is told of them. */
export type GroupBadgeKey = KeyIn<keyof GroupSums> | 'galleryNew'
export type ChannelBadgeKey = KeyIn<keyof ChannelSums>
export type FormBadgeKey = KeyIn<keyof FormSums>

type OtherNews = typeof otherNews
export type OtherTop = keyof OtherNews
export type OtherBadgeKey<Top extends OtherTop = OtherTop> = OtherNews[Top]['keys'][number]
export type OtherTotals = Partial<Record<OtherNews[OtherTop]['total'], number>>

export type BadgeKey = GroupBadgeKey | ChannelBadgeKey | FormBadgeKey | OtherBadgeKey
/** What a piece of news belongs to. */
export type TopType = keyof typeof newsSums | OtherTop

/** How the server calls a list when it is to be emptied. */
export const resetTypeOf = (key: BadgeKey) =>
  key === 'articleNew' ? 'ARTICLE_PUBLISHED' : key.replace(/[A-Z]/g, '_$&').toUpperCase()

/** What the server holds of one group, channel or form template. */
export type ServerBadges<Key extends BadgeKey = BadgeKey> = Partial<Record<Key, BadgeList>> & {
  /** When something last happened in the group, channel or form template. */
  lastModifiedDisplay?: Iso
  /** Groups: false while the user hasn't opened the group since being added. */
  groupSeen?: boolean
}

/** Channels and form templates keep their badges when the answer lacks theirs; other subjects then have no news. */
export interface UserBadges extends Partial<Record<OtherNews[OtherTop]['lists'], ServerBadges<OtherBadgeKey>[]>> {
  badges: Record<Id, ServerBadges<GroupBadgeKey> | null>
  channelBadges?: Record<Id, ServerBadges<ChannelBadgeKey> | null>
  formBadges?: Record<Id, ServerBadges<FormBadgeKey> | null>
}

export interface NotificationHistoryEntry extends BadgeEntry {
  topType: TopType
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

/** What is new about one group, channel or form template: a number for each sum, and the lists that screens read. */
export type BadgeSummary<Top extends keyof typeof newsSums> = Record<keyof (typeof newsSums)[Top], number> &
  Record<keyof (typeof newsLists)[Top], BadgeEntry[]> & { lastModifiedDisplay?: Iso; sum: number }
export type GroupBadgeSummary = BadgeSummary<'group'> & {
  /** The user hasn't opened the group since being added. */
  newGroup: boolean
  gallerySum: number
}
export type ChannelBadgeSummary = BadgeSummary<'channel'>
export type FormBadgeSummary = BadgeSummary<'form'>

export interface FormBadgeSums {
  newBadgeCountForms: number
  newBadgeCountCampaigns: number
  newBadgeCountSurveys: number
  /** Of templates that the user doesn't see: no menu shows it. */
  newBadgeCountUnlisted?: number
}

/** What is new everywhere. The totals of `otherNews` are absent until the first load. */
export interface BadgeTotals extends OtherTotals {
  groupBadgeCount: number
  rapidGroupBadgeCount: number
  channelBadgeCount: number
  formBadgeCount: number
  campaignBadgeCount: number
  surveyBadgeCount: number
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

/** The news of a group, channel or form template aren't the same any more. */
export interface BadgeChange {
  topId: Id
  /** Whether there is more of something than before. */
  rose(name: keyof GroupBadgeSummary | keyof ChannelBadgeSummary | keyof FormBadgeSummary): boolean
  /** The user has seen something, in this tab. */
  isReset: boolean
}
