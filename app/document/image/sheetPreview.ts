import { h } from 'vue'
import { t } from '@/shell/languages/texts'
import { ZvFileCacheService } from '../data/ZvFileCacheService'

/** A picture as the title of the sheet that offers what can be done with it. */
export const sheetPreview = (url: string) =>
  h(
    'div',
    { class: 'zv-image-wrapper-as-preview' },
    h('img', { class: 'zv-image-as-preview', src: ZvFileCacheService.completeUrl(url), alt: t('common.label.image') }),
  )
