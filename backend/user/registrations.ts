import type { Id, Iso, Ms } from '@/shell/records'
import type { User } from '@/user/data/User'
import { noteAct } from '../frame/acts'
import { refuse, signedIn, type Call } from '../frame/call'
import { onForgotten } from '../frame/forgotten'
import { send } from '../frame/outbox'
import { isHere, wouldWin } from '../frame/rights'
import { now, ownRecords, secretId, touch, type Tenant } from '../frame/tenant'
import { displayName, isAddressOf, newCode, type Address } from './users'

/** Nobody is invited more often. */
export const REMINDERS = 3
/** Codes also stand on paper that is handed out weeks later. */
const LIFETIME = 90 * 24 * 3600 * 1000
/** Who knows the code but not the second factor may try it so often. */
const WRONG_FACTORS = 10

/** A person on the way to becoming a user. */
export interface Registration {
  /** Known only to who has redeemed the code; leads to the end of the registration. */
  id: string
  code: string
  codeMadeAt: Ms
  /** Codes that this one has replaced, and the ids that they have led to: whoever uses one is sent this code. */
  former?: string[]
  /** Wrong second factors that came with this code. */
  wrongFactors?: number
  /** Who has seen the code to pass it on. */
  readers: Set<Id>
  /** Where the code has been sent. */
  sentTo: Set<string>
  /** An address that the person has given since: it is the user's once the code that was sent there has come back. */
  newAddress?: Address & { code: string }
  /** The name and addresses that lists go on giving whoever has others by now: parents put in their own. */
  invitedAs?: string
  listed: Address
  userId: Id
  /** Whoever has begun alone joins the users at the end of it. */
  newcomer?: User
  completed: boolean
  completedAt?: Iso
  reminders: number
}

const registrationsOf = ownRecords('registrations', () => new Map<Id, Registration>())

/** Whoever has left has nothing any more, but still knows codes. */
const gone = { state: 'DELETED' } as User

export const personOf = (tenant: Tenant, { userId, newcomer = gone }: Registration) =>
  tenant.users.get(userId) ?? newcomer

/**
 * All registrations, but for those of people who were deleted or deactivated meanwhile: their codes open nothing any
 * more.
 */
export const allRegistrations = (tenant: Tenant) =>
  [...registrationsOf(tenant).values()].filter((each) => isHere(personOf(tenant, each)))
export const registrationOf = (tenant: Tenant, userId: Id) => registrationsOf(tenant).get(userId)

/** Where an invitation has gone. */
function invitedAt(user: User) {
  const address = codeAddress(user)
  return new Set(user.invitationSent && address ? [address] : [])
}

/**
 * Earlier versions have kept a copy of each person with the registration, haven't noted where codes were sent and to what
 * name, and have named who had seen one in another way.
 */
export function startRegistrations(tenant: Tenant) {
  type Earlier = Registration & { user?: User; readBy?: object }
  for (const [id, registration] of registrationsOf(tenant) as Map<Id, Earlier>) {
    registration.userId ??= id
    if (registration.user && !tenant.users.has(id)) registration.newcomer = registration.user
    delete registration.user
    const person = personOf(tenant, registration)
    registration.sentTo ??= invitedAt(person)
    registration.invitedAs ??= displayName(person.firstname, person.lastname)
    registration.listed ??= { username: person.username, mobilePhoneNumber: person.mobilePhoneNumber }
    registration.readers ??= new Set(Object.keys(registration.readBy ?? {}))
  }
  // Somebody may have begun alone before an import or invitation brought the account.
  onForgotten(tenant, (gone) => {
    const isTheirs = (address = '') => [...gone.values()].some((person) => isAddressOf(person, address))
    for (const [id, { newcomer }] of registrationsOf(tenant))
      if (newcomer && isTheirs(codeAddress(newcomer))) registrationsOf(tenant).delete(id)
  })
}

export function addRegistration(tenant: Tenant, user: User, code = newCode()): Registration {
  const progress = { completed: false, reminders: 0, readers: new Set<Id>(), sentTo: invitedAt(user) }
  const newcomer = tenant.users.has(user.id) ? undefined : user
  const { id: userId, username, mobilePhoneNumber } = user
  const invited = { invitedAs: displayName(user.firstname, user.lastname), listed: { username, mobilePhoneNumber } }
  const registration = { id: secretId(), code, codeMadeAt: now(), userId, newcomer, ...invited, ...progress }
  registrationsOf(tenant).set(user.id, registration)
  if (user.invitedBy) noteAct(tenant, user.invitedBy, 'invitedCount')
  return registration
}

/** Also ends what was begun with the code until now. */
function renewCode(registration: Registration) {
  const { id, newAddress, former = [] } = registration
  Object.assign(registration, {
    id: secretId(),
    code: newCode(),
    codeMadeAt: now(),
    former: [...former, id, registration.code, ...(newAddress ? [newAddress.code] : [])],
    wrongFactors: 0,
    readers: new Set(),
    sentTo: new Set(),
    newAddress: undefined,
  } satisfies Partial<Registration>)
}

