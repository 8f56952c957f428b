/*
 * Lets somebody with a confirmed registration complete names, custom fields and a picture, then
 * leads on to choosing a password. The inputs edit reactive copies of the registration details.
 * updateProfile submits the form, saves the entry and only then uploads the picture, so a refused
 * profile uploads nothing. A value that is already taken keeps the dialog open with its field
 * marked, while a problem with the code itself closes it.
 */
import { nextTick, reactive, ref } from 'vue'
import { useBusy } from '@/ui/blocks/useBusy'
import { useForm } from '@/ui/blocks/form'
import { toCustomValues, valuesOf } from '@/user/custom-fields/customFields'
import { DefaultImageService } from '@/document/image/DefaultImageService'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { openDialog } from '@/ui/modal/openDialog'
import { askBeforeLeaving } from '../registration/askBeforeLeaving'
import type { RegistrationDetails } from '../registration/records'
import { RegistrationDataService } from '../registration/RegistrationDataService'
import { explainFailure } from '../registration/explainFailure'
import { refusedCode, showError } from '../registration/codeProblems'
import { AppSystemService } from '@/tenant/AppSystemService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { pictureOf, type DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { pickPortrait } from '@/document/upload/pickPortrait'
import { UploadService } from '@/document/upload/UploadService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { BASE_CONFIG } from '@/shell/config'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'

export interface RegisterFinishProfileParameters {
  registrationDetails?: RegistrationDetails
}

const { getDefaultImageForProfile } = DefaultImageService

/** Completes the profile of somebody whose code was right. */
export function useRegisterFinishProfileController(
  { registrationDetails }: RegisterFinishProfileParameters,
  closeModal: CloseModal,
) {
  const { simpleAvatarImageEnabled, userChangeNameProtection } = TenantConfigurationService.getTenantProperties()
  const form = useForm()
  const { isLoading, busy } = useBusy()
  // A shallow copy: typing a name doesn't change the object that was passed in. Without details it
  // is an empty object, so the rest of the setup can still run although the dialog is being
  // closed.
  const userEntry = reactive({ ...registrationDetails } as RegistrationDetails)
  const userCustomFields = reactive(valuesOf(userEntry))
  const uniqueValueAlreadyExistsCustomFieldId = ref<number>()

  // Evaluated once, before anybody types, so a field can't lock itself while it is being filled
  // in. With protected names, a given firstname and an empty lastname, the result is firstname
  // locked and lastname open.
  const mayEditNames = AppSystemService.isProtectedButAllowedForCurrentUser(userChangeNameProtection)
  /** A name that the organisation hasn't given must be open to the only person who can give it. */
  const isNameLocked = {
    firstname: !mayEditNames && Boolean(userEntry.firstname),
    lastname: !mayEditNames && Boolean(userEntry.lastname),
  }

  const imageUrl = ref(getDefaultImageForProfile(simpleAvatarImageEnabled))
  // Stays undefined as long as the picture shown is one of the default images.
  const picked = ref<DocumentForUploadResult>()

  if (!registrationDetails) {
    zvRemoteLogger.error(
      'RegisterFinishProfileController: Error, no code from server received and no registration code entered',
    )
    showError('no_code_in_link_error')
    closeModal()
  }

  async function uploadImage(event: Event) {
    const result = await pickPortrait(event)
    // Without a result the picture shown before stays.
    if (!result) return
    picked.value = result
    imageUrl.value = pictureOf(result)
  }

  function shuffleAvatarImage() {
    const before = imageUrl.value
    // The upload gets picked together with imageUrl, so a portrait chosen earlier must not outlive
    // its preview.
    picked.value = undefined
    // Draws until the image differs from the one shown. With a single avatar image the same one
    // could come back for ever, so the second condition ends the loop after one draw.
    do imageUrl.value = getDefaultImageForProfile()
    while (imageUrl.value === before && BASE_CONFIG.settings.numberOfAvatarImages > 1)
  }

  // Each step runs only if the one before gave a truthy result: an invalid form isn't saved, and a
  // failed save doesn't reach the picture or the password.
  const updateProfile = () => busy(async () => (await form.submit()) && (await save()) && goOn())

  async function save() {
    uniqueValueAlreadyExistsCustomFieldId.value = undefined
    // Derived anew at each save, because the names can have changed since the last attempt.
    userEntry.alias = UserCacheService.generateUserDisplayName(userEntry.firstname, userEntry.lastname)
    try {
      // The custom values are spread last, so they win over entries of the same name that came
      // with the registration.
      const details = { ...userEntry, ...toCustomValues(userCustomFields) }
      const update = () => RegistrationDataService.updateRegistration(userEntry.id, details)
      await withSpinner(update, t('common.notification.save_progress'))
      return true
    } catch (error) {
      await refused(error)
      return false
    }
  }

  // Sorts a failed save into three cases: no known code problem, where the dialog stays with
  // everything typed; a problem with the code, which ends the dialog; and a value that somebody
  // else has, which can be corrected on the spot.
  async function refused(error: unknown) {
    const problem = refusedCode(error)
    if (!problem) return void explainFailure(error, 'RegisterFinishProfileController: Error updating registration')
    // A missing detail becomes NaN or 0, both falsy, and so counts as a problem with the code. A
    // detail of "12" gives 12 and later the field "inputUserCustomField12".
    const fieldId = Number(ServerErrorService.getDetailValue(error, 'customFieldId'))
    if (!fieldId) {
      showError(problem)
      return closeModal()
    }
    uniqueValueAlreadyExistsCustomFieldId.value = fieldId
    // Vue renders the marked field first, then the focus is set. A field that isn't on screen is
    // passed over by the optional chaining.
    await nextTick()
    form.fields.get(`inputUserCustomField${fieldId}`)?.element()?.querySelector('input')?.focus()
  }

  /** A picture that can't be saved is no reason to stay outside: it can be changed later. */
  async function goOn() {
    const { id, username } = userEntry
    const url = RegistrationDataService.imageUploadUrl(id)
    try {
      const upload = () => UploadService.uploadPortrait(url, imageUrl.value, picked.value)
      await withSpinner(upload, t('common.notification.save_progress'))
      NotificationFactory.success(t('common.notification.save_success'))
    } catch (error) {
      reportFailure(error, 'RegisterFinishProfileController: Upload image error')
    }
    // Reached after a failed upload too, as the catch above only reports. This dialog closes
    // before the next one opens.
    closeModal()
    void openDialog(
      ZvModalService.showRegisterFinishPassword({ registrationId: id, username, isAwaited: true }),
      'RegisterFinishProfileController, error: Close register finish password with error: ',
    )
  }

  const leave = askBeforeLeaving(() => closeModal())

  return {
    userEntry,
    userCustomFields,
    customFieldsConfig: AppSystemService.getUserProfileCustomFields(),
    uniqueValueAlreadyExistsCustomFieldId,
    isNameLocked,
    imageUrl,
    simpleAvatarImageEnabled,
    uploadImage,
    shuffleAvatarImage,
    updateProfile,
    // While something is being saved this does nothing but return true; otherwise the question
    // before leaving decides.
    cancel: () => isLoading.value || leave(),
  }
}
