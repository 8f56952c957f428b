/** Carries out what links from mails and messages ask for. */
import { appEvents, type PushMessage } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { noticeTexts } from '@/shell/languages/popupTexts'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { Id } from '@/shell/records'
import { askToSignOut } from '@/account/registration/askToSignOut'
import { checkResetCode } from '@/account/registration/checkResetCode'
import { finishRegistration } from '@/account/registration/finishRegistration'
import { openDialog } from '@/ui/modal/openDialog'
import * as RegistrationService from '@/account/registration/RegistrationService'
import { explainFailure } from '@/account/registration/explainFailure'
import { refusedCode, showError } from '@/account/registration/codeProblems'
import { userServices } from '@/shell/subjects'
import { NavigationService } from '@/navigation/NavigationService'
import { openForm } from '@/navigation/openForm'
import { sayNotSignedIn } from '@/navigation/signedOut'
import { reportFailure } from '@/ui/modal/reportFailure'
import { openProfile } from '@/user/openProfile'

/** Opens what only users can see: when the app has started, as the latest link wants it. */
function forUsers(key: string, open: () => unknown) {
  if (!UserService.signedIn()) return sayNotSignedIn()
  ZvUpdateService.afterStartup(key, () => userServices.started.then(open), true)
}

/** Shows a post that somebody has shared; the signed-out see it in the public area. */
export function gotoPublicLink(channelId: Id, articleId?: Id) {
  forUsers('app-config-handle-public-link', () =>
    ModalPresenterService.leaveFor(() => NavigationService.navigateToPost(channelId, articleId)),
  )
}

export function gotoUserProfile(userId?: Id) {
  if (userId) forUsers('app-config-handle-user-id', () => openProfile(userId))
}

export function gotoChat(userId?: Id) {
  if (userId) forUsers('app-config-handle-user-id', () => NavigationService.navigateToRapidGroupWithUserId(userId))
}

export function gotoGroupEvent(eventId?: Id) {
  if (eventId) forUsers('external-link-service', () => NavigationService.navigateToGroupEventTabWithoutGroupId(eventId))
}

export function gotoOrganisationCalendarEntry(calendarId?: Id, entryId?: Id) {
  if (calendarId && entryId) NavigationService.navigateToCalendar(calendarId, entryId)
}

/** Asks for the editor of a location, which the cache of maps opens for those who may. */
export function editLocation(mapId?: Id, entryId?: Id) {
  if (mapId && entryId) forUsers('edit-location', () => appEvents.send('app-config:edit-location', { mapId, entryId }))
}

export function gotoForm(formId?: Id) {
  forUsers('goto-form', () => formId && showForm(formId))
}

async function showForm(formId: Id) {
  try {
    if (!(await openForm(formId))) NavigationService.navigateToHome()
  } catch (error) {
    reportFailure(error, 'ExternalLinkService: Error opening a form', { tell: true })
  }
}

export function gotoDocumentMyDocuments() {
  forUsers('goto-my-documents', () => NavigationService.navigateToMyDocuments())
}

/** Opens what a notification was about that was tapped while its user's session had ended. */
export function gotoNotification(push: PushMessage) {
  forUsers('goto-notification', async () => (await import('@/navigation/tappedPush')).openTappedPush(push))
}

/** Takes the code of an invitation or registration, from a mail or text message. */
export async function confirmRegistration(code?: string) {
  if (!code) {
    zvRemoteLogger.error('ExternalLinkService, confirmRegistration: Missing code in deep link url')
    return showError('no_code_in_link_error')
  }
  if (await RegistrationService.leadToCompany()) return
  if (!(await RegistrationService.showExplicitConfirmationPopup())) return
  try {
    const details = await RegistrationService.confirmCode(code)
    // Without an address nobody could sign in later: the registration asks for one.
    if (!details.emailExists && !details.mobilePhoneNumberExists) return openRegistrationWith(code)
    void finishRegistration(details, code, 'ExternalLinkService, error: Close register finish profile with error: ')
  } catch (error) {
    // Who was invited with a second factor types it beside the code; who registers alone has none.
    if (ServerErrorService.unauthorized(error)) return openRegistrationWith(code)
    const problem = refusedCode(error)
    if (!problem) return void explainFailure(error, 'ExternalLinkService, confirmRegistration: Unexpected error')
    showError(problem)
  }
}

function openRegistrationWith(optionalCode: string) {
  const dialog = ZvModalService.showRegister({ optionalCode, isAwaited: true })
  void openDialog(dialog, 'ExternalLinkService, error: Close register modal with error: ')
}

/** Takes the code of a password reset, from a mail or text message. */
export async function gotoStateForgotpassword(code?: string) {
  if (!code) return
  if (await RegistrationService.leadToCompany()) return
  const confirmationId = await checkResetCode(code, 'ExternalLinkService')
  if (!confirmationId || !(await askToSignOut())) return
  const parameters = { confirmationId, isAwaited: true }
  await openDialog(ZvModalService.showForgotpasswordFinish(parameters))
}

/** Refuses links to what this version doesn't have. */
export function gotoUnknown() {
  void NotificationFactory.error(...noticeTexts('appconfig.notification', 'url_not_found'))
}
