// @vitest-environment node
import { request } from 'node:http'
import { text } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { PASSWORD, startTestServer } from '../testClient'
import { newUser } from '../user/users'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  server = await startTestServer({ testSwitches: true })
})
afterEach(() => server.stop())

/**
 * Addresses and cookie are what the tests vary to pass for different senders; a field left out
 * means the default address or an empty header.
 */
interface Sender {
  localAddress?: string
  cookie?: string
  /** What a proxy says of where the call comes from. */
  forwardedFor?: string
}

/** A call from one of this machine's many addresses. */
async function call(method: string, path: string, body: object, sender: Sender = {}, tenant = '') {
  const { localAddress, cookie = '', forwardedFor = '' } = sender
  const headers = {
    'X-TENANT-KEY': tenant || 'tellimora',
    'Content-Type': 'application/json',
    'X-Forwarded-For': forwardedFor,
    Cookie: cookie,
  }
  // With `agent: false` no connection is kept for a later call, so each one really leaves from its
  // own `localAddress`.
  const options = { method, localAddress, headers, agent: false }
  return new Promise<{ status: number; wait: number; cookie?: string; data: Record<string, unknown> }>((done, fail) =>
    request(`${server.origin}/service/${path}`, options, async (answer) => {
      const data = await text(answer)
      const { 'retry-after': wait, 'set-cookie': cookies } = answer.headers
      const cookie = cookies?.[0]?.split(';')[0]
      // Without a `Retry-After` header `wait` is NaN, which fails every comparison with a number;
      // an empty body, as with 204, becomes `{}`.
      done({ status: answer.statusCode!, wait: Number(wait), cookie, data: data ? JSON.parse(data) : {} })
    })
      .on('error', fail)
      .end(JSON.stringify(body)),
  )
}
const signIn = (name: string, password: string, sender?: Sender) =>
  call('POST', 'authentication/v1/login', { username: `${name}@demo.example`, password }, sender)
const check = (code: string, sender?: Sender) => call('PUT', 'user/v1/changepassword/check', { code }, sender)
const ask = () => call('POST', 'user/v1/newpassword', { username: 'lea@demo.example' })
const outbox = async (): Promise<{ to: string; code: string }[]> => (await server.ask('/test/outbox')).data
const lastCode = async () => (await outbox()).at(-1)!.code
const sentTo = async (address: string) => (await outbox()).filter(({ to }) => to === address)
const pass = (minutes: number) => server.cause('clock', { minutes })
/**
 * Distinct loopback addresses, counted on in the last two bytes: n = 300 gives 127.1.1.44.
 */
const addresses = (count: number) => Array.from({ length: count }, (_, n) => `127.1.${n >> 8}.${n & 255}`)

test('who guesses a password keeps neither the owner out nor the others at the same address', async () => {
  const { cookie } = await signIn('tom', PASSWORD)
  const guesses = []
  for (let n = 0; n < 20; n++) guesses.push((await signIn('tom', `guess ${n}`)).status)
  expect(guesses).toEqual([401, 401, 401, 401, ...Array<number>(16).fill(403)])
  const ofNobody = []
  for (let n = 0; n < 20; n++) ofNobody.push((await signIn('nobody', `guess ${n}`)).status)
  expect(ofNobody).toEqual(guesses) // or it would tell who has an account

  const { status, wait } = await signIn('tom', PASSWORD)
  expect([status, wait > 0 && wait <= 60]).toEqual([403, true])
  const others = [signIn('tom', PASSWORD, { cookie }), signIn('tom', PASSWORD, { localAddress: '127.0.0.9' })]
  const statuses = (await Promise.all([...others, signIn('lea', PASSWORD)])).map(({ status }) => status)
  expect(statuses).toEqual([204, 204, 204])
  const ofLea = (await signIn('lea', PASSWORD)).cookie!
  // A cookie helps only with its own account: neither lea's nor the same one with `u3` turned into
  // `u4` gets past tom's lock.
  for (const cookie of [ofLea, ofLea.replace('u3', 'u4')])
    expect((await signIn('tom', PASSWORD, { cookie })).status).toBe(403)
  await pass(1)
  expect((await signIn('tom', PASSWORD)).status).toBe(204)
})

