/*
 * Supplies the settings dialog with the stored theme and with one function for each of its
 * entries. Two reads start as soon as the function is called: the current user, kept as the
 * promise `loading`, and the theme. The entries that open a dialog pass its promise to openDialog
 * with a message for the case of an error. The password reset is the one that has to wait for
 * `loading`, because it needs the user's address.
 */
import { shallowRef } from 'vue'
import { CacheService } from '../cache/CacheService'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { openDialog } from '@/ui/modal/openDialog'
import { UserCacheService } from '@/user/data/UserCacheService'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvLocalSettings, type AppTheme } from '@/shell/storage/ZvLocalSettings'

export function useMySettingsController(closeModal: CloseModal<'settings_not_loaded'>) {
  // A failed read resolves to undefined, because tellFailure returns nothing. Whoever awaits
  // `loading` later therefore checks for undefined instead of catching.
  const loading = UserCacheService.getCurrentUser().catch(tellFailure)

  function tellFailure(error: unknown) {
    // An error that handleError takes on ends here: no log entry, no second notification, and the
    // dialog stays open.
    if (ServerErrorService.handleError(error)) return
    zvRemoteLogger.error('MySettingsController: Error updating current user', error)
    closeModal('settings_not_loaded')
    void NotificationFactory.error(
      t('mysettings.notification.body.settings_not_available_error'),
      t('mysettings.notification.title.settings_not_available_error'),
      true,
    )
  }

  /** What the user has chosen on this device. */
  const theme = shallowRef<AppTheme | ''>()
  const readTheme = async () => void (theme.value = await ZvLocalSettings.getAppTheme())
  void readTheme()

  const showNotificationSettingsModal = () =>
    openDialog(
      ZvModalService.showMySettingsNotificationSettings(),
      'MySettingsController modal error: Close mysettings modal with error',
    )

  async function showAppearanceSettingsModal() {
    const dialog = ZvModalService.showAppearanceSettings()
    await openDialog(dialog, 'MySettingsController: Error opening the appearance settings')
    // The dialog may have changed the stored theme, and nothing else refreshes this ref. Without
    // the second read it would keep showing the value from before.
    await readTheme()
  }

  const showChooseLanguageModal = () =>
    openDialog(
      ZvModalService.showChooseLanguage(),
      'MySettingsController modal error: Close Choose Language modal with error',
    )

  const showSubscribeToEventsModal = () =>
    openDialog(
      ZvModalService.showSubscribeToEvents({ showForPublicArea: false }),
      'MySettingsController: Error opening the calendar subscription',
    )

  const showScreenLockModal = () =>
    openDialog(ZvModalService.showScreenLock(), 'MySettingsController: Error opening the screen lock settings')

  /** Sends for the code at once, to the address that is known to be the user's own. */
  async function showSetNewPasswordModal() {
    const wrapper = await loading
    // Undefined means that the user couldn't be loaded, and tellFailure has dealt with that
    // already.
    if (!wrapper) return
    const { user, smallProfile } = wrapper
    closeModal()
    const dialog = ZvModalService.showForgotpassword({
      currentEnteredUseremail: smallProfile.userEmailAddressIsKnown ? user.email : user.mobilePhoneNumber,
      sendImmediately: true,
    })
    await openDialog(dialog, 'MySettingsController: Error opening the password reset')
  }

  /** The user has been told how it ended; after a failure the settings stay to try again. */
  const clearCache = () =>
    CacheService.clearCache().then(
      () => closeModal(),
      () => undefined,
    )

  return {
    theme,
    showNotificationSettingsModal,
    showAppearanceSettingsModal,
    showChooseLanguageModal,
    showSubscribeToEventsModal,
    showScreenLockModal,
    showSetNewPasswordModal,
    clearCache,
  }
}
