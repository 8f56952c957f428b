import type { StatisticDay, StatisticReport } from '@/admin/statistics/StatisticReport'
import { postsOf } from '../channel/posts'
import { allEvents } from '../event/events'
import { now, type Tenant } from '../frame/tenant'
import { settingsOf } from '../user/settings'
import { presentUsers } from '../user/users'

const DAY = 24 * 3600 * 1000
/** As far as the figures go back. */
const KEPT_DAYS = 90
/** In so many days everybody has come and everything been made that is there now. */
const GROWN_IN = 400

/** Between 0 and 1, and always the same for the same numbers: yesterday's figures stay when they are asked for again. */
function share(...numbers: number[]) {
  const value =
    Math.sin(numbers.reduce((sum, number, place) => sum + number * (12.9898 + 65.2431 * place), 1)) * 43758.5
  return value - Math.floor(value)
}

/** How many of a number of things came within one day, and how many there were at its end. */
function growth(count: number, kind: number) {
  const ages = Array.from({ length: count }, (_, index) => Math.floor(share(index, kind) * GROWN_IN))
  return (age: number) => ({
    created: ages.filter((each) => each === age).length,
    total: ages.filter((each) => each >= age).length,
  })
}

const dateOf = (day: number) => new Date(day * DAY).toISOString().slice(0, 10)
const isOn = (day: number, moment: string | number) => Math.floor(new Date(moment).getTime() / DAY) === day

/** What people have written today; that of former days is made up. */
function messagesOf(tenant: Tenant, day: number) {
  const sent = [...tenant.messages.values()]
    .flat()
    .filter(({ systemMessage, creationDate }) => !systemMessage && isOn(day, creationDate))
  const count = (type: string) => sent.filter(({ messageType }) => messageType === type).length
  return {
    textSentCount: count('TEXT'),
    voiceSentCount: count('VOICE'),
    docSentCount: count('DOCUMENT'),
    imageSentCount: count('IMAGE'),
  }
}

function postsOfDay(tenant: Tenant, day: number) {
  const posts = [...postsOf(tenant).values()].filter(({ deleted }) => !deleted)
  return {
    articlePublishedCount: posts.filter(({ published, publishedAt }) => published && isOn(day, publishedAt ?? 0))
      .length,
    commentCount: posts.flatMap(({ comments }) => comments).filter(({ createdAt }) => isOn(day, createdAt)).length,
    reactionCount: posts.flatMap(({ likes }) => [...likes.values()]).filter((since) => isOn(day, since)).length,
  }
}

/** The figures of the last 90 days, earliest first. */
function allDays(tenant: Tenant): StatisticDay[] {
  const today = Math.floor(now() / DAY)
  const users = presentUsers(tenant)
  const registered = users.filter(({ state }) => state === 'CONFIRMED')
  const groups = [...tenant.groups.values()]
  const events = allEvents(tenant).filter(({ published, archived, canceled }) => published && !archived && !canceled)
  const fixCount = events.filter(({ state }) => state === 'FINALIZED').length
  const settings = registered.map(({ id }) => settingsOf(tenant, id))
  const withNotification = (name: string) => settings.filter(({ notification }) => notification[name]).length
  const grown = {
    registered: growth(registered.length, 1),
    invited: growth(users.length - registered.length, 2),
    groups: growth(groups.filter(({ rapid }) => !rapid).length, 3),
    chats: growth(groups.filter(({ rapid }) => rapid).length, 4),
  }

  return Array.from({ length: KEPT_DAYS }, (_, index) => {
    const day = today - KEPT_DAYS + 1 + index
    const age = today - day
    const [confirmed, invited, ownGroups, chats] = [
      grown.registered(age),
      grown.invited(age),
      grown.groups(age),
      grown.chats(age),
    ]
    const isWeekend = [0, 6].includes(new Date(day * DAY).getUTCDay())
    const upTo = (most: number, kind: number) =>
      Math.round(most * (isWeekend ? 0.25 : 1) * (0.6 + 0.4 * share(day, kind)))
    const activeCount = upTo(confirmed.total * 0.75, 5)
    return {
      date: dateOf(day),
      userSummary: {
        activeCount,
        confirmedCount: confirmed.created,
        invitedCount: invited.created,
        summary: {
          confirmedCount: confirmed.total,
          invitedCount: invited.total,
          dailyReportOnCount: settings.filter(({ dailyReport }) => dailyReport).length,
          notSearchableOnCount: users.filter(({ notSearchable }) => notSearchable).length,
        },
      },
      notificationTargetSummary: {
        privateGroupEmailOn: withNotification('emailEnabled'),
        privateGroupPushOn: withNotification('pushEnabled'),
        channelEmailOn: withNotification('channelArticleEmailEnabled'),
        channelPushOn: withNotification('channelArticlePushEnabled'),
      },
      messageSummary: age
        ? {
            textSentCount: upTo(activeCount * 2.6, 6),
            voiceSentCount: upTo(activeCount * 0.2, 7),
            docSentCount: upTo(activeCount * 0.15, 8),
            imageSentCount: upTo(activeCount * 0.35, 9),
          }
        : messagesOf(tenant, day),
      eventSummary: {
        fixPublishedCount: upTo(1.6, 10),
        pollPublishedCount: upTo(0.8, 11),
        summary: { fixCount, pollCount: events.length - fixCount },
      },
      groupSummary: {
        privateCreatedCount: ownGroups.created,
        rapidCreatedCount: chats.created,
        summary: { privateCount: ownGroups.total, rapidCount: chats.total },
      },
      channelSummary: {
        ...(age
          ? {
              articlePublishedCount: upTo(2, 12),
              commentCount: upTo(activeCount * 0.1, 13),
              reactionCount: upTo(activeCount * 0.5, 14),
            }
          : postsOfDay(tenant, day)),
        readCount: upTo(activeCount * 1.8, 15),
      },
    }
  })
}

/** The days between two dates, both included, with what they come to. */
export function reportOf(tenant: Tenant, start: string, end: string): StatisticReport {
  const days = allDays(tenant).filter(({ date }) => date >= start && date <= end)
  const sumOf = (read: (day: StatisticDay) => number) => days.reduce((sum, day) => sum + read(day), 0)
  const registered = days.at(-1)?.userSummary?.summary.confirmedCount ?? 0
  const mostActive = Math.max(0, ...days.map(({ userSummary }) => userSummary!.activeCount))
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
