/*
 * Answers administrators who ask how the app was used between two dates. The route checks the
 * caller and the dates, reportOf picks the days of the period and adds up their messages, and
 * allDays joins what was counted on each day with what there was at its end. The figures come from
 * the history, which has to be filled and kept up to date elsewhere.
 */
import { Hono } from 'hono'
import type { StatisticDay, StatisticReport } from '@/admin/statistics/StatisticReport'
import { refuse, signedInAdmin, type CallEnv } from '../frame/call'
import type { Tenant } from '../frame/tenant'
import { countActive, dateOf, dayNamed, historyOf, standingOn, type DayActs } from './history'

/** The figures of all days, earliest first. Today's go on. */
function allDays(tenant: Tenant): StatisticDay[] {
  const { firstDay, lastDay, acts, standing } = historyOf(tenant)
  // Taken once for all days: the day that goes on has no kept standing yet.
  const today = standingOn(tenant, lastDay)
  // Both ends belong to the history: from 19911 to 20000 there are 90 days.
  return Array.from({ length: lastDay - firstDay + 1 }, (_, index) => {
    const done = acts.get(String(firstDay + index))
    // A day on which nothing was counted has no entry, and an act that nobody did is missing from
    // it; both become 0.
    const counts = <Name extends keyof DayActs>(...names: Name[]) =>
      Object.fromEntries(names.map((name) => [name, done?.[name] ?? 0])) as Record<Name, number>
    // A kept 0 has to stay 0, so only a missing figure is replaced by today's.
    const there = (name: keyof typeof today) => standing[name]?.[index] ?? today[name]
    return {
      date: dateOf(firstDay + index),
      userSummary: {
        ...counts('activeCount', 'confirmedCount', 'invitedCount'),
        summary: {
          confirmedCount: there('registered'),
          invitedCount: there('invited'),
          dailyReportOnCount: there('withDailyReport'),
          notSearchableOnCount: there('notSearchable'),
        },
      },
      notificationTargetSummary: {
        privateGroupEmailOn: there('withGroupEmail'),
        privateGroupPushOn: there('withGroupPush'),
        channelEmailOn: there('withChannelEmail'),
        channelPushOn: there('withChannelPush'),
      },
      messageSummary: counts('textSentCount', 'voiceSentCount', 'docSentCount', 'imageSentCount'),
      eventSummary: {
        ...counts('fixPublishedCount', 'pollPublishedCount'),
        summary: { fixCount: there('events'), pollCount: there('polls') },
      },
      groupSummary: {
        ...counts('privateCreatedCount', 'rapidCreatedCount'),
        summary: { privateCount: there('groups'), rapidCount: there('chats') },
      },
      channelSummary: {
        ...counts('articlePublishedCount', 'readCount', 'commentCount'),
        reactionCount: there('likes'),
      },
    }
  })
}

/** The days between two dates, both included, with what they come to. */
function reportOf(tenant: Tenant, start: string, end: string): StatisticReport {
  // Dates of this form sort as text just as they do in time.
  const days = allDays(tenant).filter(({ date }) => date >= start && date <= end)
  const sumOf = (name: keyof NonNullable<StatisticDay['messageSummary']>) =>
    days.reduce((sum, { messageSummary }) => sum + messageSummary![name], 0)
  // The active people are counted anew for the period, as adding up the days would count the same
  // person repeatedly. The limits are those of days found, not those asked for, because
  // countActive shifts its bits from firstDay and needs a day inside the history.
  return {
    days,
    countActiveUsers: days.length ? countActive(tenant, dayNamed(days[0]!.date), dayNamed(days.at(-1)!.date)) : 0,
    countTextMessages: sumOf('textSentCount'),
    countDocMessages: sumOf('docSentCount'),
    countImageMessages: sumOf('imageSentCount'),
    countVoiceMessages: sumOf('voiceSentCount'),
  }
}

/**
 * Only the form is checked. A missing date arrives as an empty text and is refused.
 */
const isDate = (text = '') => /^\d{4}-\d{2}-\d{2}$/.test(text)

/** How the organisation uses the app, for its administrators. */
export const reportService = new Hono<CallEnv>().get('/statistic', (call) => {
  // Comes first, so that others are turned away before their dates are looked at.
  const { tenant } = signedInAdmin(call)
  const { start = '', end = '' } = call.req.query()
  if (!isDate(start) || !isDate(end)) refuse(400, 'two dates are expected')
  return call.json(reportOf(tenant, start, end))
})
