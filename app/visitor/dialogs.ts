/*
 * Declares the two contact sheets by import functions, so their components can load on demand;
 * 'cancel' is their only answer.
 */
import { asSheet } from '@/ui/modal/ZvModalService'

export const dialogs = {
  /** Prepares a mail to the organisation. */
  showSendInquiry: asSheet<object, 'cancel'>(() => import('./contact/SendInquiry.vue'), { narrow: 'always' }),
  showGreatPhotoOfOrganisationModal: asSheet<object, 'cancel'>(() => import('./contact/SendPhoto.vue'), {
    narrow: 'always',
  }),
}
