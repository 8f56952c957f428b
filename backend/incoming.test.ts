// @vitest-environment node
import { once } from 'node:events'
import { request } from 'node:http'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { fileOf } from './document/files'
import { imageFormatOf } from './document/imageFormat'
import { bytesOf } from './document/content'
import { formsOf } from './form/forms'
import type { Call } from './frame/call'
import { people } from './frame/people'
import { parseFrame } from './frame/stompFrame'
import { countSent, freeRoom, takeRoom } from './frame/unsent'
import { wordsIn } from './search/findNewest'
import { startTestServer } from './testClient'
import { mistakeIn } from './user/importValues'

/**
 * One server runs for all tests here, and they run in order. What a test changes in the tenant
 * stays: the pattern for addresses is not put back, and u3 is gone after the last test. The order
 * therefore matters to whoever adds one.
 */
let server: Awaited<ReturnType<typeof startTestServer>>
let token = ''
beforeAll(async () => {
  server = await startTestServer({ testSwitches: true })
  token = await server.signIn('mara')
})
afterAll(() => server.stop())

/**
 * The default for `as` is read at each call and not when the function is made, so it finds the
 * token that `beforeAll` has set by then.
 */
const send = async (method: string, path: string, body?: object, as = token) =>
  (await server.ask(`/service/${path}`, { method, body, token: as })).status
const listOf = <T>(length: number, entry: (n: number) => T) => Array.from({ length }, (_, n) => entry(n))
/**
 * Wraps an empty object `depth` times: `nested(2)` gives `{ en: { en: {} } }`.
 */
const nested = (depth: number): object => (depth ? { en: nested(depth - 1) } : {})

/**
 * The sentence has 28 characters with its last space, so a page has 3080. The chat text of 20
 * pages comes to 61,600 and is taken, while 7 pages, 21,560, are too many for an event's
 * description or a device token.
 */
const page = 'All of us meet at the quay. '.repeat(110)
/**
 * A field goes by its position as text, "0" for the address up to "5" for the office. The number
 * in the address keeps the people apart.
 */
const row = (n: number) => ({
  data: [`person${n}@demo.example`, 'First name', 'Surname', '+49 171 3920001', 'Hamburg', 'Office'].map(
    (value, fieldId) => ({ fieldId: String(fieldId), value }),
  ),
})
/**
 * Each picture is a paragraph with its own id in the text, while the list of embedded ids stays
 * empty. `post(0)` gives a post with an empty text, which the test of the years builds on.
 */
