/*
 * Maps the name of each account dialog to an opener that knows how it slides in, how wide it gets
 * and which component fills it. Each component sits behind an import function, so evaluating this
 * object alone loads none of them, and the parameter types come in by `import type`, which leaves
 * nothing at run time. AppInvitationService and the controller of the invitation form call openers
 * by these same names on ZvModalService, so a renamed key has to be followed there.
 */
import type { Invited, InviteeParameters, InviteesParameters } from './invitation/records'
import type { ChooseLanguageParameters } from './language/ChooseLanguage.vue'
import type { LegalTextParameters } from './legal/LegalTextDialog.vue'
import type { ForgotpasswordParameters } from './password/ForgotpasswordStartController'
import type { ForgotpasswordFinishParameters } from './password/ForgotpasswordFinish.vue'
import type { RegisterFinishPasswordParameters } from './register/RegisterFinishPassword.vue'
import type { RegisterFinishProfileParameters } from './register/RegisterFinishProfile.vue'
import type { RegisterParameters } from './register/RegisterstartController'
import type { RequestCodeParameters } from './register/RequestCode.vue'
import { asSheet, fromBottom, fromRight } from '@/ui/modal/ZvModalService'

/** Small on tablets and desktops. */
const narrow = { narrow: 'always' } as const

/**
 * The first type argument is what a caller hands in, the second what the dialog can close with:
 * showInviteeEditDetails takes nothing special and yields an Invited, the value that inviteUser
 * awaits. Most entries share the one `narrow` object; sign-in and the forgotten password spread it
 * into an object of their own, so that their extra option about automatic sign-out doesn't reach
 * the others. The sheet for several invitees passes no `narrow`, unlike the one for a single
 * person.
 */
export const dialogs = {
  showSwitchDialog: asSheet(() => import('./switch/SwitchDialog.vue'), narrow),
  showSignin: asSheet<ForgotpasswordParameters, 'cancel'>(() => import('./signin/SignIn.vue'), {
    ...narrow,
    dontCloseOnAutomaticSignOut: true,
  }),
  showRequestCode: asSheet<RequestCodeParameters, 'cancel'>(() => import('./register/RequestCode.vue'), narrow),
  showRegister: asSheet<RegisterParameters, 'cancel'>(() => import('./register/Registerstart.vue'), narrow),
  showRegisterFinishProfile: fromBottom<RegisterFinishProfileParameters>(
    () => import('./register/RegisterFinishProfile.vue'),
  ),
  showRegisterFinishPassword: asSheet<RegisterFinishPasswordParameters>(
    () => import('./register/RegisterFinishPassword.vue'),
    narrow,
  ),
  showForgotpassword: asSheet<ForgotpasswordParameters, 'cancel'>(() => import('./password/ForgotpasswordStart.vue'), {
    ...narrow,
    dontCloseOnAutomaticSignOut: true,
  }),
  showForgotpasswordFinish: asSheet<ForgotpasswordFinishParameters>(
    () => import('./password/ForgotpasswordFinish.vue'),
    narrow,
  ),
  showWalkthrough: fromRight(() => import('./walkthrough/Walkthrough.vue')),
  showLegalText: fromRight<LegalTextParameters>(() => import('./legal/LegalTextDialog.vue')),
  showMySpace: fromBottom(() => import('./settings/MySpace.vue'), narrow),
  showMySettings: fromBottom<object, 'settings_not_loaded'>(() => import('./settings/MySettings.vue'), narrow),
  showAppearanceSettings: fromBottom<object, true>(() => import('./appearance/AppearanceSettings.vue'), narrow),
  showChooseLanguage: asSheet<ChooseLanguageParameters>(() => import('./language/ChooseLanguage.vue'), narrow),
  showScreenLock: asSheet(() => import('./lock/ScreenLockSettings.vue'), narrow),
  /** Creates the account of somebody new. */
  showInviteeEditDetails: fromBottom<object, Invited>(() => import('./invitation/InviteeEditDetails.vue')),
  /** The code of somebody who hasn't registered yet, and the ways to pass it on. */
  showInviteeSignUpInstructions: fromBottom<InviteeParameters>(
    () => import('./invitation/InviteeSignUpInstructions.vue'),
    narrow,
  ),
  showInviteesSignUpInstructions: fromBottom<InviteesParameters>(
    () => import('./invitation/InviteesSignUpInstructions.vue'),
  ),
  /** For staff, who work in several organisations. */
  showSwitchTenantDialog: asSheet(() => import('./tenant-switch/SwitchTenant.vue'), narrow),
  showInfoAndHelp: fromBottom(() => import('./info/InfoAndHelp.vue'), narrow),
  showAppInstallation: asSheet(() => import('./installation/AppInstallation.vue'), narrow),
}
