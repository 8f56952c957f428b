/*
 * Opens the settings of a group, the profile of a user or the members of a group. The two dialogs
 * are looked up at the moment of the call, and a notice appears in place of one that isn't
 * registered.
 */
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvModalService, type ShowDialog } from '@/ui/modal/ZvModalService'
import type { Id } from '@/shell/records'
import { openDialog } from '@/ui/modal/openDialog'
import { GroupNavigationService } from '@/group/GroupNavigationService'
import type { GroupWrapper } from '@/group/GroupWrapper'

/** Dialogs that a coming version brings. */
interface ComingDialogs {
  showGroupSettings?: ShowDialog<{ groupWrapper: GroupWrapper }, unknown>
  showUserProfile?: ShowDialog<{ userId: Id; hideStartChatButton?: boolean }, unknown>
}

async function showGroupSettings(groupWrapper: GroupWrapper) {
  // The cast makes the dialog optional, so the compiler insists on the check below.
  const { showGroupSettings: show } = ZvModalService as ComingDialogs
  if (!show) return NotificationFactory.comingSoon()
  // A rejected dialog ends in a notification, so callers need no `catch` of their own for it.
  await show({ groupWrapper, modalId: 'modal-groupsettings' }).catch(NotificationFactory.unexpectedError)
}

async function showUserProfile(userId: Id, hideStartChatButton = false) {
  const { showUserProfile: show } = ZvModalService as ComingDialogs
  if (!show) return NotificationFactory.comingSoon()
  const dialog = show({ userId, hideStartChatButton, modalId: 'modal-userprofile' })
  await openDialog(dialog, 'GroupHeaderController: Close userprofile modal with error')
}

export const groupHeader = {
  showGroupSettings,
  showUserProfile,
  // Without another person in the group nothing happens; otherwise the profile opens with its chat
  // button hidden.
  openUserProfileModal: ({ otherPersonUserId }: GroupWrapper) =>
    void (otherPersonUserId && showUserProfile(otherPersonUserId, true)),
  showMembersTab: ({ group }: GroupWrapper) => void GroupNavigationService.toMembers(group.id),
}