const post = (pictures: number) => {
  const ids = listOf(pictures, (n) => `cd${n}`)
  const text = ids.map((id) => `<p>{###-galleryId-${id} class="full" style="width: 100%"-###}</p>`).join('')
  return { languages: { en: { heading: 'Quay', text, documentEmbeddedGalleryIds: [] } } }
}
const fields = Object.fromEntries(listOf(2000, (n) => [`custom${n}`, ['a']]))
// The bodies are built while the tests are collected, before `beforeAll` has run, so no row can
// use `server` or `token`. Large input that people do send stands beside input of similar size
// that must be refused: 20,000 readers of a group are taken, 20,000 dates of an event are not. The
// long alias is part of the address and not of a body, hence 414 instead of 413.
test.each<[string, string, string, object | undefined, number]>([
  ['a chat text of 20 pages', 'POST', 'message/v1/group/g1', { cmId: 1, content: `<p>${page.repeat(20)}</p>` }, 200],
  ['a post with 50 pictures', 'POST', 'content/v1/channel/c1/article', post(50), 200],
  ['20,000 people to import', 'POST', 'user/v1/import', { filename: 'a', records: listOf(20_000, row) }, 200],
  ['20,000 people to show', 'PUT', 'user/v1/search', { userIds: listOf(20_000, (n) => `u${n}`) }, 200],
  ['a text of a megabyte', 'POST', 'message/v1/group/g1', { cmId: 2, content: 'a'.repeat(1024 * 1024) }, 413],
  ['a text of half a megabyte', 'POST', 'message/v1/group/g1', { cmId: 3, content: 'a'.repeat(500_001) }, 413],
  ['a group with a name that all would load', 'POST', 'group/v1', { name: 'a'.repeat(10_001), cmId: 5 }, 413],
  [
    'a group of 20,000 people',
    'POST',
    'group/v1',
    { name: 'a', readerRestriction: { userIds: listOf(20_000, (n) => `u${n}`) } },
    200,
  ],
  ['an event with a handbook', 'POST', 'event/v1/group/g1', { description: page.repeat(7), cmId: 6 }, 413],
  ['a list of 100,000 numbers', 'POST', 'message/v1/group/g1', { cmId: 4, content: listOf(100_000, () => 1) }, 413],
  ['20,000 dates', 'POST', 'event/v1/group/g1', { possibleEventDates: listOf(20_000, () => ({})) }, 413],
  ['a rule with 2000 fields', 'PUT', 'user/v1/search/visibility', { visibility: fields }, 413],
  [
    'a device token of 20,000 letters',
    'PUT',
    'user/v1/u1/devicetoken',
    { deviceId: 'a', tokenId: page.repeat(7) },
    413,
  ],
  ['an address of 100,000 letters', 'GET', `user/v1/search/advanced?alias=${'a'.repeat(100_000)}`, undefined, 414],
  ['a number of which none can be made', 'POST', 'message/v1/group/g1', { cmId: { toString: 'a' }, content: 'a' }, 413],
  ['a title of 1000 levels', 'POST', 'user/v1/usergroup', { title: nested(1000) }, 413],
])('%s: what people need is taken, what would hold up the others is not', async (_, method, path, body, status) => {
  // Only the status counts, so a value that makes the server throw must end in a refusal as well:
  // an object whose `toString` is a text throws a TypeError when it is turned into a number.
  expect(await send(method, path, body)).toBe(status)
})

test('what would take minutes to read is read in a moment', { timeout: 5000 }, () => {
  // These are 520,000 characters of lines without an empty one, which would end the headers of a
  // frame. The result doesn't matter here, only the time.
  for (let count = 0; count < 100; count++) parseFrame('A\n'.repeat(260_000))
  // Neither picture ever gets to its size. After its first two bytes the JPEG has nothing but
  // 0xff, which may be repeated as filling before a marker. In the GIF an extension begins at byte
  // 13, and from byte 15 on each block says that it has one byte, so some 25 million of them
  // follow without an end.
  const [jpeg, gif] = [new Uint8Array(50_000_000).fill(0xff, 2), new Uint8Array(50_000_000).fill(1, 15)]
  jpeg.set([0xff, 0xd8])
  gif.set(Buffer.from('GIF89a'))
  gif[13] = 0x21
  for (let count = 0; count < 20; count++) expect([jpeg, gif].map(imageFormatOf)).toEqual([undefined, undefined])
  // Each `{###-` opens an embedded part that is never closed. Nothing may be lost by that: 90,000
  // times 5 characters are the 450,000 expected.
  expect(wordsIn('{###-'.repeat(90_000))).toHaveLength(450_000)
  expect(mistakeIn(server.tenant(), { username: `a@${'.'.repeat(150_000)} ` })?.value).toBe('no_email')
})

const day = (year: number) => ({ year, month: 0, day: 1 })
/**
 * JavaScript reads years above 9999 only with a sign and six digits, so 10,000 becomes `+010000`.
 * A billion has ten digits and stays too long for that form, which makes it no date at all.
 */
