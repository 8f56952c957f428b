import { t } from '@/shell/languages/texts'
import { RegistrationService } from '../registration/RegistrationService'
import { isPhoneAllowed } from './inviteeForm'

/** What leads to somebody's invitation. With company accounts alone there are no codes to send. */
export const invitationText = () =>
  t(`common.label.show_invitation${RegistrationService.hasPasswords() ? '_code' : ''}`)

/** Whom nothing can be sent is told the code, or how to get in without one, by whoever invites. */
export function textsWithoutAddress() {
  const text = `invite_user_without_email_address${isPhoneAllowed() ? '_or_phone_number' : ''}` as const
  return {
    title: t(`addmembers.invitee_info.popup.title.${text}`),
    body: t(
      `addmembers.invitee_info.popup.body.${RegistrationService.hasPasswords() ? text : 'invite_company_account_without_address'}`,
    ),
  }
}
