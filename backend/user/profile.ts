import type { Id } from '@/shell/records'
import { giversOf } from '@/tenant/giversOf'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'
import { isListed } from '@/user/data/isListed'
import type { User } from '@/user/data/User'
import { nameFrom, recordOf, refuse, textOf, type Sent } from '../frame/call'
import { NEVER } from '../frame/edits'
import { holdsOption, mayUse, wouldWin } from '../frame/rights'
import { ownFollowers, type Tenant } from '../frame/tenant'
import { changeUserGroups } from '../notification/badges'
import { isAllowedAddress } from './allowedAddress'
import { endStrayCodes } from './registrations'
import { findByAddress, findByPhone, findPresent, plainPhone, seesField, setAddress, setPhone, slotOf } from './users'

export const fieldsOf = (tenant: Tenant) => tenant.properties.tenantConfigProfileFieldResponseList ?? []

/** A field by its number; none when that was another one's as the client has seen it. */
export function fieldNamed(tenant: Tenant, id: unknown, createdAt?: unknown) {
  const field = fieldsOf(tenant).find(({ customFieldId }) => customFieldId === Number(id))
  return field && (!createdAt || createdAt === (field.createdAt ?? NEVER)) ? field : undefined
}

const deletions = ownFollowers<[customFieldId: number, options?: Id[]]>()
/**
 * Tells of a deleted field, or of options that it has no more: nobody holds them then. The number of a deleted field may go to
 * another one: whatever names it goes by `NO_FIELD` from then on.
 */
export const onDeletedField = deletions.add
export const tellDeletedField = deletions.tell
/** No field has this number, and so nobody a value. */
export const NO_FIELD = 0

/**
 * Takes a deleted field out of a rule, or some of its options. When none is left the rule goes by `NO_FIELD`, so that it fits
 * nobody: without the field it would reach more people.
 */
export function forgetInRule(
  rule: Record<string, Id[]> | undefined,
  id: number,
  keyOf: (id: number) => string,
  deleted?: Id[],
) {
  const { [keyOf(id)]: options = [], ...others } = rule ?? {}
  const left = options.filter((option) => deleted && !deleted.includes(option))
  if (left.length === options.length) return undefined
  if (left.length) return { ...others, [keyOf(id)]: left }
  return { ...others, [keyOf(NO_FIELD)]: [...(others[keyOf(NO_FIELD)] ?? []), ...options] }
}

/** Another user who already holds the value. */
export function holderOf(tenant: Tenant, field: UserProfileCustomField, value: string, except?: Id) {
  const [slot, given] = [slotOf(field.customFieldId), nameFrom(value)]
  return given ? findPresent(tenant, (user) => user[slot] === given && user.id !== except) : undefined
}

/** What stands in the way of a profile's values: an address, number or unique value that somebody else has. */
export function conflictOf(tenant: Tenant, user: User, sent: Sent, fields = fieldsOf(tenant)) {
  const others = [findByAddress(tenant, textOf(sent.username)), findByPhone(tenant, textOf(sent.mobilePhoneNumber))]
  const owner = others.find((other) => other && other.id !== user.id)
  if (owner) return { message: 'address or number taken', details: {}, owner }
  const field = fields.find(
    (entry) => entry.unique && holderOf(tenant, entry, textOf(sent[slotOf(entry.customFieldId)]), user.id),
  )
  return field && { message: 'value taken', details: { customFieldId: field.customFieldId }, field }
}

/**
 * Writes what a profile form has sent. Absent fields stay as they are, and so does what the writer may not change. Ends
 * the call with 409 when a value is taken; nothing is written then.
 */
export function writeProfile(tenant: Tenant, user: User, sent: Sent, writer: User) {
  const written = fieldsMeant(tenant, sent).filter((field) => mayWrite(writer, field))
  // Who can't change an address isn't told either whether another one is taken.
  const ignored = mayWriteAddresses(writer, user) ? {} : { username: '', mobilePhoneNumber: '' }
  const conflict = conflictOf(tenant, user, { ...sent, ...ignored }, written)
  if (conflict) refuse(409, conflict.message, conflict.details)
  writeValues(tenant, user, sent, writer)
}

