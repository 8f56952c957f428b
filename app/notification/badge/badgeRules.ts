import {
  EVENT_KEYS,
  PARTICIPATION_KEYS,
  type BadgeKey,
  type BadgeList,
  type BadgeTotals,
  type ChannelBadgeSummary,
  type FormBadgeSummary,
  type GroupBadgeSummary,
  type ServerBadges,
} from '@/shell/Badge'

const sumOf = (counts: number[]) => counts.reduce((sum, count) => sum + count, 0)
const entriesOf = (badges: ServerBadges, key: BadgeKey) => badges[key]?.values ?? []
const countOf = (badges: ServerBadges, keys: readonly BadgeKey[]) =>
  sumOf(keys.map((key) => entriesOf(badges, key).length))

type PartialSum = 'messageSum' | 'memberSum' | 'gallerySum' | 'galleryDocumentSum' | 'eventSum'

/** `counts` tells which sums make up the whole one. */
export function groupSummary(
  badges: ServerBadges,
  counts: (sum: PartialSum) => boolean = () => true,
): GroupBadgeSummary {
  const list = (key: BadgeKey) => entriesOf(badges, key)
  const sums: Record<PartialSum, number> = {
    messageSum: countOf(badges, ['messageNew']),
    memberSum: countOf(badges, ['memberAdminNew', 'memberNew']),
    gallerySum: countOf(badges, ['galleryNew']),
    galleryDocumentSum: countOf(badges, ['galleryDocumentNew', 'galleryDocumentUnread']),
    eventSum: countOf(badges, EVENT_KEYS),
  }
  return {
    ...sums,
    sum: sumOf(Object.entries(sums).map(([name, sum]) => (counts(name as PartialSum) ? sum : 0))),
    lastModifiedDisplay: badges.lastModifiedDisplay,
    newGroup: !badges.groupSeen,
    messageNewList: list('messageNew'),
    memberNewList: list('memberNew'),
    memberAdminNewList: list('memberAdminNew'),
    galleryNewList: list('galleryNew'),
    documentNewList: list('galleryDocumentNew'),
    documentRemindedUnreadList: list('galleryDocumentUnread'),
    eventNewList: list('eventNew'),
    eventCanceledList: list('eventCanceled'),
    eventUpdatedVoteList: list('eventUpdatedVote'),
    eventUpdatedFinalizedList: list('eventUpdatedFinalized'),
    eventFinalizedList: list('eventFinalized'),
    eventSomebodyVotedList: list('eventUpdatedVotePoll'),
    eventSomebodyChangedParticipationList: PARTICIPATION_KEYS.flatMap(list),
  }
}

export function channelSummary(badges: ServerBadges): ChannelBadgeSummary {
  const articleNewList = entriesOf(badges, 'articleNew')
  const articleCommentNewList = entriesOf(badges, 'articleCommentNew')
  const articleReactionNewList = entriesOf(badges, 'articleReactionNew')
  return {
    sum: countOf(badges, ['articleNew', 'articleCommentNew', 'articleReactionNew']),
    lastModifiedDisplay: badges.lastModifiedDisplay,
    articleSum: articleNewList.length,
    articleCommentSum: articleCommentNewList.length,
    articleReactionSum: articleReactionNewList.length,
    articleNewList,
    articleCommentNewList,
    articleReactionNewList,
  }
}

export function formSummary(badges: ServerBadges): FormBadgeSummary {
  const formAssignmentList = entriesOf(badges, 'templateFormAssignment')
  const formConfirmList = entriesOf(badges, 'templateFormConfirm')
  const formCancelList = entriesOf(badges, 'templateFormCancel')
  return {
    sum: countOf(badges, ['templateFormAssignment', 'templateFormConfirm', 'templateFormCancel']),
    lastModifiedDisplay: badges.lastModifiedDisplay,
    formAssignmentSum: formAssignmentList.length,
    formConfirmSum: formConfirmList.length,
    formCancelSum: formCancelList.length,
    formAssignmentList,
    formConfirmList,
    formCancelList,
  }
}

/**
 * The server's record without its empty lists: an empty list that we hold was emptied here, and the server may not know
 * it yet.
 */
export function withoutEmptyLists(badges: ServerBadges): ServerBadges {
  const isEmptyList = (value: unknown) => typeof value === 'object' && !(value as BadgeList | null)?.values?.length
  return Object.fromEntries(Object.entries(badges).filter(([, value]) => !isEmptyList(value)))
}

/** The record after these lists were emptied here. Lists that aren't held stay away. */
export function withEmptied(badges: ServerBadges, keys: readonly BadgeKey[]): ServerBadges {
  const emptied = keys.filter((key) => badges[key]).map((key) => [key, { ...badges[key], values: [] }])
  return { ...badges, ...Object.fromEntries(emptied) }
}

/** The record after the server has emptied a list. With the new members it takes note that the group was opened. */
export function withReset(badges: ServerBadges, key: BadgeKey): ServerBadges {
  const { [key]: _, ...rest } = badges
  return key === 'memberNew' ? { ...rest, groupSeen: true } : rest
}

/** The entries that weren't there when the held record came. */
export function newlyListed(key: BadgeKey, badges: ServerBadges, held?: ServerBadges) {
  const entries = entriesOf(badges, key)
  const { lastModified } = held?.[key] ?? {}
  if (!lastModified) return entries
  return entries.filter(({ createdAt }) => createdAt && createdAt > lastModified)
}

/** How the server calls a list when it is to be emptied. */
export const resetTypeOf = (key: BadgeKey) =>
  key === 'articleNew' ? 'ARTICLE_PUBLISHED' : key.replace(/[A-Z]/g, '_$&').toUpperCase()

export interface BadgeSums {
  groups: { newBadgeCountGroups: number; newBadgeCountRapidGroups: number }
  channels?: number
  forms?: { newBadgeCountForms: number; newBadgeCountCampaigns: number; newBadgeCountSurveys: number }
  dispatch?: number
}

export function totalsOf({ groups, channels = 0, forms, dispatch }: BadgeSums): BadgeTotals {
  const { newBadgeCountForms = 0, newBadgeCountCampaigns = 0, newBadgeCountSurveys = 0 } = forms ?? {}
  const allForms = newBadgeCountForms + newBadgeCountCampaigns + newBadgeCountSurveys
  return {
    groupBadgeCount: groups.newBadgeCountGroups,
    rapidGroupBadgeCount: groups.newBadgeCountRapidGroups,
    channelBadgeCount: channels,
    formBadgeCount: newBadgeCountForms,
    campaignBadgeCount: newBadgeCountCampaigns,
    surveyBadgeCount: newBadgeCountSurveys,
    allFormsCampaignsSurveysBadgeCount: allForms,
    dispatchMappingBadgeCount: dispatch,
    allBadgeCount: groups.newBadgeCountGroups + groups.newBadgeCountRapidGroups + channels + allForms + (dispatch ?? 0),
  }
}
