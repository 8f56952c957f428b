import { fromBottom } from '@/ui/modal/ZvModalService'
import type { QuickLink } from './data/Link'

export interface EditLinkParameters {
  /** Absent for a new link. */
  link?: QuickLink
  /** A new link leads to a page there, which opens inside the app. */
  embedSocialLink?: 'facebook' | 'twitter'
}
export type EditLinkResult = 'link_updated_or_created' | 'link_deleted'

export const dialogs = {
  showAddOrEditLink: fromBottom<EditLinkParameters, EditLinkResult>(() => import('./edit/EditLink.vue')),
}
