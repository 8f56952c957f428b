/*
 * Takes a newcomer through the panels of the registration dialog. A redeemed code either goes
 * straight to finishRegistration, when its address or number exists already, or leaves an
 * invitation id behind and asks for an address. Sending the address creates a registration, tied
 * to that id if there is one, and empties the code field. What the server objects to appears
 * beside the inputs through serverErrors or, where no input fits, through showError. A code that
 * is unknown as an invitation is also tried as one for a password reset.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { useBusy } from '@/ui/blocks/useBusy'
import { useForm } from '@/ui/blocks/form'
import { ModalPresenterService, type CloseModal } from '@/ui/modal/ModalPresenterService'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { askBeforeLeaving } from '../registration/askBeforeLeaving'
import { finishRegistration } from '../registration/finishRegistration'
import { openDialog } from '@/ui/modal/openDialog'
import type { RegistrationDetails } from '../registration/records'
import { RegistrationDataService } from '../registration/RegistrationDataService'
import * as RegistrationService from '../registration/RegistrationService'
import { explainFailure } from '../registration/explainFailure'
import { replacedCode, showError } from '../registration/codeProblems'
import { noteCodeSent } from '../registration/saveNewPassword'
import { submitAddress } from '../registration/submitAddress'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { UserDataService } from '@/user/data/UserDataService'
import * as ZvPhoneNumberService from '@/ui/utilities/ZvPhoneNumberService'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { router } from '@/shell/router'

export interface RegisterParameters {
  /** The code that a link has brought. Empty for somebody who is about to type theirs. */
  optionalCode?: string
}
type Panel = 'choice' | 'code' | 'address' | 'sent'

