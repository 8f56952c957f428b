import type { Id, Iso } from '@/shell/records'
import type { User } from '@/user/data/User'
import { refuse } from '../frame/call'
import { send } from '../frame/outbox'
import { ownRecords, touch, type Tenant } from '../frame/tenant'
import { newCode, secretId } from './users'

const REMINDERS = 3

/** A person on the way to becoming a user. The person's record joins the others when an invitation or the end of it does. */
export interface Registration {
  /** Known only to who has redeemed the code; leads to the end of the registration. */
  id: string
  code: string
  user: User
  completed: boolean
  completedAt?: Iso
  reminders: number
  /** The code has left, also when the person has asked for it and nobody has sent an invitation. */
  isSent?: boolean
}

const registrationsOf = ownRecords('registrations', () => new Map<Id, Registration>())

/**
 * All registrations, but for those of people who were deleted or deactivated meanwhile: their codes open nothing any
 * more.
 */
export const allRegistrations = (tenant: Tenant) =>
  [...registrationsOf(tenant).values()].filter(({ user }) => user.enabled && user.state !== 'DELETED')
export const registrationOf = (tenant: Tenant, userId: Id) => registrationsOf(tenant).get(userId)

export function addRegistration(tenant: Tenant, user: User, code = newCode()): Registration {
  const registration = { id: secretId(), code, user, completed: false, reminders: 0 }
  registrationsOf(tenant).set(user.id, registration)
  return registration
}

/** Where the person's code goes. */
export const codeAddress = ({ username, mobilePhoneNumber }: User) => username ?? mobilePhoneNumber

export function sendCode(tenant: Tenant, registration: Registration) {
  const { user, code } = registration
  const to = codeAddress(user) ?? refuse(400, 'no address to send the code to')
  send(tenant, to, `${tenant.properties.title}: finish your registration`, code, '/external/register')
  registration.isSent = true
}

/** Makes a sent code void whose address was corrected: it may lie in the mail of somebody else. */
export function renewSentCode(tenant: Tenant, user: User) {
  const registration = registrationOf(tenant, user.id)
  if (!registration || registration.completed || !(registration.isSent || user.invitationSent)) return
  Object.assign(registration, { id: secretId(), code: newCode(), reminders: 0, isSent: false })
  user.invitationSent = false
}

/** Invites a created user, or reminds an invited one. */
export function remind(tenant: Tenant, user: User) {
  const registration = registrationOf(tenant, user.id)
  if (!registration || registration.completed) refuse(400, 'not waiting for a registration')
  if (registration.reminders >= REMINDERS) refuse(409, 'too many reminders')
  sendCode(tenant, registration)
  registration.reminders++
  user.invitationSent = true
  touch(user)
}
