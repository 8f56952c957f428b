/*
 * Describes newly arrived personal documents for createNews. Icon, switch and notice are
 * functions, so that language and settings are read when they are needed; the news and its notice
 * share one way to open the list.
 */
import { mdiFileDocumentOutline } from '@quasar/extras/mdi-v7'
import { NavigationService } from '@/navigation/NavigationService'
import type { OtherBadgeKey } from '@/shell/Badge'
import { t } from '@/shell/languages/texts'
import { createNews } from '@/shell/News'
import { isSwitchedOff } from '@/tenant/inUse'

const open = () => NavigationService.navigateToMyDocuments()

/** Personal documents that have come. */
export const dispatchNews = createNews<OtherBadgeKey<'dispatch'>>({
  texts: { dispatchMappingEntryNew: 'new_dispatch_document' },
  names: () => ({}),
  icon: () => mdiFileDocumentOutline,
  isOff: () => isSwitchedOff('dispatch'),
  open,
  isUnsigned: () => true,
  notice: () => ({ text: t('in-app-notification.new_dispatch_document'), open }),
})
