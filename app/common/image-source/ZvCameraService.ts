import { deviceCamera, type CameraOptions } from '../../device/camera'
import type { DocumentForUploadResult } from './DocumentForUploadResult'
import { MimeTypeService } from './MimeTypeService'

async function pick(options: CameraOptions): Promise<DocumentForUploadResult> {
  const { uri, format } = await deviceCamera.getPhoto(options)
  return { fileInfo: MimeTypeService.lookupFileInfo(`Image.${format}`), uri }
}

/** The camera and the photo library of a device. Both fail when the user cancels. */
export const ZvCameraService = {
  takePhoto: (noEdit: boolean, front: boolean) => pick({ from: 'CAMERA', front, allowEditing: !noEdit }),
  chooseFromLibrary: (noEdit: boolean) => pick({ from: 'PHOTOS', allowEditing: !noEdit }),
}
