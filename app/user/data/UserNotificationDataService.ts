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

const me = (path: string) => `${BaseUrl.user}${encodeURIComponent(UserService.getUserId() ?? '')}/${path}`
const group = (groupId: Id) => `notification/group/${encodeURIComponent(groupId)}`

const put = (path: string, enabled: boolean) => http.put(me(path), { enabled })
const setterFor = (path: string) => (enabled: boolean) => put(path, enabled)

/** The signed-in user's notification switches on the server. */
export const UserNotificationDataService = {
  getNotificationSettingForDailyReportEmail: () => http.get<{ enabled: boolean }>(me('report/daily')),
  setNotificationSettingForDailyReportEmail: setterFor('report/daily'),
  getGlobalNotificationSettings: () => http.get<NotificationSettings>(me('notification')),
  setChannelsNotificationSettingsForPush: setterFor('notification/channelarticle/push'),
  setChannelsNotificationSettingsForEmail: setterFor('notification/channelarticle/email'),
  setFormsNotificationSettingsForPush: setterFor('notification/template/form/push'),
  setFormsNotificationSettingsForEmail: setterFor('notification/template/form/email'),
  setGroupsNotificationSettingsForPush: setterFor('notification/push'),
  setGroupsNotificationSettingsForEmail: setterFor('notification/email'),
  setRapidGroupsNotificationSettingsForPush: setterFor('notification/rapidgroup/push'),
  setRapidGroupsNotificationSettingsForEmail: setterFor('notification/rapidgroup/email'),
  getGroupNotificationSettings: (groupId: Id) => http.get<GroupNotificationSettings>(me(group(groupId))),
  setGroupNotificationSettingsForPush: (groupId: Id, enabled: boolean) => put(`${group(groupId)}/push`, enabled),
  setGroupNotificationSettingsForEmail: (groupId: Id, enabled: boolean) => put(`${group(groupId)}/email`, enabled),
}
