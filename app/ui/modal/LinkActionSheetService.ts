/*
 * Offers two actions for a link, opening it and copying it. Both kinds of link share one sheet and
 * differ only in the label for opening and in the text that is copied.
 */
import { t } from '@/shell/languages/texts'
import { ZvOpenUrlService } from '../open-url/ZvOpenUrlService'
import { ZvUtilsService } from '../utilities/ZvUtilsService'
import { showActions } from './showActions'

const show = (url: string, openText: string, copied: string) =>
  void showActions(undefined, [
    { text: openText, icon: 'links', run: () => ZvOpenUrlService.openUrl(url) },
    {
      text: t('common.linkaction.asbutton.copy'),
      icon: 'copySmall',
      run: () => ZvUtilsService.copyTextToClipboard(copied),
    },
  ])

/** What can be done with a link that is held down. */
export const LinkActionSheetService = {
  // Cuts off the first seven characters unchecked, so the URL has to begin with the scheme.
  showEmailActionSheet: (mailtoUrl: string) =>
    show(mailtoUrl, t('common.linkaction.asbutton.new_email'), mailtoUrl.slice('mailto:'.length)),
  showUrlActionSheet: (url: string) => show(url, t('common.linkaction.asbutton.open'), url),
}
