import { mdiAccountGroupOutline } from '@quasar/extras/mdi-v7'
import { NavigationService } from '@/navigation/NavigationService'
import type { KeyIn, newsSums } from '@/shell/Badge'
import { createNews, type NewsText } from '@/shell/News'
import type { Id } from '@/shell/records'
import { SideMenuService } from '@/ui/menu/SideMenuService'
import { GroupCacheService } from './data/GroupCacheService'
import { titleOf } from './groupTitle'

/** Where something has happened, for the texts. */
export function placeOf(groupId: Id) {
  const wrapper = GroupCacheService.getGroupWrapper(groupId)
  return { groupName: wrapper ? titleOf(wrapper) : '' }
}

type InPlace<Text = NewsText> = Text extends `${infer Name}_in_chat` ? Name : never

/** A text that is another one for groups than for chats: "in group Harbour", "in chat Lea & Tom". */
export const inPlace =
  (name: InPlace) =>
  ({ topId }: { topId: Id }): NewsText =>
    `${name}_in_${GroupCacheService.getGroupWrapper(topId)?.group.rapid ? 'chat' : 'group'}`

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
    galleryDocumentNew: inPlace('new_document'),
    galleryDocumentUnread: inPlace('new_document_reminder'),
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
