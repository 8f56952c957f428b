/** What the organisation's people did on one day; the inner `summary`s are totals up to then. Any part may be missing. */
export interface StatisticDay {
  /** "2026-01-31" */
  date: string
  userSummary?: {
    /** Who used the app. */
    activeCount: number
    /** Who registered. */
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
    /** Published with a date. */
    fixPublishedCount: number
    /** Published with a poll for the date. */
    pollPublishedCount: number
    /** Those that are still to come. */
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
  /** Earliest first. */
  days: StatisticDay[]
  countActiveUsers: number
  countTextMessages: number
  countDocMessages: number
  countImageMessages: number
  countVoiceMessages: number
}
