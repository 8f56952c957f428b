import { Config } from '@/shell/config'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { DocumentActionSheetUploadService } from './DocumentActionSheetUploadService'
import type { DocumentForUploadResult } from './DocumentForUploadResult'

/** Lets the user take or choose a person's picture; nothing when that is cancelled. Its address is `pictureOf` the result. */
export async function pickPortrait(clickEvent?: Event): Promise<DocumentForUploadResult | undefined> {
  if (Config.isMobileOrTablet)
    return DocumentActionSheetUploadService.showImageActionSheetWithCameraDirectionFront(clickEvent)
  const dialog = ZvModalService.showBrowserUploadDialog({
    onlyImages: true,
    cropImages: true,
    cropAreaType: 'square',
    modalId: 'modal-browser-upload-dialog',
  })
  return (await openDialog(dialog, 'pickPortrait: Error opening the upload'))?.[0]
}