const iso = (year: number) => `${year > 9999 ? `+${String(year).padStart(6, '0')}` : year}-01-01T08:00:00.000Z`
const event = {
  name: 'Far away',
  possibleLocations: [{ location: 'Park' }, { location: 'Quay' }],
  options: {},
  reminder: {},
}
const entry = { typeId: 'k1t1', names: { en: 'Far away' } }
test.each<[string, string, (year: number) => object]>([
  ['an event', 'event/v1/group/g1', (year) => ({ ...event, possibleEventDates: [{ date: day(year) }] })],
  ['a post', 'content/v1/channel/c1/article', (year) => ({ ...post(0), publishedScheduledEnd: day(year) })],
  ['a calendar entry', 'content/v1/calendar/k1/entry', (year) => ({ ...entry, start: iso(year), end: iso(year) })],
])('%s is taken in each year that people can mean, and no other', async (_, path, bodyIn) => {
  // The year stands in both lists only so that a failure shows which one was meant. 9999 is the
  // last year taken and 10,000 the first refused; the billion is far beyond what a `Date` can
  // hold.
  for (const [year, status] of [
    [9999, 200],
    [10_000, 400],
    [1e9, 400],
  ] as const)
    expect([year, await send('POST', path, bodyIn(year))]).toEqual([year, status])
})

test('only what belongs into a record is kept of it', async () => {
  // The value for `de` is an object where a text belongs, so that language has to go while `en`
  // stays.
  const title = { en: 'Team', de: { en: 'Team' } }
  const { data } = await server.ask('/service/user/v1/usergroup', { method: 'POST', body: { title }, token })
  expect(server.tenant().userGroups.get(data.id)!.title).toEqual({ en: 'Team' })
})

test('whoever loses a right while a request is on its way can no longer finish it', async () => {
  const jonas = server.tenant().users.get('u2')!
  // Set directly in the record, so that Jonas has the right when his request begins.
  jonas.admin = true
  // `Content-Length` counts bytes and `length` counts characters. They agree here, 16 each,
  // because the text is plain ASCII.
  const body = JSON.stringify({ enabled: true })
  const headers = {
    'X-TENANT-KEY': 'tellimora',
    'X-AUTH-TOKEN': await server.signIn('jonas'),
    'Content-Type': 'application/json',
    'Content-Length': body.length,
    Expect: '100-continue',
  }
  const late = request(`${server.origin}/service/user/v1/u2/admin`, { method: 'PUT', headers })
  // Listens before the body is complete, so the answer can't come unnoticed.
  const status = new Promise((done) => late.on('response', (answer) => done(answer.resume().statusCode)))
  await once(late, 'continue') // the server has the beginning
  // With 5 of 16 bytes the request can't be carried out yet, which leaves time to take the right
  // away in between.
  late.write(body.slice(0, 5))
  expect(await send('PUT', 'user/v1/u2/admin', { enabled: false })).toBe(204)
  late.end(body.slice(5))
  // The right has to be looked at again once the body is there. With a look at the beginning
  // alone, Jonas would make himself an administrator again.
  expect(await status).toBe(400)
  expect(jonas.admin).toBe(false)
})

/**
 * No content type is set, since `fetch` has to write it itself with the boundary of the form. An
 * empty token leaves its header out.
 */
async function upload(path: string, file: File, as = token) {
  const body = new FormData()
  body.set('file', file)
  const headers = { 'X-TENANT-KEY': 'tellimora', ...(as && { 'X-AUTH-TOKEN': as }) }
  const answer = await fetch(`${server.origin}/service/${path}`, { method: 'POST', headers, body })
  return { status: answer.status, data: await answer.json() }
}

test.each([
  'image/v1/user/u1',
  'image/v1/group/g1/gallery/user/u1/multipart',
  'document/v1/group/g1/message/gallery/user/u1/multipart',
])('a picture of few bytes and very many pixels is refused by %s', async (path) => {
  const picture = Buffer.from(bytesOf({ content: { shows: 'portrait', seed: 1 } }, 40))
  // The untouched picture has to pass first: it shows that the path and the file are fine, and
  // that the refusal below comes from the changed size.
  expect((await upload(path, new File([picture], 'a.png'))).status).toBe(200)
  // In a PNG the width follows 8 bytes of signature and 8 of length and type, hence 16, and the
  // height comes 4 later. The file stays as small as before but now claims 400 million pixels.
  for (const place of [16, 20]) picture.writeUInt32BE(20_000, place) // width and height
  expect((await upload(path, new File([picture], 'a.png'))).status).toBe(413)
})

