// @vitest-environment node
import { request, type IncomingMessage } from 'node:http'
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { User } from '@/user/data/User'
import { calendarsOf } from '../calendar/calendarService'
import { channelsOf } from '../channel/channels'
import { dispatchOf } from '../dispatch/dispatch'
import { formsOf } from '../form/forms'
import type { Tenant } from '../frame/tenant'
import { settingsFor } from '@/shell/settings'
import { claimsIn, PASSWORD, startTestServer } from '../testClient'
import { fieldsOf } from '../user/profile'

/**
 * Started before each test and stopped after it. The tests change users, groups and properties
 * directly through server.tenant(), without a request, so the next call already meets the changed
 * data.
 */
let server: Awaited<ReturnType<typeof startTestServer>>
beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  server = await startTestServer({ testSwitches: true })
  server.tenant().properties.inviteNotRegisteredUsersProtection = [] // members too
})
afterEach(() => server.stop())

/**
 * Calls the service without a session unless a token is given. The headers can name another
 * organisation by X-TENANT-KEY, as the test of the second factor does.
 */
const call = (method: string, path: string, body?: unknown, token?: string, headers = {}) =>
  server.ask(`/service/${path}`, { method, body, token, headers })
/**
 * Reads the code of the newest message, so it has to be called after the request that sends the
 * code and before another message goes out.
 */
const lastCode = async (): Promise<string> => (await server.ask('/test/outbox')).data.at(-1).code

test('from a mail address to the first sign-in', async () => {
  fieldsOf(server.tenant())[0]!.writeProtection = []
  const register = (username: string) => call('POST', 'registration/v1', { username, language: 'en' })
  // Three outcomes for a stranger: the address of an existing user is a conflict, one at a domain
  // that isn't admitted is refused, and one at an admitted domain is sent a code.
  expect((await register('tom@demo.example')).status).toBe(409)
  expect((await register('new@elsewhere.example')).status).toBe(400)
  expect((await register('new@partner.example')).status).toBe(204)

  const code = await lastCode()
  const confirm = (value: string) =>
    call('POST', 'registration/v1/confirmation/code', { code: value, multiFactorAuth: [null] })
  expect((await confirm('aaaaaa')).status).toBe(404)
  const { data: details } = await confirm(code)
  expect(details).toMatchObject({ username: 'new@partner.example', emailExists: true, mobilePhoneNumberExists: false })

  // The id that came with the code opens the next steps, first the profile and then the password.
  // No token is sent with either.
  const path = `registration/v1/confirmation/${details.id}`
  const profile = {
    ...details,
    firstname: 'Ana',
    lastname: 'Sol',
    alias: 'Sol, Ana',
    custom1: 'P-1004',
    custom3: '30,31',
  }
  // Field 1 must be unique: P-1004 is taken, so the whole profile is refused and the answer names
  // the field. The same profile with P-1 passes.
  const taken = await call('PUT', path, profile)
  expect([taken.status, taken.data.status.details]).toEqual([409, { customFieldId: 1 }])
  expect((await call('PUT', path, { ...profile, custom1: 'P-1' })).status).toBe(204)

  const choose = (password: string) => call('POST', `${path}/password`, { password })
  // A refused password uses nothing up, and the same id takes the next try. Once a password has
  // been accepted, both the id and the code answer 409.
  expect((await choose('password1')).data.status.details).toEqual({ password: 'TOO_COMMON' })
  expect((await choose('onlysmallletters')).data.status.details).toEqual({ password: 'TOO_WEAK' })
  const { token } = await choose('Quiet-River-22')
  expect(claimsIn(token).roles).toEqual([]) // the option that makes superiors is not for newcomers
  expect((await choose('Quiet-River-23')).status).toBe(409)
  expect((await confirm(code)).status).toBe(409)

  const { data: me } = await call('GET', `user/v1/${claimsIn(token).id}`, undefined, token!)
  // Of the options 30 and 31 that were sent in custom3 just 30 has been kept, by the same rule
  // that left the roles empty.
  expect(me).toMatchObject({ state: 'CONFIRMED', alias: 'Sol, Ana', custom3: '30' })
  const { data: dailyReport } = await call('GET', `user/v1/${me.id}/report/daily`, undefined, token!)
  expect(dailyReport).toEqual({ enabled: true }) // as the organisation has it for new people
  const body = { username: 'new@partner.example', password: 'Quiet-River-22' }
  expect((await call('POST', 'authentication/v1/login', body)).status).toBe(204)
})

// The first switch closes more than its name says: with registrationWithEmailAllowed off,
// strangers are refused by mail and by phone. With smsSelfRegistrationEnabled off they are refused
// by phone, while mail still works.
test.each([
  ['registrationWithEmailAllowed', { username: 'new@demo.example' }, 400],
  ['registrationWithEmailAllowed', { mobilePhoneNumber: '+491713920008' }, 400],
  ['smsSelfRegistrationEnabled', { username: 'new@demo.example' }, 204],
  ['smsSelfRegistrationEnabled', { mobilePhoneNumber: '+491713920008' }, 400],
] as const)('with %s off, a stranger who registers %j gets %i', async (setting, address, status) => {
  server.tenant().properties[setting] = false
  expect((await call('POST', 'registration/v1/', address)).status).toBe(status)
})

test('an address at the exempt domain registers whatever the organisation allows', async () => {
  const { settings } = settingsFor('tellimora', 'browser')
  // The address has a capital S and the setting a small one, so the test also shows that the case
  // of the domain doesn't matter.
  const register = async () =>
    (await call('POST', 'registration/v1/', { username: 'new@Staff.example', language: 'en' })).status
  expect(await register()).toBe(400)
  // The server runs in this process and reads the same settings object, which is why setting the
  // domain here turns 400 into 204 for the same address.
  settings.whitelistExemptMailDomain = 'staff.example'
  expect(await register()).toBe(204)
  // Taken back by hand, since these settings don't belong to the tenant and stopping the server
  // isn't relied on to reset them.
  delete settings.whitelistExemptMailDomain
})

