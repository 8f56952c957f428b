import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { Multilingual } from '@/shell/records'
import { AppSystemService } from '@/tenant/AppSystemService'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'
import type { CustomValues } from '../data/User'

/** A user's values by the fields' ids, as a form edits them. Hand in a reactive object: the fields write into it. */
export type CustomFieldValues = Record<number | string, string | undefined>

const { isProtectedButAllowedForCurrentUser } = AppSystemService

const ids = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10] as const

/** The values of a user or registration, for a form. */
export const valuesOf = (record: CustomValues): CustomFieldValues =>
  Object.fromEntries(ids.map((id) => [id, record[`custom${id}`]]))

/** The values of a form as the server takes them. A blank at an end would make another value of a unique one. */
export const toCustomValues = (values: CustomFieldValues): CustomValues =>
  Object.fromEntries(ids.map((id) => [`custom${id}`, values[id]?.trim()]))

/** The ids in a multi-select value. */
export const splitIds = (value: string | undefined) => (value ? value.split(',') : [])

export function nameOf(names: Multilingual) {
  return names[ZvLanguageService.getLanguage()] || names[ZvLanguageService.getFallbackLanguage()] || ''
}

/** The options in a multi-select value, in their order; ids without an option, which may have been deleted, come first. */
export function chosenOptions({ multiSelectAttributes = [] }: UserProfileCustomField, value: string | undefined) {
  const optionOf = (id: string) => multiSelectAttributes.find((option) => option.multiSelectAttributeId === id)
  return splitIds(value)
    .map((id) => ({ id, option: optionOf(id) }))
    .map(({ id, option }) => ({ id, option, text: option ? nameOf(option.names) : `Unknown value '${id}'` }))
    .toSorted((a, b) => (a.option?.position ?? -Infinity) - (b.option?.position ?? -Infinity) || 0)
}

/** Some fields only concern people who hold certain options of another field. */
export function isVisible(field: UserProfileCustomField, values: CustomFieldValues) {
  if (!field.enabled || !isProtectedButAllowedForCurrentUser(field.readProtection)) return false
  if (!field.visibility) return true
  return Object.entries(field.visibility).some(([id, options]) =>
    splitIds(values[id]).some((held) => options.includes(held)),
  )
}

export const isWritable = (field: UserProfileCustomField) => isProtectedButAllowedForCurrentUser(field.writeProtection)

/** Whoever may not write a field can't be asked to fill it. The second factor must be known in any case. */
export const isRequired = (field: UserProfileCustomField, ignoreRequiredConfig = false) =>
  field.mandatory && isWritable(field) && (!ignoreRequiredConfig || field.multiFactorAuth)
