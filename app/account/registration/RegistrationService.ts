/** The ways into the app that several screens share. */
import { h } from 'vue'
import { Config } from '@/shell/config'
import { popupTexts } from '@/shell/languages/popupTexts'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'
import { nameOf } from '@/user/custom-fields/customFields'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { ActiveDirectoryService } from '../company/ActiveDirectoryService'
import { AppSystemService } from '@/tenant/AppSystemService'
import { takesPasswords } from '@/tenant/takesPasswords'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { TenantProperties } from '@/tenant/TenantProperties'
import type { RegisterParameters } from '../register/RegisterstartController'
import LegalLinks from './LegalLinks.vue'
import { openDialog } from '@/ui/modal/openDialog'
import { wouldReloadLose } from '@/ui/utilities/leaveWarning'
import { NavigationService } from '@/navigation/NavigationService'
import type { TwoFactorAuthDetails, TwoFactorValue } from './records'
import { RegistrationDataService } from './RegistrationDataService'

const { getTenantProperties, getAndNotifyTenantProperties } = TenantConfigurationService

/** Redeems a code and remembers the address for the next sign-in, unless somebody else is signed in. */
export async function confirmCode(code: string, twoFactorValue?: TwoFactorValue) {
  const details = await RegistrationDataService.confirmCode(code, twoFactorValue)
  if (details.username && !UserService.signedIn()) void ZvLocalSettings.setLastUsedUseremail(details.username)
  return details
}

/**
 * What the organisation asks for beside a code; of several such profile fields the last one counts. One that is switched off
 * only does where the server asks for it all the same.
 */
export function getTwoFactorAuthDetails(hasAsked = false): TwoFactorAuthDetails {
  const fields = AppSystemService.getUserProfileCustomFields().filter(({ multiFactorAuth }) => multiFactorAuth)
  const field = fields.findLast(({ enabled }) => enabled) ?? (hasAsked ? fields.at(-1) : undefined)
  if (!field) return {}
  return {
    twoFactorAuthRequired: true,
    twoFactorAuthCustomFieldId: field.customFieldId,
    twoFactorAuthPlaceholder: nameOf(field.names),
  }
}

/** Waits for the organisation's record when there is none yet. */
const tenantProperties = () =>
  new Promise<TenantProperties>((resolve) => getAndNotifyTenantProperties('register-service', resolve, true))

/** True when the user agrees to the legal documents, or when the organisation doesn't ask. */
export async function showExplicitConfirmationPopup(): Promise<boolean> {
  if (!(await tenantProperties()).explicitConfirmationOfLegalDocuments) return true
  const body = () => h(LegalLinks, { textKey: 'start.notification.body.explicit_confirmation.tos_and_privacy_policy' })
  return ZvPopupService.confirm(
    t('start.notification.title.explicit_confirmation.tos_and_privacy_policy'),
    body,
    t('common.button.agree'),
  )
}

/** Whether people can have passwords of their own here: registrations end with one. Templates follow its changes. */
export const hasPasswords = () => takesPasswords(getTenantProperties())

/**
 * Leads whoever follows a link of a mail to the company's sign-in, if that is the only way in. The link can open the app for
 * the first time: the organisation's record comes later then.
 */
export async function leadToCompany() {
  if (takesPasswords(await tenantProperties())) return false
  await handleSignIn()
  return true
}

/** The one way to the registration, so that nobody gets past the question for consent. */
export async function openRegistration(
  failure = 'RegistrationService: Close register modal with error',
  parameters?: RegisterParameters,
) {
  if (!hasPasswords()) {
    await signInWithCompanyAccount()
    return false
  }
  if (!(await showExplicitConfirmationPopup())) return false
  await openDialog(ZvModalService.showRegister(parameters), failure)
  return true
}

export async function signInWithCompanyAccount() {
  if (await showExplicitConfirmationPopup()) await ActiveDirectoryService.startActiveDirectoryOauthFlow()
}

/** A visitor's unsent form ends with their time as a visitor. */
const acceptsLosses = () =>
  ZvPopupService.confirm(...popupTexts('signin.question', 'losses_of_visitor'), t('common.button.log_in'))

/** For the sign-in button of the public area, which stays on screen until the home screen of a new session has loaded. */
export async function handleSignIn() {
  if (UserService.signedIn()) return NavigationService.navigateToHome()
  const leavesPage = !hasPasswords() && Config.IsBuildTargetBrowser // then the browser asks
  if (!leavesPage && wouldReloadLose() && !(await acceptsLosses())) return
  if (!hasPasswords()) return signInWithCompanyAccount()
  await openDialog(ZvModalService.showSwitchDialog(), 'RegistrationService: Close sign in with error')
}
