// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AppSystemService } from '@/tenant/AppSystemService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import * as ZvPhoneNumberService from '@/ui/utilities/ZvPhoneNumberService'
import { keyOf } from '@/user/custom-fields/customFields'
import { UserCacheService } from '@/user/data/UserCacheService'
import { profileOf, saveProfile } from './profileForm'

const backend = useBackend()
/**
 * The backend's own record, not a copy: what a test assigns to it is stored at once, and a later
 * save shows in it.
 */
const userOf = (id: string) => backend.tenant().users.get(id)!
/**
 * Looks up the tenant on each call, so the list is the one in force at that moment.
 */
const fields = () => backend.tenant().properties.tenantConfigProfileFieldResponseList!

// The reset comes before the property is set on the tenant. The app gets the backend's own field
// objects, so a protection that a test changes later takes effect without loading anything. The
// phone number service has to be ready because profileOf formats numbers.
beforeEach(async () => {
  await backend.cause('reset')
  await ZvPhoneNumberService.ready()
  vi.spyOn(AppSystemService, 'getUserProfileCustomFields').mockImplementation(fields)
  vi.spyOn(NotificationFactory, 'error').mockResolvedValue()
  backend.tenant().properties.editUserProfileSuperiorEnabled = true
})
afterEach(() => backend.signOutHere())

/**
 * The option of field 3 that brings the role of a superior.
 */
const TEAM_LEAD = '31'

test.each([
  { viewer: 'mara', id: 'u4', options: `30,${TEAM_LEAD}`, isSuperior: true, why: 'an option gives the role' },
  { viewer: 'mara', id: 'u2', options: '30', isSuperior: false, why: 'without the option it goes' },
  { viewer: 'jonas', id: 'u16', options: '30', isSuperior: false, why: 'superiors take it too' },
  { viewer: 'jonas', id: 'u16', options: '', hidden: true, isSuperior: true, why: 'what the viewer cannot see counts' },
  { viewer: 'mara', id: 'u16', options: undefined, isSuperior: true, why: 'who changes nothing leaves it' },
])('$why', async ({ viewer, id, options, hidden, isSuperior }) => {
  // Prepared before the user is loaded, so that the wrapper starts with it. Only the hidden case
  // stores the option: in the other cases of u16 field 3 is empty, and '30' is a real change that
  // takes the role away.
  if (id === 'u16') Object.assign(userOf(id), { superior: true, state: 'CONFIRMED', custom3: hidden && TEAM_LEAD })
  if (hidden) fields().find((field) => field.customFieldId === 3)!.readProtection = ['ADMIN']
  await backend.signInHere(viewer)
  const wrapper = await UserCacheService.reloadUser(id)
  const form = profileOf(wrapper)
  // In the last two cases the form stays as it was loaded. No option field differs then, and
  // followSuperiorRole leaves the role alone.
  if (!hidden && options !== undefined) form.values[3] = options
  await saveProfile(wrapper, form)
  // The role must be right in the stored record and also in the wrapper that the app goes on
  // using.
  expect([userOf(id).superior, wrapper.user.superior]).toEqual([isSuperior, isSuperior])
})

test('what the viewer does not see or has not changed stays as it was', async () => {
  Object.assign(userOf('u5'), { custom5: 'nina@home.example' })
  await backend.signInHere('mara')
  // Copied, because saving changes the stored record itself, which would then be compared with
  // itself.
  const own = { ...userOf('u5') }
  const wrapper = await UserCacheService.reloadUser('u5')
  await saveProfile(wrapper, { ...profileOf(wrapper), firstname: 'Nina Marie' })
  expect(userOf('u5')).toMatchObject({
    ...own,
    firstname: 'Nina Marie',
    alias: 'Weiß, Nina Marie',
    lastModified: expect.any(String),
  })
})

