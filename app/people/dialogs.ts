import type { GroupWrapper } from '@/group/GroupWrapper'
import type { UserWrapper } from '@/user/data/User'
import type { UserProfileParameters } from './profile/UserProfileController'
import { coming, fromBottom, fromRight } from '@/ui/modal/ZvModalService'
import type { AddUsersParameters, AddUsersResult } from '@/user/picker/records'

const loadPicker = () => import('./picker/Picker.vue')

export const dialogs = {
  showAddUsersAndUserGroupsFromBottom: fromBottom<AddUsersParameters, AddUsersResult>(loadPicker),
  showAddUsersAndUserGroupsFromRight: fromRight<AddUsersParameters, AddUsersResult>(loadPicker),
  /** Gives the person, who may have been deleted there. */
  showUserProfile: fromRight<UserProfileParameters, UserWrapper>(() => import('./profile/UserProfile.vue')),
  showEditProfile: fromBottom<{ userWrapper: UserWrapper }>(() => import('./edit/EditProfile.vue')),
  showGroupSettings: coming<{ groupWrapper: GroupWrapper; calledFromAppAdminRealm?: boolean }, unknown>(),
}

type Rows = typeof dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}
