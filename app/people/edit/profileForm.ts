/*
 * Turns a user into the fields of the edit form, and writes an edited form back. The state from
 * before the editing is the common base: what differs from it was changed here, and the rest
 * follows the user as just reloaded. saveProfile hands saveMerged the steps for this, `load`,
 * `merge` and `send`, of which the first and the last share the role of the superior. The picture
 * takes a way of its own after them.
 */
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { AppSystemService } from '@/tenant/AppSystemService'
import { mergeRecords } from '@/tenant/mergeChanges'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { noticeKeys } from '@/shell/languages/popupTexts'
import { reporting } from '@/ui/modal/reportFailure'
import { saveMerged } from '@/ui/modal/saveMerged'
import * as ZvPhoneNumberService from '@/ui/utilities/ZvPhoneNumberService'
import { keyOf, splitIds, toCustomValues, valuesOf } from '@/user/custom-fields/customFields'
import type { UserWrapper } from '@/user/data/User'
import { isListed } from '@/user/data/isListed'
import { UserCacheService } from '@/user/data/UserCacheService'
import { sendPicture } from './sendPicture'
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
  isListed: isListed(user, TenantConfigurationService.getTenantProperties()),
  /** A new picture, which is sent with the form. */
  picked: undefined as DocumentForUploadResult | undefined,
  lastModified: user.lastModified,
})
export type ProfileForm = ReturnType<typeof profileOf>

/**
 * Lays over `now` the entries of the form that are no longer identical to those of `before`. With
 * before {a: 1, b: 2}, form {a: 1, b: 3} and now {a: 5, b: 2} the result is {a: 5, b: 3}. Objects
 * are compared by identity, so a copied one counts as changed even with equal contents.
 */
const changesOn = <T extends object>(now: T, form: T, before: T): T => ({
  ...now,
  ...Object.fromEntries(Object.entries(form).filter(([name, value]) => value !== before[name as keyof T])),
})

/** The form with what others have changed meanwhile, except where it was changed here too. Of options both hold. */
function merge(before: ProfileForm, form: ProfileForm, now: ProfileForm): ProfileForm {
  const values = changesOn(now.values, form.values, before.values)
  for (const field of AppSystemService.getUserProfileCustomFields()) {
    const key = keyOf(field)
    // Other types hold one value, and an untouched field has its current one: changesOn has
    // settled both.
    if (field.type !== 'multi-select' || form.values[key] === before.values[key]) continue
    const optionsIn = ({ values }: ProfileForm) => ({ ids: splitIds(values[key]) })
    // Options are joined one by one. From '2' before, '2,21' in the form and '2,12' on the server
    // comes '2,12,21'.
    values[key] = mergeRecords(optionsIn(before), optionsIn(form), optionsIn(now)).ids.join(',')
  }
  // `values` has to come last. changesOn would take the whole object from the form as soon as it
  // is another one, and lose what others have changed in it.
  return { ...changesOn(now, form, before), values }
}

const orTell = <T>(work: Promise<T>) =>
  reporting(work, 'EditProfileController: Error loading the profile or changing the role', {
    tell: noticeKeys('editprofile.notification', 'update_profile_error'),
  })

/** Saves everything that differs from `before`, the new picture last. When it fails, the user has been told. */
export async function saveProfile(wrapper: UserWrapper, form: ProfileForm, before = profileOf(wrapper)) {
  const { id } = wrapper.user
  // The role is no part of the form. `load` renews it here, so that `send` compares the chosen
  // options with the role as it is then, not as it was when the form opened.
  let isSuperior = wrapper.user.superior
  await saveMerged<ProfileForm, void>({
    before,
    edited: form,
    isReplacing: false,
    async load() {
      const now = await orTell(UserCacheService.reloadUser(id))
      isSuperior = now.user.superior
      return profileOf(now)
    },
    merge,
    async send(profile) {
      // Gets the merged values, so an option that somebody else has added meanwhile counts as
      // well.
      await orTell(followSuperiorRole(id, isSuperior, profile.values, before.values))
      // Trimmed before the alias is made, so that blanks get neither into the names nor into the
      // display name.
      const [firstname, lastname] = [profile.firstname.trim(), profile.lastname.trim()]
      await UserCacheService.updateUserProfile(id, {
        ...toCustomValues(profile.values),
        username: profile.email,
        mobilePhoneNumber: profile.phone,
        alias: UserCacheService.generateUserDisplayName(firstname, lastname),
        firstname,
        lastname,
        searchable: profile.isListed,
        lastModified: profile.lastModified,
      })
    },
  })
  // Reached only when the fields were saved without an error. It is taken from `form`, since
  // `send` doesn't pass it on.
  if (form.picked) await sendPicture(id, form.picked)
}
