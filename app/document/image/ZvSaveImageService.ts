import { pictures } from '@/device/pictures'
import { BASE_CONFIG, Config, zvHelper } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { readImage } from './readImage'

/** Saves a picture to the device's photo gallery. Only JPEG and PNG pictures can be saved. */
async function saveImage(url: string) {
  if (!zvHelper.isNativeShellPresent()) return
  const image = await readImage(url).catch(() => undefined) // the HTTP layer has logged it
  if (!image || !/^data:image\/(jpeg|png);/.test(image)) return
  const { appName } = BASE_CONFIG.settings
  try {
    await pictures.saveToGallery(image, appName)
  } catch {
    const platform = Config.OS.isIOS ? 'ios' : 'not_ios'
    return NotificationFactory.error(
      t(`messages.notification.body.no_permission_save_image_${platform}`, { appName }),
      t('messages.notification.title.no_permission_save_image'),
    )
  }
  NotificationFactory.success(t('common.notification.save_success'))
}

export const ZvSaveImageService = { saveImage }
