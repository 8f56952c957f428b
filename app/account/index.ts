/*
 * Bundles the account's screens, dialogs and services into one Subject; the screens stay behind
 * import functions, and the three legal ones share a single loader and component.
 */
import { AuthDataService } from '@/shell/session/AuthDataService'
import type { Subject } from '@/shell/Subject'
import { ActiveDirectoryService } from './company/ActiveDirectoryService'
import { dialogs } from './dialogs'

const legalText = () => import('./legal/ShowContent.vue')

export const account: Subject = {
  screens: {
    start: () => import('./start/Start.vue'),
    switch: () => import('./switch/Switch.vue'),
    show_legal_privacy: legalText,
    show_legal_terms: legalText,
    show_legal_notice: legalText,
  },
  dialogs,
  services: [AuthDataService, ActiveDirectoryService],
}
