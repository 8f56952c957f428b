// @vitest-environment node
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Group } from '@/group/Group'
import type { User } from '@/user/data/User'
import { calendarsOf } from './calendar/calendarService'
import { channelsOf } from './channel/channels'
import { dispatchOf } from './dispatch/dispatch'
import { bytesOf } from './document/content'
import { rolesOf } from './frame/rights'
import { mapsOf } from './place/mapService'
import { subjects } from './subjects'
import { startTestServer } from './testClient'
import { importsOf, rowsOf } from './user/userImport'
import { deactivateUser, deleteUser } from './user/users'

/** Stands in all that Tom has and does. */
const WORD = 'Xyloquent'
const PHONE = '+4915550987654'
/**
 * Some files keep two bytes per character, which leaves a zero byte between the letters when they
 * are read byte by byte, so one may stand there. Case is ignored, as `draftWith` sends the address
 * in capitals. The digits are the end of PHONE without its "+491", so they match however the
 * number begins.
 */
const wordOfTom = /x\0?y\0?l\0?o\0?q\0?u\0?e\0?n\0?t|5550987654|P-1004|Tom Keller/i

let folder: string
let server: Awaited<ReturnType<typeof startTestServer>>
let tokens: Record<'mara' | 'jonas' | 'lea' | 'tom', string>
beforeEach(async () => {
  // Only these two timers are faked, so `Date` runs on as usual, while what the server schedules
  // with them waits until the fake time moves.
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] })
  folder = mkdtempSync(join(tmpdir(), 'tellimora-'))
  await start()
  const [mara, jonas, lea, tom] = await Promise.all(['mara', 'jonas', 'lea', 'tom'].map((name) => server.signIn(name)))
  tokens = { mara: mara!, jonas: jonas!, lea: lea!, tom: tom! }
})
afterEach(async () => {
  vi.useRealTimers()
  await server.stop()
  rmSync(folder, { recursive: true })
})
/**
 * Every start uses the same folder, so after a stop the new server goes on with what the old one
 * has saved. The tokens are not renewed, so sign-ins must outlive a restart, too.
 */
const start = async () => (server = await startTestServer({ data: folder }))

async function call(who: keyof typeof tokens, method: string, path: string, body?: object) {
  const { status, data } = await server.ask(`/service/${path}`, { method, body, token: tokens[who] })
  // Comparing pairs puts the path into the message of a failure.
  expect([path, status < 300]).toEqual([path, true])
  return data
}

async function upload(who: keyof typeof tokens, path: string, name: string, type = 'application/pdf') {
  const picture = bytesOf({ content: { shows: 'portrait', seed: 1 } }, 40)
  const body = new FormData()
  // The word follows the picture's own bytes, so that the stored file can be recognised by its
  // text. Other files also hold their path, which makes their contents differ.
  const bytes = type === 'image/png' ? [picture, WORD.repeat(200)] : [`${WORD} ${path}`.repeat(200)]
  body.set('file', new File(bytes, name, { type }))
  // There is no Content-Type here, because fetch sets it itself, with the boundary that belongs to
  // this FormData.
  const headers = { 'X-TENANT-KEY': 'tellimora', 'X-AUTH-TOKEN': tokens[who] }
  const answer = await fetch(`${server.origin}/service/${path}`, { method: 'POST', headers, body })
  expect([path, answer.ok]).toEqual([path, true])
}

/**
 * Each value matches `wordOfTom`, so any single field that is left over is noticed.
 */
const profile = {
  firstname: `${WORD}a`,
  lastname: `${WORD}b`,
  alias: `${WORD}c`,
  username: `${WORD}@demo.example`,
  mobilePhoneNumber: PHONE,
  custom4: PHONE,
  custom5: `${WORD}.private@demo.example`,
  custom6: `https://${WORD}.example`,
  custom7: `{"displayName":"${WORD} Street","latitude":53.5,"longitude":10}`,
}