test.each([
  ['a member invites', { username: 'new@else.example' }, 'tom', 400],
  ['a superior invites', { username: 'new@else.example' }, 'jonas', 200],
  ['a member invites', { username: 'new@else.example new@partner.example' }, 'tom', 400],
  ['a member invites', { username: 'new@partner.example' }, 'tom', 200],
  ['a superior invites', { mobilePhoneNumber: '+491713920008' }, 'jonas', 400],
])('%s %j, as %s: %i where only some mail addresses may come in', async (_way, address, inviter, status) => {
  server.tenant().properties.smsInvitationEnabled = false
  const invitee = { ...address, lastname: 'New' }
  const answer = await call('POST', 'registration/v1/appinvitation', invitee, await server.signIn(inviter))
  expect(answer.status).toBe(status)
})

// What a code allows depends on who has given it, and on whether that user is still active: a
// deactivated administrator counts no more than a member. A phone number is refused even with an
// administrator's code, since registration by SMS is off.
test.each([
  ['an administrator', { username: 'new@else.example' }, 204],
  ['a member', { username: 'new@else.example' }, 400],
  ['a member', { username: 'new@partner.example' }, 204],
  ['a deactivated administrator', { username: 'new@else.example' }, 400],
  ['an administrator', { mobilePhoneNumber: '+491713920008' }, 400],
])(
  'with a code of %s and %j one gets %i where only some mail addresses may come in',
  async (inviter, address, status) => {
    const tenant = server.tenant()
    tenant.properties.smsSelfRegistrationEnabled = false
    // u8 is the invited person to whom DEF456 belongs. Changing the inviter here makes the same
    // code one of a member, u4, or of the administrator, u1.
    tenant.users.get('u8')!.invitedBy = inviter === 'a member' ? 'u4' : 'u1'
    tenant.users.get('u1')!.enabled = inviter !== 'a deactivated administrator'
    // enter is a constant from further down. It can be used here because the test bodies run after
    // the whole module has been evaluated.
    const { id: registrationId, takesAnyAddress } = (await enter('DEF456')).data
    // The answer to the code tells in advance whether the next step takes a foreign domain, and
    // has to agree with what the registration then does.
    expect(takesAnyAddress).toBe(inviter === 'an administrator')
    expect((await call('POST', 'registration/v1', { ...address, registrationId })).status).toBe(status)
  },
)

test('company accounts only: no password signs in, is reset or chosen, and invited people come in without one', async () => {
  // A password reset and an invitation are begun while passwords are still allowed. So both ids
  // are real, and the refusals below come from appLoginEnabled rather than from an unknown id.
  await call('POST', 'user/v1/newpassword', { username: 'tom@demo.example' })
  const { confirmationId } = (await call('PUT', 'user/v1/changepassword/check', { code: await lastCode() })).data
  const { id } = (await enter('ABC123')).data
  const { properties } = server.tenant()
  properties.appLoginEnabled = false
  const password = 'Quiet-River-22'
  const tom = { username: 'tom@demo.example' }
  const ways: [string, object][] = [
    ['authentication/v1/login', { ...tom, password: PASSWORD }],
    ['user/v1/newpassword', tom],
    ['user/v1/changepassword/confirmation', { password, confirmationId }],
    ['registration/v1', { username: 'new@demo.example' }],
    ['registration/v1/confirmation/code', { code: 'ABC123' }],
    [`registration/v1/confirmation/${id}/password`, { password }],
  ]
  const answers = await Promise.all(ways.map(([path, body]) => call('POST', path, body)))
  // Compares the token besides the status: a refusal that brought a session along would still let
  // people in.
  expect(answers.map(({ status, token }) => [status, token])).toEqual(ways.map(() => [400, null]))

  // The sign-in page answers with a redirect that carries the access token in its address. With
  // redirect: 'manual' fetch doesn't follow it, and the Location header can be read.
  const body = new URLSearchParams({ userId: 'u9', password: PASSWORD })
  const page = `${server.origin}/idp/authorize?tenant=tellimora&redirect_uri=${server.origin}`
  const { headers } = await fetch(page, { method: 'POST', body, redirect: 'manual' })
  // Cuts out what stands between "access_token=" and the next "&". Without a match the empty array
  // leaves the token undefined, and the exchange below fails instead of this line.
  const [token] = /(?<=access_token=)[^&]+/.exec(headers.get('Location') ?? '') ?? []
  const invited = await call('POST', 'authentication/v1/login/outbound/authentication', { token })
  expect(claimsIn(invited.data.token).id).toBe('u9')
  // u9 had merely been invited. The exchange of the company's token confirms the user, with
  // neither a code nor a password of the app.
  expect(server.tenant().users.get('u9')!.state).toBe('CONFIRMED')

  // Nobody is locked out where the company's sign-in page isn't set up.
  properties.outboundAuthenticationUrlAuthorize = ''
  // The first of the ways is the sign-in that was refused above. It works again although
  // appLoginEnabled is still false.
  expect((await call('POST', ...ways[0]!)).status).toBe(204)
})

test('behind a proxy that takes HTTPS off, the addresses are those at which people have opened the app', async () => {
  // What people would have in their browser: the same host as the test server, which itself speaks
  // plain HTTP, but with https.
  const origin = server.origin.replace('http:', 'https:')
  const ask = (path: string) => server.ask(path, { headers: { 'X-Forwarded-Proto': 'https' } })
  const signInPage = () => ask(`/idp/authorize?tenant=tellimora&redirect_uri=${origin}`)
  expect((await signInPage()).status).toBe(400) // anybody can send the header

  // The server is already running, so the variable has to be looked at while it answers: the same
  // request changes from 400 to 200.
  vi.stubEnv('BEHIND_PROXY', '1')
  // Registered before the expectations, so that the variable is reset even if one of them fails,
  // and later tests don't run behind a proxy.
  onTestFinished(() => void vi.unstubAllEnvs())
  expect((await signInPage()).status).toBe(200)
  const { data } = await ask('/service/tenant/v1/config/app/search?tenantKey=tellimora')
  expect(data.docURL).toBe(`${origin}/pages/tellimora/help`)
})

