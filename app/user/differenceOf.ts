import { AppSystemService } from '@/tenant/AppSystemService'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'
import { chosenOptions, isVisible, keyOf, valuesOf } from './custom-fields/customFields'
import type { SmallProfile, User } from './data/User'
import { UserCacheService } from './data/UserCacheService'

/** Sites and functions tell more than numbers do; addresses are for those who look at a profile. */
const TYPES: UserProfileCustomField['type'][] = ['multi-select', 'text']

function textsOf(user: User, besideCode?: boolean) {
  const values = valuesOf(user)
  const textOf = (field: UserProfileCustomField) => {
    const value = isVisible(field, values) ? values[keyOf(field)] : undefined
    if (field.type !== 'multi-select') return value ?? ''
    return chosenOptions(field, value)
      .flatMap(({ option, text }) => (option ? text : []))
      .join(', ')
  }
  const fields = AppSystemService.getUserProfileCustomFields().filter((field) => !(besideCode && field.multiFactorAuth))
  const texts = TYPES.flatMap((type) => fields.filter((field) => field.type === type).map(textOf))
  return [...texts, user.email || user.mobilePhoneNumber || '']
}

/**
 * What tells somebody from others of the same name, as far as the user may know it: "Berlin, Team lead". `besideCode`: without the
 * second factor, with which a code on paper would let anybody register.
 */
export function differenceOf(profile?: SmallProfile, besideCode?: boolean) {
  const namesakes = profile ? UserCacheService.withName(profile.userDisplayName) : []
  const own = namesakes.find(({ id }) => id === profile!.userId)
  if (!own || namesakes.length < 2) return undefined
  let alike = namesakes.filter((user) => user !== own).map((user) => textsOf(user, besideCode))
  const told = textsOf(own, besideCode).filter((text, index) => {
    const before = alike.length
    alike = alike.filter((texts) => texts[index] === text)
    return text && alike.length < before
  })
  return told.join(', ') || undefined
}

/** Somebody's name where it must not be taken for another one's: "Müller, Olga · Berlin" when there are two of them. */
export const fullNameOf = (profile?: SmallProfile, besideCode?: boolean) =>
  [profile?.userDisplayName, differenceOf(profile, besideCode)].filter(Boolean).join(' · ')
