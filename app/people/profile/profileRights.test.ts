/*
 * Checks the rights in a profile for combinations of viewer, shown person and tenant switches. The
 * first table compares the complete list of rights given, so one too many fails as well as one
 * missing. The second looks only at the two rights to send a code, by the state of the account.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { UserService } from '@/shell/session/UserService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { UserWrapper } from '@/user/data/User'
import { profileRights } from './profileRights'

// Keeps the id and roles mocked for one row from reaching the next test.
afterEach(() => vi.restoreAllMocks())

const switches = {
  rapidGroupEnabled: true,
  editUserProfileSuperiorEnabled: true,
  deactivateUserSuperiorEnabled: true,
  deleteUserSuperiorEnabled: true,
}

// The viewer is u1, so a row with u1 is about the own profile. The two rows of a superior looking
// at u2 show what the switches add: without them only the superior role can be changed. An
// administrator gets these rights without any switch.
test.each([
  ['member', 'u2', switches, ['mayChat']],
  ['member', 'u1', switches, ['isOwn', 'mayEdit', 'seesLogin']],
  ['superior', 'u1', switches, ['isOwn', 'mayEdit', 'seesLogin', 'showsSuperior']],
  ['superior', 'u2', {}, ['mayChangeSuperior']],
  ['superior', 'u2', switches, ['mayChangeSuperior', 'mayChat', 'mayDelete', 'mayEdit', 'mayLock']],
  ['superior', 'administrator', switches, ['mayChat', 'showsAdmin']],
  ['admin', 'u2', {}, ['mayChangeAdmin', 'mayChangeSuperior', 'mayDelete', 'mayEdit', 'mayLock', 'seesLogin']],
])('a %s who looks at %s with %o', (role, id, properties, expected) => {
  vi.spyOn(UserService, 'getUserId').mockReturnValue('u1')
  vi.spyOn(UserService, 'hasRoleAdmin').mockReturnValue(role === 'admin')
  vi.spyOn(UserService, 'hasRoleSuperior').mockReturnValue(role === 'superior')
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue(properties)
  // Only the id administrator has the admin role, which takes a superior's power away: chat is
  // left, but no editing, locking or deleting.
  const rights = Object.entries(
    profileRights({ user: { id, admin: id === 'administrator' }, smallProfile: {} } as UserWrapper),
  )
  // The names are sorted, so the expected lists have to be in alphabetical order.
  expect(rights.flatMap(([name, isGiven]) => (isGiven ? name : [])).toSorted()).toEqual(expected)
})

test.each([
  [{ isCreated: true, enabled: true }, true, false],
  [{ isInvited: true, enabled: true }, true, true],
  [{ isInvited: true, enabled: false }, false, false], // the code would open nothing
  [{ isConfirmed: true, enabled: true }, false, false],
])('%o: code is sent %j, again %j', (smallProfile, isSent, isSentAgain) => {
  // Sending again needs an administrator, so the role is fixed and the rows differ by the account
  // alone.
  vi.spyOn(UserService, 'hasRoleAdmin').mockReturnValue(true)
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue({})
  const { maySendCode, maySendCodeAgain } = profileRights({ user: { id: 'u2' }, smallProfile } as UserWrapper)
  // A field missing from the profile makes the second right undefined, which Boolean turns into
  // the expected false.
  expect([maySendCode, maySendCodeAgain].map(Boolean)).toEqual([isSent, isSentAgain])
})
