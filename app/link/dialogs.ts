import { fromBottom } from '@/ui/modal/ZvModalService'
import type { QuickLink } from './data/Link'

export interface EditLinkParameters {
  /** Absent for a new link. */
  link?: QuickLink
  /** A new link leads to a page there, which opens inside the app. */
  embedSocialLink?: 'facebook' | 'twitter'
}

export const dialogs = {
  showAddOrEditLink: fromBottom<EditLinkParameters, true>(() => import('./edit/EditLink.vue')),
}
