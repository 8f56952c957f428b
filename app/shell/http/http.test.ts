/*
 * Runs the HTTP layer against two real local servers, one in the role of the back end and one
 * foreign, to check what is sent, what is believed of an answer and how failures end. The first
 * part of an address tells the server how to answer, and the headers of each request are noted in
 * `received`. Session, noted requests and spies are shared, so they are set anew before each test.
 */
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { BASE_CONFIG, BaseUrl, Config, ENV } from '../config'
import * as errorReporter from '../errorReporter'
import { appEvents } from '../events'
import { router } from '../router'
import { authToken } from '../session/testToken'
import { UserService } from '../session/UserService'
import { FailedResponse } from './FailedResponse'
import { http, startHttp } from './http'
import { timeoutHttpIntercept } from './timeoutHttpIntercept'
import { later } from '@/testing/later'
import { useNodeTransport } from '@/testing/nodeTransport'

/** Two hosts that note what they are asked and answer what the address says: "/503/x", "/token/x", "/silent". */
const received: IncomingMessage['headers'][] = []
/**
 * The same user as in `beforeEach` but with a permission, so the two tokens differ and a test can
 * tell which one is in use.
 */
const freshToken = authToken({ id: 'u1', permissions: ['O#1'] })
const hosts: Server[] = []
let backend = ''
let foreign = ''

const html = { 'Content-Type': 'text/html; charset=utf-8' }
/** What comes in place of the back end's answer, or looks as if. */
const pages = {
  record: {
    headers: { 'Content-Type': 'application/json' },
    body: '{"id":"1","galleryIds":null,"item":{"value":null,"values":["null",null,{"rowId":null}]}}',
  },
  form: { headers: html, body: '\n<!doctype html><form>Sign in</form>' },
  begun: { headers: { 'Content-Type': 'application/json' }, body: '' },
  untold: { headers: {}, body: '\uFEFF <html><body>Sign in</body></html>' },
  words: { headers: html, body: 'Please sign in' },
  empty: { headers: html, body: '' },
  forbidden: { status: 403, headers: html, body: '<h1>Only from the company network</h1>' },
  done: { headers: { 'Content-Type': 'text/plain' }, body: 'OK' },
}

/** How many answers get lost at the beginning. */
const lost: Record<string, number> = { once: 1, twice: 2 }

/**
 * Read at each request; while it is true, every address of both hosts gets the forbidding page.
 */
let isAllForbidden = false

/** Ends the wait of the address "/slow". */
let slow = later()

