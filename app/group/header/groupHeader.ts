import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { Id } from '@/shell/records'
import { openDialog } from '@/ui/modal/openDialog'
import { GroupNavigationService } from '../GroupNavigationService'
import type { GroupWrapper } from '../GroupWrapper'

async function showGroupSettings(groupWrapper: GroupWrapper) {
  const dialog = ZvModalService.showGroupSettings({ groupWrapper })
  await openDialog(dialog, 'GroupHeaderController: Error opening the settings')
}

async function showUserProfile(userId: Id, hideStartChatButton = false) {
  const dialog = ZvModalService.showUserProfile({ userId, hideStartChatButton })
  await openDialog(dialog, 'GroupHeaderController: Close userprofile modal with error')
}

export const groupHeader = {
  showGroupSettings,
  showUserProfile,
  openUserProfileModal: ({ otherPersonUserId }: GroupWrapper) =>
    void (otherPersonUserId && showUserProfile(otherPersonUserId, true)),
  showMembersTab: ({ group }: GroupWrapper) => void GroupNavigationService.toMembers(group.id),
}