test.each([
  ['GIF whose first picture is larger than it says', '474946383961010001000000002c0000000020 4e204e00'],
  ['JPEG with filling between its parts', 'ffd8ffffffffc0001108 4e204e20 03'],
])('a %s is refused, too', async (_, start) => {
  // The blank is only there for reading. Zeros fill the start up to 80 digits, which are 40 bytes.
  const bytes = Buffer.from(start.replaceAll(' ', '').padEnd(80, '0'), 'hex')
  const path = 'document/v1/group/g1/message/gallery/user/u1/multipart'
  expect((await upload(path, new File([bytes], 'a', { type: 'image/gif' }))).status).toBe(413)
})

// Two limits are reached in two ways: 10 texts of 50 MB by their size, and 262,144 of a single
// byte by their number, as together they have only a quarter of a megabyte.
test.each([
  ['long', 'tom', 10, 50 * 1024 * 1024],
  ['short', 'lea', 262_144, 1],
])('nobody fills the memory with %s words, and the others go on writing', async (_, name, times, bytes) => {
  const as = await server.signIn(name)
  const me = [...server.tenant().users.values()].find(({ username }) => username === `${name}@demo.example`)
  // Answers with the person for `me` and with the tenant for whatever else is asked, so texts can
  // be counted without being sent.
  const sender = { get: (what: string) => (what === 'me' ? me : server.tenant()) } as unknown as Call
  for (let n = 0; n < times; n++) countSent(sender, 'record', bytes)
  const write = async (by: string) => send('POST', 'message/v1/group/g1', { cmId: 10, content: 'Hello' }, by)
  expect([await write(as), await write(token)]).toEqual([429, 200])
})

test('what visitors write and upload has a limit, and goes when they never send it', async () => {
  const note = new File(['Hello'], 'a.txt')
  const ask = async (method: string, path: string, body: object) =>
    (await server.ask(`/service/flow/v1/form${path}/public`, { method, body })).data
  // Does what a visitor does before sending: makes the form, uploads a file for one of its items
  // and enters the file's id there.
  async function begin() {
    const { id } = await ask('POST', '', { templateId: 't3' })
    const { data } = await upload(`document/v1/template/t3/form/${id}/item/t3file/multipart/public`, note, '')
    const file: string = data.documentMetadata.galleryId
    await ask('PUT', `/${id}`, { items: [{ id: 't3file', values: [file] }] })
    return { id, file }
  }
  const [sent, left] = [await begin(), await begin()]
  await ask('PUT', '/action', { formId: sent.id, actionType: 'ACCEPT', recipientIds: ['t3mail'] })
  const isThere = ({ id, file }: typeof sent) => [
    formsOf(server.tenant()).forms.has(id),
    fileOf(server.tenant(), file) !== undefined,
  ]
  // Three days pass here and two more below. What was never sent must outlast the first step and
  // be gone after five days, form and file alike.
  await server.cause('clock', { minutes: 3 * 24 * 60 })
  expect([isThere(sent), isThere(left)]).toEqual([
    [true, true],
    [true, true],
  ])
  await server.cause('clock', { minutes: 2 * 24 * 60 })
  expect([isThere(sent), isThere(left)]).toEqual([
    [true, true],
    [false, false],
  ])

  const tenant = server.tenant()
  const sender = {
    get: () => tenant,
    env: { incoming: { socket: { remoteAddress: '127.0.0.1' } } },
    req: { header() {} },
  }
  // Takes 600 MB under the key `much` without sending them. The same key gives them back below,
  // and the next upload must pass again.
  takeRoom(sender as unknown as Call, 'much', 600 * 1024 * 1024)
  const path = 'document/v1/template/t3/user/unknown/multipart/public'
  expect((await upload(path, note, '')).status).toBe(429)
  freeRoom(tenant, 'much')
  expect((await upload(path, note, '')).status).toBe(200)
})

