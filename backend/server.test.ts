// @vitest-environment node
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { messagesOf } from './chat/messages'
import { claimsOf } from './frame/rights'
import { claimsIn, PASSWORD, startTestServer } from './testClient'

/**
 * The tests share this server and there is no reset between them. Moved clocks and changed roles
 * carry over unless a test starts over itself.
 */
let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  const folder = mkdtempSync(join(tmpdir(), 'app-'))
  // The folder has to exist before the script is written into it, as writing a file doesn't create
  // its folder.
  mkdirSync(join(folder, 'assets'))
  writeFileSync(join(folder, 'index.html'), '<p>app</p>')
  writeFileSync(join(folder, 'logo.png'), 'logo')
  // Thirteen characters a thousand times make 13,000, a script long enough to show compression.
  writeFileSync(join(folder, 'assets/main-abc.js'), 'let text = 1;'.repeat(1000))
  server = await startTestServer({ folder, testSwitches: true })
})
afterAll(() => server.stop())

/**
 * Refusals come back as a status and don't throw, so tests can compare them. Extra headers let a
 * test choose another tenant.
 */
const login = (username: string, password: string, headers = {}) =>
  server.ask('/service/authentication/v1/login', { method: 'POST', body: { username, password }, headers })

test.each([
  ['a right password', 'tom@demo.example', PASSWORD, {}, 204],
  ['another case of the address', 'Tom@Demo.example', PASSWORD, {}, 204],
  ['a wrong password', 'tom@demo.example', 'wrong', {}, 401],
  ['an unknown address', 'nobody@demo.example', PASSWORD, {}, 401],
  ['a deactivated user', 'paul@demo.example', PASSWORD, {}, 401],
  ['a deleted user', 'carla@demo.example', PASSWORD, {}, 401],
  ['an invited user', 'eva@demo.example', PASSWORD, {}, 401],
  ['a locked user', 'lars@demo.example', PASSWORD, {}, 403],
  ['another environment', 'tom@demo.example', PASSWORD, { 'X-TENANT-KEY': 'elsewhere' }, 403],
])('signing in with %s', async (_, username, password, headers, status) => {
  // An unknown address gets the same 401 as a wrong password, while a locked user and a foreign
  // environment get 403. A token comes only with the 204.
  const answer = await login(username, password, headers)
  expect(answer.status).toBe(status)
  expect(Boolean(answer.token)).toBe(status === 204)
})

test('after five wrong passwords the next one has to wait a minute at most', async () => {
  // Four wrong attempts get 401. The fifth is answered with 403 and the waiting time, so the lock
  // starts with it and not with the sixth.
  for (let attempt = 1; attempt < 5; attempt++) expect((await login('otto@demo.example', 'x')).status).toBe(401)
  const locked = await login('otto@demo.example', 'x')
  expect(locked.status).toBe(403)
  expect(locked.data.status.details).toEqual({ lockedInMinutes: 1, maxAttemptsAllowed: 5 })
  // While the lock lasts, even the right password is refused. Moving the server's clock by a
  // minute ends it without waiting.
  expect((await login('otto@demo.example', PASSWORD)).status).toBe(403)
  await server.ask('/test/clock', { method: 'POST', body: { minutes: 1 } })
  expect((await login('otto@demo.example', PASSWORD)).status).toBe(204)
})

test('only a valid token of this organisation opens a call', async () => {
  const token = await server.signIn('tom')
  const [head, payload, signature] = token.split('.') as [string, string, string]
  const claims = JSON.parse(Buffer.from(payload, 'base64url').toString())
  // The payload now names u1 instead of u4 while the signature stays the old one, so the two no
  // longer fit together.
  const forged = Buffer.from(JSON.stringify({ ...claims, user: claims.user.replace('u4', 'u1') })).toString('base64url')
  const me = '/service/user/v1/u4'
  expect((await server.ask(me, { token })).status).toBe(200)
  expect((await server.ask(me)).status).toBe(401)
  expect((await server.ask(me, { token: 'nonsense' })).status).toBe(401)
  expect((await server.ask(me, { token: `${head}.${forged}.${signature}` })).status).toBe(401)
  // The token is valid, but for another organisation than the one this header names.
  expect((await server.ask(me, { token, headers: { 'X-TENANT-KEY': 'hafenwerk' } })).status).toBe(401)
  expect((await server.ask(`${me}?X-AUTH-TOKEN=${token}`)).status).toBe(401)
  // Ordinary calls refuse a token in the address, as the line above shows. Pictures accept it
  // there, since an image element can't send headers of its own.
  const picture = `/service/image/v1/user/u1/avatar?last_modified=1&X-TENANT-KEY=tellimora&X-AUTH-TOKEN=${token}`
  expect((await fetch(server.origin + picture)).status).toBe(200)
  // Expiring ends the tokens issued so far. A new sign-in works at once.
  await server.ask('/test/token', { method: 'POST', body: { userId: 'u4', action: 'expire' } })
  expect((await server.ask(me, { token })).status).toBe(401)
  expect((await server.ask(me, { token: await server.signIn('tom') })).status).toBe(200)
})

