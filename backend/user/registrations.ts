import type { Id, Iso, Ms } from '@/shell/records'
import type { User } from '@/user/data/User'
import { noteAct } from '../frame/acts'
import { refuse } from '../frame/call'
import { send } from '../frame/outbox'
import { allWinsOf, winsOf, wouldWin } from '../frame/rights'
import { now, ownRecords, secretId, touch, type Tenant } from '../frame/tenant'
import { isAddressOf, newCode, type Address } from './users'

const REMINDERS = 3
/** Codes also stand on paper that is handed out weeks later. */
const LIFETIME = 90 * 24 * 3600 * 1000
/** Who knows the code but not the second factor may try it so often. */
const WRONG_FACTORS = 10

/** A person on the way to becoming a user. The person's record joins the others when an invitation or the end of it does. */
export interface Registration {
  /** Known only to who has redeemed the code; leads to the end of the registration. */
  id: string
  code: string
  codeMadeAt: Ms
  /** Codes that this one has replaced, and the ids that they have led to: whoever uses one is sent this code. */
  former?: string[]
  /** Wrong second factors that came with this code. */
  wrongFactors?: number
  /** Who has read the code to pass it on, with the roles and rights that its person had then. */
  readBy?: Record<Id, string[]>
  /** Where the code has been sent. */
  sentTo: Set<string>
  /** An address that the person has given since: it is the user's once the code that was sent there has come back. */
  newAddress?: Address & { code: string }
  user: User
  completed: boolean
  completedAt?: Iso
  reminders: number
}

const registrationsOf = ownRecords('registrations', () => new Map<Id, Registration>())

const isHere = (user: User | undefined): user is User => Boolean(user?.enabled) && user?.state !== 'DELETED'

/**
 * All registrations, but for those of people who were deleted or deactivated meanwhile: their codes open nothing any
 * more.
 */
export const allRegistrations = (tenant: Tenant) =>
  [...registrationsOf(tenant).values()].filter(({ user }) => isHere(user))
export const registrationOf = (tenant: Tenant, userId: Id) => registrationsOf(tenant).get(userId)

/** Where an invitation has gone. */
function invitedAt(user: User) {
  const address = codeAddress(user)
  return new Set(user.invitationSent && address ? [address] : [])
}

/** A person is kept apart from the registration. Earlier versions haven't noted where codes were sent. */
export function startRegistrations(tenant: Tenant) {
  for (const registration of registrationsOf(tenant).values()) {
    registration.user = tenant.users.get(registration.user.id) ?? registration.user
    registration.sentTo ??= invitedAt(registration.user)
  }
}

export function addRegistration(tenant: Tenant, user: User, code = newCode()): Registration {
  const progress = { completed: false, reminders: 0, sentTo: invitedAt(user) }
  const registration = { id: secretId(), code, codeMadeAt: now(), user, ...progress }
  registrationsOf(tenant).set(user.id, registration)
  if (user.invitedBy) noteAct(tenant, user.invitedBy, 'invitedCount')
  return registration
}

/** Also ends what was begun with the code until now. */
function renewCode(registration: Registration, code = newCode()) {
  const { id, newAddress, former = [] } = registration
  Object.assign(registration, {
    id: secretId(),
    code,
    codeMadeAt: now(),
    former: [...former, id, registration.code, ...(newAddress ? [newAddress.code] : [])],
    wrongFactors: 0,
    readBy: undefined,
    sentTo: new Set(),
    newAddress: undefined,
  } satisfies Partial<Registration>)
}

/**
 * The code to be shown or sent. One that has ended or is outgrown gives way to a new one, but not on the paper of somebody
 * without an address, whom no new one could reach.
 */
function codeOf(tenant: Tenant, registration: Registration) {
  const hasEnded = codeAddress(registration.user) && now() >= registration.codeMadeAt + LIFETIME
  if (hasEnded || isOutgrown(tenant, registration)) renewCode(registration)
  return registration.code
}

/**
 * Whether a code's person has been given something since that somebody who has read it would win by it, as a pay slip. Groups
 * and chats don't count: invited people join them all the time. Whom no new code could reach keeps the old one.
 */
function isOutgrown(tenant: Tenant, { user, readBy = {} }: Registration) {
  if (!codeAddress(user)) return false
  return Object.entries(readBy).some(([readerId, had]) => {
    const reader = tenant.users.get(readerId)
    const wins = isHere(reader) ? winsOf(tenant, reader, user) : allWinsOf(tenant, user)
    return wins.some((right) => !had.includes(right))
  })
}

