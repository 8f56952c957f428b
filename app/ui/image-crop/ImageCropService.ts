import { ZvModalService } from '../modal/ZvModalService'
import type { ImageCropParameters } from './ImageCrop.vue'

/** Lets the user cut a picked picture to size before it is uploaded; resolves with a data URL, or with null after a cancel. */
const browserUpload = (parameters: ImageCropParameters) => ZvModalService.showImageCrop(parameters)

export const ImageCropService = { browserUpload }
