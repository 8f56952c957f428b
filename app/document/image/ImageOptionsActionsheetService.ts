/*
 * Opens an action sheet for one picture, with its preview as the title and two actions, saving and
 * sharing, that both work on the same address.
 */
import { t } from '@/shell/languages/texts'
import { showActions } from '@/ui/modal/showActions'
import { shareImage } from './shareImage'
import { sheetPreview } from './sheetPreview'
import { ZvSaveImageService } from './ZvSaveImageService'

/** Offers to save or share the picture at the address. */
const showImageOptionsActionSheet = (url: string, event?: Event) =>
  void showActions(
    () => sheetPreview(url),
    [
      {
        text: t('common.imageupload.asbutton.save_photo'),
        icon: 'downloadSmall',
        // Outside the native shell this ends without a message, and so it does for a picture that
        // is neither JPEG nor PNG.
        run: () => ZvSaveImageService.saveImage(url),
      },
      { text: t('common.imageupload.asbutton.share_photo'), icon: 'shareSmall', run: () => shareImage(url) },
    ],
    event,
  )

export const ImageOptionsActionsheetService = { showImageOptionsActionSheet }
