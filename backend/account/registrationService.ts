/*
 * Takes people from an invitation or their own request to a finished account with a password.
 * Asking with an address or being invited by a signed-in user yields a registration with a code;
 * sending that code back gives the registration's id, and the profile, picture and password calls
 * go by this id until the password completes the registration and signs the user in. The id calls
 * pass through openRegistration, which turns away completed registrations and those another user's
 * has replaced. Tries are admitted before a lookup or check and counted through the function that
 * admitTry returns.
 */
import { Hono } from 'hono'
import { plainCode } from '@/account/registration/records'
import type { User } from '@/user/data/User'
import { withoutZeros } from '@/user/data/UserImport'
import { readUpload } from '../document/files'
import { setPicture, uploadedPicture } from '../document/ownPictures'
import { bodyOf, recordsIn, refuse, signedIn, textOf, type Call, type CallEnv } from '../frame/call'
import { noteEdit } from '../frame/edits'
import { wouldWin } from '../frame/rights'
import { createdByClients } from '../frame/sentBefore'
import { secretId, touch, type Tenant } from '../frame/tenant'
import { answerSignedIn } from '../frame/tokens'
import { admitTry, isTooOften } from '../frame/tries'
import { isAllowedAddress, takesAnyAddressFrom } from '../user/allowedAddress'
import { fieldsOf, writeProfile } from '../user/profile'
import {
  addRegistration,
  addressProvedBy,
  allRegistrations,
  askForProof,
  codeAddress,
  findByCode,
  findById,
  noteWrongFactor,
  personOf,
  registrationOf,
  remind,
  sendCode,
  showCode,
  type Registration,
} from '../user/registrations'
import {
  displayName,
  findByAddress,
  findByPhone,
  isAddressOf,
  mayInvite,
  newUser,
  plainPhone,
  setAddress,
  setPhone,
  slotOf,
  type Address,
  userFor,
} from '../user/users'
import { completeRegistration } from './completeRegistration'
import { setPassword } from './passwords'

export const registrationService = new Hono<CallEnv>()
/**
 * Ties the id that a client gave its request (cmId) to the user made for it, so that a repeated
 * invitation finds that user instead of making a second one.
 */
const created = createdByClients('invited')

// Serves two cases: without registrationId somebody registers alone or asks for the code again;
// with it, an invited person who has no address yet supplies one. Nothing is created or sent until
// the settings, the address and the limits have been checked.
registrationService.post('/', async (call) => {
  const tenant = call.get('tenant')
  const body = await bodyOf(call)
  const username = textOf(body.username).trim()
  const phone = plainPhone(textOf(body.mobilePhoneNumber))
  // A username takes precedence when both are sent. A number must be a plus sign and 7 to 15
  // digits after plainPhone.
  if (!username && !/^\+\d{7,15}$/.test(phone)) refuse(400, 'invalid address')
  const known = body.registrationId ? openRegistration(tenant, textOf(body.registrationId)) : undefined
  if (known && codeAddress(personOf(tenant, known))) refuse(400, 'this registration has its address')
  // This setting counts for numbers too, despite its name.
  if (!known && !tenant.properties.registrationWithEmailAllowed) refuse(400, 'registration only by invitation')
  if (!username && !tenant.properties.smsSelfRegistrationEnabled) refuse(400, 'no registration with a number')
  if (!isAllowedAddress(tenant, username, known && inviterOf(tenant, known))) refuse(400, 'address not allowed')
  const countTaken = admitTry(call, 'lookup')
  const taken = username ? findByAddress(tenant, username) : findByPhone(tenant, phone)
  const begun = known ?? unfinishedOf(tenant, username || phone, taken)
  // The holder of the address may go on only with their own unfinished registration. If theirs is
  // completed, begun is undefined and the answer is 409; the same goes for a known registration
  // that names somebody else's address.
  if (taken && taken.id !== begun?.userId) {
    countTaken()
    refuse(409, 'address or number taken')
  }
  // Messages are limited by user id once there is a registration, and before that by the address
  // itself, in lower case so that different spellings share one count.
  const account = begun?.userId ?? (username.toLowerCase() || phone)
  const user = begun ? personOf(tenant, begun) : newcomer()
  // A function, because a newcomer has no address until writeAddress has run further down;
  // sendCode must get the value from after that.
  const addressOf = () => (username ? user.username : user.mobilePhoneNumber)
  // Others may have asked all the time: the last message has a code that holds.
  const isSent = !known && begun?.sentTo.has(addressOf() ?? '')
  if (isSent && isTooOften(call, 'message', account)) return call.body(null, 204)
  admitTry(call, 'message', account)()
  // Comes after the message limit, so that a call ended there leaves no new registration behind.
  const registration = begun ?? addRegistration(tenant, user)
  user.language = textOf(body.language) === 'en' ? 'en' : 'de'
  const address = username ? { username } : { mobilePhoneNumber: phone }
  if (!begun) writeAddress(user, address)
  // An address added to an existing registration is not written to the user here. It waits in
  // newAddress with a code of its own, and the code call writes it once that code comes back.
  if (known) askForProof(tenant, known, address)
  else sendCode(tenant, registration, addressOf())
  return call.body(null, 204)
})

