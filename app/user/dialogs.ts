/*
 * Offers the user list as a dialog, its component behind a dynamic import.
 */
import type { StatisticUserDialogParameters } from './statistic/StatisticUserDialogController'
import { fromBottom } from '@/ui/modal/ZvModalService'

export const dialogs = {
  showUsers: fromBottom<StatisticUserDialogParameters>(() => import('./statistic/StatisticUserDialog.vue')),
}
