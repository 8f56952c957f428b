/*
 * Each handler takes what a link carried and ends in a page, a dialog or a notification. Calendar
 * and document links go on to `NavigationService`, the latter only for somebody signed in.
 * Registration and reset links carry a code that is exchanged first: for registration details that
 * may finish the sign-up directly, or for the id that the new password dialog needs. Failures of
 * the registration code are sorted by the server's answer.
 */
import { ServerErrorService } from '../../shell/http/ServerErrorService'
import { zvRemoteLogger } from '../../shell/remoteLogger'
import { UserService } from '../../shell/session/UserService'
import { ZvUpdateService } from '../../shell/update/ZvUpdateService'
import { t } from '../../shell/languages/texts'
import { NotificationFactory } from '../modal/NotificationFactory'
import { ZvModalService } from '../modal/ZvModalService'
import { checkResetCode } from '../registration/checkResetCode'
import { finishRegistration } from '../registration/finishRegistration'
import { openDialog } from '../registration/openDialog'
import { RegistrationService } from '../registration/RegistrationService'
import { reportFailure } from '../registration/reportFailure'
import { NavigationService } from './NavigationService'

/** Carries out what links from mails and messages ask for. */
export const ExternalLinkService = {
  gotoOrganisationCalendarEntry,
  gotoDocumentMyDocuments,
  confirmRegistration,
  gotoStateForgotpassword,
  gotoUnknown,
}

/**
 * Both ids are needed; a link that lacks either does nothing.
 */
function gotoOrganisationCalendarEntry(calendarId?: string, entryId?: string) {
  if (calendarId && entryId) NavigationService.navigateToCalendar(calendarId, entryId)
}

function gotoDocumentMyDocuments() {
  if (!UserService.signedIn()) return sayNotSignedIn()
  ZvUpdateService.afterStartup('goto-my-documents', NavigationService.navigateToMyDocuments, true)
}

/** The code of an invitation or registration, from a mail or text message. */
async function confirmRegistration(code?: string) {
  if (!code) {
    zvRemoteLogger.error('ExternalLinkService, confirmRegistration: Missing code in deep link url')
    return NotificationFactory.unexpectedError()
  }
  // Declining ends here, before the code is used.
  if (!(await RegistrationService.showExplicitConfirmationPopup())) return
  // The link doesn't know the second factor: the person types it beside the code.
  if (RegistrationService.getTwoFactorAuthDetails().twoFactorAuthRequired) return openRegistrationWith(code)
  try {
    const details = await RegistrationService.confirmCode(code)
    // Without an address nobody could sign in later: the registration asks for one.
    if (!details.emailExists && !details.mobilePhoneNumberExists) return openRegistrationWith(code)
    // Not awaited, so a later rejection in it doesn't reach the `catch` below, whose texts concern
    // the code.
    void finishRegistration(details, 'ExternalLinkService, error: Close register finish profile with error: ')
  } catch (error) {
    // A conflict selects `registration_already_completed_error`, which makes the body key
    // `register.notification.body.registration_already_completed_error`; not found selects
    // `no_code_in_link_error`. Any other error leaves `problem` false and goes to `reportFailure`.
    const problem = ServerErrorService.conflict(error)
      ? 'registration_already_completed_error'
      : ServerErrorService.notFound(error) && 'no_code_in_link_error'
    if (!problem) return void reportFailure(error, 'ExternalLinkService, confirmRegistration: Unexpected error')
    void NotificationFactory.error(
      t(`register.notification.body.${problem}`),
      t(`register.notification.title.${problem}`),
    )
  }
}

/**
 * Reached in two states: with a second factor required the code hasn't been confirmed yet, while
 * without an address `confirmCode` has already accepted it.
 */
function openRegistrationWith(optionalCode: string) {
  const dialog = ZvModalService.showRegister({ optionalCode, modalId: 'modal-register' })
  void openDialog(dialog, 'ExternalLinkService, error: Close register modal with error: ')
}

/** The code of a password reset, from a mail or text message. */
async function gotoStateForgotpassword(code?: string) {
  if (!code) return
  // Awaited so that the code is checked only after the old session has ended. The person is
  // therefore signed out even if the code then yields no id.
  if (UserService.signedIn()) await UserService.signOut()
  const confirmationId = await checkResetCode(code, 'ExternalLinkService')
  if (!confirmationId) return
  const parameters = { modalId: 'modal-forgotpassword-finish', confirmationId }
  await openDialog(
    ZvModalService.showForgotpasswordFinish(parameters),
    'ExternalLinkService: Error opening the new password',
  )
}

/** For links to what this version doesn't have. */
function gotoUnknown() {
  NotificationFactory.error(
    t('appconfig.notification.body.url_not_found'),
    t('appconfig.notification.title.url_not_found'),
  )
}

export function sayNotSignedIn() {
  NotificationFactory.error(
    t('navigation.notification.error.body.not_signed_in'),
    t('navigation.notification.error.title.not_signed_in'),
  )
}
