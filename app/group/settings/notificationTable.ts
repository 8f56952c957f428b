import type { KeyUnder, TextKey } from '@/shell/languages/texts'
import { formParts, isInUse } from '@/tenant/inUse'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { UserNotificationDataService as Data, type NotificationSettings } from '@/user/data/UserNotificationDataService'
import { savingSwitch } from './savingSwitch'

/** All switches of the table; `dailyReport` is a record of its own on the server. */
export type AllNotifications = NotificationSettings & { dailyReport: boolean }
type Save = (isOn: boolean) => Promise<unknown>

const text = (key: KeyUnder<'mysettings.notificationsettings'>): TextKey => `mysettings.notificationsettings.${key}`

const turning = (field: keyof AllNotifications, save: Save) => ({
  field,
  save: savingSwitch(save, `MySettingsNotificationSettingsController: Error saving ${field}`, [
    text('notification.body.save_settings_error'),
    text('notification.title.save_settings_error'),
  ]),
})
type Switch = ReturnType<typeof turning>

type Kind = 'daily_summary_email' | 'channel' | 'form' | 'rapid_group' | 'group'
const row = (
  name: Kind,
  helpText: 'daily_summary_email' | 'channels' | 'forms' | 'rapid_groups' | 'groups',
  email: Switch,
  push?: Switch,
) => ({
  name: text(`header.label.${name}_notification_settings`),
  helpTextKey: text(`helptext.${helpText}_notification_settings`),
  email,
  push,
})

const dailyReport = row(
  'daily_summary_email',
  'daily_summary_email',
  turning('dailyReport', Data.setNotificationSettingForDailyReportEmail),
)
const channels = row(
  'channel',
  'channels',
  turning('channelArticleEmailEnabled', Data.setChannelsNotificationSettingsForEmail),
  turning('channelArticlePushEnabled', Data.setChannelsNotificationSettingsForPush),
)
const forms = row(
  'form',
  'forms',
  turning('templateFormEmailEnabled', Data.setFormsNotificationSettingsForEmail),
  turning('templateFormPushEnabled', Data.setFormsNotificationSettingsForPush),
)
const chats = row(
  'rapid_group',
  'rapid_groups',
  turning('rapidGroupEmailEnabled', Data.setRapidGroupsNotificationSettingsForEmail),
  turning('rapidGroupPushEnabled', Data.setRapidGroupsNotificationSettingsForPush),
)
const groups = row(
  'group',
  'groups',
  turning('emailEnabled', Data.setGroupsNotificationSettingsForEmail),
  turning('pushEnabled', Data.setGroupsNotificationSettingsForPush),
)

/** What the organisation can tell this user of. */
export function notificationTable(hasGroups: boolean) {
  return [
    ...(TenantConfigurationService.getTenantProperties().dailyReportAppEnabled ? [dailyReport] : []),
    ...(isInUse('channels') ? [channels] : []),
    ...(isInUse(...formParts) ? [forms] : []),
    ...(hasGroups && isInUse('rapidGroups') ? [chats] : []),
    ...(hasGroups && isInUse('groups') ? [groups] : []),
  ]
}
