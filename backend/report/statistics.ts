/*
 * Works out a report anew for each request, from the present records and from figures derived from
 * the number of the day. For each of the last 90 days allDays puts together arrivals, usual
 * activity and what realActivity finds; reportOf then picks the period and sums it up. People and
 * groups grow from day to day, while settings and events are read once and appear on all days as
 * they are now.
 */
import type { StatisticDay, StatisticReport } from '@/admin/statistics/StatisticReport'
import { allEvents } from '../event/events'
import { now, type Tenant } from '../frame/tenant'
import { registrationOf } from '../user/registrations'
import { settingsOf } from '../user/settings'
import { presentUsers } from '../user/users'
import { realActivity } from './activity'
import {
  arrivalOf,
  countArrivals,
  dateOf,
  dayOf,
  firstRealDay,
  isMadeUp,
  isReal,
  isWeekend,
  share,
  shareOfToday,
} from './history'

/** The number of days for which there are figures. */
const KEPT_DAYS = 90

/** Counts when people were invited, and when they registered: most of them soon. */
function countUsers(tenant: Tenant) {
  const users = presentUsers(tenant).map((user) => {
    const invited = arrivalOf(tenant, user, true)
    const completedAt = registrationOf(tenant, user.id)?.completedAt
    // Squaring makes small numbers likely: a share of 0.5 gives 2 days, 0.9 gives 5, and anything
    // up to 0.4 gives 1.
    const soon = 1 + Math.floor(6 * share(Number(user.id.replaceAll(/\D/g, '')), 2) ** 2)
    // Demo users have registered before the first real day at the latest. Invited on day 19998
    // with 5 days to go, and 20000 as the first real day, it is 19999.
    const madeUp = isReal(tenant, user.createdAt) ? invited : Math.min(invited + soon, firstRealDay(tenant) - 1)
    // A recorded completion goes before the made-up day. Those who are not confirmed get false,
    // which is filtered out below by comparison, so that a day numbered 0 would not be lost.
    return { invited, registered: user.state === 'CONFIRMED' && (completedAt ? dayOf(completedAt) : madeUp) }
  })
  return {
    invited: countArrivals(users.map(({ invited }) => invited)),
    registered: countArrivals(users.map(({ registered }) => registered).filter((day) => day !== false)),
  }
}

/** What most people did that day: less on weekends, and more from week to week. */
function usualActivity(tenant: Tenant, day: number, registered: number) {
  // Only the day that goes on is scaled by shareOfToday; days that are over count in full.
  const begun = day === dayOf(now()) ? shareOfToday() : 1
  // The last factor lies between 0.75 and 1. With most at 100 and a share of 0.6, a full weekday
  // gets 90 and a weekend day 27.
  const upTo = (most: number, kind: number) =>
    Math.round(most * begun * (isWeekend(day) ? 0.3 : 1) * (0.75 + 0.25 * share(day, kind)))
  // Starts at 0.75 on the first real day and gains 0.01 every four days, up to 0.85 after 40 days.
  // Looking back it falls: 80 days earlier it is 0.55.
  const adoption = Math.min(0.85, 0.75 + (day - firstRealDay(tenant)) / 400)
  const activeCount = upTo(registered * adoption, 5)
  // Has to be known before interest: with 100 active people and 2 posts interest is 140, without
  // posts only 40.
  const posts = upTo(2.4 * share(day, 12), 16)
  // The more news there are, the more people read, like and talk.
  const interest = activeCount * (0.4 + 0.5 * posts)
  // Varies between 0.75 and 1.25 times the usual number. Weekends need no factor here, as
  // activeCount is already lower then. Each figure has its own kind, so that they do not all rise
  // and fall together.
  const some = (share_: number, kind: number) => Math.round(share_ * (0.75 + 0.5 * share(day, kind)))
  return {
    activeCount,
    textSentCount: some(activeCount * 2.2, 6),
    voiceSentCount: some(activeCount * 0.2, 7),
    docSentCount: some(activeCount * 0.12, 8),
    imageSentCount: some(activeCount * 0.35, 9),
    fixPublishedCount: upTo(2 * share(day, 10), 17),
    pollPublishedCount: upTo(1.2 * share(day, 11), 18),
    articlePublishedCount: posts,
    readCount: some(interest * 1.5, 15),
    commentCount: some(interest * 0.1, 13),
    reactionCount: some(interest * 0.4, 14),
  }
}

