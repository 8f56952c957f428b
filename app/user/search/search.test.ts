// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { UserService } from '@/shell/session/UserService'
import { subjects } from '@/shell/subjects'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { tenant } from '@/tenant/tenantRecord'
import type { UserWrapper } from '../data/User'
import { UserCacheService } from '../data/UserCacheService'
import { UserDataService } from '../data/UserDataService'
import { passing, withNames } from './matchUsers'
import { filterOf, newSearchChoices, type SearchChoices } from './searchChoices'
import { UserSearchService } from './UserSearchService'

/**
 * Checks that the search among users the app holds finds the same people as the search on the test
 * backend. One sign-in serves the whole file: `beforeAll` fills the tenant and loads `everybody`,
 * and the later tests filter that list or work on copies of it. Filters are made by `filterOf`
 * from form choices, so the form's rules are tested along with the matching. Some tests change the
 * backend's records, the services or the open group for their own case.
 */
const backend = useBackend(() => UserCacheService.start())
const idsOf = (wrappers: UserWrapper[]) => wrappers.map(({ user }) => user.id).toSorted()
/**
 * Read at each call, because the tenant's fields are only put in place by `beforeAll`, after this
 * line has run.
 */
const fields = () => tenant.value.tenantConfigProfileFieldResponseList!

let everybody: UserWrapper[]
beforeAll(async () => {
  await backend.signInHere('mara')
  tenant.value = { ...backend.tenant().properties }
  everybody = (await UserSearchService.getAllUsers()).allUsersFromServer
})

// Each row lays one choice over an empty form. Option ids are compared whole, so "2" must not find
// holders of "12". Phone numbers lose their signs first: "040 / 555" becomes "40555" and "+49 (0)
// 40 555" becomes "+4940555", both parts of a number stored with its country code.
test.each<[string, Partial<SearchChoices>]>([
  ['created', { state: 'user_state_created' }],
  ['invited', { state: 'user_state_invited' }],
  ['created or invited', { state: 'user_state_created_or_invited' }],
  ['registered', { state: 'user_state_confirmed' }],
  ['deactivated', { state: 'user_state_deactivated' }],
  ['administrators', { role: 'ADMIN' }],
  ['superiors', { role: 'SUPERIOR' }],
  ['names in parts and without accents', { firstname: 'O', lastname: 'ztur' }],
  ['an option whose id is a part of another one', { customFields: { 2: '2' } }],
  ['two fields', { customFields: { 2: '12', 3: '30' } }],
  ['a text', { customFields: { 1: '5' } }],
  ['a blank that the keyboard has added', { firstname: 'Jonas ', customFields: { 1: ' P-1002 ' } }],
  ['a number as the profile shows it', { customFields: { 4: '+49 40 555' } }],
  ['a number as people dial it', { customFields: { 4: '040 / 555' } }],
  ['a number as letters have it', { customFields: { 4: '+49 (0) 40 555' } }],
])('among those who are held the same people are found as on the server: %s', async (_, choices) => {
  const filter = filterOf({ ...newSearchChoices(), ...choices })
  const { allUsersFromServer } = await UserSearchService.serverAdvancedSearch(filter)
  // Without these two bounds a filter that finds nobody, or one that both sides ignore, would pass
  // as agreement.
  expect(allUsersFromServer.length).toBeGreaterThan(0)
  expect(allUsersFromServer.length).toBeLessThan(everybody.length)
  expect(idsOf(passing(everybody, filter, fields()))).toEqual(idsOf(allUsersFromServer))
})

test('an option that was deleted while it was chosen asks for nothing', () => {
  // The key itself must be absent: `choiceIn` gives undefined for an unknown option, and the loop
  // goes on before it writes the field.
  expect(filterOf({ ...newSearchChoices(), customFields: { 2: 'gone', 3: '30' } })).not.toHaveProperty('custom2')
})

test('people near a place', async () => {
  // The form holds kilometres, the filter metres: 10 becomes a distance of 10000.
  const near = async (kilometres: number) => {
    const place = JSON.stringify({ name: 'Hamburg', latitude: 53.55, longitude: 9.99, kilometres })
    const filter = filterOf({ ...newSearchChoices(), customFields: { 7: place } })
    return (await UserSearchService.serverAdvancedSearch(filter)).fullCount
  }
  const [close, far] = [await near(10), await near(500)]
  expect(close).toBeGreaterThan(0)
  // Strictly more, so a radius that is ignored would fail.
  expect(far).toBeGreaterThan(close)
})

