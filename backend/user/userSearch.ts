/*
 * Decides which people a user knows of, then narrows and orders such lists. The functions take and
 * return plain arrays of users, so a caller can chain them; none changes the array it is given.
 * Filters are gathered as small tests, and a user stays only if all of them pass. Profile fields
 * get a test by their type, with places compared by distance.
 */
import { finderOf, nameFinderOf, searchable, searchableNames } from '@/ui/utilities/findText'
import { normalForm } from '@/ui/utilities/normalForm'
import { isListed } from '@/user/data/isListed'
import type { User } from '@/user/data/User'
import { isRecord, textOf } from '../frame/call'
import { groupsWith, membersOf } from '../frame/membership'
import { holdsOption } from '../frame/rights'
import type { Tenant } from '../frame/tenant'
import { fieldsOf } from './profile'
import { displayName, presentUsers, seesField, slotOf, type Slot } from './users'

/** Without the comma "Berg, Zoe" stands before "Berg-Ahn, Anna". */
const sortName = (user: User) =>
  normalForm(displayName(user.firstname, user.lastname) || user.alias || '').replace(',', '')

/**
 * The getter returns a function bound to its collator, so it works when taken out like this.
 */
const { compare } = new Intl.Collator()

export function sortByName(users: User[]) {
  // Each name is normalised once here, not again at every comparison of the sort.
  const names = new Map(users.map((user) => [user, sortName(user)]))
  return users.toSorted((a, b) => compare(names.get(a)!, names.get(b)!))
}

/** The people whom a user knows of. Unlisted ones only administrators, inviters and those who share a group do. */
export function directoryOf(tenant: Tenant, me: User) {
  const users = presentUsers(tenant)
  if (me.admin) return users
  const known = new Set(groupsWith(tenant, me).flatMap((group) => [...membersOf(tenant, group)]))
  const isMine = (user: User) => user.id === me.id || (user.invitedBy === me.id && !user.notSearchable)
  return users.filter((user) => isListed(user, tenant.properties) || isMine(user) || known.has(user.id))
}

/** Finds people by the words of a text: each must be the beginning of a word of their names. */
export function findByWords(users: User[], text: string) {
  const isFound = nameFinderOf(text)
  return users.filter((user) => isFound(searchableNames(user.alias, user.firstname, user.lastname)))
}

type Test = (user: User) => boolean

/** Keeps the users that pass all filters of a query; an empty one passes everybody. */
export function filterUsers(tenant: Tenant, me: User, users: User[], query: Record<string, string>) {
  const { state, role, invitationSent, enabled } = query
  const tests: Test[] = []
  if (state) tests.push((user) => user.state === state)
  // An administrator who is also a superior counts as ADMIN only, and any other role finds nobody.
  if (role) tests.push((user) => (role === 'ADMIN' ? user.admin : role === 'SUPERIOR' && user.superior && !user.admin))
  // The query holds text, so "false" is a filter too and finds those whose value is false.
  if (invitationSent) tests.push((user) => String(user.invitationSent) === invitationSent)
  if (enabled) tests.push((user) => String(user.enabled) === enabled)
  for (const name of ['alias', 'firstname', 'lastname'] as const) {
    const isFound = finderOf(query[name] ?? '')
    if (query[name]) tests.push((user) => isFound(searchable(user[name])))
  }
  for (const field of fieldsOf(tenant)) {
    const slot = slotOf(field.customFieldId)
    const value = query[slot]
    // A filter on a field that the viewer may not see is ignored, so the result gives away nothing
    // about its values.
    if (value && seesField(me, field)) tests.push(valueTest(field.type, slot, value))
  }
  return users.filter((user) => tests.every((test) => test(user)))
}

function valueTest(type: string, slot: Slot, value: string): Test {
  if (type === 'multi-select') {
    const options = value.split(',')
    return (user) => holdsOption(user, slot, options)
  }
  if (type !== 'longitude-latitude') {
    const isFound = finderOf(value)
    return (user) => isFound(searchable(user[slot]))
  }
  // Decoded once for all users. If it can't be read, or has no distance, nobody is found:
  // comparing with NaN is false.
  const wanted = placeFrom(Buffer.from(value, 'base64url').toString())
  return (user) => {
    const place = placeFrom(user[slot])
    return Boolean(wanted && place && metresBetween(wanted, place) <= wanted.distance)
  }
}

/** The place that a profile holds, or round which somebody looks. */
export function placeFrom(text: string | undefined) {
  try {
    // A missing text becomes '', which JSON.parse rejects, so an empty profile ends in the catch
    // as well.
    const place: unknown = JSON.parse(text ?? '')
    if (!isRecord(place)) return undefined
    const [latitude, longitude] = [Number(place.latitude), Number(place.longitude)]
    return { latitude, longitude, distance: Number(place.distance), displayName: textOf(place.displayName) }
  } catch {
    return undefined
  }
}

type Point = { latitude: number; longitude: number }

/**
 * The haversine formula, in metres on a sphere. One degree of latitude apart on the same meridian
 * gives about 111,195.
 */
function metresBetween(a: Point, b: Point) {
  const radians = (degrees: number) => (degrees * Math.PI) / 180
  const [north, east] = [radians(b.latitude - a.latitude) / 2, radians(b.longitude - a.longitude) / 2]
  const part =
    Math.sin(north) ** 2 + Math.cos(radians(a.latitude)) * Math.cos(radians(b.latitude)) * Math.sin(east) ** 2
  return 2 * 6_371_000 * Math.asin(Math.sqrt(part))
}