/** The code for somebody who passes it on. It opens the account, so nobody may win a role or right by it. */
export function codeFor(tenant: Tenant, reader: User, registration: Registration) {
  if (wouldWin(tenant, reader, registration.user)) refuse(400, 'this person may do more than you')
  return readCode(tenant, reader, registration)
}

/** The code for whoever has just invited the person. */
export function readCode(tenant: Tenant, reader: User, registration: Registration) {
  const code = codeOf(tenant, registration)
  registration.readBy = { ...registration.readBy, [reader.id]: allWinsOf(tenant, registration.user) }
  return code
}

/** The code for a list, of somebody who isn't registered yet. */
export function listedCodeOf(tenant: Tenant, user: User | undefined) {
  const registration = user?.state === 'INVITED' && registrationOf(tenant, user.id)
  return registration ? codeOf(tenant, registration) : undefined
}

/** Finds what a code or id opens. Whoever uses a former one is told so, and finds the new code in the mail. */
function findOpen(tenant: Tenant, key: string, opens: (registration: Registration) => boolean) {
  const found = allRegistrations(tenant).find((each) => opens(each) || each.former?.includes(key))
  if (!found || found.completed) return found
  codeOf(tenant, found)
  if (opens(found)) return found
  if (!codeAddress(found.user)) return undefined
  if (!found.sentTo.size) sendCode(tenant, found)
  return refuse(404, 'a new code was sent', { isReplaced: true })
}

export const findById = (tenant: Tenant, id: string) => findOpen(tenant, id, (each) => each.id === id)

export const findByCode = (tenant: Tenant, sent: string) =>
  findOpen(tenant, sent, ({ code, newAddress }) => code === sent || newAddress?.code === sent)

/** After too many wrong second factors the code has become known to somebody else. */
export function noteWrongFactor(registration: Registration) {
  registration.wrongFactors = (registration.wrongFactors ?? 0) + 1
  if (registration.wrongFactors >= WRONG_FACTORS) renewCode(registration)
}

/** Where the person's code goes. */
export const codeAddress = ({ username, mobilePhoneNumber }: Address) => username ?? mobilePhoneNumber

export function sendCode(tenant: Tenant, registration: Registration, to = codeAddress(registration.user)) {
  const code = codeOf(tenant, registration)
  registration.sentTo.add(sendTo(tenant, to, code))
}

function sendTo(tenant: Tenant, address: string | undefined, code: string) {
  const to = address ?? refuse(400, 'no address to send the code to')
  send(tenant, to, `${tenant.properties.title}: finish your registration`, code, '/external/register')
  return to
}

/** Asks for the proof that a new address is the person's own. */
export function askForProof(tenant: Tenant, registration: Registration, address: Address) {
  registration.newAddress = { ...address, code: newCode() }
  sendTo(tenant, codeAddress(address), registration.newAddress.code)
}

/** To be called when a code has proved an address: an outgrown one gives way to it, since only the person knows it. */
export function keepProof(tenant: Tenant, registration: Registration, code: string, address: Address) {
  if (!isOutgrown(tenant, registration)) return
  renewCode(registration, code)
  registration.sentTo.add(codeAddress(address)!)
}

/** To be called when others have written the addresses: a code that was sent elsewhere opens nothing any more. */
export function endStrayCodes(tenant: Tenant, user: User) {
  const registration = registrationOf(tenant, user.id)
  if (!registration || registration.completed) return
  delete registration.newAddress
  if ([...registration.sentTo].every((address) => isAddressOf(user, address))) return
  renewCode(registration)
  registration.reminders = 0
  user.invitationSent = false
}

/** To be called when somebody is given a role before registering: codes also stand in lists whose readers nobody knows. */
export function replaceListedCode(tenant: Tenant, user: User) {
  const registration = registrationOf(tenant, user.id)
  if (!registration || registration.completed) return
  // Nobody would tell a future superior without an address that the letter in their hand has ended.
  const isWithMembers = Object.keys(registration.readBy ?? {}).some((id) => !tenant.users.get(id)?.admin)
  if (!codeAddress(user) && !user.admin && !isWithMembers) return
  const wasSent = registration.sentTo.size > 0
  renewCode(registration)
  if (wasSent) sendCode(tenant, registration)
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
