import { onUnmounted, ref, watch } from 'vue'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { AuthDataService } from '@/shell/session/AuthDataService'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { TenantDataService } from '@/tenant/TenantDataService'
import { tenant } from '@/tenant/tenantRecord'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { explainLock } from '../signin/explainLock'
import { screenLock } from './screenLock'

/** Opens the lock with the password of the signed-in user. Says what is wrong beside the field, since popups lie below. */
export function usePasswordQuestion() {
  const password = ref('')
  const message = ref('')
  const isChecking = ref(false)
  let isGone = false
  onUnmounted(() => (isGone = true))
  watch(password, () => (message.value = ''))

  async function busy(work: () => Promise<unknown>) {
    if (isChecking.value) return
    isChecking.value = true
    message.value = ''
    try {
      await work()
    } catch (error) {
      message.value = explain(error)
    } finally {
      isChecking.value = false
    }
  }

  async function check() {
    if (!password.value) return screenLock.answerPassword(false)
    await busy(async () => {
      const { username, mobilePhoneNumber } = await ownAddresses()
      await AuthDataService.signIn(username, username ? undefined : mobilePhoneNumber, password.value, true)
      if (!isGone) screenLock.answerPassword(true)
    })
  }

  /**
   * The app stays covered until nobody is signed in any more. What the user was writing waits for the new password. Without
   * the server there is none: then the user stays signed in, and can still be recognised by the device.
   */
  const resetPassword = () =>
    busy(async () => {
      // Not a refresh: one that the start overtakes would keep its failure to itself.
      await TenantDataService.getTenantPropertiesFromServerViaTenantKey(tenant.value.tenantKey ?? '')
      if (isGone) return undefined
      const { username, mobilePhoneNumber } = await ownAddresses()
      const signedOut = new Promise<void>((resolve) =>
        ZvUpdateService.onSignInAndSignOut('forgotten-password', undefined, resolve, true),
      )
      void UserService.signOut('paused')
      await signedOut
      const parameters = { currentEnteredUseremail: username ?? mobilePhoneNumber, sendImmediately: true }
      return openDialog(ZvModalService.showForgotpassword(parameters), 'ScreenLock: Error opening the password reset')
    })

  return { password, message, isChecking, check, resetPassword }
}

const ownAddresses = async () => (await UserCacheService.getCurrentUser()).user

function explain(error: unknown) {
  const status = ServerErrorService.getStatusCode(error)
  if (status === 401) return t('security.notification.body.wrong_password')
  if (status === 403) return explainLock(error)
  if (!ZvUpdateService.isOnline()) return t('common.servererror.notification.body.offline')
  return t(`common.servererror.notification.body.${status === 503 ? 'status_503' : 'service_offline'}`)
}
