import type { StatisticUserDialogParameters } from './statistic/StatisticUserDialogController'
import type { UserGroup } from './data/User'
import { fromBottom, type ShowDialog } from '@/ui/modal/ZvModalService'

export const dialogs = {
  showUsers: fromBottom<StatisticUserDialogParameters>(() => import('./statistic/StatisticUserDialog.vue')),
}

type Rows = typeof dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {
    /** Gives the saved group, or the mark of a deleted one. Without it there are no buttons that lead to it. */
    showAddOrEditUserGroup?: ShowDialog<{ userGroup?: UserGroup }, UserGroup | 'user_group_deleted'>
  }
}
