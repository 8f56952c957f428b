import LockCover from '@/account/lock/LockCover.vue'
import { screenLock } from '@/account/lock/screenLock'
import { deviceInfo } from '@/device/deviceInfo'
import { PushNotificationService } from '@/notification/push/PushNotificationService'
import { Config } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'

/** What only the installed app does; browsers never load it. Gives what covers the app while it is locked. */
export async function startPhone() {
  await screenLock.start()
  void PushNotificationService.start()
  void readDevice()
  return LockCover
}

async function readDevice() {
  try {
    const { model, osVersion } = await deviceInfo.read()
    Object.assign(Config, { deviceModel: model, platformVersion: osVersion })
  } catch (error) {
    zvRemoteLogger.info(`AppConfig: The device doesn't tell what it is: ${String(error)}`)
  }
}
