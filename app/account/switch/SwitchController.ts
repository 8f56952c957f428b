/*
 * Offers the ways into the app for the current organisation, as a screen or, if closeModal is
 * passed, as a dialog. The labels and switches are computed from the tenant record and follow its
 * changes. The user's preference for an own account lives only in prefersOwnAccount, which is
 * reset when the tenant's properties are notified or somebody signs in.
 */
import { computed, ref } from 'vue'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { openDialog } from '@/ui/modal/openDialog'
import { RegistrationService } from '../registration/RegistrationService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { useTenant } from '@/tenant/tenantRecord'
import { BASE_CONFIG } from '@/shell/config'
import { rootEvents } from '@/shell/events'
import { router } from '@/shell/router'
import { wayInLabel } from './wayInLabel'

/** The ways into the app. As a dialog they close with whatever was opened from them. */
export function useSwitchController(closeModal?: CloseModal) {
  const tenant = useTenant()
  const prefersOwnAccount = ref(false)
  const forgetChoice = () => void (prefersOwnAccount.value = false)
  TenantConfigurationService.getAndNotifyTenantProperties('switch', forgetChoice, true)
  rootEvents.use('user:signin', forgetChoice) // the next person here chooses anew

  // Without a tenant key there is nothing to sign in to. The route is replaced, not pushed, so
  // that going back doesn't lead here again. The function still runs to its end and returns its
  // members.
  if (!BASE_CONFIG.settings.serverTenantKey) {
    closeModal?.()
    void router.replace({ name: 'start' })
  }

  async function openSigninModal() {
    const dialog = ZvModalService.showSignin()
    await openDialog(dialog, 'SwitchController: Close login modal with error')
    // Comes after openDialog, so this dialog stays beneath the sign-in until that call is through.
    closeModal?.()
  }

  async function openRegisterModal() {
    const isOpened = await RegistrationService.openRegistration(
      'SwitchController, error: Close register modal with error',
    )
    // If the registration didn't open, this dialog stays, so that another way can be chosen.
    if (isOpened) closeModal?.()
  }

  async function openRequestCodeModal() {
    const dialog = ZvModalService.showRequestCode()
    await openDialog(dialog, 'SwitchController, error: Close request code modal with error')
    closeModal?.()
  }

  return {
    isDialog: Boolean(closeModal),
    switchRegistrationWithEmailAllowed: computed(() => Boolean(tenant.value.registrationWithEmailAllowed)),
    showCompanyLoginSwitch: computed(
      () =>
        Boolean(tenant.value.outboundAuthenticationLoginEnabled) &&
        !(prefersOwnAccount.value && RegistrationService.hasPasswords()),
    ),
    defaultLoginLabel: computed(() => wayInLabel(tenant.value, 'defaultLoginLabel')),
    outboundLoginLabel: computed(() => wayInLabel(tenant.value, 'outboundLoginLabel')),
    // Hides the company login only where RegistrationService.hasPasswords() holds as well. With
    // the company login enabled but no passwords, showCompanyLoginSwitch stays true in spite of
    // this choice.
    chooseDefaultSignIn: () => void (prefersOwnAccount.value = true),
    signInWithCompanyAccount: RegistrationService.signInWithCompanyAccount,
    openSigninModal,
    openRegisterModal,
    openRequestCodeModal,
    // Pushed, unlike the redirect above, so that going back returns to this screen.
    goBackToTenantSelection: () => void router.push({ name: 'start' }),
  }
}
