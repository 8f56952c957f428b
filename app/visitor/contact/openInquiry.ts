import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'

/** Lets a visitor write to the organisation. */
export const openInquiry = () => openDialog(ZvModalService.showSendInquiry())

/** Lets a visitor send a photo to the organisation. */
export const openPhotoMail = () =>
  openDialog(
    ZvModalService.showGreatPhotoOfOrganisationModal(),
    'PublicSidemenuLeftController, error: Close great photo modal with error',
  )
