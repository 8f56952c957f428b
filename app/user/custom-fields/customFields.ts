import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { Iso, Multilingual } from '@/shell/records'
import { AppSystemService } from '@/tenant/AppSystemService'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'
import type { CustomValues } from '../data/User'

/** A user's values by the keys of their fields, as a form edits them. Hand in a reactive object: the fields write into it. */
export type CustomFieldValues = Record<number | string, string | undefined>

const { isProtectedButAllowedForCurrentUser } = AppSystemService

const slotOf = ({ customFieldId }: UserProfileCustomField) => `custom${customFieldId}` as keyof CustomValues

/**
 * By what a form knows a field's value: the number, and the date of a field that can have got it from a deleted one. What was
 * typed for that one, in a form that is still open or was kept, is no value of this one's.
 */
export const keyOf = ({ customFieldId, createdAt }: UserProfileCustomField) =>
  Date.parse(createdAt ?? '') > 0 ? `${customFieldId} ${createdAt}` : customFieldId

/** The values of a user or registration, for a form. */
export const valuesOf = (record: CustomValues): CustomFieldValues =>
  Object.fromEntries(
    AppSystemService.getUserProfileCustomFields().map((field) => [keyOf(field), record[slotOf(field)]]),
  )

/**
 * The values of a form as the server takes them. A blank at an end would make another value of a unique one. The dates tell
 * which fields are meant.
 */
export function toCustomValues(
  values: CustomFieldValues,
): CustomValues & { fieldsCreatedAt: Record<string, Iso | undefined> } {
  const fields = AppSystemService.getUserProfileCustomFields()
  const fieldsCreatedAt = Object.fromEntries(fields.map(({ customFieldId, createdAt }) => [customFieldId, createdAt]))
  return {
    ...Object.fromEntries(fields.map((field) => [slotOf(field), values[keyOf(field)]?.trim()])),
    fieldsCreatedAt,
  }
}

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
  const { visibility } = field
  return Object.entries(values).some(([key, value]) =>
    splitIds(value).some((held) => visibility[Number.parseInt(key, 10)]?.includes(held)),
  )
}

export const isWritable = (field: UserProfileCustomField) => isProtectedButAllowedForCurrentUser(field.writeProtection)

/** Whoever may not write a field can't be asked to fill it. The second factor must be known in any case. */
export const isRequired = (field: UserProfileCustomField, ignoreRequiredConfig = false) =>
  field.mandatory && isWritable(field) && (!ignoreRequiredConfig || field.multiFactorAuth)
