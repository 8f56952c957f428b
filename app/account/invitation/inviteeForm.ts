/*
 * Turns what an inviter fills in about a new person into the entry that registration takes. A form
 * starts out empty, its contact text alone decides whether it counts as an e-mail address or a
 * phone number, and the final conversion puts it into the matching fields. Nothing is remembered
 * here: tenant settings, custom fields and roles are read anew when they are needed.
 */
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { AppSystemService } from '@/tenant/AppSystemService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ZvEmailService } from '@/ui/utilities/ZvEmailService'
import { givenText } from '@/ui/utilities/visibleText'
import * as ZvPhoneNumberService from '@/ui/utilities/ZvPhoneNumberService'
import { keyOf, splitIds, toCustomValues, valuesOf, type CustomFieldValues } from '@/user/custom-fields/customFields'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { InviteeEntry } from '../registration/records'

export const emptyForm = () => ({
  /** An e-mail address or, where the organisation allows it, a mobile number. */
  contact: '',
  firstname: '',
  lastname: '',
  values: valuesOf({}),
})
export type InviteeForm = ReturnType<typeof emptyForm> & { cmId?: string }

export const isPhoneAllowed = () => Boolean(TenantConfigurationService.getTenantProperties().smsInvitationEnabled)

/** What somebody can sign in with; nothing while the text is neither. */
export function kindOf(contact: string) {
  if (ZvEmailService.isValidEmailAddress(contact)) return 'email'
  // A valid number gives undefined, too, while `smsInvitationEnabled` is off. `entryOf` doesn't
  // refuse such a contact: username, email and mobilePhoneNumber then all stay undefined.
  return isPhoneAllowed() && ZvPhoneNumberService.isValidMobilePhoneNumber(contact) ? 'phone' : undefined
}

/**
 * Both are flags on the options of multi-select fields, so `isChosen` can read either one as
 * `option[effect]`.
 */
type Effect = 'executeFunctionSetRoleSuperior' | 'executeFunctionEnableFlagCanBeFoundByAllUsers'

/** Whether an option is chosen that has this effect. All fields count, not only the one that was changed last. */
const isChosen = (effect: Effect, values: CustomFieldValues) =>
  AppSystemService.getUserProfileCustomFields().some((field) =>
    field.multiSelectAttributes?.some(
      (option) => option[effect] && splitIds(values[keyOf(field)]).includes(option.multiSelectAttributeId),
    ),
  )

/** What the server takes. */
export function entryOf({ cmId, contact, values, ...names }: InviteeForm): InviteeEntry {
  const [firstname, lastname] = [givenText(names.firstname), givenText(names.lastname)]
  const kind = kindOf(contact)
  const mayGiveRole = UserService.hasRoleAdmin() || UserService.hasRoleSuperior()
  const { userNotSearchable } = TenantConfigurationService.getTenantProperties()
  // The custom values come first so that a fixed field of the same name wins over them.
  // `notSearchable` is true only when the tenant sets `userNotSearchable` and no chosen option
  // lifts it; `superior` is true or undefined, never false.
  return {
    ...toCustomValues(values),
    cmId,
    username: kind === 'email' ? contact : undefined,
    email: kind === 'email' ? contact : undefined,
    mobilePhoneNumber: kind === 'phone' ? contact : undefined,
    firstname: firstname || undefined,
    lastname,
    alias: UserCacheService.generateUserDisplayName(firstname, lastname),
    notSearchable: Boolean(userNotSearchable) && !isChosen('executeFunctionEnableFlagCanBeFoundByAllUsers', values),
    superior: (mayGiveRole && isChosen('executeFunctionSetRoleSuperior', values)) || undefined,
    language: ZvLanguageService.getLanguage(),
  }
}
