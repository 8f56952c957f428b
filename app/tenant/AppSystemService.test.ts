/*
 * Tests the profile fields from the service down to the request. Only `transport.send` is
 * replaced, so `TenantDataService` builds the real paths and bodies. The tests queue the server's
 * answers, then compare the requests sent, the list held afterwards and the number of update
 * events. The last two tests cover the search by name and the protection rules.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { BASE_CONFIG, BaseUrl } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { transport } from '@/shell/http/transport'
import { UserService } from '@/shell/session/UserService'
import { AppSystemService } from './AppSystemService'
import { TenantDataService } from './TenantDataService'
import type { UserProfileCustomField } from './TenantProperties'
import { tenant } from './tenantRecord'

/**
 * The cast allows a field with nothing but the two properties that matter here.
 */
const field = (customFieldId: number, position: number) => ({ customFieldId, position }) as UserProfileCustomField
const ids = (fields: UserProfileCustomField[]) => fields.map(({ customFieldId }) => customFieldId)

/** Stands in for the network: notes each request and gives the next answer. */
let sent: { method?: string; path: string; body?: unknown }[]
/**
 * Used up from the front, one for each request; once it is empty, `data` is undefined.
 */
let answers: unknown[]
const updated = vi.fn<() => void>()
// Registered once for the whole file, which is why the calls are cleared before each test.
appEvents.on('tenant-properties:updated', updated)

beforeEach(() => {
  sent = []
  answers = []
  updated.mockClear()
  transport.send = async ({ method, url, body }) => {
    // A request without a body is noted with `undefined`, as the deletion below expects.
    sent.push({ method, path: url.replace(BaseUrl.tenant, ''), body: body && JSON.parse(body as string) })
    return { data: answers.shift(), status: 200, headers: {} }
  }
  Object.assign(BASE_CONFIG.settings, { serverAppKey: 'app', serverTenantKey: 'key' })
  // Deliberately out of order, with 3 as the highest position, so that sorting and numbering show.
  tenant.value = { tenantConfigProfileFieldResponseList: [field(5, 3), field(1, 1), field(2, 2)] }
})
afterEach(() => vi.restoreAllMocks())

it('creates a field behind the others and holds the new list', async () => {
  const created = field(7, 0)
  answers = [[field(7, 4), field(1, 1)]]
  const list = await AppSystemService.createUserProfileCustomField(created)
  // The position is the highest one plus one, 3 + 1 = 4, and replaces the 0 that was passed in.
  const body = { customFieldId: 7, position: 4, appKey: 'app', tenantKey: 'key' }
  expect(sent).toEqual([{ method: 'POST', path: 'config/field', body }])
  // The service sends a copy, so the caller's field keeps its 0.
  expect(created).toEqual(field(7, 0))
  expect(ids(list)).toEqual([7, 1])
  // The returned list has the server's order; the getter sorts by position.
  expect(ids(AppSystemService.getUserProfileCustomFields())).toEqual([1, 7])
  expect(updated).toHaveBeenCalledTimes(1)
})

it('numbers the remaining fields after a deletion', async () => {
  // The first answer, to the deletion, has the gaps 1, 3, 4; the second, to the reordering, closes
  // them.
  answers = [
    [field(5, 4), field(1, 1), field(3, 3)],
    [field(1, 1), field(3, 2), field(5, 3)],
  ]
  await AppSystemService.deleteUserProfileCustomField(field(2, 2))
  expect(sent).toEqual([
    { method: 'DELETE', path: 'config/field/2', body: undefined },
    {
      method: 'PUT',
      path: 'config/field/order',
      body: { appKey: 'app', tenantKey: 'key', profileFieldOrders: [field(1, 1), field(3, 2), field(5, 3)] },
    },
  ])
  // A successful deletion sends one event, after the reordering, and none for the state in
  // between.
  expect(updated).toHaveBeenCalledTimes(1)
})

it('forgets a deleted field although the others keep their gaps', async () => {
  const others = [field(1, 1), field(5, 3)]
  answers = [others]
  // With the reordering failing, the service has to fall back on the answer to the deletion.
  vi.spyOn(TenantDataService, 'reorderUserProfileCustomFields').mockRejectedValue(new Error('offline'))
  expect(await AppSystemService.deleteUserProfileCustomField(field(2, 2))).toEqual(others)
  answers = [others]
  await AppSystemService.createUserProfileCustomField(field(0, 0))
  // Counts from the highest position, 3, and not from the two fields left, which would give 3 a
  // second time.
  expect(sent.at(-1)!.body).toMatchObject({ position: 4 })
})

it('searches for names with any characters', async () => {
  await TenantDataService.getTenantPropertiesFromServerViaTenantName('A & B #1')
  // Unless encoded, the `&` would end the name and the `#` would cut off the query.
  const { searchParams } = new URL(sent[0]!.path, 'http://x')
  expect(Object.fromEntries(searchParams)).toEqual({ appKey: 'app', tenantName: 'A & B #1' })
  await expect(TenantDataService.getTenantPropertiesFromServerViaTenantKey('')).rejects.toThrow('Tenant key is empty: ')
  // Still the one request from the search: an empty key is refused before anything is sent.
  expect(sent.length).toBe(1)
})

it.each([
  { protection: undefined, allowed: [true, true, true] },
  { protection: [], allowed: [true, true, true] },
  { protection: ['SUPERIOR'], allowed: [true, true, false] },
  { protection: ['ADMIN'], allowed: [true, false, false] },
  { protection: ['OTHER'], allowed: [false, false, false] },
])('$protection lets administrators, superiors and others act: $allowed', ({ protection, allowed }) => {
  const roles = ['admin', 'superior', 'user'].map((role) => {
    // Just one role is true at a time, so the row with `SUPERIOR` shows that administrators pass
    // there without being superiors.
    vi.spyOn(UserService, 'hasRoleAdmin').mockReturnValue(role === 'admin')
    vi.spyOn(UserService, 'hasRoleSuperior').mockReturnValue(role === 'superior')
    return AppSystemService.isProtectedButAllowedForCurrentUser(protection as never)
  })
  expect(roles).toEqual(allowed)
})