test.each([
  ['2: nothing', {}, 'B4'],
  ['2: an option that has desks', { 2: '12' }, 'B4'],
  ['2: another option', { 2: '2' }, undefined],
])('a field that depends on another one asks for its value only while it is shown: %s', (_, values, asked) => {
  // Field 8 keeps "B4" in the form in all rows; only the value of field 2 decides whether it
  // reaches the filter.
  expect(filterOf({ ...newSearchChoices(), customFields: { ...values, 8: 'B4' } }).custom8).toBe(asked)
})

test('the stored list is searched by the beginnings of names, and by what people sign in with', async () => {
  const find = async (text: string) =>
    (await UserSearchService.findUsersInCache(text)).map(({ smallProfile }) => smallProfile.userDisplayName)
  expect(await find('ozt')).toEqual(['Öztürk, Jonas'])
  expect(await find('JO ÖZ')).toEqual(['Öztürk, Jonas'])
  expect(await find('turk')).toEqual([])
  expect(await find('Jonas@demo.example')).toEqual(['Öztürk, Jonas'])
  // Both spellings shrink to digits within the stored number: the first to "1713920001", the
  // second, without its "(0)", to "491713920001".
  for (const number of ['0171 392 00 01', '+49 (0)171 3920001']) expect(await find(number)).toHaveLength(1)
})

test.each([
  ['Łukasz van der Berg', 1],
  ['van der berg', 1],
  ['lukasz berg', 1],
  ['lukasz erg', 0],
  ['lukasz o’brien', 1],
  ['lukasz ludenscheidt', 1],
  ['O’Brien-Lüd', 1],
])('a name of several words is found among those who are held as on the server: %s', async (text, count) => {
  const user = backend.tenant().users.get('u40')!
  const before = { ...user }
  // Registered before the change, so the shared backend record gets its names back even when an
  // expectation fails.
  onTestFinished(() => void Object.assign(user, before))
  Object.assign(user, { firstname: 'Łukasz', lastname: "van der Berg O'Brien-Lüdenscheidt" })
  // The user must be a new object: compared names are remembered per record, and a record changed
  // in place could still be matched by its old ones.
  const held = everybody.map((wrapper) => (wrapper.user.id === user.id ? { ...wrapper, user: { ...user } } : wrapper))
  expect(withNames(held, text)).toHaveLength(count)
  expect((await UserSearchService.serverBasicSearch(text)).fullCount).toBe(count)
})

test.each([
  [20, 20, false],
  [21, 20, true],
])('of %i hits of a short search %i are kept', async (sent, kept, moreHitsAvailable) => {
  const users = everybody
    .slice(0, 1)
    .flatMap(({ user }) =>
      Array.from({ length: sent }, (_, index) => ({ ...user, id: `x${index}`, enabled: index % 2 === 0 })),
    )
  vi.spyOn(UserDataService, 'searchForUsers').mockResolvedValue({ users, fullCount: 40 })
  const all = await UserSearchService.serverBasicSearch('x')
  expect([all.allUsersFromServer.length, all.moreHitsAvailable]).toEqual([kept, moreHitsAvailable])
  const enabled = await UserSearchService.serverBasicSearch('x', true)
  expect([enabled.allUsersFromServer.length, enabled.moreHitsAvailable]).toEqual([kept / 2, moreHitsAvailable])
})

test('who is not listed is found by those who share a group, and not by all whose app holds the author of a post', async () => {
  // Administrators get all held people unfiltered, which would hide the rule tested here.
  vi.spyOn(UserService, 'hasRoleAdmin').mockReturnValue(false)
  await UserCacheService.getUser('u5')
  const properties = vi.spyOn(TenantConfigurationService, 'getTenantProperties')
  properties.mockReturnValue({ tenantKey: 'tellimora', userNotSearchable: true })
  const find = () => idsOf(UserSearchService.findUsersInOwnGroups('weiß'))
  expect(find()).toEqual([])
  subjects.group = { peopleWithUser: () => new Set(['u5']) } as typeof subjects.group
  expect(find()).toEqual(['u5'])
  properties.mockReturnValue({ tenantKey: 'tellimora' })
  // With the group gone, only being listed can still let this person be found.
  subjects.group = undefined
  expect(find()).toEqual(['u5'])
})
