/*
 * Turns the profiles of the people a viewer can find into map entries. The first enabled field for
 * coordinates gives the place, and the map's own field gives the type. Without such a field, or
 * without a directory for the viewer, the list is empty.
 */
import type { MapEntry, MapView } from '@/place/data/Map'
import type { User } from '@/user/data/User'
import { holdsOption, mayUse } from '../frame/rights'
import type { Tenant } from '../frame/tenant'
import { fieldsOf } from '../user/profile'
import { hasDirectory } from '../user/findable'
import { directoryOf, placeFrom } from '../user/userSearch'
import { displayName, slotOf, userFor } from '../user/users'

/** Where the people are whom a user finds, by what their profiles say to this user now. */
export function userLocations(tenant: Tenant, viewer: User, { id, types, customFieldId }: MapView): MapEntry[] {
  const field = fieldsOf(tenant).find(({ type, enabled }) => type === 'longitude-latitude' && enabled)
  if (!field || !hasDirectory(tenant, viewer)) return []
  // A field gives its colours also while it is switched off.
  const colouring = fieldsOf(tenant).find((each) => String(each.customFieldId) === customFieldId)
  // Who may not read the field still gets the people, but without a type.
  const coloured = colouring && mayUse(colouring.readProtection, viewer) ? types : []
  // With several matching options, the first type in the map's order wins.
  const typeOf = (user: User) =>
    coloured.find(
      ({ multiSelectAttributeId: option }) => option && holdsOption(user, slotOf(Number(customFieldId)), [option]),
    )
  return directoryOf(tenant, viewer).flatMap((user) => {
    const seen = userFor(tenant, viewer, user)
    const place = user.enabled && placeFrom(seen[slotOf(field.customFieldId)])
    // The sum is NaN as soon as one of the two is.
    if (!place || Number.isNaN(place.latitude + place.longitude)) return []
    const { latitude, longitude, displayName: address } = place
    const info = { title: displayName(user.firstname, user.lastname) || user.alias || '', address, latitude, longitude }
    const infos = { de: info, en: info }
    // Map m2 and user u4 give 'm2u4', the same in each answer.
    return [{ entryId: `${id}${user.id}`, typeId: typeOf(user)?.typeId, userId: user.id, automatic: true, infos }]
  })
}
