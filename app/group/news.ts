import { mdiAccountGroupOutline } from '@quasar/extras/mdi-v7'
import { NavigationService } from '@/navigation/NavigationService'
import type { KeyIn, newsSums } from '@/shell/Badge'
import { createNews } from '@/shell/News'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { SideMenuService } from '@/ui/menu/SideMenuService'
import { GroupCacheService } from './data/GroupCacheService'
import { titleOf } from './groupTitle'

/** Where something has happened, for the texts: "in group Harbour", "in chat Lea & Tom". */
export function placeOf(groupId: Id) {
  const wrapper = GroupCacheService.getGroupWrapper(groupId)
  return {
    inGroup: t(`mynotifications.label.${wrapper?.group.rapid ? 'in_chat' : 'in_group'}`),
    groupName: wrapper ? titleOf(wrapper) : '',
  }
}

function textOfMessage(groupId: Id) {
  const wrapper = GroupCacheService.getGroupWrapper(groupId)
  if (!wrapper?.group.rapid) return 'new_message_normal_group'
  const isOneToOne =
    GroupCacheService.getAllMemberUserIdsFlatted(wrapper.group).length === 2 &&
    !GroupCacheService.getAllMemberUserGroupIdsFlatted(wrapper.group).length
  return isOneToOne ? 'new_message_rapid_group_one_2_one' : 'new_message_rapid_group_one_2_many'
}

/** What is new in groups and chats. Events have their own. */
export const groupNews = createNews<KeyIn<Exclude<keyof typeof newsSums.group, 'eventSum'>>>({
  texts: {
    messageNew: ({ topId }) => textOfMessage(topId),
    // Somebody who was invited comes with the own registration.
    memberNew: ({ id, originatorUserId }) => (id === originatorUserId ? 'new_member_joined' : 'new_member'),
    memberAdminNew: (_, isSigned) => (isSigned ? 'new_group_admin' : 'new_group_admin_unsigned'),
    galleryDocumentNew: 'new_document',
    galleryDocumentUnread: 'new_document_reminder',
  },
  names: ({ topId }) => placeOf(topId),
  icon: () => mdiAccountGroupOutline,
  isOff: ({ topId }) => GroupCacheService.isOff(topId),
  open({ topId, type }) {
    if (type.startsWith('galleryDocument')) NavigationService.navigateToGroupDocumentsTab(topId)
    else NavigationService.navigateToGroup(topId)
    SideMenuService.closeSideMenus()
  },
})