test('only an address to which alone the code was sent counts as confirmed', async () => {
  const redeem = async (code: string) => (await call('POST', 'registration/v1/confirmation/code', { code })).data
  const confirmed = async (code: string) => {
    const { emailConfirmed, mobilePhoneNumberConfirmed } = await redeem(code)
    return [emailConfirmed, mobilePhoneNumberConfirmed]
  }
  const eva = server.tenant().users.get('u9')!
  // Eva now has two addresses, but ABC123 went to her mail address. Entering it therefore confirms
  // the mail and not the phone.
  Object.assign(eva, { mobilePhoneNumber: '+491713920008', mobilePhoneNumberExists: true })
  expect(await confirmed('ABC123')).toEqual([true, false])
  await call('GET', 'registration/v1/confirmation/code/user/u9', undefined, await server.signIn('mara')) // to print it
  // The same code can be entered again, as entering doesn't use it up. Since it has been shown to
  // somebody, it no longer proves that its mail was read.
  expect(await confirmed('ABC123')).toEqual([false, false])

  // DEF456 belongs to an invitation without an address. The phone number is added by the
  // registrationId, and the new code that is sent there confirms the phone alone.
  const { id: registrationId } = await redeem('DEF456')
  const address = { mobilePhoneNumber: '+491713920009', registrationId, language: 'de' }
  await call('POST', 'registration/v1/', address)
  expect(await confirmed(await lastCode())).toEqual([false, true])
})

test('invitations: an address can follow later, and a second factor is asked for', async () => {
  // Enters a code with or without an answer to the second factor. A null in the list means that
  // none was given.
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
  // The invitation stays the same one: the code sent to the new phone number leads to the id that
  // DEF456 had.
  expect((await call('POST', 'registration/v1/', address)).status).toBe(204)
  expect((await confirm(await lastCode())).data).toMatchObject({ id: details.id, mobilePhoneNumberExists: true })
  expect((await confirm('USED99')).status).toBe(409)

  const harbour = { 'X-TENANT-KEY': 'hafenwerk' }
  // A missing answer and a wrong one both give 401, so the code alone doesn't get anybody in here.
  // The third try shows that neither has used the code up.
  expect((await confirm('TWOFA1', undefined, harbour)).status).toBe(401)
  expect((await confirm('TWOFA1', '0815', harbour)).status).toBe(401)
  expect((await confirm('TWOFA1', '04711', harbour)).status).toBe(200)
  const { properties, users } = server.tenant()
  // From here on custom1 is asked for in this organisation too. Its text is compared without
  // regard to case: "DOCK 7" fits "Dock 7".
  properties.tenantConfigProfileFieldResponseList![0]!.multiFactorAuth = true
  users.get('u9')!.custom1 = 'Dock 7'
  expect((await confirm('ABC123', 'DOCK 7')).status).toBe(200)
  // Birthdays, as spreadsheets and the programs of clubs write them.
  for (const [known, typed] of [
    ['1980-02-01', '1.2.1980'],
    ['3.4.12', '03.04.2012'],
    ['03.04.2008', '3.4.08'],
  ]) {
    // Both sides are read as dates, with the day before the month where dots are used. Leading
    // zeros don't matter, and a year of two digits fits the full one: 3.4.12 is the third of April
    // 2012.
    users.get('u9')!.custom1 = known
    expect((await confirm('ABC123', typed)).status).toBe(200)
  }
  // custom1 still holds 03.04.2008 from the last round, so day and month fit and the year alone
  // makes the difference.
  expect((await confirm('ABC123', '3.4.09')).status).toBe(401)
  users.get('u9')!.custom1 = '2012' // no year of a date
  expect((await confirm('ABC123', '12')).status).toBe(401)
  expect((await confirm('ABC123')).status).toBe(401)
  // A field that is switched off isn't asked for, even though multiFactorAuth is still set on it:
  // the call that just got 401 now gets 200.
  properties.tenantConfigProfileFieldResponseList![0]!.enabled = false
  expect((await confirm('ABC123')).status).toBe(200)

  const token = await server.signIn('tom')
  const invitee = { lastname: 'Berg', email: 'berg@demo.example', username: 'berg@demo.example', notSearchable: false }
  // Tom, a member, asks for a superior. The invitation is accepted, but that wish is dropped, as
  // the user's data show below.
  const { data: invited } = await call('POST', 'registration/v1/appinvitation', { ...invitee, superior: true }, token)
  expect(
    (await call('GET', `registration/v1/confirmation/code/user/${invited.userId}`, undefined, token)).data.code,
  ).toBe(invited.code)
  expect((await call('GET', `user/v1/${invited.userId}`, undefined, token)).data).toMatchObject({
    state: 'INVITED',
    superior: false,
  })
  const remind = () => call('PUT', 'registration/v1/appinvitation/reminder', { userId: invited.userId }, token)
  // The calls run one after the other, since each is awaited before the next begins. Three
  // reminders are sent and the fourth is refused.
  expect([(await remind()).status, (await remind()).status, (await remind()).status, (await remind()).status]).toEqual([
    204, 204, 204, 409,
  ])
})

