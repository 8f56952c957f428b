import { createQueue } from '@/shell/createQueue'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { MimeTypeService } from '../data/MimeTypeService'
import type { ImageCropParameters } from '@/ui/image-crop/ImageCrop.vue'
import { ImageCropService } from '@/ui/image-crop/ImageCropService'
import { toDataUrl } from '@/ui/utilities/blobs'
import { fileOf, type DocumentForUploadResult } from './DocumentForUploadResult'
import { isMoving } from './metadata/withoutMetadata'
import { preparePicture, type PictureSize } from './preparePicture'
import { tellNoPicture, tellUnreadablePicture } from './uploadFailures'

export const ACCEPTED_IMAGES = 'image/png,image/gif,image/jpeg,.jpg,.jpeg'

export interface PickOptions {
  onlyImages?: boolean
  /** A single picture is cropped. */
  cropImages?: boolean
  cropAreaType?: ImageCropParameters['cropAreaType']
  /** The largest size of pictures; 1536 by 1536 when left out. */
  resizeImageOptions?: PictureSize
}

const infoOf = ({ name }: File) => MimeTypeService.lookupFileInfo(name)

/** Files as they were chosen, at once: their pictures are prepared on their way. */
export const asChosen = (files: File[], onlyImages?: boolean): DocumentForUploadResult[] =>
  wantedOf(files, onlyImages).map((file) => ({ fileInfo: infoOf(file), file }))

/** Where only pictures are wanted, all other files stay out, and the user is told. */
function wantedOf(files: File[], onlyImages?: boolean) {
  if (!onlyImages) return files
  const others = files.filter((file) => !infoOf(file).isImage)
  others.forEach(tellNoPicture)
  return files.filter((file) => !others.includes(file))
}

/**
 * Prepares files that were picked in a browser: pictures come scaled down and upright as data URLs, before all others.
 * The user has been told of files that are missing in the result.
 */
async function browserUpload(files: File[], options: PickOptions = {}): Promise<DocumentForUploadResult[]> {
  const wanted = wantedOf(files, options.onlyImages)
  const pictures: DocumentForUploadResult[] = []
  const crop = options.cropImages && files.length === 1
  // One at a time: a large photo takes 50 MB while it is scaled.
  for (const file of wanted.filter((candidate) => infoOf(candidate).isImage)) {
    const picture = await takePicture(file, options, crop)
    if (picture) pictures.push(picture)
  }
  return [...pictures, ...asChosen(wanted.filter((file) => !infoOf(file).isImage))]
}

async function takePicture(
  file: File,
  { resizeImageOptions, cropAreaType = 'rectangle' }: PickOptions,
  crop?: boolean,
): Promise<DocumentForUploadResult | undefined> {
  const fileInfo = infoOf(file)
  try {
    const typed = file.type === fileInfo.mimeType ? file : new File([file], file.name, { type: fileInfo.mimeType })
    const picture = await preparePicture(typed, resizeImageOptions)
    const result =
      crop && !(await isMoving(file))
        ? await ImageCropService.browserUpload(picture, undefined, cropAreaType, false, fileInfo)
        : await toDataUrl(picture)
    return result ? { fileInfo, file: result } : undefined
  } catch (error) {
    zvRemoteLogger.error('BrowserUploadService: error transforming file to base64', error)
    tellUnreadablePicture(file, error)
    return undefined
  }
}

const inTurn = createQueue()

/**
 * The picture as it leaves, made smaller after those that were chosen before it. Gives nothing when it can't be read, which the
 * user has been told, and when it isn't wanted any more.
 */
export const prepareInTurn = (file: File, isWanted: () => boolean) =>
  inTurn(async () => {
    const [picked] = isWanted() ? await browserUpload([file]) : []
    return picked && fileOf(picked)
  })

export const BrowserUploadService = { browserUpload }