async function draftWith(firstname: string, lastname: string, action = '') {
  // Cells and types belong together by position. The address is in capitals and the number in
  // national notation with a space, so an import cannot find u4 by comparing them as they stand.
  const cells = [firstname, lastname, profile.username.toUpperCase(), '01555 0987654', action]
  const types = ['FIRSTNAME', 'LASTNAME', 'LOGIN_EMAIL_ADDRESS', 'LOGIN_MOBILE_PHONE_NUMBER', 'ACTION']
  const table = {
    filename: 'People.csv',
    definitions: types.map((type, fieldId) => ({ fieldId, fieldName: type, type })),
    records: [{ data: cells.map((value, fieldId) => ({ fieldId: String(fieldId), value })) }],
  }
  return (await call('mara', 'POST', 'user/v1/import', table)).id as string
}

async function importTom(action?: string) {
  const id = await draftWith(profile.firstname, profile.lastname, action)
  await call('mara', 'PUT', `user/v1/import/${id}/process`, { action: 'RUN' })
  // Faked timers stand still by themselves, so the time is moved on before the test waits for the
  // import's state.
  vi.advanceTimersByTime(5000)
  await vi.waitFor(() => expect(importsOf(server.tenant()).get(id)!.state).toMatch('DONE'))
}

/** Tom uses what there is, and others what they know of him. */
async function useAll() {
  // The profile has to come first: the import names the same person, and the new password is asked
  // for by this username.
  await call('mara', 'PUT', 'user/v1/u4/profile', profile)
  await upload('tom', 'image/v1/user/u4', 'Me.png', 'image/png')
  await importTom()
  // This import stays a draft, so u4's data also has to vanish from rows that were never
  // processed.
  await draftWith('', profile.lastname)
  await call('tom', 'PUT', 'user/v1/u4/devicetoken', {
    deviceId: `${WORD}-phone`,
    tokenId: `${WORD}-push`,
    type: 'APN',
  })
  await call('tom', 'POST', 'user/v1/newpassword', { username: profile.username })
  await call('tom', 'PUT', 'group/v1/g1/member/favorite', { favorite: true })
  // These lists are changed directly in the server's memory, to put u4 into places beyond his
  // groups: a user group and the restrictions of a channel, a calendar, a map and a dispatch
  // definition.
  server.tenant().userGroups.get('ug3')!.additionalUserIds.push('u4')
  for (const recordsOf of [channelsOf, calendarsOf, mapsOf])
    [...recordsOf(server.tenant()).values()][0]!.authorRestriction.userIds.push('u4')
  dispatchOf(server.tenant()).definitions.get('dd1')!.ownerRestriction.userIds.push('u4')
  // These four uploads are never attached to a message, event, article or form, so no such record
  // leads to them when u4 is deleted.
  await upload('tom', 'document/v1/group/g1/message/gallery/user/u4/multipart', 'Unsent.pdf')
  await upload('tom', 'document/v1/group/g7/event/user/u4/multipart', 'Unsaved.pdf')
  await upload('tom', 'document/v1/channel/c2/article/user/u4/multipart', 'Unposted.pdf')
  await upload('tom', 'document/v1/template/t2/user/u4/multipart', 'Unfinished.pdf')
  const languages = { en: { heading: WORD, contentText: WORD } }
  await call('tom', 'POST', 'content/v1/channel/c2/article', { cmId: 'post', languages })
  const draft = await call('tom', 'POST', 'flow/v1/form', { templateId: 't2', items: [] })
  await call('tom', 'PUT', `flow/v1/form/${draft.id}`, {
    ...draft,
    items: draft.items.map((item: { type: string }) => ({ ...item, value: item.type === 'TEXT' ? WORD : undefined })),
  })
}

const filesIn = (path: string): string[] =>
  readdirSync(path, { recursive: true, encoding: 'utf8' })
    .map((name) => join(path, name))
    .filter((file) => statSync(file).isFile())
/**
 * With latin1 every byte becomes one character, so databases and pictures can be searched like
 * text.
 */
const filesWithTom = () => filesIn(folder).filter((file) => wordOfTom.test(readFileSync(file, 'latin1')))

/**
 * Values for the parameters of the routes; those not listed here become "x".
 */
