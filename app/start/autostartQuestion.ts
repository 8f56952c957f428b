import { autostart } from '@/device/autostart'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'

/** The user has seen the first screen by then. */
const FIRST_SCREEN = 2000

const text = (part: 'title' | 'body' | 'button_yes' | 'button_no') =>
  t(`appconfig.notification.${part}.activate_autostart_permission_on_android`)

/** Leads to the setting that lets notifications through. Somebody who has been there isn't asked again. */
export async function askForAutostart() {
  await new Promise((resolve) => setTimeout(resolve, FIRST_SCREEN))
  if (!(await autostart.hasSetting().catch(() => false))) return
  const openSettings = () =>
    autostart
      .openSettings()
      .catch((error) => zvRemoteLogger.error('AppConfig: Error opening the autostart settings', error))
  await ZvPopupService.confirmWithDoNotShowAgainOption(
    text('title'),
    text('body'),
    text('button_yes'),
    'doNotShowAndroidAutostartPermission',
    (isWanted) => void (isWanted && openSettings()),
    { cancelText: text('button_no'), storeAlsoWhenConfirmed: true, skipCallbackIfSuppressed: true },
  )
}
