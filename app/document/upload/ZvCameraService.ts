import { deviceCamera, type CameraOptions, type DevicePicture } from '@/device/camera'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { MimeTypeService } from '../data/MimeTypeService'
import type { DocumentForUploadResult } from './DocumentForUploadResult'

const resultOf = ({ uri, format }: DevicePicture): DocumentForUploadResult => ({
  fileInfo: MimeTypeService.lookupFileInfo(`Image.${format}`),
  uri,
})

const pick = async (options: CameraOptions) => resultOf(await deviceCamera.getPhoto(options))

async function chooseMultipleImagesFromLibrary() {
  try {
    return (await deviceCamera.pickImages()).map(resultOf)
  } catch (error) {
    zvRemoteLogger.error('ZvCameraService: Error picking images/videos', error)
    throw error
  }
}

/** The camera and the photo library of a device. All fail when the user cancels. */
export const ZvCameraService = {
  takePhoto: (front = false) => pick({ from: 'CAMERA', front }),
  chooseFromLibrary: () => pick({ from: 'PHOTOS' }),
  chooseMultipleImagesFromLibrary,
}
