import { deviceCamera, type CameraOptions, type DevicePicture } from '@/device/camera'
import { MimeTypeService } from '../data/MimeTypeService'
import type { DocumentForUploadResult } from './DocumentForUploadResult'

const resultOf = ({ uri, format }: DevicePicture): DocumentForUploadResult => ({
  fileInfo: MimeTypeService.lookupFileInfo(`Image.${format}`),
  uri,
})

async function pick(options: CameraOptions) {
  const picture = await deviceCamera.getPhoto(options)
  return picture && [resultOf(picture)]
}

/** The camera and the photo library of a device. They give nothing when the user cancels. */
export const ZvCameraService = {
  takePhoto: (front = false) => pick({ from: 'CAMERA', front }),
  chooseFromLibrary: () => pick({ from: 'PHOTOS' }),
  chooseMultipleImagesFromLibrary: async () => (await deviceCamera.pickImages())?.map(resultOf),
}
