import LockCover from '@/account/lock/LockCover.vue'
import { screenLock } from '@/account/lock/screenLock'
import { backButton } from '@/device/backButton'
import { deviceInfo } from '@/device/deviceInfo'
import { ZvFileCacheService } from '@/document/data/ZvFileCacheService'
import { NavigationService } from '@/navigation/NavigationService'
import { PushNotificationService } from '@/notification/push/PushNotificationService'
import { Config } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { ZvNativeCalendarService } from '@/ui/date-choice/ZvNativeCalendarService'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { askForAutostart } from './autostartQuestion'

/** What only the installed app does; browsers never load it. Gives what covers the app while it is locked. */
export async function startPhone() {
  // The first screen shows pictures that lie on the device.
  await Promise.all([ZvFileCacheService.start(), screenLock.start()])
  void PushNotificationService.start()
  ZvNativeCalendarService.start()
  where('no back button', backButton.follow(goBack))
  where('no name of the device', readDevice())
  ZvUpdateService.afterStartup('autostart', askForAutostart)
  return LockCover
}

/** Not every phone has everything, and a browser has nothing of it. */
const where = (missing: string, work: Promise<unknown>) =>
  void work.catch((error) => zvRemoteLogger.info(`AppConfig: ${missing}: ${String(error)}`))

/** Closes what lies on top, then leads through the places where the user was. */
const goBack = () =>
  !screenLock.state.isCovered && (ModalPresenterService.goBack() || NavigationService.goBackInHistory())

async function readDevice() {
  const { model, osVersion } = await deviceInfo.read()
  Object.assign(Config, { deviceModel: model, platformVersion: osVersion })
}