test('what others have saved while the form was open stays, and blanks make no new value', async () => {
  await backend.signInHere('mara')
  // Stored before the user is loaded, so option 2 belongs to the common base of both changes.
  userOf('u5').custom2 = '2'
  const wrapper = await UserCacheService.reloadUser('u5')
  const before = profileOf(wrapper)
  // Others save after `before` was taken. The form knows nothing of this and still holds the old
  // first name.
  Object.assign(userOf('u5'), { firstname: 'Antonia', custom1: 'P-77', custom2: '2,12', lastModified: 'later' })
  // Adds option 21 while the others have added 12, which must end as '2,12,21'. The blanks around
  // the surname and in field 9 must not be stored.
  const form = { ...before, lastname: ' Neumann ', values: { ...before.values, 2: '2,21', 9: ' CC-1 ' } }
  await saveProfile(wrapper, form, before)
  expect(userOf('u5')).toMatchObject({
    firstname: 'Antonia',
    lastname: 'Neumann',
    alias: 'Neumann, Antonia',
    custom1: 'P-77',
    custom2: '2,12,21',
    custom9: 'CC-1',
  })
})

// Each row names what is stored in the end: the locked value stays old, while the other change of
// the same form is saved.
test.each([
  ['name', { firstname: 'Tom', custom4: '+494055512041' }],
  ['profile field', { firstname: 'Thomas', custom4: '+494055512040' }],
])('a %s that was locked while it was edited is not "Saved!"', async (kind, stored) => {
  // A spy on a method that is already spied on keeps its earlier calls, so the counts start anew
  // for this row.
  const saved = vi.spyOn(NotificationFactory, 'success').mockClear()
  const told = vi.spyOn(ZvPopupService, 'alert').mockClear().mockResolvedValue(true)
  await backend.signInHere('tom')
  const wrapper = await UserCacheService.reloadUser('u4')
  const form = profileOf(wrapper)
  const edited = { ...form, firstname: 'Thomas', values: { ...form.values, 4: '+494055512041' } }
  // The lock comes after the form was loaded and filled in, as when an administrator sets it
  // meanwhile.
  if (kind === 'name') backend.tenant().properties.userChangeNameProtection = ['ADMIN']
  else fields().find((field) => field.customFieldId === 4)!.writeProtection = ['ADMIN']
  await saveProfile(wrapper, edited, form)
  expect(userOf('u4')).toMatchObject(stored)
  expect([saved.mock.calls.length, told.mock.calls.length]).toEqual([0, 1])
  // Nothing differs in this form, so the success is told now, and the number of alerts stays at 1.
  await saveProfile(wrapper, profileOf(wrapper))
  expect([saved.mock.calls.length, told.mock.calls.length]).toEqual([1, 1])
})

test.each(['knows', 'does not know yet'])(
  'what was typed for a deleted field is no value of the one with its number, which the app %s',
  async (knows) => {
    const field = fields().find(({ customFieldId }) => customFieldId === 8)!
    // The time of creation tells apart two fields that bear the same number one after the other.
    field.createdAt = '2026-01-01T08:00:00.000Z'
    // A deep copy, as the field object itself is changed below. It keeps the list as the app saw
    // it before.
    const seen = structuredClone(fields())
    await backend.signInHere('mara')
    const wrapper = await UserCacheService.reloadUser('u5')
    const before = profileOf(wrapper)
    // The key is made while the old time of creation stands, so 'Desk 7' belongs to the deleted
    // field.
    const form = { ...before, lastname: 'Neumann', values: { ...before.values, [keyOf(field)]: 'Desk 7' } }
    field.createdAt = '2026-02-01T08:00:00.000Z'
    // Here the app still works with the old list, in which the typed value seems to have its
    // field.
    if (knows !== 'knows') vi.mocked(AppSystemService.getUserProfileCustomFields).mockReturnValue(seen)
    userOf('u5').custom8 = 'Team 3'
    await saveProfile(wrapper, form, before)
    // The surname is saved all the same, and the new field keeps its own 'Team 3'.
    expect(userOf('u5')).toMatchObject({ lastname: 'Neumann', custom8: 'Team 3' })
  },
)
