import type { Id, Iso, Ms } from '@/shell/records'
import type { User } from '@/user/data/User'
import { refuse } from '../frame/call'
import { send } from '../frame/outbox'
import { allWinsOf, winsOf, wouldWin } from '../frame/rights'
import { now, ownRecords, secretId, touch, type Tenant } from '../frame/tenant'
import { newCode } from './users'

const REMINDERS = 3
/** Codes also stand on paper that is handed out weeks later. */
const LIFETIME = 90 * 24 * 3600 * 1000
/** Who asks again so soon gets the same code: the first message may be on its way, or it was somebody else who asked. */
const RECENT = 10 * 60_000
/** Who knows the code but not the second factor may try it so often. */
const WRONG_FACTORS = 10

export type Address = Pick<User, 'username' | 'mobilePhoneNumber'>

/** A person on the way to becoming a user. The person's record joins the others when an invitation or the end of it does. */
export interface Registration {
  /** Known only to who has redeemed the code; leads to the end of the registration. */
  id: string
  code: string
  codeMadeAt: Ms
  /** Wrong second factors that came with this code. */
  wrongFactors?: number
  /** Who has read the code to pass it on, with the roles and rights that its person had then. */
  readBy?: Record<Id, string[]>
  /** An address that the person has given since: it is the user's once the code that was sent there has come back. */
  newAddress?: Address & { code: string; codeMadeAt: Ms }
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
  const registration = { id: secretId(), code, codeMadeAt: now(), user, completed: false, reminders: 0 }
  registrationsOf(tenant).set(user.id, registration)
  return registration
}

export const renewCode = (registration: Registration) =>
  void Object.assign(registration, {
    code: newCode(),
    codeMadeAt: now(),
    wrongFactors: 0,
    readBy: undefined,
    newAddress: undefined,
  })

export const isRecent = (madeAt: Ms = 0) => now() < madeAt + RECENT
const hasEnded = ({ codeMadeAt }: Pick<Registration, 'codeMadeAt'>) => now() >= codeMadeAt + LIFETIME

/** The code to be shown or sent. One that has ended gives way to a new one. */
export function codeOf(registration: Registration) {
  if (hasEnded(registration)) renewCode(registration)
  return registration.code
}

/** The code for somebody who passes it on. It opens the account, so nobody may win a role or right by it. */
export function codeFor(tenant: Tenant, reader: User, registration: Registration) {
  if (wouldWin(tenant, reader, registration.user)) refuse(400, 'this person may do more than you')
  return readCode(tenant, reader, registration)
}

/** The code for whoever has just invited the person. */
export function readCode(tenant: Tenant, reader: User, registration: Registration) {
  const code = codeOf(registration)
  registration.readBy = { ...registration.readBy, [reader.id]: allWinsOf(tenant, registration.user) }
  return code
}

/**
 * Replaces a code when its person has been given something since that somebody who has read it would win by it, as a pay slip.
 * Groups and chats don't count: invited people join them all the time. Whom no new code could reach keeps the old one.
 */
function replaceOutgrownCode(tenant: Tenant, { user, readBy = {}, completed }: Registration) {
  if (completed || !codeAddress(user)) return false
  const isOutgrown = Object.entries(readBy).some(([readerId, had]) => {
    const reader = tenant.users.get(readerId)
    return reader && winsOf(tenant, reader, user).some((right) => !had.includes(right))
  })
  if (isOutgrown) replaceReadCode(tenant, user)
  return isOutgrown
}

function findOpen(tenant: Tenant, isMeant: (registration: Registration) => boolean) {
  const found = allRegistrations(tenant).find(isMeant)
  return found && !replaceOutgrownCode(tenant, found) ? found : undefined
}

export const findById = (tenant: Tenant, id: string | undefined) => findOpen(tenant, (each) => each.id === id)

export const findByCode = (tenant: Tenant, sent: string) =>
  findOpen(tenant, (registration) =>
    [registration, registration.newAddress].some(
      (each) => each?.code === sent && (registration.completed || !hasEnded(each)),
    ),
  )

/** After too many wrong second factors the code has become known to somebody else: the person gets a new one. */
export function noteWrongFactor(tenant: Tenant, registration: Registration) {
  registration.wrongFactors = (registration.wrongFactors ?? 0) + 1
  if (registration.wrongFactors < WRONG_FACTORS) return
  renewCode(registration)
  if (codeAddress(registration.user)) sendCode(tenant, registration)
}

/** Where the person's code goes. */
export const codeAddress = ({ username, mobilePhoneNumber }: Address) => username ?? mobilePhoneNumber

export function sendCode(tenant: Tenant, registration: Registration) {
  sendTo(tenant, codeAddress(registration.user), codeOf(registration))
  registration.isSent = true
}

function sendTo(tenant: Tenant, address: string | undefined, code: string) {
  const to = address ?? refuse(400, 'no address to send the code to')
  send(tenant, to, `${tenant.properties.title}: finish your registration`, code, '/external/register')
}

/** Asks for the proof that a new address is the person's own. */
export function askForProof(tenant: Tenant, registration: Registration, address: Address) {
  registration.newAddress = { ...address, code: newCode(), codeMadeAt: now() }
  sendTo(tenant, codeAddress(registration.newAddress), registration.newAddress.code)
}

/** To be called when others have written the address: what the person has given before no longer counts. */
export function forgetNewAddress(tenant: Tenant, user: User) {
  delete registrationOf(tenant, user.id)?.newAddress
}

/** Makes a sent code void whose address was corrected: it may lie in the mail of somebody else. */
export function renewSentCode(tenant: Tenant, user: User) {
  const registration = registrationOf(tenant, user.id)
  if (!registration || registration.completed || !(registration.isSent || user.invitationSent)) return
  renewCode(registration)
  Object.assign(registration, { id: secretId(), reminders: 0, isSent: false })
  user.invitationSent = false
}

/**
 * Makes a code void that others have read, and sends the person the new one. To be called when somebody is given a role before
 * registering: codes also stand in lists whose readers nobody knows.
 */
export function replaceReadCode(tenant: Tenant, user: User) {
  const registration = registrationOf(tenant, user.id)
  if (!registration || registration.completed) return
  const isKnown = registration.isSent || user.invitationSent || registration.readBy
  renewCode(registration)
  registration.id = secretId()
  if (codeAddress(user) && isKnown) sendCode(tenant, registration)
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
