import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { StatisticUserDialogParameters } from './StatisticUserDialogController'
import { openDialog } from '@/ui/modal/openDialog'

function showUsers(parameters: StatisticUserDialogParameters) {
  const dialog = ZvModalService.showUsers(parameters)
  void openDialog(dialog, 'StatisticUserDialogService: Error opening the list')
}

/** Shows who has read, liked or can see something. */
export const StatisticUserDialogService = { showUsers }
