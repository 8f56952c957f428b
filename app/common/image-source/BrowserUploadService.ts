import { t } from '../../shell/languages/texts'
import { zvRemoteLogger } from '../../shell/remoteLogger'
import type { ImageCropParameters } from '../image-crop/ImageCrop.vue'
import { ImageCropService } from '../image-crop/ImageCropService'
import { toDataUrl } from '../image-crop/blobs'
import { NotificationFactory } from '../modal/NotificationFactory'
import type { DocumentForUploadResult } from './DocumentForUploadResult'
import { MimeTypeService, type FileInfo } from './MimeTypeService'

export const ACCEPTED_IMAGES = 'image/png,image/gif,image/jpeg,.jpg,.jpeg'
/** Width and height that no uploaded picture exceeds. */
const LARGEST = 1536

/**
 * Prepares a picture that was picked in a browser: scaled down, upright, and cropped where `cropAreaType` asks for it.
 * Resolves with nothing when the user cancels or has been told that the file is no picture.
 */
async function browserUpload(
  file: File,
  cropAreaType?: ImageCropParameters['cropAreaType'],
): Promise<DocumentForUploadResult | undefined> {
  const fileInfo = MimeTypeService.lookupFileInfo(file.name)
  const picture = fileInfo.isImage && (await scaleDown(file, fileInfo))
  if (!picture) {
    void NotificationFactory.error(
      t('common.imageupload.notification.body.error.invalid_image_format'),
      t('common.imageupload.notification.title.error.invalid_image_format'),
    )
    return undefined
  }
  const result = cropAreaType
    ? await ImageCropService.browserUpload(picture, undefined, cropAreaType, false, fileInfo)
    : await toDataUrl(picture)
  return result ? { fileInfo, file: result } : undefined
}

/** Nothing when the browser can't read the picture. */
async function scaleDown(file: File, { mimeType, filename }: FileInfo) {
  // It would stand still afterwards.
  if (mimeType === 'image/gif') return file
  try {
    const bitmap = await createImageBitmap(file)
    const scale = Math.min(1, LARGEST / bitmap.width, LARGEST / bitmap.height)
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(bitmap.width * scale)
    canvas.height = Math.round(bitmap.height * scale)
    canvas.getContext('2d')!.drawImage(bitmap, 0, 0, canvas.width, canvas.height)
    bitmap.close()
    const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, mimeType, 0.9))
    return blob && new File([blob], filename, { type: mimeType })
  } catch (error) {
    zvRemoteLogger.error('BrowserUploadService: Error reading a picture', error)
    return undefined
  }
}

export const BrowserUploadService = { browserUpload }