test('somebody without an address who is added again after a lost answer stays one person', async () => {
  const token = await server.signIn('mara')
  // cmId is what tells a repeated request from a new one. With the same cmId the same user and
  // code come back and the name is taken over; with another cmId a second person is added, even
  // under the same name.
  const add = async (lastname: string, cmId: string) =>
    (await call('POST', 'registration/v1/appinvitation', { cmId, lastname, alias: lastname }, token)).data
  const first = await add('Brg', '1')
  expect(await add('Berg', '1')).toEqual(first)
  expect(server.tenant().users.get(first.userId)?.lastname).toBe('Berg')
  expect((await add('Berg', '2')).userId).not.toBe(first.userId)
  // Now u1 is no administrator any more and the added person has become one. Repeating the request
  // then changes nothing: the name stays Berg and doesn't become Bergmann.
  server.tenant().users.get('u1')!.admin = false
  Object.assign(server.tenant().users.get(first.userId)!, { admin: true })
  await add('Bergmann', '1')
  expect(server.tenant().users.get(first.userId)?.lastname).toBe('Berg')
})

// The lock call is to be read literally: enabled: true switches the lock on and so deactivates the
// user.
test.each([
  ['deleted', 'DELETE', 'profile', undefined],
  ['deactivated', 'PUT', 'lock', { enabled: true }],
])('the code of somebody who was %s opens nothing, also when it was entered before', async (_, method, path, body) => {
  const enter = (code: string) => call('POST', 'registration/v1/confirmation/code', { code, multiFactorAuth: [null] })
  const { data: details } = await enter('DEF456')
  // Leaves two ways open before the user is removed: the id from the first code, and a new code
  // that was sent to this address. Both have to end in 404, and no token may come with it.
  const address = { username: 'ben@demo.example', registrationId: details.id, language: 'en' }
  await call('POST', 'registration/v1', address)
  const code = await lastCode()
  expect((await call(method, `user/v1/u8/${path}`, body, await server.signIn('mara'))).status).toBe(204)
  const password = { password: 'Quiet-River-22' }
  const chosen = await call('POST', `registration/v1/confirmation/${details.id}/password`, password)
  expect([(await enter(code)).status, chosen.status, chosen.token]).toEqual([404, 404, null])
})

test.each([{ username: 'sepp@demo.example' }, { mobilePhoneNumber: '+491713920055' }])(
  'who began alone with %o and was invited since becomes that user, and can sign in',
  async (address) => {
    const enter = (code: string) => call('POST', 'registration/v1/confirmation/code', { code, multiFactorAuth: [null] })
    const password = 'Quiet-River-22'
    const finish = (id: string) => call('POST', `registration/v1/confirmation/${id}/password`, { password })
    await call('POST', 'registration/v1', address)
    const ownCode = await lastCode()
    const begun = (await enter(ownCode)).data
    const invitee = { ...address, lastname: 'Huber' }
    // The order is the point: the registration has begun and its code has been entered before the
    // invitation to the same address arrives.
    const { userId } = (await call('POST', 'registration/v1/appinvitation', invitee, await server.signIn('mara'))).data

    // The id from before the invitation leads nowhere now. The code still works, and entering it
    // once more brings an id with which the registration can be finished.
    expect((await finish(begun.id)).status).toBe(404)
    await finish((await enter(ownCode)).data.id)
    const { token } = await call('POST', 'authentication/v1/login', { ...address, password })
    // The sign-in ends at the user whom the invitation has created, so there aren't two accounts
    // for one address.
    expect(claimsIn(token).id).toBe(userId)
    // After the password has been chosen, the code and the old id answer 409, as used, where the
    // old id had given 404 before.
    expect([(await enter(ownCode)).status, (await finish(begun.id)).status]).toEqual([409, 409])
  },
)

test('a forgotten password is replaced once', async () => {
  expect((await call('POST', 'user/v1/newpassword', { username: 'nobody@demo.example' })).status).toBe(404)
  await call('POST', 'user/v1/newpassword', { mobilePhoneNumber: '+491713920001' })
  // The reset takes two steps: the code is exchanged for a confirmationId, and the new password is
  // sent with that.
  const check = async () => call('PUT', 'user/v1/changepassword/check', { code: await lastCode() })
  const { confirmationId } = (await check()).data
  const change = (password: string) => call('POST', 'user/v1/changepassword/confirmation', { password, confirmationId })
  // A password that is too short leaves the confirmationId valid. The accepted one signs u5 in at
  // once, and from then on the code is refused.
  expect((await change('short')).status).toBe(400)
  expect(claimsIn((await change('Quiet-River-22')).token).id).toBe('u5')
  expect((await check()).status).toBe(409)
  const login = (password: string) =>
    call('POST', 'authentication/v1/login', { mobilePhoneNumber: '+491713920001', password })
  expect([(await login(PASSWORD)).status, (await login('Quiet-River-22')).status]).toEqual([401, 204])
})

test('codes that were sent to a wrong address open nothing once it is corrected', async () => {
  const token = await server.signIn('mara')
  const change = async (id: string, profile: object) =>
    expect((await call('PUT', `user/v1/${id}/profile`, profile, token)).status).toBe(204)
  // Gives the user a mail address that differs from the former one, which is what makes earlier
  // codes invalid.
  const correct = (id: string) => change(id, { username: `${id}.corrected@demo.example` })
  await call('POST', 'user/v1/newpassword', { username: 'tom@demo.example' })
  const check = async () => call('PUT', 'user/v1/changepassword/check', { code: await lastCode() })
  // The mail is still where it belongs.
  await change('u4', { mobilePhoneNumber: '+49 171 3920077', username: 'Tom@demo.example' })
  // Adding a phone number or writing the same address with a capital letter isn't a correction, so
  // the code still gets 200.
  const { status, data } = await check()
  // Corrected after the code was checked, so that the confirmationId was already given out. It has
  // to fail as well: both the second check and the late password get 409.
  await correct('u4')
  const password = { password: 'Quiet-River-22', confirmationId: data.confirmationId }
  const late = await call('POST', 'user/v1/changepassword/confirmation', password)
  expect([status, (await check()).status, late.status]).toEqual([200, 409, 409])

  const invitee = { lastname: 'Berg', username: 'brg@demo.example' }
  const { userId, code } = (await call('POST', 'registration/v1/appinvitation', invitee, token)).data
  await call('PUT', 'registration/v1/appinvitation/reminder', { userId }, token)
  const enter = () => call('POST', 'registration/v1/confirmation/code', { code, multiFactorAuth: [null] })
  await change(userId, { mobilePhoneNumber: '+49 171 3920078' })
  // The new phone number has left the mail address as it was, so the code of the invitation still
  // opens. After the correction it gives 404, also though a reminder had been sent.
  const before = (await enter()).status
  await correct(userId)
  expect([before, (await enter()).status]).toEqual([200, 404])
})

