/** The options of a field that is being edited: a list in their order, which is changed in place. */
import type { Id } from '@/shell/records'
import type { MultiSelectAttribute, UserProfileCustomField } from '@/tenant/TenantProperties'

/** An option has an id of its own once its field was saved. */
export const idOf = (option: MultiSelectAttribute) => option.tempIdUntilEntityWasSaved ?? option.multiSelectAttributeId

export const byPosition = (options: MultiSelectAttribute[] = []) => options.toSorted((a, b) => a.position - b.position)

/** Puts a new option last, whatever gaps there are between the positions. */
export function add(options: MultiSelectAttribute[], option: MultiSelectAttribute) {
  const position = Math.max(0, ...options.map((other) => other.position)) + 1
  options.push({ ...option, position, tempIdUntilEntityWasSaved: `temp_${Date.now()}` })
}

/** Puts another one, or none, in the place of an option. */
export function replace(options: MultiSelectAttribute[], option: MultiSelectAttribute, ...by: MultiSelectAttribute[]) {
  const at = options.findIndex((other) => idOf(other) === idOf(option))
  if (at >= 0) options.splice(at, 1, ...by)
}

/** Numbers the options as they stand in the list. */
export const number = (options: MultiSelectAttribute[]) =>
  options.forEach((option, index) => (option.position = index + 1))

/** Takes out of a rule what it asks of fields and options that were deleted: nobody could see it, or take it back. */
export function dropDeleted(
  rule: Record<string, Id[]>,
  fields: UserProfileCustomField[],
  keyOf: (id: number) => string,
) {
  for (const [key, chosen] of Object.entries(rule)) {
    const options = fields.find(({ customFieldId }) => keyOf(customFieldId) === key)?.multiSelectAttributes ?? []
    const left = chosen.filter((id) => options.some((option) => option.multiSelectAttributeId === id))
    if (left.length === chosen.length) continue
    if (left.length) rule[key] = left
    else delete rule[key]
  }
}
