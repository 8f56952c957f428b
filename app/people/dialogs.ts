import type { UserWrapper } from '@/user/data/User'
import type { UserProfileParameters } from './profile/UserProfileController'
import type { AddUsersParameters, AddUsersResult } from '@/user/picker/records'
import { fromBottom, fromRight } from '@/ui/modal/ZvModalService'

const loadPicker = () => import('./picker/Picker.vue')

export const dialogs = {
  showAddUsersAndUserGroupsFromBottom: fromBottom<AddUsersParameters, AddUsersResult>(loadPicker),
  showAddUsersAndUserGroupsFromRight: fromRight<AddUsersParameters, AddUsersResult>(loadPicker),
  /** Gives the person, who may have been deleted there. */
  showUserProfile: fromRight<UserProfileParameters, UserWrapper>(() => import('./profile/UserProfile.vue')),
  showEditProfile: fromBottom<{ userWrapper: UserWrapper }>(() => import('./edit/EditProfile.vue')),
}

type Rows = typeof dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}
