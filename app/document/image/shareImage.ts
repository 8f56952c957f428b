import { pictures } from '@/device/pictures'
import { BASE_CONFIG } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { readImage } from './readImage'

/** Hands a picture to another app. */
export async function shareImage(url: string) {
  const image = await readImage(url).catch(() => undefined)
  if (!image) return NotificationFactory.unexpectedError()
  try {
    await pictures.share(image, `${BASE_CONFIG.settings.appName}_Shared_Image.png`)
  } catch (error) {
    // Closing the device's list of apps counts as a failure, too.
    zvRemoteLogger.error('ZvSocialShareService: openShareSocial - Share via general_sharing error: ', error)
  }
}
