import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { StatisticUserDialogParameters } from './StatisticUserDialogController'
import { openDialog } from '@/ui/modal/openDialog'

function showUsers(parameters: StatisticUserDialogParameters) {
  void openDialog(ZvModalService.showUsers(parameters))
}

/** Shows who has read, liked or can see something. */
export const StatisticUserDialogService = { showUsers }