test('who signs out ends all tokens of that sign-in, and no other; what is under way arrives', async () => {
  const statusOf = async (token: string) => (await server.ask('/service/user/v1/u4', { token })).status
  // Both sign-ins belong to the same user, which shows that signing out goes by sign-in and not by
  // person.
  const [first, elsewhere] = [await server.signIn('tom'), await server.signIn('tom')]
  await server.ask('/test/token', { method: 'POST', body: { userId: 'u4', action: 'refresh' } })
  // After the refresh the next answer carries a new token. It belongs to the same sign-in as
  // `first`, so signing out with it has to end both.
  const renewed = (await server.ask('/service/user/v1/u4', { token: first })).token!
  await server.ask('/service/authentication/v1/logout', { method: 'POST', token: renewed })
  const tokens = [first, renewed, elsewhere]
  // Right after signing out all three still work, so calls already on their way are answered. A
  // minute later only the other sign-in is left.
  expect(await Promise.all(tokens.map(statusOf))).toEqual([200, 200, 200])
  await server.ask('/test/clock', { method: 'POST', body: { minutes: 1 } })
  expect(await Promise.all(tokens.map(statusOf))).toEqual([401, 401, 200])
  // Later tests use the same server, so it starts over here.
  await server.ask('/test/reset', { method: 'POST' })
})

test('a missing right is 400, an unknown record 404, and errors can be read from other origins', async () => {
  const token = await server.signIn('tom')
  // The user is known but lacks the right, and that is 400 here. 401 is kept for calls without a
  // valid token.
  const refused = await server.ask('/service/user/v1/u3/admin', { method: 'PUT', body: { enabled: true }, token })
  expect(refused.status).toBe(400)
  expect(refused.data.status.details).toEqual({})
  // Scripts from another origin can read such headers only when they are listed here.
  expect(refused.headers.get('Access-Control-Expose-Headers')).toBe('X-AUTH-TOKEN,Location,Date')
  expect((await server.ask('/service/user/v1/nobody', { token })).status).toBe(404)
  expect((await server.ask('/service/unbuilt/v1/things', { token })).status).toBe(404)
  // This goes through `fetch` directly because the body has to arrive as broken JSON.
  const broken = await fetch(`${server.origin}/service/authentication/v1/login`, {
    method: 'POST',
    headers: { 'X-TENANT-KEY': 'tellimora' },
    body: '{broken',
  })
  expect(broken.status).toBe(400)
  expect(broken.headers.get('Access-Control-Allow-Origin')).toBe('*')
})

test('a changed role reaches the user with the next answer', async () => {
  const [admin, token] = [await server.signIn('mara'), await server.signIn('lea')]
  // An answer brings a token only when the claims have changed, so null means that the caller
  // keeps the one it has.
  expect((await server.ask('/service/user/v1/u3', { token })).token).toBeNull()
  await server.ask('/service/user/v1/u3/role/superior', { method: 'PUT', body: { enabled: true }, token: admin })
  // The old token is still accepted, and its answer delivers the one with the new role. Asked with
  // that one, the server has nothing more to renew.
  const fresh = (await server.ask('/service/user/v1/u3', { token })).token
  expect(claimsIn(fresh)).toMatchObject({ id: 'u3', roles: ['SUPERIOR'] })
  expect((await server.ask('/service/user/v1/u3', { token: fresh! })).token).toBeNull()
})

test('browsers keep what visitors see, but nothing of what somebody gets who is signed in', async () => {
  const token = await server.signIn('tom')
  const picture = '/service/image/v1/channel/c1/article/c1a20/public?last_modified=1'
  // The first two calls ask for the same address. Only the one without a token may be kept, for
  // 604,800 seconds, which is seven days. A missing record and a sign-in must not be stored
  // either.
  const answers = await Promise.all([
    server.ask(picture),
    server.ask(picture, { token }),
    server.ask('/service/image/v1/user/u1/avatar?last_modified=1', { token }),
    server.ask('/service/user/v1/u4', { token }),
    server.ask('/service/user/v1/none', { token }),
    login('tom@demo.example', PASSWORD),
  ])
  expect(answers.map(({ status, headers }) => [status, headers.get('Cache-Control')])).toEqual([
    [200, 'private, max-age=604800'],
    [200, 'no-store'],
    [200, 'no-store'],
    [200, 'no-store'],
    [404, 'no-store'],
    [204, 'no-store'],
  ])
})

