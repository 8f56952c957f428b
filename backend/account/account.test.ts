// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { User } from '@/user/data/User'
import { claimsIn, PASSWORD, startTestServer } from '../testClient'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  server = await startTestServer({ testSwitches: true })
})
afterEach(() => server.stop())

const call = (method: string, path: string, body?: unknown, token?: string, headers = {}) =>
  server.ask(`/service/${path}`, { method, body, token, headers })
const lastCode = async (): Promise<string> => (await server.ask('/test/outbox')).data.at(-1).code
const idsIn = (answer: { data: { users: User[] } }) => answer.data.users.map((user) => user.id)

test('from a mail address to the first sign-in', async () => {
  const register = (username: string) => call('POST', 'registration/v1', { username, language: 'en' })
  expect((await register('tom@demo.example')).status).toBe(409)
  expect((await register('new@elsewhere.example')).status).toBe(400)
  expect((await register('new@partner.example')).status).toBe(204)

  const code = await lastCode()
  const confirm = (value: string) =>
    call('POST', 'registration/v1/confirmation/code', { code: value, multiFactorAuth: [null] })
  expect((await confirm('aaaaaa')).status).toBe(404)
  const { data: details } = await confirm(code)
  expect(details).toMatchObject({ username: 'new@partner.example', emailExists: true, mobilePhoneNumberExists: false })

  const path = `registration/v1/confirmation/${details.id}`
  const profile = {
    ...details,
    firstname: 'Ana',
    lastname: 'Sol',
    alias: 'Sol, Ana',
    custom1: 'P-1004',
    custom3: '30,31',
  }
  const taken = await call('PUT', path, profile)
  expect([taken.status, taken.data.status.details]).toEqual([409, { customFieldId: 1 }])
  expect((await call('PUT', path, { ...profile, custom1: 'P-1' })).status).toBe(204)

  const choose = (password: string) => call('POST', `${path}/password`, { password })
  expect((await choose('password1')).data.status.details).toEqual({ password: 'TOO_COMMON' })
  expect((await choose('onlysmallletters')).data.status.details).toEqual({ password: 'TOO_WEAK' })
  const { token } = await choose('Quiet-River-22')
  expect(claimsIn(token).roles).toEqual([]) // the option that makes superiors is not for newcomers
  expect((await choose('Quiet-River-23')).status).toBe(409)
  expect((await confirm(code)).status).toBe(409)

  const { data: me } = await call('GET', `user/v1/${claimsIn(token).id}`, undefined, token!)
  expect(me).toMatchObject({ state: 'CONFIRMED', alias: 'Sol, Ana', custom3: '30' })
  const body = { username: 'new@partner.example', password: 'Quiet-River-22' }
  expect((await call('POST', 'authentication/v1/login', body)).status).toBe(204)
})

test('invitations: an address can follow later, and a second factor is asked for', async () => {
  const confirm = (code: string, value?: string, headers = {}) =>
    call(
      'POST',
      'registration/v1/confirmation/code',
      { code, multiFactorAuth: [value ? { customFieldId: 1, value } : null] },
      undefined,
      headers,
    )
  const { data: details } = await confirm('DEF456')
  expect([details.emailExists, details.mobilePhoneNumberExists]).toEqual([false, false])
  const address = { mobilePhoneNumber: '+491713920008', registrationId: details.id, language: 'de' }
  expect((await call('POST', 'registration/v1/', address)).status).toBe(204)
  expect((await confirm(await lastCode())).data).toMatchObject({ id: details.id, mobilePhoneNumberExists: true })
  expect((await confirm('USED99')).status).toBe(409)

  const harbour = { 'X-TENANT-KEY': 'hafenwerk' }
  expect((await confirm('TWOFA1', undefined, harbour)).status).toBe(401)
  expect((await confirm('TWOFA1', '0815', harbour)).status).toBe(401)
  expect((await confirm('TWOFA1', '4711', harbour)).status).toBe(200)

  const token = await server.signIn('tom')
  const invitee = { lastname: 'Berg', email: 'berg@demo.example', username: 'berg@demo.example', notSearchable: false }
  const { data: invited } = await call('POST', 'registration/v1/appinvitation', { ...invitee, superior: true }, token)
  expect(
    (await call('GET', `registration/v1/confirmation/code/user/${invited.userId}`, undefined, token)).data.code,
  ).toBe(invited.code)
  expect((await call('GET', `user/v1/${invited.userId}`, undefined, token)).data).toMatchObject({
    state: 'INVITED',
    superior: false,
  })
  const remind = () => call('PUT', 'registration/v1/appinvitation/reminder', { userId: invited.userId }, token)
  expect([(await remind()).status, (await remind()).status, (await remind()).status, (await remind()).status]).toEqual([
    204, 204, 204, 409,
  ])
})