test('guesses at one password from many addresses get few tries, and keep out nobody who knows it', async () => {
  const { cookie } = await signIn('tom', PASSWORD)
  const statuses = []
  for (let round = 0; round < 6; round++)
    for (const localAddress of addresses(20))
      statuses.push((await signIn('tom', `guess ${round}`, { localAddress })).status)
  // 120 guesses come in, six from each address. Four tries per address alone would let 80 through,
  // so a bound of 60 holds only if tries are counted across addresses too.
  expect(statuses.filter((status) => status === 401).length).toBeLessThanOrEqual(20 * 3)
  // In the order of the statuses expected below: an address that has guessed, a browser tom has
  // signed in with, an address without guesses.
  const senders = [{ localAddress: '127.1.0.0' }, { cookie }, { localAddress: '127.0.0.9' }]
  const answers = await Promise.all(senders.map((sender) => signIn('tom', PASSWORD, sender)))
  expect(answers.map(({ status }) => status)).toEqual([403, 204, 204])
  await pass(1)
  expect((await signIn('tom', PASSWORD, senders[0])).status).toBe(204)
})

test('guesses at all accounts get few tries, and keep out nobody at the same address whose account got none', async () => {
  const names = Array.from({ length: 110 }, (_, n) => `staff${n}`)
  for (const id of names) server.tenant().users.set(id, newUser({ id, username: `${id}@demo.example` }))
  const guess = async () => (await Promise.all(names.map((name) => signIn(name, 'guess')))).map(({ status }) => status)
  for (let round = 0; round < 6; round++) await guess()
  expect(new Set(await guess())).toEqual(new Set([403]))
  await pass(20)
  const later = [...(await guess()), ...(await guess()), ...(await guess())]
  // Three rounds are 330 guesses, and fewer than 165 may be checked. Four tries per account would
  // let all of them through, so something wider than the account must count.
  expect(later.filter((status) => status === 401).length).toBeLessThan(names.length * 1.5)

  // tom has had no guesses so far, so two slips and then the right password work from the very
  // address that sent all the others.
  const own = []
  for (const password of ['mistyped', 'mistyped again', PASSWORD]) own.push((await signIn('tom', password)).status)
  expect(own).toEqual([401, 401, 204])
  const register = call('POST', 'registration/v1', { username: 'new@partner.example' })
  expect([(await ask()).status, (await register).status]).toEqual([204, 204])
})

test('behind a proxy a sender is who the proxy says, not who the sender says', async () => {
  // Sends eight guesses, of which the last status tells: 403 if they were counted as one sender's,
  // 401 if there were still tries left.
  const guess = async (forwardedFor: (n: number) => string) => {
    const statuses = []
    for (let n = 0; n < 8; n++) statuses.push((await signIn('tom', 'guess', { forwardedFor: forwardedFor(n) })).status)
    return statuses.at(-1)
  }
  expect(await guess((n) => `10.0.0.${n}`)).toBe(403)
  // The server is already running, so the last sign-in of this test succeeds only if the variable
  // is read after the start.
  vi.stubEnv('BEHIND_PROXY', '1')
  onTestFinished(() => void vi.unstubAllEnvs())
  expect(await guess((n) => `10.0.0.${n}, 10.0.1.1`)).toBe(403)
  // The first four groups stay the same, which makes it one /64 network however the rest changes.
  expect(await guess((n) => `2001:db8:1:2:${n + 1}::7`)).toBe(403)
  // Four spellings of addresses in 2001:db8:5:0::/64: shortened, in full, in capitals with
  // brackets and port, and ending in `::`.
  const inOneNetwork = ['2001:db8:5::7', '2001:db8:5:0:a:b:c:d', '[2001:DB8:5::a:0:0:1]:4711', '2001:db8:5:0:1::']
  expect(await guess((n) => inOneNetwork[n % 4]!)).toBe(403)
  expect(await guess((n) => `10.0.2.1:${4000 + n}`)).toBe(403)
  expect((await signIn('tom', PASSWORD, { forwardedFor: '10.0.1.1, 10.0.1.2' })).status).toBe(204)
})

test('a new password lifts the lock that wrong ones have brought, and is guarded as the old one was', async () => {
  const { cookie } = await signIn('lea', PASSWORD)
  const phones = [{ cookie }, { localAddress: '127.0.0.9' }]
  const guess = async (phone: Sender) => {
    const statuses = []
    for (let n = 0; n < 5; n++) statuses.push((await signIn('lea', `guess ${n}`, phone)).status)
    return statuses
  }
  const locked = [401, 401, 401, 401, 403]
  expect(await Promise.all(phones.map(guess))).toEqual([locked, locked])

  await ask()
  const { confirmationId } = (await check(await lastCode())).data
  const password = 'Quiet-Harbour-8'
  await call('POST', 'user/v1/changepassword/confirmation', { password, confirmationId })
  // The clock hasn't moved since the lock, so it is the change of password that lets both in.
  const answers = await Promise.all(phones.map((phone) => signIn('lea', password, phone)))
  expect(answers.map(({ status }) => status)).toEqual([204, 204])
  expect(await Promise.all(phones.map(guess))).toEqual([locked, locked])
})

