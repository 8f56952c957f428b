import { ref, watch } from 'vue'
import { useBusy } from '@/ui/blocks/busy'
import { useForm } from '@/ui/blocks/form'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { NavigationService } from '@/navigation/NavigationService'
import { openDialog } from '@/ui/modal/openDialog'
import { RegistrationService } from '../registration/RegistrationService'
import { explainFailure } from '../registration/explainFailure'
import { submitAddress } from '../registration/submitAddress'
import { ZvPhoneNumberService } from '@/ui/utilities/ZvPhoneNumberService'
import type { FailedResponse } from '@/shell/http/FailedResponse'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { AuthDataService } from '@/shell/session/AuthDataService'
import { UserService } from '@/shell/session/UserService'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'

/** How the server begins its refusal when it doesn't know the organisation. */
const UNKNOWN_TENANT = 'message: [ZAMVEL_API_3100] Unsupported context'

/** Signs in with an address or phone number and a password. */
export function useSignInController(closeModal: CloseModal<'cancel'>) {
  const form = useForm()
  const { isLoading, busy } = useBusy()
  const useremailOrPhoneNumber = ref('')
  const password = ref('')
  /** What the server says about the last attempt. */
  const message = ref<string>()

  watch([useremailOrPhoneNumber, password], () => (message.value = undefined))
  void ZvLocalSettings.getLastUsedUseremail().then((lastUsed) => {
    if (lastUsed && !useremailOrPhoneNumber.value) useremailOrPhoneNumber.value = lastUsed
  })

  const signInWithEmail = () =>
    busy(async () => {
      message.value = undefined
      try {
        if (await submitAddress(form, useremailOrPhoneNumber)) await send()
      } catch (error) {
        message.value = explain(error)
      }
    })

  async function send() {
    const identifier = useremailOrPhoneNumber.value
    const phone = await ZvPhoneNumberService.getFormattedPhoneNumberE164(identifier)
    await AuthDataService.signIn(phone ? undefined : identifier, phone, password.value, true)
    if (!UserService.signedIn()) {
      zvRemoteLogger.error('SignInController: Missing token in header!')
      return NotificationFactory.unexpectedError()
    }
    void ZvLocalSettings.setLastUsedUseremail(identifier)
    closeModal()
    NavigationService.navigateToHome()
  }

  function openForgotpasswordModal() {
    closeModal('cancel')
    const parameters = { modalId: 'modal-forgotpassword', currentEnteredUseremail: useremailOrPhoneNumber.value }
    void openDialog(ZvModalService.showForgotpassword(parameters), 'SignInController: Error opening the password reset')
  }

  function openRegisterModalUsingCode() {
    closeModal('cancel')
    void RegistrationService.openRegistration('SignInController: Error opening the registration')
  }

  return {
    form,
    useremailOrPhoneNumber,
    password,
    isLoading,
    message,
    signInWithEmail,
    openForgotpasswordModal,
    openRegisterModalUsingCode,
  }
}

function explain(error: unknown) {
  if (ServerErrorService.unauthorized(error)) return t('signin.error.incorrect_signin')
  if (ServerErrorService.getStatusCode(error) !== 403) return explainFailure(error, 'SignInController')

  const { message } = ((error as FailedResponse).data ?? {}) as { message?: string }
  if (message?.startsWith(UNKNOWN_TENANT)) {
    const title = "Tenant doesn't exist"
    void NotificationFactory.error("Tenant doesn't exist in this environment", title)
    return title
  }
  const lockedInMinutes = ServerErrorService.getDetailValue(error, 'lockedInMinutes') ?? ''
  return t('signin.error.too_many_wrong_signins', { lockedInMinutes })
}
