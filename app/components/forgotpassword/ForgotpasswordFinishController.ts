/*
 * Takes a new password, checks the form and sends the password together with the confirmation id.
 * On success the dialog closes, a notice appears and the home page opens. On failure the dialog
 * stays open, and the error is either explained beside the password or reported in general.
 */
import { ref, watch } from 'vue'
import { useForm } from '../../common/blocks/form'
import type { CloseModal } from '../../common/modal/ModalPresenterService'
import { NotificationFactory } from '../../common/modal/NotificationFactory'
import { NavigationService } from '../../common/navigation/NavigationService'
import { passwordProblem } from '../../common/registration/passwordProblem'
import { UserDataService } from '../../common/user/UserDataService'
import { ServerErrorService } from '../../shell/http/ServerErrorService'
import { t } from '../../shell/languages/texts'
import { zvRemoteLogger } from '../../shell/remoteLogger'

export interface ForgotpasswordFinishParameters {
  /** What the server gave for the code. */
  confirmationId: string
}

/** Sets the new password, which signs the user in. */
export function useForgotpasswordFinishController(
  { confirmationId }: ForgotpasswordFinishParameters,
  closeModal: CloseModal,
) {
  const form = useForm()
  const password = ref('')
  const isLoading = ref(false)
  /** The text for a password that the server doesn't take. */
  const problem = ref<string>()
  // The refusal was about the earlier password, so it goes as soon as the user changes the text.
  watch(password, () => (problem.value = undefined))

  async function setNewPassword() {
    // A second click during the request does nothing. The `finally` below frees the button again,
    // also when the form turns out to be invalid.
    if (isLoading.value) return
    isLoading.value = true
    problem.value = undefined
    try {
      if (!(await form.submit())) return
      await UserDataService.setNewPasswordWithConfirmationId(password.value, confirmationId)
      closeModal()
      NotificationFactory.success(t('common.notification.save_success'))
      NavigationService.navigateToHome()
    } catch (error) {
      explain(error)
    } finally {
      isLoading.value = false
    }
  }

  function explain(error: unknown) {
    // The order matters: an error dealt with here needs no second message, and a refused password,
    // such as one that is `TOO_WEAK`, gets its own text and isn't logged. Only what is left counts
    // as unexpected.
    if (ServerErrorService.handleError(error)) return
    problem.value = passwordProblem(error)
    if (problem.value) return
    const status = ServerErrorService.getStatusCode(error)
    zvRemoteLogger.error(`ForgotpasswordFinishController: Error occurred setting new password, status code ${status}`)
    NotificationFactory.unexpectedError()
  }

  return { form, password, isLoading, problem, setNewPassword }
}
