/*
 * Actions on one group or chat, each taking its wrapper: they open the settings dialog, the other
 * person's profile or the members tab.
 */
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { openDialog } from '@/ui/modal/openDialog'
import { openProfile } from '@/user/openProfile'
import { GroupNavigationService } from '../GroupNavigationService'
import type { GroupWrapper } from '../GroupWrapper'

async function showGroupSettings(groupWrapper: GroupWrapper) {
  const dialog = ZvModalService.showGroupSettings({ groupWrapper })
  await openDialog(dialog, 'GroupHeaderController: Error opening the settings')
}

export const groupHeader = {
  showGroupSettings,
  // Without the id of another person nothing opens.
  openUserProfileModal: ({ otherPersonUserId }: GroupWrapper) =>
    void (otherPersonUserId && openProfile(otherPersonUserId, { hideStartChatButton: true })),
  showMembersTab: ({ group }: GroupWrapper) => void GroupNavigationService.toMembers(group.id),
}
