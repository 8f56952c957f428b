import type { StatisticUserDialogParameters } from './statistic/StatisticUserDialogController'
import type { AddUsersParameters, AddUsersResult } from './picker/records'
import type { UserGroup } from './data/User'
import { coming, fromBottom } from '@/ui/modal/ZvModalService'

export const dialogs = {
  showAddUsersAndUserGroupsFromBottom: coming<AddUsersParameters, AddUsersResult>(),
  showAddUsersAndUserGroupsFromRight: coming<AddUsersParameters, AddUsersResult>(),
  /** Gives the saved group, or the mark of a deleted one. */
  showAddOrEditUserGroup: coming<{ userGroup?: UserGroup }, UserGroup | 'user_group_deleted'>(),
  showUsers: fromBottom<StatisticUserDialogParameters>(() => import('./statistic/StatisticUserDialog.vue')),
}

type Rows = typeof dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}
