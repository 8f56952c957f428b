/*
 * Answers the HTTP calls that read, check and change user profiles. Handlers take the organisation
 * and the caller from `signedIn`, and those that change a user get all three from `changeable`,
 * which refuses before anything is written. What is left to do goes to the functions of the
 * profile and user modules. Changes then end in `changed`, but for a deletion, which answers by
 * itself.
 */
import { Hono } from 'hono'
import type { User } from '@/user/data/User'
import { bodyOf, refuse, signedIn, textOf, type Call, type CallEnv } from '../frame/call'
import { edit } from '../frame/edits'
import { forgetDeleted } from '../frame/forgotten'
import { touch, type Tenant } from '../frame/tenant'
import { admitTry } from '../frame/tries'
import { findableBy } from './findable'
import { fieldNamed, holderOf, writeProfile } from './profile'
import {
  activateUser,
  deactivateUser,
  deleteUser,
  findByAddress,
  findByPhone,
  mayInvite,
  seesField,
  tellChangedAccount,
  userFor,
} from './users'

export const profiles = new Hono<CallEnv>()

const MOST_IDS = 30

profiles.get('/', (call) => {
  const { tenant, me } = signedIn(call)
  const ids = call.req.queries('ids') ?? []
  if (ids.length > MOST_IDS) refuse(400, `at most ${MOST_IDS} ids`)
  // Unknown ids drop out without an error, so the answer can be shorter than the list that was
  // asked for.
  const users = ids.flatMap((id) => tenant.users.get(id) ?? [])
  return call.json(users.map((user) => userFor(tenant, me, user)))
})

/** Tells who invites that an address is taken, but not by whom when a search wouldn't find that person. */
profiles.get('/lookup', (call) => {
  const { tenant, me } = signedIn(call)
  if (!mayInvite(tenant, me)) refuse(400, 'may not invite')
  admitTry(call, 'lookup')()
  const { username = '', mobilePhoneNumber = '' } = call.req.query()
  // The address goes first: when it belongs to one person and the number to another, the answer is
  // about the holder of the address.
  const user = findByAddress(tenant, username) ?? findByPhone(tenant, mobilePhoneNumber) ?? refuse(404, 'free')
  const isKnown = user.invitedBy === me.id || findableBy(tenant, me).includes(user)
  return call.json(isKnown ? userFor(tenant, me, user) : { id: 'unknown', state: user.state })
})

// This reserves nothing: somebody else can take the value before the form is saved, so
// `writeProfile` looks again and may still refuse with 409.
profiles.put('/customfield/validate', async (call) => {
  const { tenant, me } = signedIn(call)
  const { customFieldId, value } = await bodyOf(call)
  const field = fieldNamed(tenant, customFieldId)
  if (!field || !seesField(me, field)) refuse(404, 'no such field')
  // The caller's own id is left out, or else an unchanged value would count as taken.
  if (holderOf(tenant, field, textOf(value), me.id)) refuse(409, 'value taken')
  return call.body(null, 204)
})

// Has to stand after `/lookup`: Hono goes by the order of registration, and `lookup` would be
// taken for a user's id here.
profiles.get('/:userId', (call) => {
  const { tenant, me } = signedIn(call)
  return call.json(userFor(tenant, me, userOfCall(call, tenant)))
})

const userOfCall = (call: Call, tenant: Tenant) =>
  tenant.users.get(call.req.param('userId') ?? '') ?? refuse(404, 'no such user')

/**
 * These are looked up in `tenant.properties` as they stand, so each must be the name of a property
 * there.
 */
type Right = 'editUserProfileSuperiorEnabled' | 'deleteUserSuperiorEnabled' | 'deactivateUserSuperiorEnabled'

/**
 * The user whom the caller may change: administrators anybody, superiors all but administrators if the organisation gives
 * them the right, or if they always have it.
 */
function changeable(call: Call, right?: Right | 'always', ownAllowed = false) {
  const { tenant, me } = signedIn(call)
  const user = userOfCall(call, tenant)
  // Without a `right` this never holds, which leaves the call to administrators.
  const asSuperior = right && me.superior && (right === 'always' || tenant.properties[right]) && !user.admin
  if (!me.admin && !asSuperior && !(ownAllowed && me.id === user.id)) refuse(400, 'not allowed')
  return user.state === 'DELETED' ? refuse(404, 'no such user') : { tenant, me, user }
}

function changed(call: Call, user: User) {
  touch(user)
  return call.body(null, 204)
}

profiles.put('/:userId/profile', async (call) => {
  const { tenant, me, user } = changeable(call, 'editUserProfileSuperiorEnabled', true)
  const body = await bodyOf(call)
  // A refusal in here ends the call before `changed` touches the user.
  edit(user, body, () => writeProfile(tenant, user, body, me))
  return changed(call, user)
})

profiles.delete('/:userId/profile', (call) => {
  const { tenant, me, user } = changeable(call, 'deleteUserSuperiorEnabled', true)
  deleteUser(tenant, user, me)
  tellChangedAccount(tenant, user)
  forgetDeleted(tenant)
  return call.body(null, 204)
})

/** `enabled` means the lock, not the user. */
profiles.put('/:userId/lock', async (call) => {
  const { tenant, me, user } = changeable(call, 'deactivateUserSuperiorEnabled')
  // Only a literal `true` locks; a missing or other value unlocks.
  if ((await bodyOf(call)).enabled === true) deactivateUser(tenant, user, me)
  else activateUser(user)
  tellChangedAccount(tenant, user)
  return changed(call, user)
})

profiles.put('/:userId/admin', async (call) => {
  const { user } = changeable(call)
  user.admin = (await bodyOf(call)).enabled === true
  return changed(call, user)
})

profiles.put('/:userId/role/superior', async (call) => {
  const { user } = changeable(call, 'always')
  user.superior = (await bodyOf(call)).enabled === true
  return changed(call, user)
})