test('a forgotten password is replaced once', async () => {
  expect((await call('POST', 'user/v1/newpassword', { username: 'nobody@demo.example' })).status).toBe(404)
  await call('POST', 'user/v1/newpassword', { mobilePhoneNumber: '+491713920001' })
  const check = async () => call('PUT', 'user/v1/changepassword/check', { code: await lastCode() })
  const { confirmationId } = (await check()).data
  const change = (password: string) => call('POST', 'user/v1/changepassword/confirmation', { password, confirmationId })
  expect((await change('short')).status).toBe(400)
  expect(claimsIn((await change('Quiet-River-22')).token).id).toBe('u5')
  expect((await check()).status).toBe(409)
  const login = (password: string) =>
    call('POST', 'authentication/v1/login', { mobilePhoneNumber: '+491713920001', password })
  expect([(await login(PASSWORD)).status, (await login('Quiet-River-22')).status]).toEqual([401, 204])
})

test('the company account signs in with a token that works once', async () => {
  const { data: organisation } = await call('GET', 'tenant/v1/config/app/search?tenantKey=tellimora')
  const address = (redirect: string) =>
    organisation.outboundAuthenticationUrlAuthorize
      .replace('{state}', 's1')
      .replace('{nonce}', 'n1')
      .replace('{redirect_uri}', redirect)
  expect((await fetch(address('https://evil.example/'))).status).toBe(400)
  const page = await (await fetch(address(server.origin))).text()
  const back = /href="([^"]+)"/.exec(page)![1]!.replaceAll('&amp;', '&')
  expect(back.startsWith(`${server.origin}/#`)).toBe(true)
  const answer = new URLSearchParams(new URL(back).hash.slice(1))
  expect(answer.get('state')).toBe('s1')
  const exchange = () =>
    call('POST', 'authentication/v1/login/outbound/authentication', { token: answer.get('access_token') })
  const first = await exchange()
  expect([first.data.firstLogin, first.token, claimsIn(first.data.token).id]).toEqual([true, null, 'u10'])
  expect((await exchange()).status).toBe(400)
})

test('organisations are found by key and by name, and edited by administrators only', async () => {
  const search = (query: string) =>
    call('GET', `tenant/v1/config/app/search?appKey=tellimora&${query}`, undefined, undefined, { 'X-TENANT-KEY': '' })
  expect((await search('tenantKey=hafenwerk')).data.title).toBe('Hafenwerk')
  expect((await search('tenantName=Hafenwerk')).data.tenantKey).toBe('hafenwerk')
  expect((await search('tenantName=harbour')).status).toBe(404)

  const admin = await server.signIn('mara')
  const { data: record } = await search('tenantKey=tellimora')
  const edited = {
    ...record,
    title: 'New name',
    supportPhone: undefined,
    formEnabled: false,
    primaryColorDefault: '#000000',
  }
  expect((await call('PUT', 'tenant/v1/config/app', edited, await server.signIn('tom'))).status).toBe(400)
  expect((await call('PUT', 'tenant/v1/config/app', { ...edited, primaryColor: 'red;}' }, admin)).status).toBe(400)
  const { data: saved } = await call('PUT', 'tenant/v1/config/app', edited, admin)
  expect(saved).toMatchObject({ title: 'New name', formEnabled: true, tenantKey: 'tellimora' })
  expect(saved.supportPhone ?? saved.primaryColorDefault).toBeUndefined()

  const legal = () => call('GET', 'tenant/v1/config/legal/term/public')
  const { terms } = (await legal()).data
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
  const { data: more } = await call(
    'POST',
    'tenant/v1/config/field',
    { names: { en: 'Team' }, type: 'text', enabled: true },
    admin,
  )
  expect(more.at(-1)).toMatchObject({ customFieldId: 9, names: { en: 'Team' } })
})

test('the directory is searched without regard to accents and case', async () => {
  const token = await server.signIn('tom')
  const search = (value: string, limit = 21) =>
    call('GET', `user/v1/search?value=${encodeURIComponent(value)}&limit=${limit}`, undefined, token)
  expect(idsIn(await search('OZT jon'))).toEqual(['u2'])
  expect(idsIn(await search('weiss'))).toEqual(['u5'])
  expect(idsIn(await search('moretti'))).toEqual([])
  const many = await search('b', 5)
  expect(many.data.users).toHaveLength(5)
  expect(many.data.fullCount).toBeGreaterThan(25)

  const advanced = (query: string) => call('GET', `user/v1/search/advanced?${query}&limit=3001`, undefined, token)
  expect((await advanced('')).data.fullCount).toBe(89)
  expect(idsIn(await advanced('enabled=false')).sort()).toEqual(['u29', 'u55', 'u6', 'u83'])
  expect(idsIn(await advanced('role=ADMIN'))).toEqual(['u1'])
  expect(idsIn(await advanced('lastname=ztu&custom2=2'))).toEqual(['u2'])
  const around = (latitude: number) =>
    Buffer.from(JSON.stringify({ latitude, longitude: 13.405, distance: 30_000, type: 'DISTANCE' })).toString(
      'base64url',
    )
  const nearBerlin = (await advanced(`custom7=${around(52.52)}`)).data.users as User[]
  expect(new Set(nearBerlin.map((user) => user.custom2))).toEqual(new Set(['2']))
  expect(idsIn(await advanced(`custom7=${around(0)}`))).toEqual([])
})