const ids: Record<string, string> = { userId: 'u4', groupId: 'g1', channelId: 'c2', templateId: 't2', batchId: 'dm1' }
/**
 * Turns every GET route into a path that can be asked for. A parameter with a pattern takes the
 * pattern's first word, others their entry in `ids`: "/:groupId/:kind{new|old}" becomes "/g1/new".
 */
const reads = subjects.flatMap(({ services }) =>
  Object.entries(services).flatMap(([name, { routes }]) =>
    routes
      .filter(({ method }) => method === 'GET')
      .map(
        ({ path }) =>
          `${name}/v1${path.replace(/:(\w+)(?:\{(\w+)[^}]*\})?/g, (_, param, first) => first ?? ids[param] ?? 'x')}`,
      ),
  ),
)
async function answersWithTom() {
  const found: string[] = []
  const query = `?ids=u4&text=${WORD}&alias=${WORD}&username=${profile.username}`
  // Everybody asks every path, u4 with his old token, too. The status is not checked, so refusals
  // are searched like other answers.
  for (const [who, token] of Object.entries(tokens))
    for (const path of reads) {
      const { data } = await server.ask(`/service/${path}${query}`, { token })
      if (wordOfTom.test(JSON.stringify(data))) found.push(`${who} ${path}`)
    }
  return found
}

