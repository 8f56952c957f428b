/*
 * Takes a snapshot of a tenant's people, settings, events, groups and chats. Only the likes depend
 * on begin and end; the rest is as it is at the moment of the call. Therefore endDays has to keep
 * the standing of a day before anything changes on the next one.
 */
import type { Ms } from '@/shell/records'
import { isListed } from '@/user/data/isListed'
import { postsOf } from '../channel/posts'
import { allEvents, isOpen, isVoteOver } from '../event/events'
import type { Tenant } from '../frame/tenant'
import { settingsOf } from '../user/settings'
import { presentUsers } from '../user/users'

/**
 * Follows from the result, so a figure added there is also kept for each day by keepStanding.
 */
export type Standing = ReturnType<typeof standingOf>

/** What there is now, at the end of a day. Its likes are among that: one that was taken back by then was a slip. */
export function standingOf(tenant: Tenant, begin: Ms, end: Ms) {
  const users = presentUsers(tenant)
  const registered = users.filter(({ state }) => state === 'CONFIRMED')
  // Only registered people count for the settings, whereas notSearchable looks at the invited as
  // well.
  const settings = registered.map(({ id }) => settingsOf(tenant, id))
  const withNotification = (name: string) => settings.filter(({ notification }) => notification[name]).length
  const events = allEvents(tenant).filter(isOpen)
  const groups = [...tenant.groups.values()]
  const chatCount = groups.filter(({ rapid }) => rapid).length
  // The values are the moments of the likes; one that was taken back is no longer among them.
  const likes = [...postsOf(tenant).values()].flatMap((post) => [...post.likes.values()].map(Date.parse))
  return {
    registered: registered.length,
    invited: users.length - registered.length,
    withDailyReport: settings.filter(({ dailyReport }) => dailyReport).length,
    notSearchable: users.filter((user) => !isListed(user, tenant.properties)).length,
    withGroupEmail: withNotification('emailEnabled'),
    withGroupPush: withNotification('pushEnabled'),
    withChannelEmail: withNotification('channelArticleEmailEnabled'),
    withChannelPush: withNotification('channelArticlePushEnabled'),
    events: events.filter(({ state }) => state === 'FINALIZED').length,
    polls: events.filter((event) => event.state === 'VOTE' && !isVoteOver(event)).length,
    groups: groups.length - chatCount,
    chats: chatCount,
    likes: likes.filter((moment) => moment > begin && moment < end).length,
  }
}
