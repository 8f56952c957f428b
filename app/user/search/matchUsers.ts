import { toRaw } from 'vue'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'
import { finderOf, nameFinderOf, searchable, searchableNames } from '@/ui/utilities/findText'
import { splitIds } from '../custom-fields/customFields'
import type { CustomValues, User, UserSearchFilter, UserWrapper } from '../data/User'

type Test = (user: User) => boolean

/** Thousands are gone through while somebody types: their raw records are read, without being tracked. */
export const recordOf = (wrapper: UserWrapper) => toRaw(toRaw(wrapper).user)

/** The names of thousands are compared at every pause in typing. A change of a user brings a new record. */
const comparedNames = new WeakMap<User, string[]>()
function namesOf(user: User) {
  const known = comparedNames.get(user)
  if (known) return known
  const names = searchableNames(user.alias, user.firstname, user.lastname)
  comparedNames.set(user, names)
  return names
}

/** Whose address or number this is: only administrators hold those of others. */
function loginFinderOf(text: string): Test {
  const typed = text.trim().toLowerCase()
  if (typed.includes('@')) return ({ username }) => Boolean(username?.toLowerCase().startsWith(typed))
  const digits = /^[+\d\s()./-]{5,}$/.test(typed) && typed.replace(/\(0\)|\D/g, '').replace(/^0+/, '')
  return ({ mobilePhoneNumber }) => Boolean(digits && mobilePhoneNumber?.includes(digits))
}

/** People who have, for each word of the text, a name that begins with it, or sign in with it. */
export function withNames(wrappers: readonly UserWrapper[], text: string) {
  const [hasName, hasLogin] = [nameFinderOf(text), loginFinderOf(text)]
  return wrappers.filter((wrapper) => hasName(namesOf(recordOf(wrapper))) || hasLogin(recordOf(wrapper)))
}

/** People whom the server would find as well. */
export function passing(wrappers: readonly UserWrapper[], filter: UserSearchFilter, fields: UserProfileCustomField[]) {
  const tests = testsOf(filter, fields)
  return wrappers.filter((wrapper) => tests.every((test) => test(recordOf(wrapper))))
}

function testsOf(filter: UserSearchFilter, fields: UserProfileCustomField[]) {
  const { state, role, invitationSent, enabled } = filter
  const tests: Test[] = []
  if (state) tests.push((user) => user.state === state)
  if (role) tests.push((user) => (role === 'ADMIN' ? user.admin : user.superior && !user.admin))
  if (invitationSent !== undefined) tests.push((user) => user.invitationSent === invitationSent)
  if (enabled !== undefined) tests.push((user) => user.enabled === enabled)
  for (const name of ['alias', 'firstname', 'lastname'] as const) if (filter[name]) tests.push(containing(name, filter))
  for (const { customFieldId, type } of fields) {
    const slot = `custom${customFieldId}` as keyof CustomValues
    if (filter[slot]) tests.push(type === 'multi-select' ? holding(slot, filter) : containing(slot, filter))
  }
  return tests
}

/** Who lives near a place only the server can tell: the text that stands for the place is in no record. */
function containing(name: keyof CustomValues | 'alias' | 'firstname' | 'lastname', filter: UserSearchFilter): Test {
  const isFound = finderOf(filter[name]!)
  return (user) => isFound(searchable(user[name]))
}

function holding(slot: keyof CustomValues, filter: UserSearchFilter): Test {
  const wanted = splitIds(filter[slot])
  return (user) => splitIds(user[slot]).some((id) => wanted.includes(id))
}