test('addresses and protected fields are seen and written only with the right to', async () => {
  const [tom, mara] = [await server.signIn('tom'), await server.signIn('mara')]
  const save = (id: string, body: object, token: string) => call('PUT', `user/v1/${id}/profile`, body, token)
  await save('u2', { custom5: 'jonas@home.example' }, mara)
  const seen = (await call('GET', 'user/v1/u2', undefined, tom)).data
  expect(seen).toMatchObject({ lastname: 'Öztürk', emailExists: true })
  expect(seen.username ?? seen.email ?? seen.custom5).toBeUndefined()
  expect((await call('GET', 'user/v1/u2', undefined, mara)).data).toMatchObject({
    custom5: 'jonas@home.example',
    role: 'SUPERIOR',
  })

  expect((await save('u3', { lastname: 'X' }, tom)).status).toBe(400)
  expect((await save('u4', { username: 'lea@demo.example' }, tom)).status).toBe(409)
  await save('u4', { custom3: '31', custom9: 'CC-1', custom8: '', alias: 'Tom' }, tom)
  const { data: me } = await call('GET', 'user/v1/u4', undefined, tom)
  expect(me).toMatchObject({ alias: 'Tom', superior: false, username: 'tom@demo.example' })
  expect(me.custom3 ?? me.custom8 ?? me.custom9).toBeUndefined()
  await save('u4', { custom3: '31' }, mara)
  expect((await call('GET', 'user/v1/u4', undefined, tom)).data.superior).toBe(true)
})

test('a dynamic user group follows the profiles, and so do the rights that hang on it', async () => {
  const [tom, mara] = [await server.signIn('tom'), await server.signIn('mara')]
  const members = async () =>
    idsIn(await call('PUT', 'user/v1/search', { userIds: ['u7'], userGroupIds: ['ug2'] }, mara))
  expect(await members()).toContain('u4')
  expect(claimsIn(tom).permissions).toContain('M#g4')
  await call('PUT', 'user/v1/u4/profile', { custom2: '2' }, mara)
  expect(await members()).not.toContain('u4')
  const { token } = await call('GET', 'user/v1/u4', undefined, tom)
  expect(claimsIn(token).permissions).not.toContain('M#g4')
  expect((await call('GET', 'user/v1/usergroup', undefined, tom)).data).toHaveLength(2)
})

test('an import changes, creates and reports', async () => {
  const admin = await server.signIn('mara')
  const definitions = ['CUSTOM_FIELD', 'ACTION', 'LASTNAME', 'LOGIN_EMAIL_ADDRESS', 'CUSTOM_FIELD'].map(
    (type, fieldId) => ({
      fieldId,
      fieldName: type,
      type,
      ...(fieldId === 0 ? { customFieldId: '1', refId: true } : {}),
      ...(fieldId === 4
        ? { customFieldId: '2', multiAttributeMappings: [{ original: 'HH', id: '12' }, { original: 'Mars' }] }
        : {}),
    }),
  )
  const rows = [
    ['P-1040', '', 'Neumann', '', 'HH; Mars'],
    ['P-9001', '', 'Fresh', 'fresh@demo.example', ''],
    ['P-9002', 'create', 'Double', 'tom@demo.example', ''],
    ['P-1041', 'Deactivate', '', '', ''],
    ['P-9003', 'update', 'Ghost', '', ''],
  ]
  const records = rows.map((row) => ({
    data: row.flatMap((value, column) => (value ? [{ fieldId: `${column}`, value }] : [])),
  }))
  const { data: draft } = await call('POST', 'user/v1/import', { filename: 'a.csv', definitions, records }, admin)
  expect(draft).toMatchObject({ state: 'DRAFT', countTotal: 5 })

  const path = `user/v1/import/${draft.id}`
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  try {
    await call('PUT', `${path}/process`, { action: 'RUN_AND_INVITE' }, admin)
    expect((await call('GET', path, undefined, admin)).data.state).toBe('RUN_INVITATION')
    vi.advanceTimersByTime(5000)
  } finally {
    vi.useRealTimers()
  }
  const { data: done } = await call('GET', path, undefined, admin)
  expect(done).toMatchObject({
    state: 'DONE_RUN_WITH_INVITATION',
    countUpdated: 1,
    countInvited: 1,
    countDeactivated: 1,
    countError: 2,
  })
  expect(done.records.map((row: { state: string }) => row.state)).toEqual([
    'UPDATED',
    'INVITED',
    'ERROR',
    'DEACTIVATED',
    'ERROR',
  ])
  expect(await lastCode()).toBe(done.records[1].code)
  expect((await call('GET', 'user/v1/u40', undefined, admin)).data).toMatchObject({
    lastname: 'Neumann',
    custom2: '12',
  })
  expect((await call('PUT', `${path}/process`, { action: 'CANCEL' }, admin)).status).toBe(409)
})
