/*
 * Runs the sign-in form, from the prefilled address to the home screen. signInWithEmail checks the
 * form, and send then signs in, remembers the address, enters home and closes the dialog, in this
 * order. An error on that path ends up as text in `message`, which the next change of either input
 * clears. The password reset and the registration replace this dialog, which closes with 'cancel'
 * for them.
 */
import { ref, watch } from 'vue'
import { useBusy } from '@/ui/blocks/useBusy'
import { useForm } from '@/ui/blocks/form'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { NavigationService } from '@/navigation/NavigationService'
import { openDialog } from '@/ui/modal/openDialog'
import { RegistrationService } from '../registration/RegistrationService'
import { submitAddress } from '../registration/submitAddress'
import { explainSignIn } from './explainSignIn'
import { ZvPhoneNumberService } from '@/ui/utilities/ZvPhoneNumberService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { installed } from '@/shell/Subject'
import { AuthDataService } from '@/shell/session/AuthDataService'
import { UserService } from '@/shell/session/UserService'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'

/** Who types a password will soon be in: what the first screen needs comes meanwhile. */
function prepareHome() {
  // Collects up to three loaders from each installed entry. One that only has a home screen yields
  // [load, undefined, undefined], of which the filter keeps the first.
  const loads = installed
    .flatMap(({ screens = {}, servicesWhenSignedIn }) => [
      screens.home,
      screens['home.main.dashboard'],
      servicesWhenSignedIn,
    ])
    .filter((load) => load !== undefined)
  // One failure rejects the whole, while loads already started run on. The catch keeps that from
  // surfacing as an unhandled rejection.
  Promise.all(loads.map((load) => load())).catch(() => undefined) // the way in tries again
}

/** Signs in with an address or phone number and a password, which is all that is left to type for whoever comes back. */
export function useSignInController(closeModal: CloseModal<'cancel'>, focusPassword: () => void) {
  const form = useForm()
  const { isLoading, busy } = useBusy()
  const useremailOrPhoneNumber = ref('')
  const password = ref('')
  /** What the server says about the last attempt. */
  const message = ref<string>()

  watch([useremailOrPhoneNumber, password], () => (message.value = undefined))
  // Starts at the first change of the password only; further keystrokes don't run the loaders
  // again.
  watch(password, prepareHome, { once: true })
  void ZvLocalSettings.getLastUsedUseremail().then((lastUsed) => {
    // The stored address arrives later than the form. If somebody has begun to type by then,
    // neither the text nor the focus is touched.
    if (!lastUsed || useremailOrPhoneNumber.value) return
    useremailOrPhoneNumber.value = lastUsed
    focusPassword()
  })

  const signInWithEmail = () =>
    busy(async () => {
      message.value = undefined
      try {
        // Awaiting both calls inside the try brings their rejections to explainSignIn. If
        // submitAddress answers with a falsy value, nothing is sent.
        if (await submitAddress(form, useremailOrPhoneNumber)) await send()
      } catch (error) {
        message.value = explainSignIn(error)
      }
    })

  async function send() {
    // Taken once, so that typing during the request can't change which identifier is remembered
    // afterwards.
    const identifier = useremailOrPhoneNumber.value
    const phone = await ZvPhoneNumberService.getFormattedPhoneNumberE164(identifier)
    // Either the identifier or the phone number is passed. If the formatter gives +491713920002,
    // the first argument is undefined and the second that number; if it gives nothing, the
    // identifier goes in as typed.
    const { headers } = await AuthDataService.signIn(phone ? undefined : identifier, phone, password.value, true)
    if (!UserService.signedIn()) {
      if (headers['x-auth-token']) return // would rather leave there what somebody else has written
      zvRemoteLogger.error('SignInController: Missing token in header!')
      return NotificationFactory.unexpectedError()
    }
    // Reached only with a session, so a failed attempt doesn't replace the remembered address. It
    // is kept as typed, not in its E.164 form.
    void ZvLocalSettings.setLastUsedUseremail(identifier)
    // The dialog stays until home has been entered. If that rejects, it is still open to show the
    // message.
    await NavigationService.enterHome()
    closeModal()
  }

  function openForgotpasswordModal() {
    closeModal('cancel')
    const parameters = { currentEnteredUseremail: useremailOrPhoneNumber.value }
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
