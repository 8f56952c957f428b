import { h } from 'vue'
import { t } from '@/shell/languages/texts'
import { ZvFileCacheService } from '../data/ZvFileCacheService'
import { showActions } from '@/ui/modal/showActions'
import { shareImage } from './shareImage'
import { ZvSaveImageService } from './ZvSaveImageService'

const preview = (url: string) =>
  h('img', { class: 'zv-image-as-preview', src: ZvFileCacheService.completeUrl(url), alt: t('common.label.image') })

/** Offers to save or share the picture at the address. */
const showImageOptionsActionSheet = (url: string, event?: Event) =>
  void showActions(
    () => preview(url),
    [
      { text: t('common.imageupload.asbutton.save_photo'), run: () => ZvSaveImageService.saveImage(url) },
      { text: t('common.imageupload.asbutton.share_photo'), run: () => shareImage(url) },
    ],
    event,
  )

export const ImageOptionsActionsheetService = { showImageOptionsActionSheet }
