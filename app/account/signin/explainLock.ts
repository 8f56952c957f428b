import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'

/** How long too many wrong passwords keep somebody out. */
export function explainLock(error: unknown) {
  const lockedInMinutes = ServerErrorService.getDetailValue(error, 'lockedInMinutes') ?? ''
  if (lockedInMinutes === 1) return t('common.servererror.notification.body.status_429')
  return t('signin.error.too_many_wrong_signins', { lockedInMinutes })
}