test('the app is served with its policy, compressed, and cached only where names change', async () => {
  const page = await server.ask('/')
  expect(page.data).toBe('<p>app</p>')
  expect(page.headers.get('Content-Security-Policy')).toContain("script-src 'self';")
  expect(page.headers.get('Cache-Control')).toBe('no-cache')
  // The page may be kept but has to be checked each time. With an unchanged tag the server answers
  // 304 and sends no content again.
  const again = await server.ask('/', { headers: { 'If-None-Match': page.headers.get('ETag')! } })
  expect(again.status).toBe(304)
  const script = await server.ask('/assets/main-abc.js')
  expect(script.headers.get('Content-Encoding')).toBe('gzip')
  expect(script.headers.get('Cache-Control')).toContain('immutable')
  // The logo's own name is fixed, so the query in its address has to change for browsers to fetch
  // a new one.
  const logo = await server.ask('/logo.png?cache=1.2.3')
  expect(logo.headers.get('Cache-Control')).toContain('immutable')
  // A missing script has to be a plain 404 and must not be kept as immutable, or a browser would
  // hold on to the failure.
  const missing = await server.ask('/assets/old.js')
  expect([missing.status, missing.headers.get('Cache-Control')]).toEqual([404, 'no-cache'])
  const { headers } = await server.ask('/service/content/v1/channel/article/public?fetchSize=100')
  expect(headers.get('Content-Encoding')).toBe('gzip')
  expect((await server.ask('/version.json')).data.webapp_version).toMatch(/^\d+\.\d+\.\d+$/)
})

test('tests can cause failures, delays and acts, and start over', async () => {
  const token = await server.signIn('tom')
  const post = (path: string, body: object) => server.ask(path, { method: 'POST', body })
  const me = () => server.ask('/service/user/v1/u4', { token })
  // The failure counts down over matching calls: two get 503 and the third goes through. The match
  // is a method with the beginning of a path.
  await post('/test/fail', { status: 503, times: 2, match: 'GET /service/user' })
  expect([(await me()).status, (await me()).status, (await me()).status]).toEqual([503, 503, 200])
  // Status 0 gives no answer at all, so the client's `fetch` itself fails. The timed call further
  // down has to succeed again.
  await post('/test/fail', { status: 0 })
  await expect(me()).rejects.toThrow('fetch failed')
  await post('/test/delay', { ms: 80, times: 1 })
  const start = performance.now()
  await me()
  // The bound lies a little under the 80 ms of the delay, as timers are not exact.
  expect(performance.now() - start).toBeGreaterThan(75)

  await post('/test/token', { userId: 'u4', action: 'refresh', roles: ['ADMIN'] })
  expect(claimsIn((await me()).token).roles).toEqual(['ADMIN'])

  const written = await post('/test/act', { userId: 'u1', action: 'message', groupId: 'g1', content: '<p>Hello</p>' })
  expect(written.data).toMatchObject({ content: '<p>Hello</p>' })
  // The tenant is looked up on each call and not held in a variable, so the check after the reset
  // reads the current data.
  const newest = () => messagesOf(server.tenants.get('tellimora')!, 'g1').at(-1)!.id
  expect(newest()).toBe(written.data.id)
  const answer = { userId: 'u5', action: 'answer', groupId: 'g1', eventId: 'e11', participationState: 'JOIN' }
  expect((await post('/test/act', answer)).status).toBe(200)
  const countUsers = () => server.tenants.get('tellimora')!.users.size
  await post('/test/users', { count: 10 })
  // The demo data has 90 users, so ten more make 100, and the reset brings back 90.
  expect(countUsers()).toBe(100)
  await post('/test/reset', {})
  expect(countUsers()).toBe(90)
  expect(newest()).not.toBe(written.data.id)
  // A token from before the reset still opens calls afterwards.
  expect((await me()).status).toBe(200)
})

test('two servers in one process share nothing, and the switches need their setting', async () => {
  // Started without `testSwitches`, this server answers the addresses under /test with 404.
  const other = await startTestServer()
  await server.ask('/test/clock', { method: 'POST', body: { minutes: 60 } })
  // Both servers know the same user, yet a token of one is refused by the other.
  expect((await other.ask('/service/user/v1/u4', { token: await server.signIn('tom') })).status).toBe(401)
  expect((await other.ask('/test/outbox')).status).toBe(404)
  const admin = await other.signIn('mara')
  await other.ask('/service/user/v1/u4/timezone', {
    method: 'PUT',
    body: { timezone: 'UTC' },
    token: await other.signIn('tom'),
  })
  // The first server's clock was just moved by an hour. A change on the second is still dated
  // within a minute of real time, so the clocks are separate.
  const { lastModified } = (await other.ask('/service/user/v1/u4', { token: admin })).data
  expect(Math.abs(Date.parse(lastModified) - Date.now())).toBeLessThan(60_000)
  await other.stop()
})

test('an organisation can begin with an administrator and a channel that whoever comes reads, and nothing else', async () => {
  const own = await startTestServer({ isEmpty: true })
  // Registered right after the start, so the server also stops when an expectation below fails.
  onTestFinished(own.stop)
  expect(own.signIns()).toEqual([{ name: 'admin@demo.example', password: PASSWORD, who: 'administrator' }])
  const admin = await own.signIn('admin')
  const address = '/service/registration/v1/appinvitation'
  const { data } = await own.ask(address, { method: 'POST', body: { lastname: 'Berg' }, token: admin })
  const { users, groups } = own.tenant()
  // One organisation, the administrator with the person just invited, and no groups.
  expect([own.tenants.size, users.size, groups.size]).toEqual([1, 2, 0])
  // The invited person has no role and just the one permission for the channel c1.
  expect(claimsOf(own.tenant(), users.get(data.userId)!)).toMatchObject({ roles: [], permissions: ['CV#c1'] })
})
