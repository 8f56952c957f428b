/** What the organisation's people did on one day; the inner `summary`s are totals up to then. Any part may be missing. */
export interface StatisticDay {
  /** "2026-01-31" */
  date: string
  userSummary?: {
    /** How many people used the app. */
    activeCount: number
    /** How many people registered. */
    confirmedCount: number
    invitedCount: number
    summary: {
      confirmedCount: number
      invitedCount: number
      dailyReportOnCount: number
      notSearchableOnCount: number
    }
  }
  /** How many people want to hear of news in groups and channels. */
  notificationTargetSummary?: {
    privateGroupEmailOn: number
    privateGroupPushOn: number
    channelEmailOn: number
    channelPushOn: number
  }
  messageSummary?: { textSentCount: number; voiceSentCount: number; docSentCount: number; imageSentCount: number }
  eventSummary?: {
    /** Events that were published with a date. */
    fixPublishedCount: number
    /** Events that were published with a poll for the date. */
    pollPublishedCount: number
    /** How many events are still to come. */
    summary: { fixCount: number; pollCount: number }
  }
  groupSummary?: {
    privateCreatedCount: number
    /** Chats of two or more people. */
    rapidCreatedCount: number
    summary: { privateCount: number; rapidCount: number }
  }
  channelSummary?: { articlePublishedCount: number; readCount: number; commentCount: number; reactionCount: number }
}

export interface StatisticReport {
  /** The days, earliest first. */
  days: StatisticDay[]
  countActiveUsers: number
  countTextMessages: number
  countDocMessages: number
  countImageMessages: number
  countVoiceMessages: number
}
