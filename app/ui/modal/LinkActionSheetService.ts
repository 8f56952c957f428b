import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvOpenUrlService } from '../open-url/ZvOpenUrlService'
import { ZvUtilsService } from '../utilities/ZvUtilsService'
import { ZvActionSheetService } from './ZvActionSheetService'

function show(url: string, openText: string, copied: string) {
  const actions = [() => ZvOpenUrlService.openUrl(url), () => ZvUtilsService.copyTextToClipboard(copied)]
  ZvActionSheetService.show({
    buttons: [openText, t('common.linkaction.asbutton.copy')].map((text) => ZvActionSheetService.addButton(text)),
    buttonClicked(index) {
      const action = actions[index]
      if (action) action()
      else zvRemoteLogger.error('LinkActionSheetService: button index unknown')
      return true
    },
    cancelText: t('common.button.cancel'),
  })
}

/** What can be done with a link that is held down. */
export const LinkActionSheetService = {
  showEmailActionSheet: (mailtoUrl: string) =>
    show(mailtoUrl, t('common.linkaction.asbutton.new_email'), mailtoUrl.slice('mailto:'.length)),
  showUrlActionSheet: (url: string) => show(url, t('common.linkaction.asbutton.open'), url),
}
