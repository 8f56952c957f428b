import { Config } from '@/shell/config'
import { toDataUrl } from '@/ui/utilities/blobs'
import { ZvFileSystemService } from '../data/ZvFileSystemService'
import type { PickOptions } from './BrowserUploadService'
import { DocumentActionSheetUploadService } from './DocumentActionSheetUploadService'
import { fileOf, pictureOf, type DocumentForUploadResult } from './DocumentForUploadResult'
import type { PhotoPlace } from './latePhoto'
import { pickFiles } from './pickFiles'
import { withoutMetadata } from './metadata/withoutMetadata'

/** Lets the user choose a picture. Phones have a chooser of their own; elsewhere the picture can be cropped. */
async function pick(
  cropAreaType: PickOptions['cropAreaType'],
  clickEvent?: Event,
  place?: PhotoPlace,
  isPerson = false,
): Promise<DocumentForUploadResult | undefined> {
  if (Config.isMobileOrTablet) return DocumentActionSheetUploadService.pickOne(isPerson, clickEvent, place)
  const wanted = { onlyImages: true, cropImages: true, cropAreaType }
  return (await pickFiles(wanted, 'pickPortrait: Error opening the upload'))?.[0]
}

/** Lets the user take or choose a person's picture; nothing when that is cancelled. Its address is `pictureOf` the result. */
export const pickPortrait = (clickEvent?: Event, place?: PhotoPlace) => pick('square', clickEvent, place, true)

/** The same for the picture of a group. */
export const pickGroupPicture = (clickEvent?: Event) => pick('square', clickEvent)

/** The same for the picture of a thing, which has any shape. */
export const pickPicture = (clickEvent?: Event, place?: PhotoPlace) => pick('rectangle', clickEvent, place)

/** The same for the picture over a post, which has one shape wherever it shows. */
export const pickWidePicture = (clickEvent?: Event, place?: PhotoPlace) => pick('wide', clickEvent, place)

/** The same for a picture that goes along with a message: its data address. */
export async function pickAttachedPicture(clickEvent?: Event) {
  const picked = await pickPicture(clickEvent)
  const file = picked && (await ZvFileSystemService.toBase64(pictureOf(picked)))
  return file && toDataUrl(await withoutMetadata(fileOf({ ...picked, file })))
}