/** The figures of the last 90 days, earliest first. */
function allDays(tenant: Tenant): StatisticDay[] {
  const today = dayOf(now())
  const users = countUsers(tenant)
  const all = presentUsers(tenant)
  // Only confirmed people count for the settings, while notSearchableOnCount below includes the
  // invited.
  const settings = all.filter(({ state }) => state === 'CONFIRMED').map(({ id }) => settingsOf(tenant, id))
  const withNotification = (name: string) => settings.filter(({ notification }) => notification[name]).length
  const groupsOf = (isChat: boolean) =>
    countArrivals(
      [...tenant.groups.values()].filter(({ rapid }) => rapid === isChat).map((group) => arrivalOf(tenant, group)),
    )
  // Prepared once before the loop, which then only asks for the arrivals on a day and up to it.
  const [groups, chats] = [groupsOf(false), groupsOf(true)]
  const events = allEvents(tenant).filter(({ published, archived, canceled }) => published && !archived && !canceled)
  const fixCount = events.filter(({ state }) => state === 'FINALIZED').length
  const dailyReportOnCount = settings.filter(({ dailyReport }) => dailyReport).length
  const notSearchableOnCount = all.filter(({ notSearchable }) => notSearchable).length

  return Array.from({ length: KEPT_DAYS }, (_, index) => {
    // Index 0 is 89 days ago and index 89 is today.
    const day = today - KEPT_DAYS + 1 + index
    // Needed twice: it sets how many can be active, and taken from all who were invited it leaves
    // those still waiting.
    const confirmedCount = users.registered.upTo(day)
    const usual = usualActivity(tenant, day, confirmedCount)
    // Before that day nothing has really happened: there is nothing to look through.
    const real = day < firstRealDay(tenant) ? undefined : realActivity(tenant, day)
    // Adds what really happened to the made-up figure: 12 usual messages and 3 real ones make 15.
    // Where nothing is made up, only the real ones remain.
    const count = (name: keyof ReturnType<typeof realActivity>) =>
      (isMadeUp(tenant) ? usual[name] : 0) + (real?.[name] ?? 0)
    return {
      date: dateOf(day),
      userSummary: {
        activeCount: usual.activeCount,
        confirmedCount: users.registered.on(day),
        invitedCount: users.invited.on(day),
        summary: {
          confirmedCount,
          invitedCount: users.invited.upTo(day) - confirmedCount,
          dailyReportOnCount,
          notSearchableOnCount,
        },
      },
      notificationTargetSummary: {
        privateGroupEmailOn: withNotification('emailEnabled'),
        privateGroupPushOn: withNotification('pushEnabled'),
        channelEmailOn: withNotification('channelArticleEmailEnabled'),
        channelPushOn: withNotification('channelArticlePushEnabled'),
      },
      messageSummary: {
        textSentCount: count('textSentCount'),
        voiceSentCount: count('voiceSentCount'),
        docSentCount: count('docSentCount'),
        imageSentCount: count('imageSentCount'),
      },
      eventSummary: {
        fixPublishedCount: count('fixPublishedCount'),
        pollPublishedCount: count('pollPublishedCount'),
        summary: { fixCount, pollCount: events.length - fixCount },
      },
      groupSummary: {
        privateCreatedCount: groups.on(day),
        rapidCreatedCount: chats.on(day),
        summary: { privateCount: groups.upTo(day), rapidCount: chats.upTo(day) },
      },
      channelSummary: {
        articlePublishedCount: count('articlePublishedCount'),
        readCount: count('readCount'),
        commentCount: count('commentCount'),
        reactionCount: count('reactionCount'),
      },
    }
  })
}

/** The days between two dates, both included, with what they come to. */
export function reportOf(tenant: Tenant, start: string, end: string): StatisticReport {
  // Year, month and day in this order compare correctly as text. A period outside the 90 days
  // leaves an empty list.
  const days = allDays(tenant).filter(({ date }) => date >= start && date <= end)
  const sumOf = (read: (day: StatisticDay) => number) => days.reduce((sum, day) => sum + read(day), 0)
  // Those registered by the last day of the period, or 0 if it has no days.
  const registered = days.at(-1)?.userSummary?.summary.confirmedCount ?? 0
  // The leading 0 matters for an empty period, where Math.max would otherwise give -Infinity.
  const mostActive = Math.max(0, ...days.map(({ userSummary }) => userSummary!.activeCount))
  // The active people are an estimate: for 10 days and 200 registered people the share is 0.62,
  // which gives 124. From 34 days on the share stays at 0.9. The busiest day is the lower limit,
  // so that no single day exceeds the total.
  return {
    days,
    // The longer the period, the more of those who come now and then.
    countActiveUsers: Math.max(mostActive, Math.round(registered * Math.min(0.9, 0.5 + days.length * 0.012))),
    countTextMessages: sumOf(({ messageSummary }) => messageSummary!.textSentCount),
    countDocMessages: sumOf(({ messageSummary }) => messageSummary!.docSentCount),
    countImageMessages: sumOf(({ messageSummary }) => messageSummary!.imageSentCount),
    countVoiceMessages: sumOf(({ messageSummary }) => messageSummary!.voiceSentCount),
  }
}
