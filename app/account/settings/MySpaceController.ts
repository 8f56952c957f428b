/*
 * Backs the user's own menu: who is signed in, the dialogs that lead on from there, and the way
 * out. The user is loaded once at the start into the shared ref `user`, from which signedInAs and
 * the two profile entries draw. The settings, installation and help entries work without it.
 * Signing out closes the menu first and asks for consent if written words would be lost.
 */
import { computed, h, shallowRef } from 'vue'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { openDialog } from '@/ui/modal/openDialog'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { openProfile } from '@/user/openProfile'
import type { UserWrapper } from '@/user/data/User'
import { UserCacheService } from '@/user/data/UserCacheService'
import { ZvPhoneNumberService } from '@/ui/utilities/ZvPhoneNumberService'
import { BASE_CONFIG } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { writtenWords } from '@/shell/session/writtenWords'

export function useMySpaceController(closeModal: CloseModal) {
  const user = shallowRef<UserWrapper>()
  UserCacheService.getCurrentUser().then(
    (wrapper) => (user.value = wrapper),
    () => undefined, // has been logged; the other entries work without the user
  )

  /** Only what is known to be the user's own. */
  const signedInAs = computed(() => {
    // Undefined covers both a user who is still loading and one who couldn't be loaded.
    if (!user.value) return undefined
    const { user: record, smallProfile } = user.value
    // The email address goes before the phone number: with both confirmed only the address is
    // shown, with neither the result is undefined.
    if (smallProfile.userEmailAddressIsKnown) return record.email
    if (smallProfile.userPhoneNumberIsKnown)
      return ZvPhoneNumberService.getFormattedPhoneNumber(record.mobilePhoneNumber)
    return undefined
  })

  // The dialog has been requested by the time its promise arrives here. The name only completes
  // the message: 'mysettings' gives "MySpaceController: Close mysettings modal with error".
  const open = (dialog: Promise<unknown>, name: string) =>
    openDialog(dialog, `MySpaceController: Close ${name} modal with error`)
  // Does nothing as long as `user` is empty, so a click before the user has arrived is simply
  // lost.
  const openUserProfileModal = () => user.value && openProfile(user.value.user.id, { caller: 'MySpaceController' })
  const openEditProfileModal = () =>
    user.value && open(ZvModalService.showEditProfile({ userWrapper: user.value }), 'editprofile')
  const openMySettingsModal = () => open(ZvModalService.showMySettings(), 'mysettings')
  const openAppInstallationModal = () => open(ZvModalService.showAppInstallation(), 'app-installation')
  const openInfoAndHelpModal = () => open(ZvModalService.showInfoAndHelp(), 'info and help')

  /** Who chooses to leave leaves no words behind, also none that were on their way. */
  function askToLose(losses: ReturnType<typeof writtenWords.losses>) {
    const names = () => losses.map((what) => h('li', t(`mysettings.question.loss.${what}`)))
    // Passed on as a function, so that each call builds new nodes; Vue doesn't allow one vnode to
    // be used in two places.
    const body = () => [t('mysettings.question.body.losses'), h('ul', { class: 'zv-popup__names' }, names())]
    return ZvPopupService.confirm(t('mysettings.question.title.losses'), body, t('common.button.sign_out'))
  }

  async function signOut() {
    closeModal()
    const losses = writtenWords.losses()
    // An empty list skips the question. Whoever declines stays signed in, although the menu has
    // closed by then.
    if (losses.length && !(await askToLose(losses))) return
    // Awaited before the success is announced: if the sign-out rejects, no notification claims
    // that it worked.
    await UserService.signOut()
    NotificationFactory.success(t('mysettings.notification.sign_out_success'))
  }

  return {
    user,
    signedInAs,
    tenant: TenantConfigurationService.getTenantProperties(),
    tenantKeyRequired: BASE_CONFIG.features.tenantKeyRequired,
    openUserProfileModal,
    openEditProfileModal,
    openMySettingsModal,
    openAppInstallationModal,
    openInfoAndHelpModal,
    signOut,
  }
}
