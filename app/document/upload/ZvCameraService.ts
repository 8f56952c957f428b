import { deviceCamera } from '@/device/camera'
import { latePhoto, pictureFrom, type PhotoPlace } from './latePhoto'

async function takePhoto(front = false, place?: PhotoPlace) {
  latePhoto.note(place)
  try {
    const picture = await deviceCamera.getPhoto({ from: 'CAMERA', front })
    return picture && [pictureFrom(picture)]
  } finally {
    latePhoto.note()
  }
}

async function chooseFromLibrary() {
  const picture = await deviceCamera.getPhoto({ from: 'PHOTOS' })
  return picture && [pictureFrom(picture)]
}

/** The camera and the photo library of a device. They give nothing when the user cancels. */
export const ZvCameraService = {
  takePhoto,
  chooseFromLibrary,
  chooseMultipleImagesFromLibrary: async () => (await deviceCamera.pickImages())?.map(pictureFrom),
}
