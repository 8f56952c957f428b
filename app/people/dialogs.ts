import type { UserWrapper } from '@/user/data/User'
import type { UserProfileParameters } from './profile/UserProfileController'
import { fromBottom, fromRight } from '@/ui/modal/ZvModalService'

export const dialogs = {
  /** Gives the person, who may have been deleted there. */
  showUserProfile: fromRight<UserProfileParameters, UserWrapper>(() => import('./profile/UserProfile.vue')),
  showEditProfile: fromBottom<{ userWrapper: UserWrapper }>(() => import('./edit/EditProfile.vue')),
}

type Rows = typeof dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}
