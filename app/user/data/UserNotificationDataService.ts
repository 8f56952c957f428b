/*
 * Reads and writes the notification switches of the signed-in user, in general or for a single
 * group. A general switch finds its address in one table, whose type demands an entry for every
 * key of `NotificationSettings`, so a new setting doesn't compile without one. The daily report is
 * no part of those settings and is read by a call of its own. Reading settings brings several
 * switches together, while each write sends just one.
 */
import { BaseUrl } from '@/shell/config'
import { http } from '@/shell/http/http'
import { UserService } from '@/shell/session/UserService'
import type { Id } from '@/shell/records'

export interface GroupNotificationSettings {
  pushEnabled: boolean
  emailEnabled: boolean
}

/** What the signed-in user is told of: `pushEnabled` and `emailEnabled` are for groups, `rapidGroup…` for chats. */
export interface NotificationSettings extends GroupNotificationSettings {
  rapidGroupPushEnabled: boolean
  rapidGroupEmailEnabled: boolean
  channelArticlePushEnabled: boolean
  channelArticleEmailEnabled: boolean
  templateFormPushEnabled: boolean
  templateFormEmailEnabled: boolean
}

/** Every switch of the user's own, with its address. */
const addresses: Record<keyof NotificationSettings | 'dailyReport', string> = {
  dailyReport: 'report/daily',
  pushEnabled: 'notification/push',
  emailEnabled: 'notification/email',
  rapidGroupPushEnabled: 'notification/rapidgroup/push',
  rapidGroupEmailEnabled: 'notification/rapidgroup/email',
  channelArticlePushEnabled: 'notification/channelarticle/push',
  channelArticleEmailEnabled: 'notification/channelarticle/email',
  templateFormPushEnabled: 'notification/template/form/push',
  templateFormEmailEnabled: 'notification/template/form/email',
}

/**
 * The slash is added here, so paths come without one. The id is read with each call and follows a
 * change of user.
 */
const me = (path: string) => `${BaseUrl.user}${encodeURIComponent(UserService.getUserId() ?? '')}/${path}`
const group = (groupId: Id) => `notification/group/${encodeURIComponent(groupId)}`

/** The signed-in user's notification switches on the server. */
export const UserNotificationDataService = {
  getNotificationSettingForDailyReportEmail: () => http.get<{ enabled: boolean }>(me(addresses.dailyReport)),
  getGlobalNotificationSettings: () => http.get<NotificationSettings>(me('notification')),
  // `set('emailEnabled', false)` puts `{ enabled: false }` to `notification/email` below the
  // user's id.
  set: (name: keyof typeof addresses, enabled: boolean) => http.put(me(addresses[name]), { enabled }),
  getGroupNotificationSettings: (groupId: Id) => http.get<GroupNotificationSettings>(me(group(groupId))),
  setForGroup: (groupId: Id, way: 'push' | 'email', enabled: boolean) =>
    http.put(me(`${group(groupId)}/${way}`), { enabled }),
}