test('whoever begins many large uploads and never ends them keeps others from nothing but that', async () => {
  const [path, headers] = [
    '/service/document/v1/template/t3/user/unknown/multipart/public',
    { 'X-TENANT-KEY': 'tellimora' },
  ]
  // The listener for errors has to be there: the requests are destroyed at the end, and an error
  // that nobody listens to would end the test run.
  const begun = Array.from({ length: 10 }, () => {
    const large = { ...headers, 'Content-Length': 50 * 1024 * 1024, Expect: '100-continue' }
    return request(server.origin + path, { method: 'POST', headers: large }).on('error', () => undefined)
  })
  await Promise.all(begun.map((each) => once(each, 'continue')))
  const file = new File(['x'.repeat(100_000)], 'a.txt')
  const statusOfUpload = async () => (await upload(path.replace('/service/', ''), file, '')).status
  expect(await statusOfUpload()).toBe(200) // until now they have only said how much will come
  // One megabyte short of what was announced, so none of the ten uploads can end, and together
  // they hold 490 MB.
  for (const each of begun) each.write(Buffer.alloc(49 * 1024 * 1024))
  // The bytes arrive some time after `write` has returned, so the status is asked for until it
  // changes. The same goes for the room that comes back after `destroy`.
  await expect.poll(statusOfUpload).toBe(429)
  expect(await send('POST', 'message/v1/group/g1', { cmId: 9, content: 'Hello' })).toBe(200)
  for (const each of begun) each.destroy()
  await expect.poll(statusOfUpload).toBe(200)
})

test('a pattern for addresses that takes years for some of them ends the call of nobody else', async () => {
  // The repetition within a repetition can divide 50 letters in at least 2^49 ways, and an address
  // with another ending fails only after all have been tried. One that fits is found at once.
  server.tenant().properties.emailWhitelistRegex = '^(([a-z])+.?)+@demo.example$'
  vi.spyOn(console, 'error').mockReturnValue()
  const register = (username: string) => send('POST', 'registration/v1', { username }, '')
  expect(await register('new@demo.example')).toBe(204)
  expect(await register(`${'a'.repeat(50)}@other.example`)).toBe(400)
})

test('the terminal shows what visitors write without the signs that steer it', async () => {
  const printed = vi.spyOn(console, 'warn').mockReturnValue()
  await server.ask('/service/unbuilt/v1/%1b%5d0;title%07%0aTo%20boss', { token })
  // `%1b`, `%07` and `%0a` are escape, bell and line feed. `\P{Cc}` stands for any character but a
  // control character, so one that is left anywhere breaks the match, also a line feed that would
  // begin a line of its own.
  expect(printed.mock.lastCall![0]).toMatch(/^GET \/service\/unbuilt\/v1\/\P{Cc}+To boss\P{Cc}+$/u)
})

test('nobody fills the lists of all with groups, and those that nobody has used go with their maker', async () => {
  const lea = await server.signIn('lea')
  const { groups } = server.tenant()
  // A copy, because `groups` is the tenant's own map and grows with each group made below.
  const before = [...groups.keys()]
  const create = async (n: number) => {
    const [readerRestriction, ownerRestriction] = [people('u1', 'u2'), people('u3')]
    return send('POST', 'group/v1', { name: `Group ${n}`, readerRestriction, ownerRestriction }, lea)
  }
  let [count, status] = [0, 200]
  // Stops at the first refusal. Without a limit it would end after 300 groups with status 200, and
  // the next line would fail.
  for (; status === 200 && count < 300; count++) status = await create(count)
  expect(status).toBe(429)
  const used = [...groups.keys()].find((id) => !before.includes(id))!
  // One message is enough to make a group used: `dropUnused` passes over it when the account goes.
  expect(await send('POST', `message/v1/group/${used}`, { cmId: 1, content: 'Hello' }, lea)).toBe(200)
  expect(await send('DELETE', 'user/v1/u3/profile')).toBe(204)
  // The rest is dropped only because there are more than the 20 unused groups that `dropUnused`
  // lets pass. A map keeps the order in which its keys came, so the used group stands last.
  expect([...groups.keys()]).toEqual([...before, used])
})
