/*
 * Hands the shell the dialogs and services of this area; the forms' service is imported only when
 * `servicesWhenSignedIn` is called, so its module isn't loaded through this one.
 */
import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'
import { HelpCenterService } from './help/HelpCenterService'
import { ImageInMemoryCacheService } from './image/ImageInMemoryCacheService'
import { ModalPresenterService } from './modal/ModalPresenterService'
import { pagePrinting } from './utilities/printPage'

export const ui: Subject = {
  dialogs,
  services: [ImageInMemoryCacheService, ModalPresenterService, HelpCenterService, pagePrinting],
  servicesWhenSignedIn: async () => [(await import('./modal/keptForm')).openForms],
}