/** Where an id stands in the data, as "/own/posts/…/readers". */
function placesOf(id: string, value: unknown, path = '', places = new Set<string>()) {
  // Ids also stand inside compound keys and JSON text. "g1 u4" is split into "g1" and "u4" and
  // counts, whereas "u42" stays whole and does not.
  const isTheirs = (text: unknown) => typeof text === 'string' && text.split(/[ "]/).includes(id)
  if (isTheirs(value)) places.add(path)
  // Keys of maps are checked as well, but appear as "…" in the path, so that all entries share one
  // place. Arrays add nothing to the path, and byte arrays are skipped. Objects already visited
  // are not remembered, so the data must not contain cycles.
  if (value instanceof Map || value instanceof Set)
    for (const [name, part] of value.entries()) {
      if (isTheirs(name)) places.add(path)
      if (value instanceof Map) placesOf(id, part, `${path}/…`, places)
    }
  else if (Array.isArray(value)) for (const part of value) placesOf(id, part, path, places)
  else if (typeof value === 'object' && value && !ArrayBuffer.isView(value))
    for (const [name, part] of Object.entries(value)) placesOf(id, part, `${path}/${name}`, places)
  return places
}

/**
 * Where somebody's id may stay, since others were sent what stands there. Whatever else keeps something of people lets go of it:
 * by itself under their ids, by `onForgotten` elsewhere.
 */
const staying = [
  /^\/groups\/…\/(createdBy|lastModifiedBy|\w+Restriction\/userIds)$/,
  /^\/messages\//,
  /^\/own\/events\/…\/(createdBy|answers|dates\/votes)$/,
  /^\/own\/files\/…\/(uploadBy|reads\/userId)$/,
  /^\/own\/forms\/forms\/…\/(startedBy|histories\/userId|receivers\/L1\/userIds)$/,
  /^\/own\/imports\/…\/outcomes\/…\/foundId$/,
  /^\/own\/(news\/…\/by|newsAudiences\/…)$/,
  /^\/own\/posts\/…\/(comments\/…\/)?(authorUserId|followers|likes|readers)$/,
]

const isNamedIn = (group: Group) => rolesOf(group).some(({ userIds }) => userIds.includes('u4'))

function seeOnlyId() {
  // The users are taken out because u4's own record may stay there, under his id. Everything else
  // is searched for that id.
  const { users, ...data } = server.tenant()
  expect(users.get('u4')).toEqual({ id: 'u4', state: 'DELETED' })
  expect(
    [...importsOf(server.tenant()).values()].flatMap(rowsOf).filter((row) => wordOfTom.test(JSON.stringify(row))),
  ).toEqual([])
  // Rapid groups are left out here: they may go on naming u4 in their roles.
  expect([...data.groups.values()].filter((group) => !group.rapid && isNamedIn(group))).toEqual([])
  const places = [...placesOf('u4', data)]
  expect(places.filter((place) => !staying.some((known) => known.test(place)))).toEqual([])
}

test('no answer tells anybody of a deleted person', async () => {
  await useAll()
  // Without this check, the empty result below could also mean that the search finds nothing at
  // all.
  expect((await answersWithTom()).length).toBeGreaterThan(10)
  await call('mara', 'DELETE', 'user/v1/u4/profile')
  expect(await answersWithTom()).toEqual([])
})

test.each<[string, () => Promise<unknown>]>([
  ['by themselves', () => call('tom', 'DELETE', 'user/v1/u4/profile')],
  ['by an import', () => importTom('DELETE')],
  [
    'by an earlier version',
    async () => {
      // Only the state is changed, past `deleteUser`, so all of u4's data is still there when the
      // server stops. The next start has to clear it away.
      server.tenant().users.get('u4')!.state = 'DELETED'
      await server.stop()
      await start()
    },
  ],
])(
  'of people who are deleted %s only the id is left, soon in all files, too, and they can come back as somebody new',
  async (_, remove) => {
    await useAll()
    expect(filesWithTom().length).toBeGreaterThan(5)
    await remove()
    // `seeOnlyId` is repeated until none of its expectations fails, as the clearing may go on
    // after the answer.
    await vi.waitFor(seeOnlyId)
    vi.advanceTimersByTime(60_000)
    // The five minutes may only pass once this file exists; after them, no file in the folder may
    // match any more.
    await vi.waitFor(() => expect(readdirSync(folder)).toContain('organisations-2.sqlite'))
    vi.advanceTimersByTime(5 * 60_000)
    expect(filesWithTom()).toEqual([])
    // The same name, address and number are imported again. The lookup must then find an invited
    // person, not the deleted record.
    await importTom()
    const { data } = await server.ask(`/service/user/v1/lookup?username=${profile.username}`, { token: tokens.mara })
    expect(data).toMatchObject({ lastname: profile.lastname, state: 'INVITED' })
  },
)

test('groups of an earlier version let go of people who were deleted long ago, and chats still name them', async () => {
  const { users, groups } = server.tenant()
  // These are the objects of the first server, so they still show below who owned what before the
  // restart.
  const before = [...groups.values()].filter(isNamedIn)
  expect(before.map(({ id }) => id)).toEqual(expect.arrayContaining(['g1', 'r1']))
  users.set('u4', { id: 'u4', state: 'DELETED' } as User)
  await server.stop()
  await start()
  const after = [...server.tenant().groups.values()].filter(isNamedIn)
  // Chats have owners only, and somebody else takes over a group when its owner goes.
  const owned = before.filter(({ ownerRestriction }) => ownerRestriction.userIds.includes('u4'))
  expect(after.map(({ id }) => id)).toEqual(owned.map(({ id }) => id))
})

test('an import that is still to run brings no deleted person back, but who is to get their address', async () => {
  await call('mara', 'PUT', 'user/v1/u4/profile', profile)
  // Both drafts have the same address, since `draftWith` always uses that of the profile. Only the
  // name tells u4's row, which must go, from the row of the person who gets the address next.
  const drafts = [await draftWith(profile.firstname, profile.lastname), await draftWith('Ben', 'Successor')]
  await call('mara', 'DELETE', 'user/v1/u4/profile')
  expect(drafts.map((id) => rowsOf(importsOf(server.tenant()).get(id)!).length)).toEqual([0, 1])
})

test('when a server has ended while many were deleted or locked out, their groups still fall to the administrator', async () => {
  const { users } = server.tenant()
  const [mara, jonas, lea] = ['u1', 'u2', 'u3'].map((id) => users.get(id)!) as [User, User, User]
  // Both functions are called directly and the server is stopped at once, so whatever they leave
  // for later has to be made up for by the next start.
  deleteUser(server.tenant(), lea, mara)
  deactivateUser(server.tenant(), jonas, mara)
  await server.stop()
  await start()
  const ownersOf = (id: string) => server.tenant().groups.get(id)!.ownerRestriction.userIds
  // The deleted u3 is no owner of g3, while the deactivated u2 stays an owner of g9 and u1 joins
  // him.
  expect([ownersOf('g3'), ownersOf('g9')]).toEqual([['u1'], ['u2', 'u1']])
})