test('who was invited and has lost the code is sent the same one again', async () => {
  const ask = async (address: object) => (await call('POST', 'registration/v1', { ...address, language: 'en' })).status
  expect(await ask({ username: 'Eva@demo.example' })).toBe(204)
  expect((await server.ask('/test/outbox')).data.at(-1)).toMatchObject({ to: 'eva@demo.example', code: 'ABC123' })
  // A lookalike of the address: lower case makes an ordinary k of it.
  const invitee = { lastname: 'Kurz', username: 'kai@demo.example' }
  await call('POST', 'registration/v1/appinvitation', invitee, await server.signIn('mara'))
  // The message must go to the address that is stored, not to the one that was typed. The two look
  // alike, but they can be different mailboxes.
  await ask({ username: '\u212Aai@demo.example' })
  expect((await server.ask('/test/outbox')).data.at(-1).to).toBe('kai@demo.example')
  // Once Eva is locked, the same request is a conflict, and no code is sent again.
  await call('PUT', 'user/v1/u9/lock', { enabled: true }, await server.signIn('mara'))
  expect(await ask({ username: 'eva@demo.example' })).toBe(409)
})

test('a corrected address can be invited, however often the wrong one was', async () => {
  const token = await server.signIn('mara')
  const remind = async () =>
    (await call('PUT', 'registration/v1/appinvitation/reminder', { userId: 'u9' }, token)).status
  // Uses up the reminders for the wrong address. Just the last answer is looked at, since it has
  // to be the refusal.
  expect([await remind(), await remind(), await remind(), await remind()].at(-1)).toBe(409)
  await call('PUT', 'user/v1/u9/profile', { username: 'ewa@demo.example' }, token)
  // The correction resets both things that belonged to the old address: that an invitation was
  // sent, and the count of the reminders.
  expect((await call('GET', 'user/v1/u9', undefined, token)).data.invitationSent).toBe(false)
  expect(await remind()).toBe(204)
})

test('the code that an invited person has sent to a mistyped address opens nothing once it is corrected', async () => {
  const enter = (code: string) => call('POST', 'registration/v1/confirmation/code', { code, multiFactorAuth: [null] })
  const registrationId = (await enter('DEF456')).data.id
  await call('POST', 'registration/v1', { username: 'bne@demo.example', registrationId })
  const before = (await enter(await lastCode())).status
  await call('PUT', 'user/v1/u8/profile', { username: 'ben@demo.example' }, await server.signIn('mara'))
  // The correction sends no message, so lastCode still reads the code that went to the mistyped
  // address. It opened before and gives 404 now.
  expect([before, (await enter(await lastCode())).status]).toEqual([200, 404])
})

test('the company account signs in with its password, by a token that works once and not for long', async () => {
  const { data: organisation } = await call('GET', 'tenant/v1/config/app/search?tenantKey=tellimora')
  // Fills in the placeholders of the address that the organisation's configuration gives. The
  // state and the nonce are the caller's own, and the state has to come back unchanged.
  const address = (redirect: string) =>
    organisation.outboundAuthenticationUrlAuthorize
      .replace('{state}', 's1')
      .replace('{nonce}', 'n1')
      .replace('{redirect_uri}', redirect)
  // The second address has a familiar host but another scheme, so comparing hosts alone wouldn't
  // be enough to refuse it.
  for (const foreign of ['https://evil.example/', 'javascript://localhost/callback'])
    expect((await fetch(address(foreign))).status).toBe(400)
  const { webappHostname } = settingsFor('tellimora', 'browser').settings // the back end can have a name of its own
  // 443 is the default port of https, so an address that spells it out has to count as the same
  // one.
  expect((await fetch(address(`https://${webappHostname}:443`))).status).toBe(200)
  const enter = async (password: string) => {
    // The page takes its form by POST. A wrong password gives no redirect, so Location is null;
    // the right one leads back to the app.
    const body = new URLSearchParams({ userId: 'u10', password })
    return (await fetch(address(server.origin), { method: 'POST', body, redirect: 'manual' })).headers.get('Location')
  }
  expect(await enter('a guess')).toBe(null)
  const getToken = async () => {
    const back = await enter(PASSWORD)
    expect(back).toMatch(`${server.origin}/#`)
    // The answer stands behind the "#" of the address. The first character is cut off because
    // URLSearchParams would take it as part of the first name.
    const answer = new URLSearchParams(new URL(back!).hash.slice(1))
    expect(answer.get('state')).toBe('s1')
    return answer.get('access_token')
  }
  const exchange = (token: string | null) => call('POST', 'authentication/v1/login/outbound/authentication', { token })
  const token = await getToken()
  const first = await exchange(token)
  // This sign-in hands over the session in the body of the answer, in contrast to the one with a
  // password, so first.token is null.
  expect([first.data.firstLogin, first.token, claimsIn(first.data.token).id]).toEqual([true, null, 'u10'])
  expect((await exchange(token)).status).toBe(400)

  // A second token that nobody has exchanged yet, to tell age from use: it is refused because 15
  // minutes have passed, not because it was redeemed.
  const forgotten = await getToken()
  await server.cause('clock', { minutes: 15 })
  expect((await exchange(forgotten)).status).toBe(400)
})

