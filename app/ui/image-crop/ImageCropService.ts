import { noticeTexts } from '@/shell/languages/popupTexts'
import { NotificationFactory } from '../modal/NotificationFactory'
import { ZvModalService } from '../modal/ZvModalService'
import { toDataUrl } from '../utilities/blobs'
import type { ImageCropParameters } from './ImageCrop.vue'
import { reportFailure } from '../modal/reportFailure'

/**
 * Lets the user cut a picked picture to size before it is uploaded; resolves with a data URL, or with null after a
 * cancel. Without a picture it tells the user why, where there is a reason, and rejects.
 */
async function browserUpload(
  file: File | undefined,
  selectionErrors: { $error: string }[] | undefined,
  cropAreaType: ImageCropParameters['cropAreaType'],
  furtherDocumentsAfterThis: boolean,
  fileInfo: { mimeType: string; isImage: boolean },
): Promise<string | null> {
  if (!file) {
    if (['maxSize', 'maxHeight'].includes(selectionErrors?.[0]?.$error ?? '')) {
      void NotificationFactory.error(...noticeTexts('common.notification', 'error.file_too_large'))
    }
    return Promise.reject()
  }
  // An animation would stand still once it is cropped.
  if (fileInfo.mimeType === 'image/gif') return readUncropped(file)
  if (!fileInfo.isImage) {
    void NotificationFactory.error(...noticeTexts('common.imageupload.notification', 'error.invalid_image_format'))
    return Promise.reject()
  }
  return ZvModalService.showImageCrop({
    imageFile: file,
    cropAreaType,
    furtherDocumentsAfterThis,
    resultImageFormat: fileInfo.mimeType,
  })
}

async function readUncropped(file: File) {
  try {
    return await toDataUrl(file)
  } catch (error) {
    reportFailure(error, 'ImageCropService: error transforming file to base64', { tell: true })
    return Promise.reject()
  }
}

export const ImageCropService = { browserUpload }
