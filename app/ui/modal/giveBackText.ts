import { quoted } from '@/shell/languages/quoted'
import { t } from '@/shell/languages/texts'
import { shortened } from '../utilities/shortened'
import { ZvUtilsService } from '../utilities/ZvUtilsService'
import { ZvPopupService } from './ZvPopupService'

/** More than a popup shows without scrolling. */
const LONGEST = 300

/** Gives people back what they have written for a place that has gone: no screen shows it any more. Resolves when they have seen it. */
export const giveBackText = (title: string, text: string) =>
  ZvPopupService.show(title, quoted(shortened(text, LONGEST)), {
    buttons: [
      { text: t('common.button.close') },
      { text: t('messages.asbutton.copy_text'), isMain: true, onTap: () => ZvUtilsService.copyTextToClipboard(text) },
    ],
  })