describe('the address that somebody signs in with', () => {
  const enter = async (code: string) => {
    const body = { code, multiFactorAuth: [null] }
    return (await call('POST', 'registration/v1/confirmation/code', body)).data
  }
  const register = async (address: object) => (await call('POST', 'registration/v1', address)).status
  const finish = async (id: string) => {
    const body = { password: 'Quiet-River-22' }
    return (await call('POST', `registration/v1/confirmation/${id}/password`, body)).status
  }
  const signIn = async (address: object) => {
    const body = { ...address, password: 'Quiet-River-22' }
    return (await call('POST', 'authentication/v1/login', body)).status
  }

  test('is the confirmed one, whatever the next steps of the registration send', async () => {
    const [own, other] = [{ username: 'ana@partner.example' }, { username: 'ana@elsewhere.example' }]
    const phone = { mobilePhoneNumber: '+491713920099' }
    await register(own)
    const { id } = await enter(await lastCode())
    // Another mail address and a phone number are both refused for a registration whose address
    // has been confirmed by a code.
    expect([
      await register({ ...other, registrationId: id }),
      await register({ ...phone, registrationId: id }),
    ]).toEqual([400, 400])
    // The status of this answer isn't looked at. What counts is that neither address signs in
    // afterwards, whereas the confirmed one does.
    await call('PUT', `registration/v1/confirmation/${id}`, { ...other, ...phone, lastname: 'Sol' })
    await finish(id)
    expect([await signIn(own), await signIn(other), await signIn(phone)]).toEqual([204, 401, 401])
  })

  test('counts for an invitation without one as soon as the code that is sent there comes back', async () => {
    const registrationId = (await enter('DEF456')).id
    const [mistyped, own] = [{ username: 'bne@demo.example' }, { username: 'ben@demo.example' }]
    await register({ ...mistyped, registrationId })
    await register({ ...own, registrationId })
    // Two addresses were given, but no code has come back from either, so a password can't be
    // chosen yet.
    expect(await finish(registrationId)).toBe(400)
    // lastCode is the one sent to the second address. Entering it settles which of the two signs
    // in, and the mistyped one gets 401.
    await enter(await lastCode())
    await finish(registrationId)
    expect([await signIn(own), await signIn(mistyped)]).toEqual([204, 401])
  })
})

const enter = (code: string) => call('POST', 'registration/v1/confirmation/code', { code, multiFactorAuth: [] })
/**
 * A restriction to one single person, for use as readers, authors, owners or recipients.
 */
const named = (id: string) => ({ userIds: [id], userGroupIds: [] })
// Each row gives Eva something, and the last value tells whether Tom's view of her code survives
// that. It does while she gets no more than he has: being a member where Tom is the owner is fine,
// being an owner where Tom is a member isn't.
test.each<[string, (tenant: Tenant, eva: User) => unknown, boolean]>([
  ['a member', () => {}, true],
  ['in a chat of others', ({ groups }) => groups.get('r3')!.ownerRestriction.userIds.push('u9'), true],
  ['a member where Tom is the owner', ({ groups }) => groups.get('g7')!.readerRestriction.userIds.push('u9'), true],
  [
    'in a group of all at her site',
    ({ userGroups }) => (userGroups.get('ug2')!.userVisibility = { custom2: ['21'] }),
    true,
  ],
  ['shown a calendar', (tenant) => (calendarsOf(tenant).get('k1')!.readerRestriction = named('u9')), true],
  ['a future administrator', (_, eva) => (eva.admin = true), false],
  ['a future superior', (_, eva) => (eva.superior = true), false],
  ['in a group of others', ({ groups }) => groups.get('g8')!.readerRestriction.userIds.push('u9'), false],
  ['an owner where Tom is a member', ({ groups }) => groups.get('g9')!.ownerRestriction.userIds.push('u9'), false],
  ['in a channel of few', (tenant) => (channelsOf(tenant).get('c1')!.readerRestriction = named('u9')), false],
  ['to write a calendar', (tenant) => (calendarsOf(tenant).get('k1')!.authorRestriction = named('u9')), false],
  [
    'to get all answers to a form',
    (tenant) => {
      const { templates } = formsOf(tenant)
      const CONFIRM = [{ id: 'all', title: {}, restriction: named('u9') }]
      templates.set('t7', { ...templates.get('t7')!, recipients: { CONFIRM } })
    },
    false,
  ],
  ['to send pay slips', () => letSendPaySlips('u9'), false],
  [
    'waited for by a pay slip',
    (tenant) => {
      const { entries } = dispatchOf(tenant).batches.get('dm1')!
      entries.set('de1', { ...entries.get('de1')!, userId: 'u9' })
    },
    false,
  ],
])(
  'a code that Tom has seen, of somebody who is %s now, is shown and used as long as he has as much',
  async (...row) => {
    // The first entry of a row just names the test. The other two are the change and whether the
    // code stays open.
    const [, change, isOpen] = row
    const [tom, mara] = [await server.signIn('tom'), await server.signIn('mara')]
    const { groups, users } = server.tenant()
    // Eva joins g3 so that Tom can ask for her code in two ways, by her user and by the group.
    // Both must follow the same rule.
    groups.get('g3')!.readerRestriction.userIds.push('u9')
    const codes = ['registration/v1/confirmation/code/user/u9', 'group/v1/g3/member/u9/invitation/code']
    const show = () => Promise.all(codes.map(async (path) => (await call('GET', path, undefined, tom)).status))
    // Tom has to be shown the code before the change, since the test is about a code that he
    // already knows.
    expect(await show()).toEqual([200, 200])
    change(server.tenant(), users.get('u9')!)
    // If Eva now has more than Tom, both ways of showing the code answer 400 and the code he knows
    // gives 404.
    expect([...(await show()), (await enter('ABC123')).status]).toEqual(isOpen ? [200, 200, 200] : [400, 400, 404])
    // Whatever became of Tom's code, Mara is shown one that opens. Where ABC123 has been closed,
    // Eva can still come in by it.
    const { code } = (await call('GET', codes[0]!, undefined, mara)).data
    expect((await enter(code)).status).toBe(200)
  },
)

