import { computed, ref, watch } from 'vue'
import { pickPortrait } from '@/document/upload/pickPortrait'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { AppSystemService } from '@/tenant/AppSystemService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'
import { openDialog } from '@/ui/modal/openDialog'
import { useEditor } from '@/ui/modal/useEditor'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvEmailService } from '@/ui/utilities/ZvEmailService'
import * as ZvPhoneNumberService from '@/ui/utilities/ZvPhoneNumberService'
import { canRegister } from '@/user/data/smallProfile'
import type { UserWrapper } from '@/user/data/User'
import { useAddressCheck } from '@/user/data/useAddressCheck'
import { UserCacheService } from '@/user/data/UserCacheService'
import { keptProfiles } from './keptProfiles'
import { profileOf, saveProfile, type ProfileForm } from './profileForm'

const { getFormattedPhoneNumber, isValidMobilePhoneNumber } = ZvPhoneNumberService

/** Edits the profile of a user who has just been loaded. */
export function useEditProfileController(wrapper: UserWrapper, closeModal: CloseModal) {
  const userId = wrapper.user.id
  const before = profileOf(wrapper)
  const wasInvited = wrapper.smallProfile.isInvited
  /** The field whose value the server has found to be somebody else's. */
  const takenFieldId = ref<number>()
  const editor = useEditor<ProfileForm, true>({
    name: 'EditProfileController',
    record: before,
    save,
    closeModal() {
      closeModal()
      // A new address ends the invitation that went to the old one.
      if (wasInvited && !wrapper.smallProfile.isInvited && canRegister(wrapper.smallProfile))
        void openDialog(ZvModalService.showInviteeSignUpInstructions({ userWrapper: wrapper }))
    },
    keep: {
      name: keptProfiles.nameOf(userId),
      fields: ['firstname', 'lastname', 'email', 'phone', 'values', 'isListed'],
    },
  })
  const profile = editor.copy

  const emailCheck = useAddressCheck(userId, UserCacheService.findUserByEmailAddress)
  const phoneCheck = useAddressCheck(userId, UserCacheService.findUserByMobilePhoneNumber)
  watch(
    () => profile.email,
    (email = '') => emailCheck.check(email !== before.email && ZvEmailService.isValidEmailAddress(email) && email),
    { flush: 'sync', immediate: true },
  )
  watch(
    () => getFormattedPhoneNumber(profile.phone),
    (phone) => phoneCheck.check(phone !== before.phone && isValidMobilePhoneNumber(phone) && phone),
    { flush: 'sync', immediate: true },
  )

  /** Saves the profile, unless an address is somebody else's. */
  async function submit() {
    const areFree = await Promise.all([emailCheck.isFree(), phoneCheck.isFree()])
    if (areFree.every(Boolean)) await editor.save()
  }

  /** After a failure, of which the user has been told, the form stays as it is. */
  async function save(copy: ProfileForm): Promise<true | undefined> {
    takenFieldId.value = undefined
    try {
      await saveProfile(wrapper, copy, before)
      return true
    } catch (error) {
      const fieldId = ServerErrorService.conflict(error) && ServerErrorService.getDetailValue(error, 'customFieldId')
      if (fieldId) takenFieldId.value = Number(fieldId)
      return undefined
    }
  }

  async function changePicture(event: Event) {
    profile.picked = (await pickPortrait(event, editor.photoPlace())) ?? profile.picked
  }

  /** Follows a choice of options: some bring an entry in the directory. */
  function customFieldChanged(change: { valueAsArray?: Id[]; fieldConfig: UserProfileCustomField }) {
    const chosen = change.fieldConfig.multiSelectAttributes?.filter(({ multiSelectAttributeId }) =>
      change.valueAsArray?.includes(multiSelectAttributeId),
    )
    if (chosen?.some((option) => option.executeFunctionEnableFlagCanBeFoundByAllUsers)) profile.isListed = true
  }

  const { userChangeNameProtection, userNotSearchable } = TenantConfigurationService.getTenantProperties()
  const isAdmin = UserService.hasRoleAdmin()
  const isOwn = userId === UserService.getUserId()
  return {
    editor: { save: submit, cancel: editor.cancel },
    profile,
    before,
    isOwn,
    takenFieldId,
    emailState: emailCheck.state,
    phoneState: phoneCheck.state,
    // Also while an address is looked up: the saving waits for that, and a press on "Save" starts it by leaving the field.
    canSave: computed(() => [emailCheck.state, phoneCheck.state].every(({ outcome }) => outcome === 'free')),
    mayEditNames: AppSystemService.isProtectedButAllowedForCurrentUser(userChangeNameProtection),
    mayEditLogin: isAdmin,
    seesLogin: isAdmin || isOwn,
    /** People look after their own profile. Whoever corrects something in another one may leave the rest as it was. */
    mayLeave: (value = '', old = '') => !isOwn && value === old,
    showsListing: userNotSearchable || !before.isListed,
    changePicture,
    customFieldChanged,
  }
}
