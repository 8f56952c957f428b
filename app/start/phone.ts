import LockCover from '@/account/lock/LockCover.vue'
import { screenLock } from '@/account/lock/screenLock'
import { backButton } from '@/device/backButton'
import { deviceInfo } from '@/device/deviceInfo'
import { ZvFileCacheService } from '@/document/data/ZvFileCacheService'
import { NavigationService } from '@/navigation/NavigationService'
import { PushNotificationService } from '@/notification/push/PushNotificationService'
import { Config } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { router } from '@/shell/router'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { ZvNativeCalendarService } from '@/ui/date-choice/ZvNativeCalendarService'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { askForAutostart } from './autostartQuestion'

const VISITORS_START = 'public.main.start'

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
  !screenLock.state.isCovered &&
  (ModalPresenterService.goBack() || goBackInBrowser() || NavigationService.goBackInHistory())

/** Visitors' pages and legal texts are no places of the app's own history: the browser's leads back. */
function goBackInBrowser() {
  const name = String(router.currentRoute.value.name)
  if (name === VISITORS_START || !/^(public\.main\.|show_legal_)/.test(name)) return false
  // The router doesn't know what a link inside a text has left.
  const isFromLink = name.startsWith('show_legal_') && history.length > 1
  if (router.options.history.state.back || isFromLink) router.back()
  else void router.replace('/')
  return true
}

async function readDevice() {
  const { model, osVersion } = await deviceInfo.read()
  Object.assign(Config, { deviceModel: model, platformVersion: osVersion })
}