test('who may not invite gets no code of a colleague, and reminds nobody, in an own group neither', async () => {
  const tom = await server.signIn('tom')
  const group = { name: 'Mine', readerRestriction: named('u9'), options: {} }
  const { id } = (await call('POST', 'group/v1', group, tom)).data
  const ask = async () => [
    (await call('GET', `group/v1/${id}/member/u9/invitation/code`, undefined, tom)).status,
    (await call('PUT', `group/v1/${id}/invitation/reminder`, { userId: 'u9' }, tom)).status,
  ]
  // Tom may invite here and owns the group, so he gets the code and can send the reminder.
  expect(await ask()).toEqual([200, 204])
  // The list was emptied before the test, which let members invite. With ADMIN in it Tom is
  // refused on both paths, and owning the group makes no difference.
  server.tenant().properties.inviteNotRegisteredUsersProtection = ['ADMIN']
  expect(await ask()).toEqual([400, 400])
})

/**
 * Makes the user the sole owner of the definition dd1, which the tests use as a right that Tom
 * doesn't have. Whoever owned it before is replaced, not joined.
 */
function letSendPaySlips(id: string) {
  const { definitions } = dispatchOf(server.tenant())
  definitions.set('dd1', { ...definitions.get('dd1')!, ownerRestriction: named(id) })
}

describe('a code', () => {
  const finish = async (id: string) =>
    (await call('POST', `registration/v1/confirmation/${id}/password`, { password: 'Quiet-River-22' })).status
  // Invites somebody in the name of the given user, which decides what the code may open. Without
  // an address in the first argument nobody can be sent a new code.
  const invite = async (address: object, by: string) =>
    (await call('POST', 'registration/v1/appinvitation', { lastname: 'Berg', ...address }, await server.signIn(by)))
      .data as { userId: string; code: string }
  const mails = async (): Promise<{ to: string; code: string }[]> => (await server.ask('/test/outbox')).data
  const berg = { username: 'berg@demo.example' }

  test('that opens more than its giver has brings the new one by mail, once, and none before', async () => {
    const { userId, code } = await invite(berg, 'tom')
    const { id } = (await enter(code)).data
    await call('PUT', `user/v1/${userId}/admin`, { enabled: true }, await server.signIn('mara'))
    // Making the person an administrator sends nothing by itself. The id that the old code had
    // brought is closed all the same, as the 404 shows.
    expect(await mails()).toEqual([])
    expect(await finish(id)).toBe(404)
    // The old code is entered twice, and both times the answer says that a new one is on its way.
    for (const _ of [1, 2]) expect((await enter(code)).data.status.details).toEqual({ isReplaced: true, isSent: true })
    // toMatchObject also compares the length of a list, so this proves that two attempts have sent
    // one mail.
    expect(await mails()).toMatchObject([{ to: berg.username }])
    expect((await enter(await lastCode())).status).toBe(200)
  })

  test('on paper that opens more than its giver has sends people without an address to those who show the new one', async () => {
    const { userId, code } = await invite({}, 'tom')
    letSendPaySlips(userId)
    // There is no address to which a new code could go, hence isSent is false. The person has to
    // get it from somebody who may see it, as Mara does below.
    expect((await enter(code)).data.status.details).toEqual({ isReplaced: true, isSent: false })
    const path = `registration/v1/confirmation/code/user/${userId}`
    const shown = await call('GET', path, undefined, await server.signIn('mara'))
    expect((await enter(shown.data.code)).status).toBe(200)
  })

  test('on paper holds for months where nobody could be sent a new one; one that was mailed gives way to another', async () => {
    const [{ code: onPaper }, { code: mailed }] = [await invite({}, 'mara'), await invite(berg, 'mara')]
    // 100 days, given in minutes: 100 * 24 * 60 = 144,000. Both codes are equally old then, and
    // what tells them apart is whether there is an address for a new one.
    await server.cause('clock', { minutes: 100 * 24 * 60 })
    expect((await enter(onPaper)).status).toBe(200)
    expect((await enter(mailed)).data.status.details).toEqual({ isReplaced: true, isSent: true })
  })

  test('that opens too much by now is handed out to nobody: they get a new one', async () => {
    const { userId } = await invite(berg, 'tom')
    const mara = await server.signIn('mara')
    // The right comes before anybody enters the old code, so it is the request to show it that has
    // to bring a new one.
    letSendPaySlips(userId)
    const { code } = (await call('GET', `registration/v1/confirmation/code/user/${userId}`, undefined, mara)).data
    expect((await enter(code)).status).toBe(200)
    await call('PUT', 'registration/v1/appinvitation/reminder', { userId }, mara)
    // The reminder sends the very code that Mara was shown. A third one would make what she has
    // handed out useless.
    expect(await lastCode()).toBe(code)
  })

  test('that an administrator has read outlives the administrator, but opens nothing that came since', async () => {
    const jonas = server.tenant().users.get('u2')!
    // Jonas has to be an administrator before he invites, as the code is measured by what its
    // giver may do.
    jonas.admin = true
    const { userId, code } = await invite(berg, 'jonas')
    jonas.enabled = false
    const before = (await enter(code)).status
    // Jonas is deactivated by now. What he could do still covers the code as it was, hence the 200
    // before, but not a right that is added afterwards.
    letSendPaySlips(userId)
    expect([before, (await enter(code)).status]).toEqual([200, 404])
  })

  test("goes to whichever address its person gives, and holds while that is the person's", async () => {
    const [phone, token] = [{ mobilePhoneNumber: '+491713920055' }, await server.signIn('mara')]
    const { userId, code } = await invite({ ...berg, ...phone }, 'mara')
    // Registering with either address sends the code of the invitation there, so both messages
    // carry the same one.
    for (const address of [phone, berg]) expect((await call('POST', 'registration/v1', address)).status).toBe(204)
    expect(await mails()).toMatchObject([
      { to: phone.mobilePhoneNumber, code },
      { to: berg.username, code },
    ])
    const correct = (profile: object) => call('PUT', `user/v1/${userId}/profile`, profile, token)
    // Other capitals are no other address, and the code keeps working. The new phone number closes
    // it, although the mail address is still the same.
    await correct({ username: 'Berg@Demo.example' })
    const before = (await enter(code)).status
    await correct({ mobilePhoneNumber: '+491713920056' })
    expect([before, (await enter(code)).status]).toEqual([200, 404])
  })
})