function writeAddress(user: User, { username, mobilePhoneNumber }: Address) {
  if (username) setAddress(user, username)
  else setPhone(user, mobilePhoneNumber ?? '')
}

const inviterOf = (tenant: Tenant, registration: Registration) =>
  tenant.users.get(personOf(tenant, registration).invitedBy ?? '')

const newcomer = () => newUser({ id: secretId('u'), state: 'INVITED' })

/**
 * A registration of somebody with this address: who asks twice, or has lost an invitation, gets a code for the same one.
 * Where the address has a holder already, only the holder's own counts.
 */
const unfinishedOf = (tenant: Tenant, address: string, holder: User | undefined) =>
  allRegistrations(tenant).find(
    (each) => !each.completed && (!holder || each.userId === holder.id) && isAddressOf(personOf(tenant, each), address),
  )

/**
 * Gives the registration for an id, or ends the call: 404 for an unknown id or one replaced by an
 * invitation, 409 when it is completed.
 */
function openRegistration(tenant: Tenant, id = ''): Registration {
  const registration = findById(tenant, id) ?? refuse(404, 'no such registration')
  if (registration.completed) refuse(409, 'already completed')
  // The code of an invitation leads on to its registration, an id can't.
  if (registeredAs(tenant, registration) !== registration) refuse(404, 'invited meanwhile')
  return registration
}

/**
 * Somebody who began alone may have been invited or imported since, with the same address. That user's registration
 * counts then: a second user with one address could never sign in.
 */
function registeredAs(tenant: Tenant, own: Registration, address: Address = personOf(tenant, own)) {
  // The address is the user's own by default. The code call passes the newly proved one instead,
  // which the user doesn't have yet, so that its holder is found before it is written.
  const { username, mobilePhoneNumber = '' } = address
  const holder = username ? findByAddress(tenant, username) : findByPhone(tenant, mobilePhoneNumber)
  if (!holder || holder.id === own.userId) return own
  // A confirmed holder has an account already, so there is nothing left to register.
  if (holder.state === 'CONFIRMED') refuse(409, 'already completed')
  return allRegistrations(tenant).find(({ userId }) => userId === holder.id) ?? refuse(404, 'no such registration')
}

registrationService.post('/confirmation/code', async (call) => {
  const tenant = call.get('tenant')
  const body = await bodyOf(call)
  const countWrongCode = admitTry(call, 'code')
  const sent = plainCode(textOf(body.code)).toUpperCase()
  const registration = findByCode(tenant, sent)
  if (!registration) {
    countWrongCode()
    return refuse(404, 'unknown code')
  }
  if (registration.completed) refuse(409, 'already completed')
  // A registration can be found by its first code or by the one sent to a new address. Only the
  // latter brings an address to write.
  const proved = registration.newAddress?.code === sent ? registration.newAddress : undefined
  // From here on the user may be another than the one the code was made for: if A registered alone
  // and was then invited as B with the same address, the answer carries B's id and profile.
  const meant = registeredAs(tenant, registration, proved)
  const user = personOf(tenant, meant)
  const countWrongFactor = admitTry(call, 'secondFactor', user.id)
  const factors = recordsIn(body.multiFactorAuth)
  if (!secondFactorFits(tenant, user, factors)) {
    // A call without factors is how a client learns that one is needed, so it gets the 401 without
    // counting as a wrong try.
    if (factors.length) {
      countWrongFactor()
      noteWrongFactor(registration)
    }
    return refuse(401, 'wrong second factor')
  }
  // Must stay behind the second factor: neither the proof nor the new address may take effect for
  // somebody who fails it.
  const confirmed = addressProvedBy(registration, sent) ?? ''
  if (proved) writeAddress(user, proved)
  const { username, mobilePhoneNumber, emailExists, mobilePhoneNumberExists, firstname, lastname } = user
  const seen = userFor(tenant, user, user)
  const values = fieldsOf(tenant).map(({ customFieldId }) => [slotOf(customFieldId), seen[slotOf(customFieldId)]])
  return call.json({
    id: meant.id,
    username,
    emailExists,
    mobilePhoneNumberExists,
    emailConfirmed: isAddressOf({ username }, confirmed),
    mobilePhoneNumberConfirmed: isAddressOf({ mobilePhoneNumber }, confirmed),
    takesAnyAddress: takesAnyAddressFrom(inviterOf(tenant, meant)),
    firstname,
    lastname,
    ...Object.fromEntries(values),
  })
})

/** Lists write "1980-02-01" or "1.2.80" for whoever types "1.2.1980", and lose zeros before numbers. Phones type in capitals. */
function plainFactor(value: string) {
  // "1980-02-01" gives 1980, 02, 01, then 80, 2, 1, and sorted "1 2 80"; "1.2.1980" ends up the
  // same. Sorting makes it irrelevant whether the year comes first or last.
  const parts = value.toLowerCase().match(/[^\s./-]+/g) ?? [value]
  // Only three parts are taken for a date. A lone "1980" keeps its century, since it may be any
  // number.
  const century = parts.length === 3 ? /^(19|20)(?=\d\d$)/ : ''
  return parts
    .map((part) => withoutZeros(part.replace(century, '')))
    .toSorted()
    .join(' ')
}

