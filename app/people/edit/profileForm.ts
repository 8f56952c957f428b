import { pictureOf, type DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { UploadService } from '@/document/upload/UploadService'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPhoneNumberService } from '@/ui/utilities/ZvPhoneNumberService'
import { toCustomValues, valuesOf } from '@/user/custom-fields/customFields'
import type { UserWrapper } from '@/user/data/User'
import { UserCacheService } from '@/user/data/UserCacheService'
import { followSuperiorRole } from './superiorRole'

/** What the form edits. An address that the viewer doesn't get to see is absent, and then stays as it is. */
export const profileOf = ({ user, smallProfile }: UserWrapper) => ({
  firstname: user.firstname ?? '',
  lastname: user.lastname ?? '',
  email: smallProfile.userEmailAddressIsKnown ? user.email : undefined,
  phone: smallProfile.userPhoneNumberIsKnown
    ? ZvPhoneNumberService.getFormattedPhoneNumber(user.mobilePhoneNumber)
    : undefined,
  values: valuesOf(user),
  isListed: !user.notSearchable,
  /** A new picture, shown here only until it is sent. */
  picture: '',
})
export type ProfileForm = ReturnType<typeof profileOf>

/** Saves everything, the new picture last. When it fails, the user has been told. */
export async function saveProfile({ user }: UserWrapper, form: ProfileForm, picked?: DocumentForUploadResult) {
  const { firstname, lastname, email, phone, values, isListed } = form
  try {
    await followSuperiorRole(user.id, user.superior, values)
  } catch (error) {
    reportFailure(error, 'EditProfileController: Error changing the role', {
      tell: [
        'editprofile.notification.body.update_profile_error',
        'editprofile.notification.title.update_profile_error',
      ],
    })
    throw error
  }
  await UserCacheService.updateUserProfile(user.id, {
    ...toCustomValues(values),
    username: email,
    mobilePhoneNumber: phone,
    alias: UserCacheService.generateUserDisplayName(firstname, lastname),
    firstname,
    lastname,
    searchable: isListed,
  })
  if (picked) await withSpinner(() => sendPicture(user.id, picked), t('common.notification.save_progress'))
}

async function sendPicture(userId: Id, picked: DocumentForUploadResult) {
  await UploadService.uploadImage(ImageUrlService.profileUpload(userId), pictureOf(picked), picked)
  await UserCacheService.reloadUser(userId).catch(() => undefined) // the next refresh brings it
}
