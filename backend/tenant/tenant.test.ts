// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MapEntry, MapView } from '@/place/data/Map'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'
import type { User } from '@/user/data/User'
import { userIdsOf } from '../frame/rights'
import { claimsIn, startTestServer } from '../testClient'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeEach(async () => {
  // Replaces console.log for the test run, so what the server prints doesn't mix with the results.
  vi.spyOn(console, 'log').mockReturnValue()
  // The tests change and delete the data they work on, so each one starts its own server, and
  // afterEach stops it again.
  server = await startTestServer({ testSwitches: true })
})
afterEach(() => server.stop())

/**
 * The path is given without its /service/ prefix. The extra headers reach ask, which spreads them
 * last, so they can replace its defaults such as X-TENANT-KEY.
 */
const call = (method: string, path: string, body?: unknown, token?: string, headers = {}) =>
  server.ask(`/service/${path}`, { method, body, token, headers })

test('organisations are found by key and by name, and edited by administrators only', async () => {
  // The header given here replaces the key tellimora that ask sends by default. The organisation
  // has to be found by the query alone.
  const search = (query: string) =>
    call('GET', `tenant/v1/config/app/search?appKey=tellimora&${query}`, undefined, undefined, { 'X-TENANT-KEY': '' })
  expect((await search('tenantKey=hafenwerk')).data.title).toBe('Hafenwerk')
  expect((await search('tenantName=Hafenwerk')).data.tenantKey).toBe('hafenwerk')
  // A name has to match as a whole, apart from case and outer spaces; nothing is called just
  // "harbour", so this ends in 404.
  expect((await search('tenantName=harbour')).status).toBe(404)

  const admin = await server.signIn('mara')
  const { data: record } = await search('tenantKey=tellimora')
  // Three kinds of change in one record: supportPhone is undefined, so JSON drops it and saving
  // clears it, while formEnabled and primaryColorDefault are expected not to be taken over from
  // the body.
  const edited = {
    ...record,
    title: 'New name',
    supportPhone: undefined,
    formEnabled: false,
    primaryColorDefault: '#000000',
  }
  // The same body succeeds for mara below, so this 400 comes from who sends it and not from a
  // value in it.
  expect((await call('PUT', 'tenant/v1/config/app', edited, await server.signIn('tom'))).status).toBe(400)
  expect((await call('PUT', 'tenant/v1/config/app', { ...edited, primaryColor: 'red;}' }, admin)).status).toBe(400)
  const { data: saved } = await call('PUT', 'tenant/v1/config/app', edited, admin)
  expect(saved).toMatchObject({ title: 'New name', formEnabled: true, tenantKey: record.tenantKey })
  // The second operand counts only if the first is unset, so this passes only when both are unset.
  expect(saved.supportPhone ?? saved.primaryColorDefault).toBeUndefined()

  const legal = () => call('GET', 'tenant/v1/config/legal/term/public')
  const { terms } = (await legal()).data
  // Covers the three cases of legalText at once: de is sent unchanged and must keep its time, fr
  // is new, and en is left out and must disappear. No lastModified is sent, so the check for late
  // edits doesn't apply.
  await call('PUT', 'tenant/v1/config/legal/term', { terms: { de: terms.de.value, fr: '<p>Bonjour</p>' } }, admin)
  expect((await legal()).data.terms).toMatchObject({ de: terms.de, fr: { value: '<p>Bonjour</p>' } })
  expect((await legal()).data.terms.en).toBeUndefined()
})

test('profile fields: values must be able to become unique, and go with their field', async () => {
  const admin = await server.signIn('mara')
  const fields = server.tenants.get('tellimora')!.properties.tenantConfigProfileFieldResponseList!
  const site = fields.find((field) => field.customFieldId === 9)
  expect((await call('PUT', 'tenant/v1/config/field/9', { ...site, unique: true }, admin)).status).toBe(409)
  const { data: left } = await call('DELETE', 'tenant/v1/config/field/9', undefined, admin)
  expect(left).toHaveLength(8)
  expect((await call('GET', 'user/v1/u20', undefined, admin)).data.custom9).toBeUndefined()
  // Sent again after a lost answer, it stays one.
  const create = async (en: string, cmId = '7') =>
    (await call('POST', 'tenant/v1/config/field', { cmId, names: { en }, type: 'text', enabled: true }, admin)).data
  // Both calls carry cmId 7. The second one therefore changes the field that the first one made:
  // the count stays 9, and the name is the later one. The new field has number 10 although 9 was
  // just freed.
  expect(await create('Taem')).toHaveLength(9)
  const more = await create('Team')
  expect(more).toHaveLength(9)
  expect(more.at(-1)).toMatchObject({ customFieldId: 10, names: { en: 'Team' } })
})

