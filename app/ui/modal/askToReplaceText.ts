import { t } from '@/shell/languages/texts'
import { ZvPopupService } from './ZvPopupService'

/** Two people have written the same text: only one of them can stay. */
export const askToReplaceText = () =>
  ZvPopupService.confirm(
    t('channel.popup.title.post_changed'),
    t('channel.popup.body.post_changed'),
    t('common.button.yes_save_changes'),
  )
