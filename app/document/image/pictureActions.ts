import { h } from 'vue'
import { pictures } from '@/device/pictures'
import { BASE_CONFIG, Config, zvHelper } from '@/shell/config'
import { http } from '@/shell/http/http'
import { dayjs } from '@/shell/languages/dates'
import { t } from '@/shell/languages/texts'
import type { Iso } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { showActions } from '@/ui/modal/showActions'
import { withSpinner } from '@/ui/modal/withSpinner'
import { saveInBrowser } from '@/ui/utilities/blobs'
import { ZvFileCacheService } from '../data/ZvFileCacheService'
import { ZvFileSystemService } from '../data/ZvFileSystemService'

/** Any picture that the app shows, as a data URL; it may be a file of this device. Nothing when there is none. */
export const readImage = async (url: string) =>
  ZvFileSystemService.toBase64(ZvFileCacheService.completeAbsoluteUrl(url))

/** Saves a picture to the device's photo gallery. Only JPEG and PNG pictures can be saved. */
export async function saveToGallery(url: string) {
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

/**
 * Lets the browser save a picture, by its date when it has no name. It is fetched here, since the address of a download stays
 * in the browser's list.
 */
export async function savePicture(url: string, filename?: string, date?: Iso) {
  try {
    const { data } = await withSpinner(() => http.get<Blob>(url, { responseType: 'blob' }))
    const name = date ? dayjs(date).format('YYYY-MM-DD HH.mm.ss') : 'image'
    saveInBrowser(data, filename ?? `${name}.${data.type.replace(/^image\/|[+;].*/g, '') || 'jpeg'}`)
  } catch (error) {
    reportFailure(error, 'savePicture: Error loading a picture', {
      tell: ['documents.notification.body.save_file_error', 'documents.notification.title.save_file_error'],
    })
  }
}

/** A picture as the title of the sheet that offers what can be done with it. */
export const sheetPreview = (url: string) =>
  h(
    'div',
    { class: 'zv-image-wrapper-as-preview' },
    h('img', { class: 'zv-image-as-preview', src: ZvFileCacheService.completeUrl(url), alt: t('common.label.image') }),
  )

/** Offers to save or share the picture at the address. */
export const offerPicture = (url: string, event?: Event) =>
  void showActions(
    () => sheetPreview(url),
    [
      { text: t('common.imageupload.asbutton.save_photo'), icon: 'downloadSmall', run: () => saveToGallery(url) },
      { text: t('common.imageupload.asbutton.share_photo'), icon: 'shareSmall', run: () => shareImage(url) },
    ],
    event,
  )
