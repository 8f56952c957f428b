import type { StatisticDay, StatisticReport } from './StatisticReport'

/** A day of which nothing is known. */
const noSummary = { confirmedCount: 0, invitedCount: 0, dailyReportOnCount: 0, notSearchableOnCount: 0 }

/** How many people there are at the end of a period. */
function userFigures(newestDay?: StatisticDay) {
  const { confirmedCount, invitedCount } = newestDay?.userSummary?.summary ?? noSummary
  const allUsersCount = confirmedCount + invitedCount
  const percentage = (count: number) => (allUsersCount ? Math.round((count / allUsersCount) * 100) : 0)
  return {
    confirmedUsersCount: confirmedCount,
    invitedUsersCount: invitedCount,
    allUsersCount,
    degreeOfActivation: percentage(confirmedCount),
  }
}

/** What a report comes to, as the screens show it. */
export function figuresOf({ days, countActiveUsers }: Partial<StatisticReport>) {
  const sumOf = (read: (day: StatisticDay) => number | undefined) =>
    (days ?? []).reduce((sum, day) => sum + (read(day) ?? 0), 0)
  const finalizedEventsPublishedInPeriod = sumOf((day) => day.eventSummary?.fixPublishedCount)
  const pollEventsPublishedInPeriod = sumOf((day) => day.eventSummary?.pollPublishedCount)
  return {
    userStatisticForNewestDay: userFigures(days?.at(-1)),
    countActiveUsers: countActiveUsers ?? 0,
    communicationStatisticForPeriod: {
      articlesPublishedInPeriod: sumOf((day) => day.channelSummary?.articlePublishedCount),
    },
    collaborationStatisticForPeriod: {
      /** Text and voice; pictures and documents come with a text. */
      messagesSentInPeriod: sumOf(
        ({ messageSummary }) => messageSummary && messageSummary.textSentCount + messageSummary.voiceSentCount,
      ),
      finalizedEventsPublishedInPeriod,
      pollEventsPublishedInPeriod,
      allEventsPublishedInPeriod: finalizedEventsPublishedInPeriod + pollEventsPublishedInPeriod,
    },
  }
}

export type StatisticOverview = ReturnType<typeof figuresOf>
