/*
 * Builds the rows of a table of notification switches, by mail and by push. The rows are made
 * once, when the module loads, and each switch saves a single field through `savingSwitch`;
 * `notificationTable` merely picks the rows that apply at the time of the call.
 */
import type { KeyUnder, TextKey } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { formParts, isInUse } from '@/tenant/inUse'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { UserNotificationDataService as Data, type NotificationSettings } from '@/user/data/UserNotificationDataService'
import { savingSwitch } from './savingSwitch'

/** Whoever signs in with a phone number may have no address for mails. */
export const lacksAddress = () =>
  UserCacheService.findKnownUser(UserService.getUserId() ?? '')?.smallProfile.userEmailAddressIsKnown === false

/** All switches of the table; `dailyReport` is a record of its own on the server. */
export type AllNotifications = NotificationSettings & { dailyReport: boolean }

/**
 * Gives the key, not the translated text, so rows that are made once don't fix a language.
 */
const text = (key: KeyUnder<'mysettings.notificationsettings'>): TextKey => `mysettings.notificationsettings.${key}`

const turning = (field: keyof AllNotifications) => ({
  field,
  save: savingSwitch(
    (isOn) => Data.set(field, isOn),
    `MySettingsNotificationSettingsController: Error saving ${field}`,
    [text('notification.body.save_settings_error'), text('notification.title.save_settings_error')],
  ),
})

/**
 * Two names are needed because the keys differ: `channel` leads to
 * `header.label.channel_notification_settings`, `channels` to
 * `helptext.channels_notification_settings`. Without a `push` field the row's `push` is undefined,
 * as for the daily report.
 */
const row = (
  name: 'daily_summary_email' | 'channel' | 'form' | 'rapid_group' | 'group',
  helpText: 'daily_summary_email' | 'channels' | 'forms' | 'rapid_groups' | 'groups',
  email: keyof AllNotifications,
  push?: keyof AllNotifications,
) => ({
  name: text(`header.label.${name}_notification_settings`),
  helpTextKey: text(`helptext.${helpText}_notification_settings`),
  email: turning(email),
  push: push && turning(push),
})

const dailyReport = row('daily_summary_email', 'daily_summary_email', 'dailyReport')
const channels = row('channel', 'channels', 'channelArticleEmailEnabled', 'channelArticlePushEnabled')
const forms = row('form', 'forms', 'templateFormEmailEnabled', 'templateFormPushEnabled')
const chats = row('rapid_group', 'rapid_groups', 'rapidGroupEmailEnabled', 'rapidGroupPushEnabled')
const groups = row('group', 'groups', 'emailEnabled', 'pushEnabled')

/** What the organisation can tell this user of. */
export function notificationTable(hasGroups: boolean) {
  // The order here is the order of the rows. Without `hasGroups` both chats and groups are left
  // out, even where the organisation uses them.
  return [
    ...(TenantConfigurationService.getTenantProperties().dailyReportAppEnabled ? [dailyReport] : []),
    ...(isInUse('channels') ? [channels] : []),
    ...(isInUse(...formParts) ? [forms] : []),
    ...(hasGroups && isInUse('rapidGroups') ? [chats] : []),
    ...(hasGroups && isInUse('groups') ? [groups] : []),
  ]
}
