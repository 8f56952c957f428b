/*
 * Alerts the user to a missing permission. The title depends on the device, while camera and
 * microphone share a body text that varies with the platform.
 */
import { BASE_CONFIG, Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { ZvPopupService } from './ZvPopupService'

/**
 * The keys are also what `tellNoAccess` accepts.
 */
const titles = {
  camera: 'common.imageupload.popover.title.no_permission',
  microphone: 'messages.voicemessage.popover.title.no_permission',
}

/** Tells what the user hasn't allowed the app, and where they can. */
export function tellNoAccess(to: keyof typeof titles) {
  const where = Config.OS.isIOS ? 'ios' : 'not_ios'
  const { appName } = BASE_CONFIG.settings
  void ZvPopupService.alert(
    t(titles[to]),
    t(`messages.voicemessage.popover.body.no_permission_${where}`, { appName }),
    t('common.button.ok_got_it'),
  )
}