/** Redeems an invitation code, or has a code sent to somebody who has none. */
export function useRegisterstartController({ optionalCode }: RegisterParameters, closeModal: CloseModal<'cancel'>) {
  ModalPresenterService.closeOthers(closeModal)

  const form = useForm()
  const { isLoading, busy, isGone } = useBusy()
  const { registrationWithEmailAllowed, smsSelfRegistrationEnabled } = TenantConfigurationService.getTenantProperties()
  // Replaced as a whole after a 401, never changed inside, so a shallow ref is enough.
  const secondFactor = shallowRef(RegistrationService.getTwoFactorAuthDetails())

  // The test is for undefined, not for emptiness: without optionalCode the choice appears if
  // registration by email is allowed, while a code that is passed, even an empty one, opens the
  // code panel. Somebody who returns from requesting a code therefore skips the choice.
  const panel = ref<Panel>(registrationWithEmailAllowed && optionalCode === undefined ? 'choice' : 'code')
  const code = ref(optionalCode ?? '')
  const twoFactorAuthentication = ref('')
  const useremailOrPhoneNumber = ref('')
  /** Where the message was sent, whatever has been typed since. */
  const sentTo = ref('')
  const wasSentByPhone = ref(false)
  /** What the server has against the inputs, to be shown beside them. */
  const serverErrors = ref<{ code?: string; twoFactorAuth?: string; address?: string }>({})
  // Editing one of the three inputs clears the errors of all of them, as they stem from the same
  // attempt.
  watch([code, twoFactorAuthentication, useremailOrPhoneNumber], () => (serverErrors.value = {}))

  /** An invitation that knows no address: the one that is given next belongs to it. */
  const registrationId = ref<string>()
  const takesAnyAddress = ref(false)
  // The invitation code that led to the address panel, in upper case. Undefined until then, so a
  // first attempt is never turned away by it.
  let lastCode: string | undefined

  /** A message with a code was sent, or an invitation waits for its address. */
  const hasBegun = () => Boolean(sentTo.value || registrationId.value)
  const cancel = askBeforeLeaving(() => closeModal('cancel'), hasBegun)

  const sendCode = () => busy(async () => (await form.submit()) && redeem())

  async function redeem() {
    // After the address was sent, another code is expected than the invitation's. Case doesn't
    // matter: "ab12" is recognised after "AB12".
    if (code.value.toUpperCase() === lastCode) return showError('registration_old_code_used')
    serverErrors.value = {}
    const value = twoFactorAuthentication.value.trim()
    // An input of nothing but spaces counts as no second factor, and the server then decides
    // whether one is needed.
    const twoFactor = value ? { customFieldId: secondFactor.value.twoFactorAuthCustomFieldId!, value } : undefined
    let details: RegistrationDetails
    try {
      details = await RegistrationService.confirmCode(code.value, twoFactor)
    } catch (error) {
      // Returning the promise of refused keeps the dialog busy until the follow-up check for a
      // reset code is over. If the dialog has gone, the error is dropped.
      return isGone() || refused(error)
    }
    if (isGone()) return undefined
    if (details.emailExists || details.mobilePhoneNumberExists)
      return void finishRegistration(
        details,
        code.value,
        'RegisterstartController, error: Close register finish profile with error: ',
      )
    // From here on the invitation waits for its address: the id makes hasBegun true, hides the
    // code form and goes along with createRegistration.
    lastCode = code.value.toUpperCase()
    registrationId.value = details.id
    takesAnyAddress.value = Boolean(details.takesAnyAddress)
    panel.value = 'address'
  }

  async function refused(error: unknown) {
    // Has to come before the test for 404, because a replaced code is answered with a 404 too and
    // would otherwise be tried as a reset code.
    const problem = replacedCode(error)
    if (problem) return showError(problem)
    if (ServerErrorService.notFound(error)) return tryAsResetCode()
    if (ServerErrorService.conflict(error)) {
      closeModal()
      showError('registration_already_completed_error')
      // Replaces the history entry, so that going back doesn't lead to the used link again.
      return router.replace('/')
    }
    const isUnauthorized = ServerErrorService.unauthorized(error)
    // The server has asked, so a field that is switched off counts as well now. If the only such
    // field is disabled, secondFactor is empty at the start and required from here on. Without any
    // such field the 401 falls through to the general explanation below.
    if (isUnauthorized) secondFactor.value = RegistrationService.getTwoFactorAuthDetails(true)
    if (isUnauthorized && secondFactor.value.twoFactorAuthRequired) {
      panel.value = 'code' // somebody who was invited with a second factor has had the code sent again
      const fieldName = secondFactor.value.twoFactorAuthPlaceholder
      // Tells a wrong value from a missing one: the server answers both with a 401.
      serverErrors.value.twoFactorAuth = twoFactorAuthentication.value.trim()
        ? t('register.error.code.two-factor-auth-not-valid', { fieldName })
        : t('common.error.required')
    } else serverErrors.value.code = explainFailure(error, 'RegisterstartController: Unexpected error confirming code')
  }

  /** People also type the code of a password reset here. */
  async function tryAsResetCode() {
    // Any failure of this check counts as "not a reset code", and the user then reads that the
    // code is wrong.
    const confirmationId = await UserDataService.checkNewPasswordCode(code.value).catch(() => undefined)
    if (isGone()) return
    if (confirmationId) {
      const parameters = { confirmationId }
      void openDialog(ZvModalService.showForgotpasswordFinish(parameters))
    } else if (panel.value === 'code') serverErrors.value.code = t('register.error.code.code_not_valid')
    else showError('registration_code_wrong')
  }

  const signUpUsingEmailOrPhoneNumber = () => busy(register)

  async function register() {
    serverErrors.value = {}
    try {
      if (!(await submitAddress(form, useremailOrPhoneNumber))) return
      const address = useremailOrPhoneNumber.value
      const phone = await ZvPhoneNumberService.getFormattedPhoneNumberE164(address)
      const username = phone ? undefined : address
      const language = ZvLanguageService.getLanguage()
      // registrationId is undefined for somebody without an invitation; otherwise it ties the
      // address to the one redeemed before.
      await RegistrationDataService.createRegistration(username, phone, language, registrationId.value)
      noteCodeSent(username, phone)
      sentTo.value = address
      wasSentByPhone.value = Boolean(phone)
      // The field may still hold the invitation code, which redeem would turn away as lastCode.
      code.value = ''
      panel.value = 'sent'
    } catch (error) {
      // The organisation can have changed whom it lets in: the field itself says so then.
      if (ServerErrorService.badRequest(error)) {
        // If the refresh fails, the checks below go on with the record at hand.
        await TenantConfigurationService.refreshTenantProperties().catch(() => undefined) // has been logged
        if (!(await form.submit())) return
        // Covers what the form let pass although the refreshed record rules it out. Undefined
        // means that the address isn't the reason, and the general text below applies.
        serverErrors.value.address = closedWay()
        if (serverErrors.value.address) return
      }
      // Uses the setting from the dialog's start. With phone numbers allowed, a 409 gives
      // "register.error.email.email_or_phone_number_not_available".
      const kind = smsSelfRegistrationEnabled ? 'email_or_phone_number' : 'email'
      serverErrors.value.address = ServerErrorService.conflict(error)
        ? t(`register.error.email.${kind}_not_available`)
        : explainFailure(error, 'RegisterstartController: Error creating registration')
    }
  }

  /** Why an address isn't taken any more that the dialog has asked for. */
  function closedWay() {
    // Read again and renamed, since the outer constants of the same names keep the values from
    // before the refresh.
    const { registrationWithEmailAllowed: isOpen, smsSelfRegistrationEnabled: takesPhones } =
      TenantConfigurationService.getTenantProperties()
    // An invitation stays valid when open registration ends, so only somebody without one is
    // turned away here.
    if (!isOpen && !registrationId.value) return t('register.error.only_with_invitation')
    const isPhone = Boolean(ZvPhoneNumberService.getFormattedPhoneNumber(useremailOrPhoneNumber.value))
    return isPhone && !takesPhones ? t('register.error.email.required') : undefined
  }

  /** Whoever comes back finds the code again, and isn't asked for consent once more. */
  function openRequestCodeModal() {
    closeModal()
    const registration = { optionalCode: code.value }
    const dialog = ZvModalService.showRequestCode({ registration })
    void openDialog(dialog, 'RegisterstartController, error: Close request code modal with error')
  }

  return reactive({
    form,
    panel,
    code,
    twoFactorAuthentication,
    secondFactor,
    useremailOrPhoneNumber,
    takesAnyAddress,
    isLoading,
    sentTo,
    wasSentByPhone,
    serverErrors,
    registrationWithEmailAllowed,
    smsSelfRegistrationEnabled,
    hasCodeForm: computed(() => !registrationId.value),
    sendCode,
    signUpUsingEmailOrPhoneNumber,
    openRequestCodeModal,
    cancel,
  })
}
