import type { TextKey } from '@/shell/languages/texts'
import { reactive } from 'vue'
import { AppSystemService } from '@/tenant/AppSystemService'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'
import { plainSigns } from '@/ui/utilities/plainSigns'
import { splitIds, type CustomFieldValues } from '../custom-fields/customFields'
import type { CustomValues, User, UserSearchFilter } from '../data/User'
import { toPlaceFilter } from './searchedPlace'

const INVITED = { state: 'INVITED', enabled: true } as const

/** How far somebody has come on the way into the app: the text of each choice, and what it asks for. */
export const userStates = {
  user_state_created: { label: 'common.label.user_created', filter: { ...INVITED, invitationSent: false } },
  user_state_invited: { label: 'common.label.invited', filter: { ...INVITED, invitationSent: true } },
  user_state_created_or_invited: { label: 'common.label.user_created_or_invited', filter: INVITED },
  user_state_confirmed: { label: 'common.label.registered', filter: { state: 'CONFIRMED', enabled: true } },
  user_state_deactivated: { label: 'common.label.deactivated', filter: { enabled: false } },
} satisfies Record<string, { label: TextKey; filter: UserSearchFilter }>
export type UserStateChoice = keyof typeof userStates

/** What stands in the form of the advanced search. */
export interface SearchChoices {
  state: UserStateChoice | ''
  role: NonNullable<User['role']> | ''
  firstname: string
  lastname: string
  customFields: CustomFieldValues
}

/** An empty form. */
export const newSearchChoices = () =>
  reactive<SearchChoices>({ state: '', role: '', firstname: '', lastname: '', customFields: {} })

/** Some fields only concern people who hold certain options of another field. As long as none is searched for, they may. */
export const isSearchable = ({ visibility }: UserProfileCustomField, values: CustomFieldValues) =>
  !visibility ||
  Object.entries(visibility).some(
    ([id, options]) => options.length && (!values[id] || splitIds(values[id]).some((held) => options.includes(held))),
  )

const trimmed = (value: string) => value.trim()

/** Numbers are stored as "+494012345", and typed as people read or dial them. */
const toPhoneFilter = (value: string) =>
  plainSigns(value)
    .replace('(0)', '')
    .replace(/[^+\d]/g, '')
    .replace(/^00/, '+')
    .replace(/^0/, '') || trimmed(value)

const toFilter: Partial<Record<UserProfileCustomField['type'], (value: string) => string>> = {
  'longitude-latitude': toPlaceFilter,
  tel: toPhoneFilter,
}

/** What is chosen in a field; nothing when the option was deleted meanwhile. */
export function choiceIn(
  { customFieldId, type, multiSelectAttributes }: UserProfileCustomField,
  values: CustomFieldValues,
) {
  const value = values[customFieldId]
  const isThere = multiSelectAttributes?.some((option) => option.multiSelectAttributeId === value)
  return type === 'multi-select' && !isThere ? undefined : value
}

/** What the choices ask of a user. A field that is hidden keeps its value in the form, but asks for nothing. */
export function filterOf({ state, role, firstname, lastname, customFields }: SearchChoices): UserSearchFilter {
  const names = { firstname: firstname.trim(), lastname: lastname.trim() }
  const filter: UserSearchFilter = { ...(state && userStates[state].filter), role, ...names }
  for (const field of AppSystemService.getUserProfileCustomFields()) {
    const value = isSearchable(field, customFields) && choiceIn(field, customFields)
    if (!value) continue
    filter[`custom${field.customFieldId}` as keyof CustomValues] = (toFilter[field.type] ?? trimmed)(value)
  }
  return filter
}