/** Who was invited with a value in the second-factor field must know it. */
function secondFactorFits(tenant: Tenant, user: User, answers: Record<string, unknown>[]) {
  // Asks only for enabled factor fields in which this user has a value, and each of them needs a
  // matching answer. With no such field every() is true, and the code alone is enough.
  return fieldsOf(tenant)
    .filter(({ enabled, multiFactorAuth, customFieldId }) => enabled && multiFactorAuth && user[slotOf(customFieldId)])
    .every(({ customFieldId }) =>
      answers.some(
        (answer) =>
          Number(answer.customFieldId) === customFieldId &&
          plainFactor(textOf(answer.value)) === plainFactor(user[slotOf(customFieldId)]!),
      ),
    )
}

registrationService.put('/confirmation/:id', async (call) => {
  const tenant = call.get('tenant')
  const user = personOf(tenant, openRegistration(tenant, call.req.param('id')))
  // The address was proved by the code; a form cannot replace it.
  const { username: _, mobilePhoneNumber: __, ...sent } = await bodyOf(call)
  // The user is both the one changed and the one who changes, so the profile is written with the
  // user's own rights.
  writeProfile(tenant, user, sent, user)
  noteEdit(user)
  return call.body(null, 204)
})

registrationService.post('/confirmation/:id/image', async (call) => {
  const tenant = call.get('tenant')
  const user = personOf(tenant, openRegistration(tenant, call.req.param('id')))
  setPicture(tenant, `user ${user.id}`, uploadedPicture(await readUpload(call)))
  touch(user)
  return call.body(null, 204)
})

// The order matters: setPassword ends the call when the password is refused, so the registration
// stays open and the same id can be used for another attempt.
registrationService.post('/confirmation/:id/password', async (call) => {
  const tenant = call.get('tenant')
  const user = personOf(tenant, openRegistration(tenant, call.req.param('id')))
  if (!user.emailExists && !user.mobilePhoneNumberExists) refuse(400, 'no address to sign in with')
  setPassword(call, user, textOf((await bodyOf(call)).password))
  completeRegistration(tenant, user)
  return answerSignedIn(call, tenant, user)
})

/** The signed-in user, who must be allowed to bring in new people. */
function inviter(call: Call) {
  const caller = signedIn(call)
  if (!mayInvite(caller.tenant, caller.me)) refuse(400, 'may not invite')
  return caller
}

registrationService.get('/confirmation/code/user/:userId', (call) => {
  const { tenant } = inviter(call)
  const registration = registrationOf(tenant, call.req.param('userId'))
  if (!registration || registration.completed) refuse(404, 'not invited')
  return call.json({ code: showCode(call, registration) })
})

registrationService.post('/appinvitation', async (call) => {
  const { tenant, me } = inviter(call)
  const body = await bodyOf(call)
  if (body.mobilePhoneNumber && !tenant.properties.smsInvitationEnabled) refuse(400, 'no invitation of a number')
  const sentId = created.find(tenant, me, body.cmId)
  // Only an unfinished registration counts as sent before; once it is completed, the invitation is
  // handled as a new one.
  const sentBefore = allRegistrations(tenant).find(({ userId, completed }) => userId === sentId && !completed)
  const known = sentBefore && personOf(tenant, sentBefore)
  if (known && wouldWin(tenant, me, known)) refuse(400, 'this person may do more than you')
  const user = known ?? {
    ...newcomer(),
    invitedBy: me.id,
    language: textOf(body.language) || me.language,
  }
  // A repeated request writes the profile again only while nobody has edited the user since.
  // Otherwise the later edit stays and the caller just gets the code.
  if (!sentBefore || !created.isEdited(tenant, me, body.cmId, user)) {
    admitTry(call, 'lookup')() // it tells whether an address is taken
    writeProfile(tenant, user, { ...body, username: textOf(body.username) || textOf(body.email) }, me)
    // Only an admin or a superior can pass this on; from others the wish is ignored without an
    // error.
    if (body.superior === true && (me.admin || me.superior)) user.superior = true
    // Checked after writeProfile, which fills in the name, and before a new user is put into
    // tenant.users.
    if (!user.lastname) refuse(400, 'a last name is needed')
    user.alias ??= displayName(user.firstname, user.lastname)
    noteEdit(user)
    tenant.users.set(user.id, user)
    created.note(tenant, me, body.cmId, user.id, user)
  }
  // Reuses the earlier registration if there is one, so a repeated request adds no second
  // registration for the same user.
  const code = showCode(call, sentBefore ?? addRegistration(tenant, user))
  return call.json({ userId: user.id, code })
})

registrationService.put('/appinvitation/reminder', async (call) => {
  const { tenant } = inviter(call)
  const user = tenant.users.get(textOf((await bodyOf(call)).userId)) ?? refuse(404, 'no such user')
  remind(tenant, user)
  return call.body(null, 204)
})
