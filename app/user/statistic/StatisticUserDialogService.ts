import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { StatisticUserDialogParameters } from './StatisticUserDialogController'

function showUsers(parameters: StatisticUserDialogParameters) {
  ZvModalService.showUsers({ ...parameters, modalId: 'modal-read-statistic' }).catch((error) =>
    zvRemoteLogger.error('StatisticUserDialogService: Error updating document', error),
  )
}

/** Shows who has read, liked or can see something. */
export const StatisticUserDialogService = { showUsers }
