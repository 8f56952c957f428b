import { h } from 'vue'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvFileCacheService } from '../data/ZvFileCacheService'
import { ZvActionSheetService } from '@/ui/modal/ZvActionSheetService'
import { shareImage } from './shareImage'
import { ZvSaveImageService } from './ZvSaveImageService'

const preview = (url: string) =>
  h('img', { class: 'zv-image-as-preview', src: ZvFileCacheService.completeUrl(url), alt: t('common.label.image') })

/** Offers to save or share the picture at the address. */
function showImageOptionsActionSheet(url: string, event?: Event) {
  const actions = [ZvSaveImageService.saveImage, shareImage]
  ZvActionSheetService.show(
    {
      titleText: () => preview(url),
      buttons: [
        ZvActionSheetService.addButton(t('common.imageupload.asbutton.save_photo')),
        ZvActionSheetService.addButton(t('common.imageupload.asbutton.share_photo')),
      ],
      buttonClicked(index) {
        const action = actions[index]
        if (action) void action(url)
        else
          zvRemoteLogger.error(
            `ImageOptionsActionsheetService: showImageOptionsActionSheet() - a button index ${index} was clicked which cannot be handled.`,
          )
        return true
      },
      cancelText: t('common.asbutton.cancel'),
    },
    event,
  )
}

export const ImageOptionsActionsheetService = { showImageOptionsActionSheet }