test('a superior corrects the addresses of invited people, but not of those who may do more', async () => {
  server.tenant().properties.editUserProfileSuperiorEnabled = true
  const token = await server.signIn('jonas')
  const correct = async (username: string) =>
    (await call('PUT', 'user/v1/u9/profile', { username, firstname: 'Eva' }, token)).status
  expect(await correct('eva.novak@demo.example')).toBe(204)
  // Eva becomes a member of a group and so has something that Jonas, as a superior, may not take
  // over by changing where her codes go.
  server.tenant().groups.get('g7')!.readerRestriction.userIds.push('u9')
  // The second call sends the address that is already stored. It counts as no correction, so the
  // rest of the profile is still accepted.
  expect([await correct('jonas.too@demo.example'), await correct('eva.novak@demo.example')]).toEqual([400, 204])
})

describe('a session ends', () => {
  // Asks for the user u4, who is Tom, to see whether a token of his is still accepted.
  const own = async (token: string) => (await call('GET', 'user/v1/u4', undefined, token)).status
  /** Resolves when the chat connection has closed. */
  async function listen(token: string) {
    // WebSockets in a browser can't send headers of their own, so the organisation and the token
    // travel in the query.
    const query = new URLSearchParams({ 'X-TENANT-KEY': 'tellimora', 'X-AUTH-TOKEN': token })
    const socket = new WebSocket(`${server.origin.replace('http', 'ws')}/chat?${query}`, ['v12.stomp'])
    // Goes on once the connection is open, so that a later close means the end of a session and
    // not a failed start.
    await new Promise((opened) => socket.addEventListener('open', opened, { once: true }))
    // The promise is returned inside an object. If it were returned by itself, awaiting listen
    // would last until the connection closes. The listener is set before anything ends the
    // session, so the event can't be missed.
    return { socket, closed: new Promise((closed) => socket.addEventListener('close', closed, { once: true })) }
  }

  test('with a new password, but for the one that has chosen it', async () => {
    // Two sessions of the same user, each with a chat connection: one that has to end, and one
    // from which the password is changed.
    const [stolen, mine] = [await server.signIn('tom'), await server.signIn('tom')]
    const [theirs, ours] = [await listen(stolen), await listen(mine)]
    await call('POST', 'user/v1/newpassword', { username: 'tom@demo.example' })
    const { confirmationId } = (await call('PUT', 'user/v1/changepassword/check', { code: await lastCode() })).data
    const body = { password: 'Quiet-River-22', confirmationId }
    // Sent with the token of the second session, which is how the server can tell which one to
    // spare.
    const { token } = await call('POST', 'user/v1/changepassword/confirmation', body, mine)
    await theirs.closed
    // The other session is refused, while the one that chose the password and the token it has
    // just received both work.
    expect([await own(stolen), await own(mine), await own(token!)]).toEqual([401, 200, 200])
    expect(ours.socket.readyState).toBe(WebSocket.OPEN)
    ours.socket.close()
  })

  test('with the deactivation of its user, also when that is undone', async () => {
    const token = await server.signIn('tom')
    const { closed } = await listen(token)
    const admin = await server.signIn('mara')
    // Locks Tom and unlocks him at once. The old token must stay invalid, so looking at whether he
    // is active now wouldn't be enough.
    for (const enabled of [true, false]) await call('PUT', 'user/v1/u4/lock', { enabled }, admin)
    await closed
    expect(await own(token)).toBe(401)
    expect(await own(await server.signIn('tom'))).toBe(200)
  })

  test('also while one of its calls is on its way: it is refused, and brings no new token', async () => {
    const [token, admin] = [await server.signIn('tom'), await server.signIn('mara')]
    // The text is plain ASCII, so its 17 characters are also 17 bytes and length can serve as
    // Content-Length.
    const body = JSON.stringify({ language: 'de' })
    const headers = { 'X-TENANT-KEY': 'tellimora', 'X-AUTH-TOKEN': token, 'Content-Length': body.length }
    const slow = request(`${server.origin}/service/user/v1/u4/language`, { method: 'PUT', headers })
    const answered = new Promise<IncomingMessage>((done) => slow.on('response', done))
    // Set before the first write, because Node sends the headers along with it and the server
    // could look Tom up at once.
    const asked = vi.spyOn(server.tenant().users, 'get')
    // Sends 5 of the 17 announced bytes, so the server has the token but must wait for the rest of
    // the body.
    slow.write(body.slice(0, 5))
    // Waits until the server has looked up Tom. The lock then falls between the start of the call
    // and its end.
    await vi.waitFor(() => expect(asked).toHaveBeenCalledWith('u4'))
    await call('PUT', 'user/v1/u4/role/superior', { enabled: true }, admin) // all tokens are outdated
    for (const enabled of [true, false]) await call('PUT', 'user/v1/u4/lock', { enabled }, admin)
    // The rest arrives when Tom is active again, so the server has to notice that the session
    // ended in between.
    slow.end(body.slice(5))
    // resume() throws the body of the answer away, since an unread one would keep the connection
    // busy.
    const { statusCode, headers: answer } = (await answered).resume()
    // Besides the refusal it checks that no fresh token came along and that the language is still
    // "en", so the call has changed nothing.
    expect([statusCode, answer['x-auth-token'], server.tenant().users.get('u4')!.language]).toEqual([
      401,
      undefined,
      'en',
    ])
  })
})