test('a profile field with the number of a deleted one is another field for editors and imports', async () => {
  const admin = await server.signIn('mara')
  const path = 'tenant/v1/config/field'
  const columns = [{ fieldId: 0, fieldName: 'Cost center', type: 'CUSTOM_FIELD', customFieldId: '9' }]
  const { data: table } = await call('POST', 'user/v1/import', { definitions: columns, records: [] }, admin)
  const create = async (en: string) => (await call('POST', path, { names: { en }, type: 'text' }, admin)).data
  // Creating this field first uses up the last free number, so the next one must reuse 9. What is
  // kept in seen is field 9 as an editor loaded it before the deletion, with its old createdAt.
  const seen = (await create('Tenth')).find((field: UserProfileCustomField) => field.customFieldId === 9)
  await call('DELETE', `${path}/9`, undefined, admin)
  const created = (await create('Team')).at(-1)
  expect(created.customFieldId).toBe(9) // there is no other one left

  // The number exists again, but createdAt in the body is that of the deleted field, so the edit
  // must not land on the new one. Deleting passes the same time in the query.
  expect((await call('PUT', `${path}/9`, { ...seen, names: { en: 'Cost center' } }, admin)).status).toBe(404)
  expect((await call('DELETE', `${path}/9?createdAt=${seen.createdAt}`, undefined, admin)).status).toBe(404)
  // The control case: with the createdAt of the new field the same path works.
  expect((await call('PUT', `${path}/9`, { ...created, enabled: true }, admin)).status).toBe(200)
  const { definitions } = (await call('GET', `user/v1/import/${table.id}`, undefined, admin)).data
  // The stored import was mapped to field 9. It must lose that mapping, or its column would fill
  // the new field.
  expect(definitions).toEqual([{ fieldId: 0, fieldName: 'Cost center', type: 'NO_MAPPING' }])
})

test('what went by a deleted profile field finds nobody by the one that gets its number', async () => {
  const admin = await server.signIn('mara')
  const path = 'tenant/v1/config/field'
  const create = async (en: string) =>
    (await call('POST', path, { names: { en }, type: 'text', enabled: true }, admin)).data
  const people = async () =>
    (await call('PUT', 'user/v1/search', { userIds: [], userGroupIds: ['ug2'] }, admin)).data.users as User[]
  // This is the server's own record of the user, so the later read of custom2 shows what the calls
  // have stored.
  const tom = server.tenants.get('tellimora')!.users.get('u4')!
  await call('PUT', 'user/v1/u4/profile', { custom2: '12' }, admin)
  expect((await people()).some(({ id }) => id === 'u4')).toBe(true)
  await create('Tenth')
  await call('DELETE', `${path}/2`, undefined, admin)
  expect((await create('Locker')).at(-1).customFieldId).toBe(2)
  await call('PUT', 'user/v1/u4/profile', { custom2: '12' }, admin)
  // The value is the same text 12 as before, but now it belongs to Locker. The group rule written
  // for the old field must not match it.
  expect([tom.custom2, await people()]).toEqual(['12', []])
  const { data: maps } = await call('GET', 'content/v1/mapview', undefined, admin)
  const places = maps.find(({ id }: MapView) => id === 'm2').entries.filter(({ userId }: MapEntry) => userId === 'u4')
  // One undefined means that u4 still has exactly one entry on this map, without a type.
  expect(places.map(({ typeId }: MapEntry) => typeId)).toEqual([undefined])
})

test('a deleted value goes at once, with the rights and the role that came by it', async () => {
  const [admin, tom] = [await server.signIn('mara'), await server.signIn('tom')]
  const { users, properties, userGroups } = server.tenant()
  const fields = properties.tenantConfigProfileFieldResponseList!
  const fieldOf = (id: number) => fields.find(({ customFieldId }) => customFieldId === id)!
  async function deleteValue(id: number, value: string) {
    // There is no call for deleting a single value. The whole field is sent back with one option
    // fewer, as an editor would do it.
    const left = fieldOf(id).multiSelectAttributes!.filter((option) => option.multiSelectAttributeId !== value)
    const body = { ...fieldOf(id), multiSelectAttributes: left }
    expect((await call('PUT', `tenant/v1/config/field/${id}`, body, admin)).status).toBe(200)
  }
  const peopleIn = (id: string) => userIdsOf(server.tenant(), { userIds: [], userGroupIds: [id] })
  // The ids 2, 12 and 21 share digits, so the expectations below would fail if values were matched
  // as parts of a text instead of as whole ids.
  users.get('u5')!.custom2 = '2,12'
  Object.assign(userGroups.get('ug4')!, { everybody: false, userVisibility: { custom2: ['2', '12', '21'] } })
  await deleteValue(2, '12')
  expect([users.get('u4')!.custom2, users.get('u5')!.custom2]).toEqual([undefined, '2'])
  // The token of tom was issued before the value went. The answer has to bring a new one in
  // X-AUTH-TOKEN, and its permissions are read here.
  expect(claimsIn((await call('GET', 'user/v1/u4', undefined, tom)).token).permissions).not.toContain('M#g4')
  // Without a value in its rule a group would have everybody.
  expect([peopleIn('ug2').size, peopleIn('ug4').has('u5'), userGroups.get('ug4')!.userVisibility]).toEqual([
    0,
    true,
    { custom2: ['2', '21'] },
  ])
  expect(fieldOf(8).visibility).toEqual({ 0: ['12'] })

  await deleteValue(3, '31')
  expect(users.get('u2')).toMatchObject({ superior: false, custom3: undefined })

  // Forms and imports that were open still send it.
  await call('PUT', 'user/v1/u5/profile', { custom2: '12' }, admin)
  // The deleted id is dropped and doesn't replace what the user still has.
  expect(users.get('u5')!.custom2).toBe('2')
})
