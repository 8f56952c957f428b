import { fromBottom } from '@/ui/modal/ZvModalService'

export const dialogs = {
  /** Prepares a mail to the organisation. */
  showSendInquiry: fromBottom<object, 'cancel'>(() => import('./contact/SendInquiry.vue'), { narrow: 'always' }),
  showGreatPhotoOfOrganisationModal: fromBottom<object, 'cancel'>(() => import('./contact/SendPhoto.vue'), {
    narrow: 'always',
  }),
}
