import { InAppNotificationService } from '@/notification/InAppNotificationService'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { areMessagesShown } from '@/ui/modal/popups'
import { withdrawToast } from '@/ui/notices/toasts'

const warning = () => t('common.error.error_when_saving')

/**
 * Tells that a form isn't saved. Of a server out of reach one message is enough, until it has saved something. `isCutOff`: the
 * last run has told of it.
 */
export function createSaveWarning(isCutOff: boolean) {
  /** For when a step tells how it ends: the warning would stand beside that. */
  const withdraw = () => withdrawToast(warning())
  return {
    withdraw,
    show(error: unknown) {
      const isKnown = isCutOff || areMessagesShown()
      isCutOff = ServerErrorService.unanswered(error)
      if (!isCutOff || !isKnown) InAppNotificationService.showInAppNotificationWarning(warning())
    },
    saved() {
      isCutOff = false
      withdraw()
    },
  }
}
