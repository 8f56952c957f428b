import type { FailedResponse } from '@/shell/http/FailedResponse'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { explainFailure } from '../registration/explainFailure'

/** How the server begins its refusal when it doesn't know the organisation. */
const UNKNOWN_TENANT = 'message: [ZAMVEL_API_3100] Unsupported context'

/** Why a sign-in has failed, to be shown beside the input. Causes outside of it are told at once as well. */
export function explainSignIn(error: unknown) {
  if (ServerErrorService.unauthorized(error)) return t('signin.error.incorrect_signin')
  if (ServerErrorService.badRequest(error)) return t('signin.error.company_account_only')
  if (ServerErrorService.getStatusCode(error) !== 403) return explainFailure(error, 'SignInController')

  const { message } = ((error as FailedResponse).data ?? {}) as { message?: string }
  if (message?.startsWith(UNKNOWN_TENANT)) {
    const title = "Tenant doesn't exist"
    void NotificationFactory.error("Tenant doesn't exist in this environment", title)
    return title
  }
  return explainLock(error)
}

/** How long too many wrong passwords keep somebody out. */
export function explainLock(error: unknown) {
  const lockedInMinutes = ServerErrorService.getDetailValue(error, 'lockedInMinutes') ?? ''
  if (lockedInMinutes === 1) return t('common.servererror.notification.body.status_429')
  return t('signin.error.too_many_wrong_signins', { lockedInMinutes })
}
