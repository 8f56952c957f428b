/*
 * Leads somebody who forgot their password from naming an address to holding a confirmed code. A
 * request sets sentTo and the panel "sent" only after the server call has resolved; a failure
 * leaves the panel as it was and puts its text into message. A code that passes checkResetCode
 * yields a confirmation id, which goes to the finishing dialog together with sentTo. With
 * sendImmediately the request starts during setup and skips the form.
 */
import { computed, reactive, ref, watch } from 'vue'
import { useBusy } from '@/ui/blocks/useBusy'
import { useForm } from '@/ui/blocks/form'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { checkResetCode } from '../registration/checkResetCode'
import { openDialog } from '@/ui/modal/openDialog'
import { explainFailure } from '../registration/explainFailure'
import { noteCodeSent } from '../registration/saveNewPassword'
import { submitAddress } from '../registration/submitAddress'
import { UserDataService } from '@/user/data/UserDataService'
import * as ZvPhoneNumberService from '@/ui/utilities/ZvPhoneNumberService'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'

export interface ForgotpasswordParameters {
  currentEnteredUseremail?: string
  /** Asks for the code at once: the address is known to be the user's own. */
  sendImmediately?: boolean
}

/** Sends for a code and takes it. */
export function useForgotpasswordStartController(
  { currentEnteredUseremail = '', sendImmediately = false }: ForgotpasswordParameters,
  closeModal: CloseModal<'cancel'>,
) {
  const form = useForm()
  const { isLoading, busy, isGone } = useBusy()
  const useremailOrPhoneNumber = ref(currentEnteredUseremail)
  /** Where the message was sent, whatever has been typed since. */
  const sentTo = ref('')
  const forgotPasswordWithPhoneNumberRequested = ref(false)
  const panel = ref<'request' | 'code' | 'sent'>('request')
  const confirmationCode = ref('')
  const message = ref<string>()

  // A message belongs to the address it was given for, so it goes as soon as that address is
  // edited.
  watch(useremailOrPhoneNumber, () => (message.value = undefined))

  const sendPasswordResetLink = () => busy(request)

  /** Says that a message was sent only when the server has said so. */
  async function request(inAppPassword?: true) {
    message.value = undefined
    try {
      // An immediate request has no form.
      if (!inAppPassword && !(await submitAddress(form, useremailOrPhoneNumber))) return
      const identifier = useremailOrPhoneNumber.value
      // A phone number gives a value here and goes to the server as phone; anything else goes as
      // username. The two are never both set.
      const phone = await ZvPhoneNumberService.getFormattedPhoneNumberE164(identifier)
      // Has to be known before the server call, since the catch picks its text by it: an unknown
      // number gives "forgotpw.error.phone_number_not_in_system".
      forgotPasswordWithPhoneNumberRequested.value = Boolean(phone)
      const username = phone ? undefined : identifier
      await UserDataService.requestNewPassword(username, phone, inAppPassword)
      noteCodeSent(username, phone)
      sentTo.value = ZvPhoneNumberService.getFormattedPhoneNumber(identifier) ?? identifier
      panel.value = 'sent'
    } catch (error) {
      const kind = forgotPasswordWithPhoneNumberRequested.value ? 'phone_number' : 'useremail'
      message.value = ServerErrorService.notFound(error)
        ? t(`forgotpw.error.${kind}_not_in_system`)
        : explainFailure(error, 'ForgotpasswordStartController: sendPasswordResetLink() - Error occurred')
    }
  }

  const checkPasswordConfirmationCode = () =>
    busy(async () => {
      if (!(await form.submit())) return
      const confirmationId = await checkResetCode(confirmationCode.value, 'ForgotpasswordStartController')
      // The check takes time. If the dialog has gone meanwhile, no further one may open.
      if (!confirmationId || isGone()) return
      const parameters = { confirmationId, username: sentTo.value }
      // sentTo is empty here when the code panel was opened without a request from this dialog.
      await openDialog(ZvModalService.showForgotpasswordFinish(parameters))
      closeModal()
    })

  function openSignInModal() {
    closeModal('cancel')
    void openDialog(ZvModalService.showSignin({ currentEnteredUseremail: useremailOrPhoneNumber.value }))
  }

  // Must stay below the refs: request writes to message before its first await, and a const that
  // is used before its declaration throws.
  if (sendImmediately) void busy(() => request(true))

  return reactive({
    form,
    useremailOrPhoneNumber,
    confirmationCode,
    isLoading,
    message,
    sentTo,
    forgotPasswordWithPhoneNumberRequested,
    panel,
    /** An immediate request is on its way: there is nothing to type yet. */
    isSending: computed(() => sendImmediately && isLoading.value && panel.value !== 'sent'),
    sendPasswordResetLink,
    confirmPasswordWithCode: () => void (panel.value = 'code'),
    checkPasswordConfirmationCode,
    openSignInModal,
  })
}