/**
 * The code to be shown, sent or used. Whoever may invite passes it on, also on paper, as long as nobody who has seen it
 * would win anything by it: then a new one takes its place.
 */
function codeOf(tenant: Tenant, registration: Registration) {
  const { readers, codeMadeAt } = registration
  const user = personOf(tenant, registration)
  const isTooMuch = [...readers].some((id) => {
    const reader = tenant.users.get(id)
    return wouldWin(tenant, isHere(reader) ? reader : gone, user)
  })
  // Nobody could be sent a new one without an address.
  const hasEnded = codeAddress(user) && now() >= codeMadeAt + LIFETIME
  if (isTooMuch || hasEnded) renewCode(registration)
  return registration.code
}

/** Shows the code to the caller, who passes it on. */
export function showCode(call: Call, registration: Registration) {
  const { tenant, me: reader } = signedIn(call)
  if (wouldWin(tenant, reader, personOf(tenant, registration))) refuse(400, 'this person has more than you')
  const code = codeOf(tenant, registration)
  registration.readers.add(reader.id)
  call.set('alsoChanges', 'what it tells')
  return code
}

/** Shows an administrator the code in a list, if the person hasn't registered yet. */
export function showListedCode(call: Call, user: User | undefined) {
  const registration = user?.state === 'INVITED' && registrationOf(call.get('tenant'), user.id)
  return registration ? showCode(call, registration) : undefined
}

/**
 * Finds what a code or id opens. Whoever uses a former one is told so, and finds the new code in the mail, or has to ask for
 * it.
 */
function findOpen(tenant: Tenant, key: string, opens: (registration: Registration) => boolean) {
  const found = allRegistrations(tenant).find((each) => opens(each) || each.former?.includes(key))
  if (!found || found.completed) return found
  codeOf(tenant, found)
  if (opens(found)) return found
  const isSent = codeAddress(personOf(tenant, found)) !== undefined
  if (isSent && !found.sentTo.size) sendCode(tenant, found)
  return refuse(404, 'there is a new code', { isReplaced: true, isSent })
}

export const findById = (tenant: Tenant, id: string) => findOpen(tenant, id, (each) => each.id === id)

export const findByCode = (tenant: Tenant, sent: string) =>
  findOpen(tenant, sent, ({ code, newAddress }) => code === sent || newAddress?.code === sent)

/** After too many wrong second factors the code has become known to somebody else. */
export function noteWrongFactor(registration: Registration) {
  registration.wrongFactors = (registration.wrongFactors ?? 0) + 1
  if (registration.wrongFactors >= WRONG_FACTORS) renewCode(registration)
}

/** The one address that a code proves: nobody can have it from elsewhere, as from a printed invitation. */
export function addressProvedBy({ newAddress, readers, sentTo }: Registration, code: string) {
  if (newAddress?.code === code) return codeAddress(newAddress)
  return readers.size || sentTo.size > 1 ? undefined : [...sentTo][0]
}

/** Where the person's code goes. */
export const codeAddress = ({ username, mobilePhoneNumber }: Address) => username ?? mobilePhoneNumber

export function sendCode(tenant: Tenant, registration: Registration, to = codeAddress(personOf(tenant, registration))) {
  const code = codeOf(tenant, registration)
  registration.sentTo.add(sendTo(tenant, to, code))
}

function sendTo(tenant: Tenant, address: string | undefined, code: string) {
  const to = address ?? refuse(400, 'no address to send the code to')
  send(tenant, to, `${tenant.properties.title}: finish your registration`, code, '/external/register')
  return to
}

/** Asks for the proof that a new address is the person's own. The message that comes first has a code that holds. */
export function askForProof(tenant: Tenant, registration: Registration, address: Address) {
  if (codeAddress(registration.newAddress ?? {}) !== codeAddress(address))
    registration.newAddress = { ...address, code: newCode() }
  sendTo(tenant, codeAddress(address), registration.newAddress!.code)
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

/** Where an invitation can go: to a number only if the organisation sends text messages. */
export const invitationAddress = ({ properties }: Tenant, { username, mobilePhoneNumber }: Address) =>
  username ?? (properties.smsInvitationEnabled ? mobilePhoneNumber : undefined)

/** Invites a created user, or reminds an invited one. */
export function remind(tenant: Tenant, user: User) {
  const registration = registrationOf(tenant, user.id)
  if (!registration || registration.completed) refuse(400, 'not waiting for a registration')
  if (registration.reminders >= REMINDERS) refuse(409, 'too many reminders')
  sendCode(tenant, registration, invitationAddress(tenant, user) ?? refuse(400, 'no address for an invitation'))
  registration.reminders++
  user.invitationSent = true
  touch(user)
}
