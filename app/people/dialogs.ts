import type { GroupWrapper } from '@/group/GroupWrapper'
import type { Id } from '@/shell/records'
import { coming, fromBottom, fromRight } from '@/ui/modal/ZvModalService'
import type { AddUsersParameters, AddUsersResult } from '@/user/picker/records'

const loadPicker = () => import('./picker/Picker.vue')

export const dialogs = {
  showAddUsersAndUserGroupsFromBottom: fromBottom<AddUsersParameters, AddUsersResult>(loadPicker),
  showAddUsersAndUserGroupsFromRight: fromRight<AddUsersParameters, AddUsersResult>(loadPicker),
  showUserProfile: coming<{ userId: Id; hideStartChatButton?: boolean }, unknown>(),
  showGroupSettings: coming<{ groupWrapper: GroupWrapper; calledFromAppAdminRealm?: boolean }, unknown>(),
}

type Rows = typeof dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}
