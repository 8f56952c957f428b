import { deviceCamera, type CameraOptions } from '@/device/camera'
import * as latePhoto from './latePhoto'
import { pictureFrom, type PhotoPlace } from './latePhoto'

/** One without a place is noted, too: else it could go where an earlier one was meant for that never came. */
async function getPhoto(options: CameraOptions, place: PhotoPlace = {}) {
  latePhoto.note(place)
  try {
    const picture = await deviceCamera.getPhoto(options)
    return picture && [pictureFrom(picture)]
  } finally {
    latePhoto.note()
  }
}

/** The camera and the photo library of a device. They give nothing when the user cancels. */
export const ZvCameraService = {
  takePhoto: (front = false, place?: PhotoPlace) => getPhoto({ from: 'CAMERA', front }, place),
  chooseFromLibrary: (place?: PhotoPlace) => getPhoto({ from: 'PHOTOS' }, place),
  chooseMultipleImagesFromLibrary: async () => (await deviceCamera.pickImages())?.map(pictureFrom),
}
