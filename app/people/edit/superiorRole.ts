import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { AppSystemService } from '@/tenant/AppSystemService'
import { keyOf, splitIds, type CustomFieldValues } from '@/user/custom-fields/customFields'
import { UserDataService } from '@/user/data/UserDataService'

/**
 * Some organisations tie the role of a superior to options of the profile. Tells what these say about somebody: nothing when
 * there are no such options, when none was chosen or taken back, or when the viewer can't see all that count.
 */
function isSuperiorByProfile(values: CustomFieldValues, before: CustomFieldValues): boolean | undefined {
  const fields = AppSystemService.getUserProfileCustomFields()
    .map((field) => ({
      isSeen: AppSystemService.isProtectedButAllowedForCurrentUser(field.readProtection),
      isChanged: values[keyOf(field)] !== before[keyOf(field)],
      held: splitIds(values[keyOf(field)]),
      options: (field.multiSelectAttributes ?? []).filter((option) => option.executeFunctionSetRoleSuperior),
    }))
    .filter(({ options }) => options.length)
  if (!fields.some(({ isChanged }) => isChanged)) return undefined
  if (fields.some(({ held, options }) => options.some((option) => held.includes(option.multiSelectAttributeId))))
    return true
  return fields.length && fields.every(({ isSeen }) => isSeen) ? false : undefined
}

/** Gives the role that the chosen options bring, and takes it when none of them is left. */
export async function followSuperiorRole(
  userId: Id,
  isSuperior: boolean,
  values: CustomFieldValues,
  before: CustomFieldValues,
) {
  if (!UserService.hasRoleAdmin() && !UserService.hasRoleSuperior()) return
  const shallBe = isSuperiorByProfile(values, before)
  if (shallBe === undefined || shallBe === isSuperior) return
  await (shallBe ? UserDataService.addRoleAppSuperior : UserDataService.removeRoleAppSuperior)(userId)
}