/** Writes the values of a profile that nobody else holds. */
export function writeValues(tenant: Tenant, user: User, sent: Sent, writer: User) {
  if (mayWriteAddresses(writer, user)) writeAddresses(tenant, user, sent, writer)
  if (mayUse(tenant.properties.userChangeNameProtection, writer) || user.state !== 'CONFIRMED') writeNames(user, sent)
  // Forms send it in any case: only what is different has been chosen.
  if (sent.notSearchable === isListed(user, tenant.properties)) user.notSearchable = sent.notSearchable
  changeUserGroups(tenant, [user], () => {
    for (const field of fieldsMeant(tenant, sent)) {
      const value = sent[slotOf(field.customFieldId)]
      if (typeof value === 'string' && mayWrite(writer, field)) writeValue(user, field, nameFrom(value), writer)
    }
  })
}

/** Without those that have got the number of another one since the sender saw the fields. */
function fieldsMeant(tenant: Tenant, { fieldsCreatedAt }: Sent) {
  const seen = recordOf(fieldsCreatedAt)
  return fieldsOf(tenant).filter(({ customFieldId: id }) => fieldNamed(tenant, id, seen[id]))
}

const mayWrite = (writer: User, field: UserProfileCustomField) =>
  seesField(writer, field) && mayUse(field.writeProtection, writer)

/** Whoever hasn't signed up yet is still being described by others. */
const mayWriteAddresses = (writer: User, user: User) => writer.admin || user.state !== 'CONFIRMED'

/** Writes the addresses of a user. Who can sign in must keep something to sign in with. */
function writeAddresses(tenant: Tenant, user: User, sent: Sent, writer: User) {
  if (typeof sent.username !== 'string' && typeof sent.mobilePhoneNumber !== 'string') return
  const username = typeof sent.username === 'string' ? sent.username : (user.username ?? '')
  const phone = typeof sent.mobilePhoneNumber === 'string' ? sent.mobilePhoneNumber : (user.mobilePhoneNumber ?? '')
  const isNewAddress = username.trim() !== (user.username ?? '')
  const isChanged = isNewAddress || plainPhone(phone) !== (user.mobilePhoneNumber ?? '')
  const isLeft = username.trim() || plainPhone(phone)
  if (isChanged && user.enabled && user.state === 'CONFIRMED' && !isLeft) refuse(400, 'nothing left to sign in with')
  if (isNewAddress && !isAllowedAddress(tenant, username.trim(), writer)) refuse(400, 'address not allowed')
  if (isChanged && wouldWin(tenant, writer, user)) refuse(400, 'the code would go to another address')
  setAddress(user, username)
  setPhone(user, phone)
  if (isChanged) endStrayCodes(tenant, user)
}

function writeNames(user: User, sent: Sent) {
  for (const name of ['firstname', 'lastname', 'alias'] as const) {
    const value = sent[name]
    if (typeof value === 'string') user[name] = nameFrom(value) || undefined
  }
}

/** Whether an option of the field makes somebody a superior. */
export function isSuperiorBy(user: User, { customFieldId, multiSelectAttributes = [] }: UserProfileCustomField) {
  const options = multiSelectAttributes.filter((option) => option.executeFunctionSetRoleSuperior)
  const ids = options.map((option) => option.multiSelectAttributeId)
  return holdsOption(user, slotOf(customFieldId), ids)
}
export const isSuperiorByProfile = (tenant: Tenant, user: User) =>
  fieldsOf(tenant).some((field) => isSuperiorBy(user, field))

/** Writes one profile value and what a newly chosen option brings with it. */
function writeValue(user: User, field: UserProfileCustomField, value: string, writer: User) {
  const slot = slotOf(field.customFieldId)
  if (field.type !== 'multi-select') {
    user[slot] = value || undefined
    return
  }
  if (value === user[slot]) return
  const held = user[slot]?.split(',') ?? []
  const chosen = value.split(',')
  const options = (field.multiSelectAttributes ?? []).filter((option) =>
    (mayUse(giversOf(option), writer) ? chosen : held).includes(option.multiSelectAttributeId),
  )
  // Whoever has chosen only options that were deleted meanwhile keeps the ones from before.
  if (value && !options.length) return
  user[slot] = options.map((option) => option.multiSelectAttributeId).join(',') || undefined
  const added = options.filter((option) => !held.includes(option.multiSelectAttributeId))
  if (added.some((option) => option.executeFunctionSetRoleSuperior)) user.superior = true
  if (added.some((option) => option.executeFunctionEnableFlagCanBeFoundByAllUsers)) user.notSearchable = false
}
