import type { Id } from '@/shell/records'
import type { MultiSelectAttribute, UserProfileCustomField } from '@/tenant/TenantProperties'
import type { UserGroup, UserWrapper } from '@/user/data/User'
import type { ShownKind } from './groups/usageKinds'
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
  /** Makes a new group without one. Gives what the server has saved. */
  showAddOrEditUserGroup: fromBottom<{ userGroup?: UserGroup }, UserGroup | 'user_group_deleted'>(
    () => import('./groups/EditUserGroup.vue'),
  ),
  showUsagesOfUserGroup: fromBottom<{ userGroupId: Id }>(() => import('./groups/UsagesOfUserGroup.vue')),
  /** Gives true when these people may go. */
  showOnlyTheirs: fromBottom<{ userIds: Id[]; kinds: ShownKind[] }, boolean>(() => import('./leaving/OnlyTheirs.vue')),
  /** Makes a new field without one. Gives all fields as they are now. */
  showAddOrEditUserProfileCustomField: fromBottom<{ customField?: UserProfileCustomField }, UserProfileCustomField[]>(
    () => import('./fields/EditField.vue'),
  ),
  /** Saves nothing: the option belongs to a field that is being edited. */
  showAddOrEditMultiSelectAttribute: fromBottom<
    { multiSelectAttribute?: MultiSelectAttribute },
    MultiSelectAttribute | 'multi-select-attribute-deleted'
  >(() => import('./fields/EditOption.vue')),
}
