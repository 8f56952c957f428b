/*
 * Declares the dialogs for creating, converting and configuring groups, each with its way of
 * opening, its parameters and, where it has one, its result. The components sit behind dynamic
 * imports inside functions, and their parameters are imported as types only, so importing this
 * record loads none of the dialogs.
 */
import type { CreateGroupParameters } from './create/CreateGroup.vue'
import type { Group } from './Group'
import type { GroupWrapper } from './GroupWrapper'
import type { GroupSettingsParameters } from './settings/GroupSettingsController'
import { asSheet, fromBottom, fromRight } from '@/ui/modal/ZvModalService'

export const dialogs = {
  /** Gives a managed group; any other is open by then. */
  showCreateGroup: fromBottom<CreateGroupParameters, GroupWrapper | 'success'>(
    () => import('./create/CreateGroup.vue'),
  ),
  /** Gives the group that the chat has become. */
  showConvertChatIntoGroup: asSheet<{ groupWrapper: GroupWrapper }, GroupWrapper>(
    () => import('./create/ConvertChat.vue'),
  ),
  showGroupSettings: fromBottom<GroupSettingsParameters>(() => import('./settings/GroupSettings.vue')),
  showGroupNotificationSettings: asSheet<{ group: Group }>(() => import('./settings/GroupNotificationSettings.vue'), {
    narrow: 'always',
  }),
  showMySettingsNotificationSettings: fromRight(() => import('./settings/NotificationSettings.vue')),
}