test('a code for a new password is the only one, ends after an hour and cannot be guessed', async () => {
  await ask()
  const first = await lastCode()
  await ask()
  expect(await lastCode()).toBe(first) // whoever asks in between doesn't make it void
  await pass(11)
  await ask()
  const second = await lastCode()
  // Eleven minutes on, asking brings a new code, and that ends the first one.
  expect([(await check(first)).status, (await check(second)).status]).toEqual([409, 200])

  const statuses = []
  for (let n = 0; n < 210; n++) statuses.push((await check(`WRONG${n}`)).status)
  // The third wrong code is still answered with 409, the last of the 210 with 429, and then even
  // the right one is held up until a minute has passed.
  expect([statuses[2], statuses.at(-1), (await check(second)).status]).toEqual([409, 429, 429])
  await pass(1)
  expect((await check(second)).status).toBe(200)
  // Makes `second` 61 minutes old; the checks it passed before have not used it up.
  await pass(60)
  expect((await check(second)).status).toBe(409)
})

test('messages with codes are few, for each account, and the last one holds for whoever asks in vain', async () => {
  const statuses = []
  for (let n = 0; n < 8; n++) statuses.push((await ask()).status)
  expect(new Set(statuses)).toEqual(new Set([204]))
  const messages = await sentTo('lea@demo.example')
  // Eight requests were all answered with 204, yet five messages went out, and the code in the
  // fifth holds. The single message to tom below shows that the count is kept for each account.
  expect([messages.length, (await check(messages.at(-1)!.code)).status]).toEqual([5, 200])
  await call('POST', 'user/v1/newpassword', { username: 'tom@demo.example' })
  expect(await sentTo('tom@demo.example')).toHaveLength(1)
})

test('a whole school can register at once', async () => {
  const register = (name: string) => call('POST', 'registration/v1', { username: `${name}@partner.example` })
  const statuses = []
  for (let n = 0; n < 900; n++) statuses.push((await register(`new${n}`)).status)
  // Accepted registrations from one address aren't held back, unlike the refused ones in the last
  // test, which end in 429 after 300.
  expect(new Set(statuses)).toEqual(new Set([204]))
  for (let n = 0; n < 8; n++) await register('victim')
  expect((await sentTo('victim@partner.example')).length).toBeLessThan(8)
})

test('after some wrong second factors the invited person gets another code', async () => {
  const enter = (code: string, value: string) => {
    const body = { code, multiFactorAuth: [{ customFieldId: 1, value }] }
    return call('POST', 'registration/v1/confirmation/code', body, {}, 'hafenwerk')
  }
  const statuses = new Set<number>()
  for (let n = 0; n < 20; n++) {
    statuses.add((await enter('TWOFA1', String(4000 + n))).status)
    await pass(1)
  }
  // A set keeps the order of first appearance: wrong values get 401 until the code itself is no
  // longer known and gets 404. The newest message then brings the code that works.
  expect([...statuses]).toEqual([401, 404])
  expect((await enter(await lastCode(), '4711')).status).toBe(200)
})

test.each([
  ['a new password', 'user/v1/newpassword', 'nobody', 404, 'lea', 204],
  ['a registration', 'registration/v1', 'tom', 409, 'new', 204],
])('asking for %s tells only so often who has an account', async (_, path, wrong, refused, right, taken) => {
  const ask = async (name: string, localAddress?: string) =>
    (await call('POST', path, { username: `${name}@demo.example` }, { localAddress })).status
  const statuses = []
  for (let n = 0; n < 301; n++) statuses.push(await ask(wrong))
  // Index 300 is the 301st request, so exactly 300 refusals came before the first 429.
  expect([statuses.indexOf(429), new Set(statuses)]).toEqual([300, new Set([refused, 429])])
  // From the blocked address even a name that would be accepted gets 429, while another address is
  // served as usual.
  expect([await ask(right), await ask(right, '127.0.0.9')]).toEqual([429, taken])
})
