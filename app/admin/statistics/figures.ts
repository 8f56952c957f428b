/*
 * Condenses a report into the single numbers of the statistics screens. Totals of people, groups,
 * chats and coming events are read from the last day in the list, as they already are running
 * totals, while the activity of the period is summed over its days. The days therefore have to be
 * sorted with the earliest first. Whatever is missing counts as 0, down to an empty report.
 */
import type { StatisticDay, StatisticReport } from './StatisticReport'

/** How many people there are at the end of a period, and which share of them has switched something on. */
function userFigures({ userSummary, notificationTargetSummary: targets }: Partial<StatisticDay> = {}) {
  // `notSearchableOnCount` needs its default here because it is subtracted below, where undefined
  // would give NaN. `dailyReportOnCount` goes straight to `percentage`, which has a default of its
  // own.
  const {
    confirmedCount = 0,
    invitedCount = 0,
    dailyReportOnCount,
    notSearchableOnCount = 0,
  } = userSummary?.summary ?? {}
  const allUsersCount = confirmedCount + invitedCount
  // A whole percentage of all people, invited ones included: 33 of 50 give 66. With no people it
  // is 0, as the division would yield NaN.
  const percentage = (count = 0) => (allUsersCount ? Math.round((count / allUsersCount) * 100) : 0)
  return {
    confirmedUsersCount: confirmedCount,
    invitedUsersCount: invitedCount,
    allUsersCount,
    degreeOfActivation: percentage(confirmedCount),
    degreeOfDailyReportOn: percentage(dailyReportOnCount),
    degreeOfListedInUserdirectory: percentage(allUsersCount - notSearchableOnCount),
    degreeOfPrivateGroupEmailOn: percentage(targets?.privateGroupEmailOn),
    degreeOfPrivateGroupPushOn: percentage(targets?.privateGroupPushOn),
    degreeOfChannelEmailOn: percentage(targets?.channelEmailOn),
    degreeOfChannelPushOn: percentage(targets?.channelPushOn),
  }
}

/** How many groups, chats and events there are at the end of a period. */
const collaborationFigures = ({ groupSummary, eventSummary }: Partial<StatisticDay> = {}) => ({
  privateGroupCount: groupSummary?.summary?.privateCount ?? 0,
  oneToOneChatCount: groupSummary?.summary?.rapidCount ?? 0,
  upcomingEventFinalizedCount: eventSummary?.summary?.fixCount ?? 0,
  upcomingEventPollCount: eventSummary?.summary?.pollCount ?? 0,
})

/** What a report comes to, as the screens show it. */
export function figuresOf({ days = [], countActiveUsers = 0 }: Partial<StatisticReport>) {
  // Adds up one daily count; a day on which it is missing adds nothing, and no days at all give 0.
  const sumOf = (read: (day: StatisticDay) => number | undefined) =>
    days.reduce((sum, day) => sum + (read(day) ?? 0), 0)
  const finalizedEventsPublishedInPeriod = sumOf((day) => day.eventSummary?.fixPublishedCount)
  const pollEventsPublishedInPeriod = sumOf((day) => day.eventSummary?.pollPublishedCount)
  // For an empty list `at(-1)` is undefined, and the default parameters of both helpers turn that
  // into zeros.
  return {
    ...userFigures(days.at(-1)),
    ...collaborationFigures(days.at(-1)),
    countActiveUsers,
    newlyConfirmedUsersInPeriod: sumOf((day) => day.userSummary?.confirmedCount),
    newlyInvitedUsersInPeriod: sumOf((day) => day.userSummary?.invitedCount),
    articlesPublishedInPeriod: sumOf((day) => day.channelSummary?.articlePublishedCount),
    articleReadsInPeriod: sumOf((day) => day.channelSummary?.readCount),
    articleCommentsInPeriod: sumOf((day) => day.channelSummary?.commentCount),
    articleLikesInPeriod: sumOf((day) => day.channelSummary?.reactionCount),
    /** Texts and voice messages count; pictures and documents come with a text. */
    messagesSentInPeriod:
      sumOf((day) => day.messageSummary?.textSentCount) + sumOf((day) => day.messageSummary?.voiceSentCount),
    finalizedEventsPublishedInPeriod,
    pollEventsPublishedInPeriod,
    allEventsPublishedInPeriod: finalizedEventsPublishedInPeriod + pollEventsPublishedInPeriod,
    newGroupsInPeriod: sumOf((day) => day.groupSummary?.privateCreatedCount),
    newOneToOneChatsInPeriod: sumOf((day) => day.groupSummary?.rapidCreatedCount),
  }
}

/**
 * Derived from the returned object, so a figure added or renamed there changes this type as well.
 */
export type FigureName = keyof ReturnType<typeof figuresOf>
