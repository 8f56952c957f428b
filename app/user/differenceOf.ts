import { AppSystemService } from '@/tenant/AppSystemService'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'
import { chosenOptions, isVisible, keyOf, valuesOf } from './custom-fields/customFields'
import type { SmallProfile, User } from './data/User'
import { UserCacheService } from './data/UserCacheService'

/** Sites and functions tell more than numbers do; addresses are for those who look at a profile. */
const TYPES: UserProfileCustomField['type'][] = ['multi-select', 'text']

function textsOf(user: User) {
  const values = valuesOf(user)
  const textOf = (field: UserProfileCustomField) => {
    const value = isVisible(field, values) ? values[keyOf(field)] : undefined
    if (field.type !== 'multi-select') return value ?? ''
    return chosenOptions(field, value)
      .flatMap(({ option, text }) => (option ? text : []))
      .join(', ')
  }
  // Beside a code on paper, the second factor would let anybody register.
  const fields = AppSystemService.getUserProfileCustomFields().filter(({ multiFactorAuth }) => !multiFactorAuth)
  const texts = TYPES.flatMap((type) => fields.filter((field) => field.type === type).map(textOf))
  return [...texts, user.email ?? '']
}

/** What tells somebody from others of the same name, as far as the user may know it: "Berlin, Team lead". */
export function differenceOf(profile?: SmallProfile) {
  const namesakes = profile ? UserCacheService.withName(profile.userDisplayName) : []
  const own = namesakes.find(({ id }) => id === profile!.userId)
  if (!own || namesakes.length < 2) return undefined
  let alike = namesakes.filter((user) => user !== own).map(textsOf)
  const told = textsOf(own).filter((text, index) => {
    const before = alike.length
    alike = alike.filter((texts) => texts[index] === text)
    return text && alike.length < before
  })
  return told.join(', ') || undefined
}

/** Somebody's name where it must not be taken for another one's: "Müller, Olga · Berlin" when there are two of them. */
export const fullNameOf = (profile?: SmallProfile) =>
  [profile?.userDisplayName, differenceOf(profile)].filter(Boolean).join(' · ')
