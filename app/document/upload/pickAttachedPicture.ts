import { Config } from '@/shell/config'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvFileSystemService } from '../data/ZvFileSystemService'
import { DocumentActionSheetUploadService } from './DocumentActionSheetUploadService'
import { pictureOf } from './DocumentForUploadResult'

/** The longer side of a picture that is sent, in pixels. */
const LONGEST = 1536

async function pick(clickEvent?: Event) {
  if (Config.isMobileOrTablet)
    return DocumentActionSheetUploadService.showImageActionSheetWithCameraDirectionBack(clickEvent)
  const chosen = await ZvModalService.showBrowserUploadDialog({
    onlyImages: true,
    cropImages: true,
    resizeImageOptions: { width: LONGEST, height: LONGEST },
  })
  return chosen?.[0]
}

/** Lets the user choose a picture that goes along with a message: its data address, or nothing when that is cancelled. */
export async function pickAttachedPicture(clickEvent?: Event) {
  const chosen = await pick(clickEvent)
  return chosen && ZvFileSystemService.toBase64(pictureOf(chosen))
}
