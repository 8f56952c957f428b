import { randomBytes } from 'node:crypto'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'
import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { mayUse } from '../frame/rights'
import { endSessions } from '../frame/socket'
import { now, ownFollowers, ownRecords, type Tenant } from '../frame/tenant'

/** A user with everything that the clients expect. */
export function newUser(known: Partial<User> & { id: string }): User {
  const createdAt = new Date(now()).toISOString()
  return {
    email: known.username,
    emailExists: Boolean(known.username),
    mobilePhoneNumberExists: Boolean(known.mobilePhoneNumber),
    state: 'CONFIRMED',
    invitationSent: false,
    enabled: true,
    admin: false,
    superior: false,
    tosRequired: false,
    outboundAuthenticationEnabled: false,
    language: 'de',
    createdAt,
    lastModified: createdAt,
    ...known,
  }
}

/** The name in lists, as the clients build it. */
export const displayName = (firstname = '', lastname = '') => [lastname, firstname].filter(Boolean).join(', ')

/** A number in its international form without blanks: it is also sent as people read it. */
export const plainPhone = (number: string) => number.replace(/[^+\d]/g, '')

export function findByAddress(tenant: Tenant, address: string) {
  const wanted = address.trim().toLowerCase()
  return wanted ? findPresent(tenant, (user) => user.username?.toLowerCase() === wanted) : undefined
}

export function findByPhone(tenant: Tenant, number: string) {
  const wanted = plainPhone(number)
  return wanted ? findPresent(tenant, (user) => user.mobilePhoneNumber === wanted) : undefined
}

const changes = ownFollowers<[User]>()
/**
 * Tells of somebody who was deleted, locked out or let in again, and may have been the last to look after something. Of many
 * who leave together it is told when all have gone: none of them is to take over from another.
 */
export const tellChangedAccount = changes.tell
export const onChangedAccount = changes.add

/** Who has deleted or locked out somebody, by the id of the latter: a server can end before others have taken over. */
const endedBy = ownRecords('endedBy', () => new Map<Id, Id>())

export function deleteUser(tenant: Tenant, user: User, by: User) {
  user.state = 'DELETED'
  endedBy(tenant).set(user.id, by.id)
}

export function deactivateUser(tenant: Tenant, user: User, by: User) {
  user.enabled = false
  endedBy(tenant).set(user.id, by.id)
  endSessions(tenant, user.id)
}

export const activateUser = (user: User) => void (user.enabled = true)

/** Somebody who has registered, and wasn't locked out or deleted since. */
export const canSignIn = ({ state, enabled }: User) => state === 'CONFIRMED' && enabled

/** The administrator who has deleted or locked out somebody, and gets what nobody else looks after then. */
export function adminWhoEnded(tenant: Tenant, { id }: User) {
  const by = tenant.users.get(endedBy(tenant).get(id) ?? '')
  return by?.admin && canSignIn(by) ? by : undefined
}

export const isPresent = (user: User) => user.state !== 'DELETED'
export const presentUsers = (tenant: Tenant) => [...tenant.users.values()].filter(isPresent)

/** Finds a present user. It copies no list: an import asks this several times for each of thousands of rows. */
export function findPresent(tenant: Tenant, isWanted: (user: User) => boolean) {
  for (const user of tenant.users.values()) if (isWanted(user) && isPresent(user)) return user
  return undefined
}

/** What somebody can sign in with, and is reached by. */
export type Address = Pick<User, 'username' | 'mobilePhoneNumber'>

export const isAddressOf = ({ username, mobilePhoneNumber }: Address, address: string) =>
  [username, mobilePhoneNumber].some((own) => own?.toLowerCase() === address.toLowerCase())

export function setAddress(user: User, username: string) {
  const address = username.trim() || undefined
  Object.assign(user, { username: address, email: address, emailExists: Boolean(address) })
}

export function setPhone(user: User, number: string) {
  const phone = plainPhone(number) || undefined
  Object.assign(user, { mobilePhoneNumber: phone, mobilePhoneNumberExists: Boolean(phone) })
}

/** Whether fields that the viewer may see show by the value of this one: the app must know it to show people their own. */
const decidesOthers = (fields: UserProfileCustomField[], { customFieldId }: UserProfileCustomField, viewer: User) =>
  fields.some(({ visibility, readProtection }) => visibility?.[customFieldId]?.length && mayUse(readProtection, viewer))

/** Whether the organisation lets the user bring in people who haven't registered yet. */
export const mayInvite = ({ properties }: Tenant, user: User) =>
  mayUse(properties.inviteNotRegisteredUsersProtection, user)

/**
 * Whether a user gets what somebody else signs in with. Superiors who invite hand out sheets that name it; later it is for
 * administrators only, as the app tells whoever registers.
 */
const seesLogin = (tenant: Tenant, viewer: User, { state }: User) =>
  viewer.admin || (viewer.superior && state === 'INVITED' && mayInvite(tenant, viewer))

/**
 * What a user gets to see of somebody: addresses of others and protected fields, also the own ones, only with the right to,
 * and of deleted users nothing but that they are.
 */
export function userFor(tenant: Tenant, viewer: User, user: User): User {
  if (user.state === 'DELETED') return { id: user.id, state: user.state } as User
  const seen: User = { ...user, role: user.admin ? 'ADMIN' : user.superior ? 'SUPERIOR' : undefined }
  const isOwn = viewer.id === user.id
  if (!isOwn) {
    for (const name of ['timezone', 'languageTranslation', 'tosVersion'] as const) delete seen[name]
    if (!seesLogin(tenant, viewer, user))
      for (const name of ['username', 'email', 'mobilePhoneNumber'] as const) delete seen[name]
  }
  const fields = tenant.properties.tenantConfigProfileFieldResponseList ?? []
  for (const field of fields) {
    if (seesField(viewer, field)) continue
    const isNeeded = (isOwn || mayUse(field.readProtection, viewer)) && decidesOthers(fields, field, viewer)
    if (!isNeeded) delete seen[slotOf(field.customFieldId)]
  }
  return seen
}

/** Whether others' values of a field are for the viewer: of one that is switched off for administrators, who can bring it back. */
export const seesField = (viewer: User, { enabled, readProtection }: UserProfileCustomField) =>
  mayUse(readProtection, viewer) && (enabled || viewer.admin)

export type Slot = `custom${1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 10}`
/** The user's field that holds the value of a profile field. */
export const slotOf = (customFieldId: number) => `custom${customFieldId}` as Slot

const characters = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
/** A new code of six capitals and digits, none that look alike. */
export const newCode = () => Array.from(randomBytes(6), (byte) => characters[byte % characters.length]).join('')