async function startHost() {
  const server = createServer((request, response) => {
    received.push(request.headers)
    // The first part of the path: "/503/x" gives "503", "/form" gives "form".
    const what = isAllForbidden ? 'forbidden' : request.url!.split('/')[1]
    // No answer at all, so the request stays open until the client ends it.
    if (what === 'silent') return
    // The current request is already counted. For "/twice" the first two find a length of 1 and 2
    // and lose their line; the third finds 3 and is answered. This works only because `received`
    // is emptied before each test.
    if (what === 'dropped' || received.length <= (lost[what!] ?? 0)) return void request.socket.destroy()
    const page: { status?: number; headers: object; body: string } | undefined = pages[what as keyof typeof pages]
    // Pages carry a token too, so that a test can see whether the token of a page that isn't the
    // back end's answer is taken over.
    const headers = { 'X-AUTH-TOKEN': freshToken, ...page?.headers }
    if (page) return void response.writeHead(page.status ?? 200, headers).end(page.body)
    const withToken = request.url!.includes('token')
    // A word that is no number becomes NaN and so 200: "/token/x" succeeds with a token,
    // "/400/token" fails with one.
    const answer = () =>
      response.writeHead(Number(what) || 200, withToken ? { 'X-AUTH-TOKEN': freshToken } : {}).end('{}')
    if (request.url!.endsWith('/slow')) void slow.promise.then(answer)
    else answer()
  })
  // Port 0 lets the system choose a free one, which is read from `address()` once the server
  // listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  hosts.push(server)
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

beforeAll(async () => {
  useNodeTransport()
  backend = ENV.baseurl = await startHost()
  // `BaseUrl` was put together from the old address when its module loaded, so changing
  // `ENV.baseurl` doesn't reach it.
  BaseUrl.tenant = `${backend}/`
  foreign = await startHost()
})
afterAll(() => {
  // Requests to "/silent" are never answered, and `close` alone would wait for their connections.
  for (const host of hosts) host.close().closeAllConnections()
})

vi.spyOn(router, 'push').mockResolvedValue(undefined)
const reports = vi.spyOn(errorReporter, 'captureException').mockReturnValue()
/**
 * Only watched, not replaced: the events still reach their listeners.
 */
const events = vi.spyOn(appEvents, 'send')
beforeEach(async () => {
  await UserService.signOut()
  UserService.signIn(authToken({ id: 'u1' }))
  received.length = 0
  isAllForbidden = false
  // Comes last, so that what signing out and in calls isn't counted in the test.
  vi.clearAllMocks()
})

/**
 * The second handler of `then` doesn't see what the first one throws. With `catch` after it, an
 * unexpected success would come back as if it were the failure.
 */
const failureOf = (url: string, options = {}): Promise<FailedResponse> =>
  http.get(url, options).then(
    () => expect.unreachable(),
    (error: unknown) => error as FailedResponse,
  )

// The address has to end in the service's name: with "?size=1" an upload of a picture gets the
// usual 30 seconds instead of two minutes. The timeout of 5 that is passed in is replaced in each
// case.
it.each([
  ['POST', '/v1/image', undefined, 120_000],
  ['PUT', '/v1/image', undefined, 30_000],
  ['POST', '/v1/image?size=1', undefined, 30_000],
  ['POST', '/v1/document', 'arraybuffer', 1_800_000],
  ['POST', '/v1/multipart', undefined, 1_800_000],
  ['GET', '/v1/document', 'arraybuffer', 300_000],
  ['GET', '/v1/document', 'blob', 300_000],
  ['GET', '/v1/x', undefined, 30_000],
])('waits for %s %s (%s) %i ms', (method, url, responseType, timeout) => {
  expect(timeoutHttpIntercept.request({ method, url, responseType, timeout: 5 }).timeout).toBe(timeout)
})

it('sends the app headers and the token to the back end only, as they are at the moment of the call', async () => {
  const token = UserService.getToken()
  BASE_CONFIG.settings.serverTenantKey = 'second'
  Config.AppVersion = '9.9.9'
  const asked = http.get(`${backend}/a`)
  // Not awaited: signing out and the next tenant come while the request is under way, and it must
  // still carry the values from the moment of the call.
  void UserService.signOut()
  BASE_CONFIG.settings.serverTenantKey = 'third'
  await asked
  expect(received[0]).toMatchObject({ 'x-auth-token': token, 'x-tenant-key': 'second', 'x-release': '9.9.9' })
  expect(received[0]).toHaveProperty('x-app-key')
  expect(received[0]).toHaveProperty('x-os')

  UserService.signIn(authToken({ id: 'u1' }))
  await http.get(`${backend}/a`, { zvRemoveAuthToken: true })
  expect(received[1]).not.toHaveProperty('x-auth-token')
  expect(received[1]).toHaveProperty('x-tenant-key', 'third')

  await http.get(`${foreign}/a`)
  expect(Object.keys(received[2]!).filter((name) => name.startsWith('x-'))).toEqual([])
})

// `encodeURIComponent` leaves dots as they are, and a URL resolves "." and ".." as steps in the
// path, so "/200/article/.." would become "/200/". "../channel" is harmless here, as its slash is
// encoded and it stays one part. The dots in the query aren't steps either.
it('sends nothing to an address that an id leads elsewhere', async () => {
  const ids = ['..', '.', '../channel', 'a.b', '...', 'a..']
  const sent = ids.map((id) => http.get(`${backend}/200/article/${encodeURIComponent(id)}?from=/../x`))
  const results = (await Promise.allSettled(sent)).map(({ status }) => status)
  expect(results).toEqual(['rejected', 'rejected', 'fulfilled', 'fulfilled', 'fulfilled', 'fulfilled'])
  expect(received).toHaveLength(4)
})

// The host answers 400 here and sends the fresh token with it.
it('learns of changed rights from a refusal as well', async () => {
  await failureOf(`${backend}/400/token`)
  expect(UserService.getToken()).toBe(freshToken)
})

it('takes tokens and sign-outs from the back end only', async () => {
  const token = UserService.getToken()
  await http.get(`${foreign}/token/x`)
  await failureOf(`${foreign}/400/token`)
  // The foreign 401 still reaches the caller as a failure, but the session stays.
  expect(await failureOf(`${foreign}/401/x`)).toMatchObject({ status: 401 })
  expect(UserService.getToken()).toBe(token)

  await http.get(`${backend}/token/x`)
  expect(UserService.getToken()).toBe(freshToken)
  expect(UserService.getUserId()).toBe('u1')
})

// A 401 from the sign-in or the confirmation of a code speaks of what was entered, not of the
// session. The exception holds for the exact end of the address: with "?again" the same refusal
// ends the session.
it.each([
  ['/401/login', true],
  ['/401/confirmation/code', true],
  ['/401/login?again', false],
  ['/403/x', false],
  ['/404/x', true],
])('after a failure of %s the user is signed in: %s', async (path, staysSignedIn) => {
  await failureOf(backend + path)
  expect(UserService.signedIn()).toBe(staysSignedIn)
  expect(events.mock.calls.some(([name]) => name === 'close-all-modals')).toBe(!staysSignedIn)
  expect(reports).not.toHaveBeenCalled()
})

// The answer is held back until u2 is signed in. Taken seriously, the 401 would sign u2 out, and
// the token would put u1 in their place.
it.each(['/401/slow', '/token/slow'])('ignores an answer of the last session: %s', async (path) => {
  // A promise settles only once, so each case needs a new one before its request is sent.
  slow = later()
  const late = http.get(backend + path).catch(() => undefined)
  await UserService.signOut()
  const next = authToken({ id: 'u2' })
  UserService.signIn(next)
  slow.resolve()
  await late
  expect(UserService.getToken()).toBe(next)
})

// A dropped line is reported once, when the request finally fails, not for each attempt.
// Maintenance is told as an event and not reported.
it.each([
  ['/500/x', 500, 1, 0],
  ['/400/x', 400, 1, 0],
  ['/409/x', 409, 0, 0],
  ['/521/x', 521, 0, 1],
  ['/dropped/x', 0, 1, 0],
])('%s fails with %i, reported %i times, maintenance told %i times', async (path, status, reported, maintenance) => {
  const failure = await failureOf(`${backend}${path}?q=1`)
  expect(failure).toBeInstanceOf(FailedResponse)
  expect(failure).toMatchObject({ status, message: `Server error: GET ${status} ${backend}${path}?q=1` })
  expect(reports).toHaveBeenCalledTimes(reported)
  expect(events.mock.calls.filter(([name]) => name === 'error:maintenance')).toHaveLength(maintenance)
})

// With 0 the page counts as something that came in place of the answer, such as a sign-in form of
// a public network. It is known by its content type or, without one, by how its text begins, even
// after a byte order mark. An empty page is a valid answer, and `zvTakesPage` is for files that
// can be pages themselves.
it.each([
  ['form', {}, 0],
  ['form', { responseType: 'text' }, 0],
  ['form', { responseType: 'arraybuffer' }, 0],
  ['form', { responseType: 'arraybuffer', zvTakesPage: true }, 200],
  ['untold', {}, 0],
  ['words', {}, 0],
  ['empty', {}, 200],
  ['done', {}, 200],
] as const)(
  'the page "%s" for a request with %o ends it with %i, like a lost line or an answer',
  async (page, options, status) => {
    const token = UserService.getToken()
    const ended = await http.put(`${backend}/${page}`, {}, options).catch((error: FailedResponse) => error)
    expect(ended).toMatchObject({ status })
    // The token is taken only along with an answer that counts.
    expect(UserService.getToken()).toBe(status ? freshToken : token)
    // Foreign hosts may answer with pages; the check is for the back end alone.
    expect(await http.get(`${foreign}/${page}`, options)).toMatchObject({ status: 200 })
  },
)

// What can be sent twice without harm is repeated, up to three times in all as "twice" shows. A
// PUT that sets something off is sent once, and a POST only repeats when its caller allows it.
it.each([
  // answers lost, method, options, how often it is sent, how it ends
  ['once', 'get', {}, 2, 200],
  ['twice', 'get', {}, 3, 200],
  ['once', 'put', {}, 2, 200],
  ['once', 'put', { zvSetsOff: true }, 1, 0],
  ['once', 'post', {}, 1, 0],
  ['once', 'post', { zvMayRepeat: true }, 2, 200],
  ['once', 'delete', {}, 2, 200],
])(
  'after an answer lost %s %s with %o has been sent %i times, and ends with %i',
  async (path, method, options, times, status) => {
    const asked = http.request<unknown>({ method, url: `${backend}/${path}`, ...options })
    expect(await asked.catch((error: unknown) => error)).toMatchObject({ status })
    expect(received).toHaveLength(times)
    // A loss that a repetition has made good isn't reported.
    expect(reports).toHaveBeenCalledTimes(status ? 0 : 1)
  },
)

it.each([
  ['everything, as outside of the company network', 'GET', {}, 0],
  ['everything, also a file that can be a page', 'GET', { zvTakesPage: true }, 0],
  ['everything, first of all a message', 'POST', {}, 0],
  ['these words alone, as firewalls do', 'POST', {}, 406],
  ['whoever was signed in, as when the session has ended', 'GET', {}, 403],
])('a page that forbids %s (%s %o) ends it with %i', async (_what, method, options, status) => {
  // Rows that end with 0 forbid every address; in the others only "/forbidden" is refused and the
  // rest of the host still answers.
  isAllForbidden = !status
  await expect(http.request({ method, url: `${backend}/forbidden`, ...options })).rejects.toMatchObject({ status })
  expect(UserService.signedIn()).toBe(status !== 403)
})

// The server announces JSON and sends nothing. Whoever reads needs the content, so a GET fails; a
// PUT is done all the same.
it('an answer of which only the beginning has come is none', async () => {
  expect(await failureOf(`${backend}/begun`)).toMatchObject({ status: 0 })
  expect(await http.put(`${backend}/begun`)).toMatchObject({ status: 200 })
})

// `toStrictEqual` also fails for a field that is there but undefined, so the fields must really be
// gone. In lists `null` stays, as removing it would move the later entries, and the text "null" is
// a value like others.
it('a field that the back end leaves null has no value; places of a list stay', async () => {
  const { data } = await http.get<unknown>(`${backend}/record`)
  expect(data).toStrictEqual({ id: '1', item: { values: ['null', null, {}] } })
})

it('ends a request that is cancelled or takes too long with -1 and keeps its body out of the failure', async () => {
  const cancelled = new AbortController()
  const asked = http.post(`${backend}/silent`, { password: 'secret' }, { signal: cancelled.signal })
  cancelled.abort()
  const failure = await asked.catch((error: unknown) => error)
  expect(failure).toMatchObject({ status: -1, config: { method: 'POST' } })
  expect(JSON.stringify(failure)).not.toContain('secret')
  // "/a" would be answered at once, so the -1 can only come from the signal, which was aborted
  // before the call.
  expect(await failureOf(`${backend}/a`, { signal: cancelled.signal })).toMatchObject({ status: -1 })

  // For one request only, 20 ms take the place of the usual 30 seconds.
  vi.spyOn(timeoutHttpIntercept, 'request').mockImplementationOnce((request) => ({ ...request, timeout: 20 }))
  expect(await failureOf(`${backend}/silent`)).toMatchObject({ status: -1 })
  expect(reports).not.toHaveBeenCalled()
})

// Nothing, a host without a scheme and a scheme without a host: none of them is a complete
// address.
it.each(['', 'api.example.com', 'https://'])(
  'the app does not start with "%s" as address of the back end',
  (address) => {
    ENV.baseurl = address
    expect(startHttp).toThrow(`baseurl`)
    // Put back before the second check, which shows that the address alone was the reason; other
    // code reads the same `ENV`.
    ENV.baseurl = backend
    expect(startHttp).not.toThrow()
  },
)
