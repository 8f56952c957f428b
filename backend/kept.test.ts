// @vitest-environment node
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Deserializer, Serializer } from 'node:v8'
import { Hono } from 'hono'
import Database from 'libsql'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { QuickLink } from '@/link/data/Link'
import { changeFile, fileOf, findFile, trashFile } from './document/files'
import { findEvent } from './event/events'
import { postsOf } from './channel/posts'
import type { CallEnv } from './frame/call'
import { formsOf } from './form/forms'
import { doDuties } from './frame/duties'
import { confirmWhenKept } from './frame/store/confirmWhenKept'
import { KeptBytes } from './frame/store/keptBytes'
import { openStore } from './frame/store/store'
import type { Tenant } from './frame/tenant'
import { issueToken } from './frame/tokens'
import { withdrawBadge } from './notification/badges'
import { historyOf } from './report/history'
import { subjects } from './subjects'
import { startTestServer } from './testClient'
import { registrationOf, type Registration } from './user/registrations'
import { settingsOf } from './user/settings'
import { importsOf, rowsOf } from './user/userImport'

/**
 * Made anew for each test by beforeEach, so helpers that build paths from it are functions: a path
 * computed once at the top would be built before any folder exists.
 */
let folder: string
/**
 * What start() has made in the current test. afterEach stops these servers before it removes the
 * folder that holds their data, and splice(0) empties the list for the next test.
 */
let running: Awaited<ReturnType<typeof startTestServer>>[] = []
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), 'tellimora-'))))
afterEach(async () => {
  for (const server of running.splice(0)) await server.stop()
  rmSync(folder, { recursive: true })
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/**
 * Without arguments it starts on the folder's `data`, so a second call after a stop continues with
 * what the first server left. The password is passed on only when given; spreading undefined adds
 * no key. A server joins the list once it has started, so a start that throws leaves nothing there
 * to stop.
 */
async function start(data = join(folder, 'data'), password?: string) {
  const server = await startTestServer({ data, ...(password && { password }) })
  running.push(server)
  return server
}
type Server = Awaited<ReturnType<typeof start>>

/** A server on what the running one has written so far, as after a kill at this moment. */
function startAfterKill(name: string) {
  // The first server keeps running and nothing is told to it, so the copy has what has reached the
  // disk and nothing that is still only in memory. Both servers can be asked side by side
  // afterwards.
  const data = join(folder, name)
  cpSync(join(folder, 'data'), data, { recursive: true })
  return start(data, 'Another-Password-1')
}

/**
 * Values for the parameters in the addresses of the reading calls. The first test puts the id of
 * its own upload in place of galleryId, so that its reads reach that file too.
 */
const ids: Record<string, string> = {
  groupId: 'g1',
  channelId: 'c1',
  articleId: 'c1a1',
  templateId: 't1',
  definitionId: 'dd1',
  batchId: 'dm1',
  galleryId: 'gd1',
  eventId: 'e1',
  appKey: 'tellimora',
  tenantKey: 'tellimora',
}
/**
 * One function for each GET route of the services, which makes an address for a given user. A
 * route added to a service is read here without a change to this test.
 */
const reads = subjects.flatMap(({ services }) =>
  Object.entries(services).flatMap(([name, { routes }]) =>
    routes
      .filter(({ method }) => method === 'GET')
      .map(({ path }) => (userId: string) => {
        // For u4, `/group/:groupId/user/:userId` becomes `/group/g1/user/u4`. Where a parameter
        // lists its choices, as in `:kind{day|week}`, the first one, `day`, is taken, and a name
        // without a value in ids becomes `x`. Such a call may well fail, but it has to fail alike
        // before and after the restart.
        const address = path.replace(/:(\w+)(?:\{(\w+)[^}]*\})?/g, (_, param, first) =>
          param === 'userId' ? userId : (first ?? ids[param] ?? 'x'),
        )
        return `/service/${name}/v1${address}`
      }),
  ),
)

/** What every reading call of the back end answers to some people. */
async function answersOf(server: Server, tokens: Record<string, string>) {
  // The keys name both user and address, so a failed comparison tells which call answers
  // differently.
  const answers: Record<string, unknown> = {}
  for (const [userId, token] of Object.entries(tokens))
    for (const read of reads) {
      const address = read(userId)
      const { status, data } = await server.ask(address, { token })
      // Some addresses in them begin with that of the server.
      answers[`${userId} ${address}`] = { status, data: JSON.stringify(data).replaceAll(server.origin, '') }
    }
  return answers
}

test('everything is as it was when the server is killed and started again, and goes on from there', async () => {
  // Only the date stands still. Timers stay real, as the requests and the servers need them to go
  // on.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date() }) // some answers tell the time
  const first = await start()
  // Issued directly, without signing in. The same tokens are shown to the second server later, so
  // it has to accept what the first one has issued.
  const tokens = Object.fromEntries(
    ['u1', 'u4'].map((id) => [id, issueToken(first.tenant(), first.tenant().users.get(id)!)]),
  )
  const post = (path: string, body: object, token = tokens.u1) =>
    first.ask(`/service/${path}`, { method: 'POST', body, token })
  // Sent three times in this test with the same cmId: once before the copy is made, then again to
  // either server.
  const message = { userId: 'u4', content: '<p>Still here?</p>', cmId: 77, systemMessage: false }
  const upload = new FormData()
  upload.set('file', new File(['x'.repeat(5000)], 'Long.txt'))
  const path = `${first.origin}/service/document/v1/group/g1/message/gallery/user/u4/multipart`
  const headers = { 'X-TENANT-KEY': 'tellimora', 'X-AUTH-TOKEN': tokens.u4! }
  const { documentMetadata } = await (await fetch(path, { method: 'POST', body: upload, headers })).json()
  // From here on the reads ask for this upload, so its record and its 5000 letters have to survive
  // as well.
  ids.galleryId = documentMetadata.galleryId
  // This round is thrown away. Reading changes something the first time, so the answers to compare
  // are taken from a second round, when that has settled.
  await answersOf(first, tokens) // some of them number what they tell
  const running = '/service/user/v1/import/i2/process' // it would end with the server
  // A running import would answer differently after the restart, where it counts as cancelled.
  // Ending it first keeps the comparison below fair.
  const cancelled = await first.ask(running, { method: 'PUT', body: { action: 'CANCEL' }, token: tokens.u1 })
  expect([204, 409]).toContain(cancelled.status) // on a busy machine it has ended by now
  await post('content/v1/link', { cmId: '5', names: { en: 'Timetable' }, urls: { en: 'https://demo.example' } })
  await post('message/v1/group/g1', message, tokens.u4)
  const before = await answersOf(first, tokens)
  // Guards the comparison: two servers that refuse nearly everything would agree as well. More
  // than 90 answers of the two users must be real ones.
  expect(
    Object.values(before).filter((answer) => (answer as { status: number }).status === 200).length,
  ).toBeGreaterThan(90)

  const second = await startAfterKill('second')
  expect(await answersOf(second, tokens)).toEqual(before)
  const again = (server: Server) =>
    server.ask('/service/message/v1/group/g1', { method: 'POST', body: message, token: tokens.u4 })
  // Message 77 is known to both by now. The second server must answer the repetition just as the
  // first does, which it can do only if the cmId was kept with the message.
  const [{ data: known }, { data: repeated }] = [await again(first), await again(second)]
  expect(repeated).toEqual(known)
  const { data: next } = await second.ask('/service/message/v1/group/g1', {
    method: 'POST',
    body: { ...message, cmId: 78 },
    token: tokens.u4,
  })
  // A new cmId makes a new message. Its id must not occur in what was told before the restart, or
  // the numbering would have begun again and two things would share an id.
  expect(JSON.stringify(before)).not.toContain(`"${next.id}"`)
  await second.signIn('tom') // with the password of the first start
  expect(second.signIns()[0]).toEqual(first.signIns()[0])
})

// Each row gives the milliseconds that pass after the start of the import, its state on the
// running server, and its state on a server started from a copy. After 0 ms it still runs and the
// copy shows CANCEL; after 5000 ms it is done and stays so.
test.each([
  ['was running is over', 0, 'RUN_WITHOUT_INVITATION', 'CANCEL'],
  ['has ended is kept at once', 5000, 'DONE_RUN_WITHOUT_INVITATION', 'DONE_RUN_WITHOUT_INVITATION'],
])('an import that %s', async (_case, time, before, after) => {
  const first = await start()
  const token = await first.signIn('mara')
  const { data } = await first.ask('/service/user/v1/import', {
    method: 'POST',
    token,
    body: { filename: 'a.csv', definitions: [], records: [{ data: [] }] },
  })
  const address = `/service/user/v1/import/${data.id}`
  const stateOn = async (server: Server) => (await server.ask(address, { token })).data.state
  // Faked before the import begins, so that its timer is one of the fake ones and the test decides
  // when it ends.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  await first.ask(`${address}/process`, { method: 'PUT', token, body: { action: 'RUN' } })
  vi.advanceTimersByTime(time)
  // Polling needs real timers. Fake ones that haven't fired are dropped here, so in the first row
  // the import stays running on the first server however slow the machine is.
  vi.useRealTimers()
  await expect.poll(() => stateOn(first)).toBe(before)
  expect(await stateOn(await startAfterKill('second'))).toBe(after)
})

test('an import that is deleted before it begins ends neither the server nor the next import', async () => {
  const server = await start()
  const token = await server.signIn('mara')
  const records = Array.from({ length: 100 }, () => ({ data: [] })) // enough for a file of their own
  const body = { filename: 'a.csv', definitions: [], records }
  const save = async () => (await server.ask('/service/user/v1/import', { method: 'POST', token, body })).data.id
  const [first, second] = [`/service/user/v1/import/${await save()}`, `/service/user/v1/import/${await save()}`]
  const process = { method: 'PUT', token, body: { action: 'RUN' } }
  // With 101 records in place of 100 the table of the second import differs from that of the
  // first, so the two no longer have equal content when the first is deleted.
  await server.ask(second, { method: 'PUT', token, body: { ...body, records: [...records, { data: [] }] } })
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  // Both are started while time stands still. The first is deleted before the clock moves, so
  // whatever was planned for it finds it gone when the 5000 ms pass.
  for (const address of [first, second]) await server.ask(`${address}/process`, process)
  await server.ask(first, { method: 'DELETE', token })
  vi.advanceTimersByTime(5000)
  vi.useRealTimers()
  const state = async () => (await server.ask(second, { token })).data.state
  // Reaching this state shows two things at once: the server still answers, and the deleted import
  // didn't stop the one after it.
  await expect.poll(state).toBe('DONE_RUN_WITHOUT_INVITATION')
})

test('an import goes on though its first start was refused, and is over when its end could not be kept', async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  const errors = vi.spyOn(console, 'error').mockReturnValue()
  const server = await start()
  const token = await server.signIn('mara')
  const body = { filename: 'a.csv', definitions: [], records: [{ data: [] }] }
  const { data } = await server.ask('/service/user/v1/import', { method: 'POST', token, body })
  const address = `/service/user/v1/import/${data.id}`
  const run = async (action: string) =>
    (await server.ask(`${address}/process`, { method: 'PUT', token, body: { action } })).status
  // The regular duties run first, then the state is read. They leave an import alone that is
  // really running, and turn one into CANCEL whose end could not be written.
  async function stateInAMinute() {
    doDuties(server.tenant())
    return (await server.ask(address, { token })).data.state
  }
  const other = new Database(database())
  // In SQLite BEGIN IMMEDIATE takes the write lock at once. Until the ROLLBACK of this second
  // connection the server can read the file but not write to it.
  const keepOthersOut = () => other.exec('BEGIN IMMEDIATE')
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  keepOthersOut()
  // The time is 0 here. The start can't be written, so it is refused, and nothing of it may go on
  // in the background.
  expect(await run('RUN')).toBe(503)
  other.exec('ROLLBACK')
  vi.advanceTimersByTime(1000)
  // The second start is at 1000 ms. An import takes 5000 ms, so the refused one would have ended
  // at 5000 and this one ends at 6000. Moving on by 4000 lands between the two, where the state
  // must still be that of the second start.
  expect(await run('RUN_AND_INVITE')).toBe(204)
  vi.advanceTimersByTime(4000) // the refused one would end now
  expect(await stateInAMinute()).toBe('RUN_INVITATION')

  // Locked again before the last 1000 ms pass, so that the end of the import is what can't be
  // written.
  keepOthersOut()
  // Forgets the errors of the refused start, so the count below is that of the failed end alone.
  errors.mockClear()
  vi.advanceTimersByTime(1000)
  vi.useRealTimers()
  await expect.poll(() => errors.mock.calls.length).toBe(1)
  other.exec('ROLLBACK')
  // The lock is gone, but the import has no end on record and nothing that would still bring one,
  // so the duties close it.
  expect(await stateInAMinute()).toBe('CANCEL')
})

test('reminders that fell due while nothing ran are sent', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date() })
  const hours = (count: number) => new Date(Date.now() + count * 3_600_000)
  const first = await start()
  const token = await first.signIn('tom')
  const file = findFile(first.tenant(), 'g1', 'gd1')!
  // Due in 3 hours with a reminder 2 hours ahead, so the reminder falls due after 1 hour. The
  // event below gets the same times. The second server starts at 2 hours: past the reminder, but
  // before the deadline.
  const details = { important: true, dueDate: hours(3).toISOString(), reminders: [{ hours: 2 }] }
  changeFile(first.tenant(), file, { reads: [], details })
  const event = findEvent(first.tenant(), 'e2')!
  event.reminder = { voteTimeLimit: hours(3).toISOString(), voteReminders: [{ hours: 2 }] }
  event.dates[0]!.votes.clear()
  // The file and the event were changed directly in memory, not by a call. They must be on disk
  // after an orderly stop, or the next start would know nothing of the reminders.
  await stopAll(first)
  vi.setSystemTime(hours(2))
  const second = await start()
  // Ids of the documents and votes that tom is reminded of in g1. A list that doesn't exist counts
  // as empty.
  const reminders = async () => {
    const { data } = await second.ask('/service/badge/v1/user/u4', { token })
    const { galleryDocumentUnread: documents, eventVoteReminder: votes } = data.badges.g1
    return [documents, votes].flatMap((list) => list?.values.map(({ id }: { id: string }) => id) ?? [])
  }
  // The start alone sends nothing. It is the next round of duties that catches up.
  expect(await reminders()).toEqual([])
  doDuties(second.tenant())
  expect(await reminders()).toEqual(['gd1', 'e2'])
})

test('a picture of a deleted template is still in the duplicate of it', async () => {
  const first = await start()
  const [mara, tom] = [await first.signIn('mara'), await first.signIn('tom')]
  const upload = new FormData()
  upload.set('file', new File(['x'], 'Plan.jpg'))
  const { documentMetadata } = await (
    await fetch(`${first.origin}/service/document/v1/template/t4/user/u1/multipart`, {
      method: 'POST',
      body: upload,
      headers: { 'X-TENANT-KEY': 'tellimora', 'X-AUTH-TOKEN': mara },
    })
  ).json()
  const { galleryId } = documentMetadata
  // Makes t1 the duplicate: both templates name the same picture, though it was uploaded to t4 and
  // belongs to that address.
  for (const id of ['t1', 't4'])
    formsOf(first.tenant()).templates.get(id)!.languagesDocumentEmbeddedGalleryIds = { de: [galleryId] }
  await first.ask('/service/flow/v1/template/t4', { method: 'DELETE', token: mara })
  // Asks at the address of t4, which is deleted by then. The picture has to be found there as long
  // as t1 still shows it.
  const picture = (server: Server) =>
    server.ask(`/service/document/v1/template/t4/gallery/${galleryId}`, { token: tom })
  expect((await picture(first)).status).toBe(200)
  const second = await startAfterKill('second')
  expect((await picture(second)).status).toBe(200)
  const { data: documents } = await second.ask('/service/content/v1/search/document', { token: tom })
  const { title } = formsOf(second.tenant()).templates.get('t1')!
  // In the search the picture now stands under the title of t1, the template that is left.
  expect(documents).toContainEqual(expect.objectContaining({ galleryId, firstLevelName: title }))
})

/**
 * Reads the memory of the server without a call, so looking at the links can't itself cause a
 * write.
 */
const linksOf = (server: Server) => [...(server.tenant().own.links as Map<string, QuickLink>).values()]
/**
 * The smallest change that the tests make by a call. It answers 200 when the link was kept and 503
 * when it could not be written.
 */
const addLink = (server: Server, token: string, name: string) => {
  const body = { names: { en: name }, urls: { en: 'https://demo.example' } }
  return server.ask('/service/content/v1/link', { method: 'POST', token, body })
}

/**
 * Stops the one server that it is given but forgets the whole list. Use it only where no other
 * server is running, since afterEach wouldn't stop the others any more.
 */
async function stopAll(server: Server) {
  await server.stop()
  running = []
}

test('what cannot be written is refused and never was, and the next change is taken as soon as it can', async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  const errors = vi.spyOn(console, 'error').mockReturnValue()
  const server = await start()
  const token = await server.signIn('mara')
  const before = linksOf(server)
  const other = new Database(database())
  other.exec('BEGIN IMMEDIATE') // nobody else can write now
  expect((await addLink(server, token, 'One')).status).toBe(503)
  expect((await addLink(server, token, 'Two')).status).toBe(503)
  // A refused link must be gone from memory too, or people would see it until the next restart and
  // then lose it.
  expect(linksOf(server)).toEqual(before)
  // Two refusals, but one entry in the log: a lasting failure is reported once and not with each
  // call.
  expect(errors).toHaveBeenCalledOnce()
  other.exec('ROLLBACK')
  expect((await addLink(server, token, 'Three')).status).toBe(200)
  const names = linksOf(await startAfterKill('second')).map(({ names: { en } }) => en)
  // Three is there without One and Two, so the later write didn't carry along what was refused
  // before.
  expect(names).toEqual([...before.map(({ names: { en } }) => en), 'Three'])
})

test('an edit that could not be kept stands in nobody’s way', async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  const server = await start()
  const token = await server.signIn('mara')
  const { data: link } = await addLink(server, token, 'Link')
  // Sends the link as it was first answered, both times. Had the refused edit left a trace in
  // memory, the second one would start from an outdated link.
  const rename = (en: string) =>
    server.ask(`/service/content/v1/link/${link.id}`, { method: 'PUT', token, body: { ...link, names: { en } } })
  const other = new Database(database())
  other.exec('BEGIN IMMEDIATE') // nobody else can write now
  expect((await rename('One')).status).toBe(503)
  other.exec('ROLLBACK')
  expect((await rename('Two')).status).toBe(200)
})

test('invited people can register after a write that failed, and deleted ones cannot', async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  const server = await start()
  const token = await server.signIn('mara')
  const { data: deleted } = await server.ask('/service/registration/v1/confirmation/code/user/u20', { token })
  const other = new Database(database())
  other.exec('BEGIN IMMEDIATE') // nobody else can write now
  const remind = (userId: string) =>
    server.ask('/service/registration/v1/appinvitation/reminder', { method: 'PUT', token, body: { userId } })
  // Both reminders fail, so whatever they changed in the two registrations has to be undone
  // without breaking the codes.
  for (const id of ['u9', 'u20']) expect((await remind(id)).status).toBe(503)
  other.exec('ROLLBACK')
  const remove = { method: 'DELETE', token }
  expect((await server.ask('/service/user/v1/u20/profile', remove)).status).toBe(204)
  // Trades the code for a confirmation, then sets a password with its id. Where the first answer
  // holds no id, the second address contains `undefined`, and the status of that call is returned.
  const register = async (code: string) => {
    const confirmation = '/service/registration/v1/confirmation'
    const { data } = await server.ask(`${confirmation}/code`, { method: 'POST', body: { code } })
    const sent = { method: 'POST', body: { password: 'Quiet-Meadow-4' } }
    return (await server.ask(`${confirmation}/${data.id}/password`, sent)).status
  }
  expect([await register(deleted.code), await register('ABC123')]).toEqual([404, 204])
})

test('what a reading call changes is kept before it is confirmed, but files can be read without', async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  const server = await start()
  const [token, tom] = [await server.signIn('mara'), await server.signIn('tom')]
  // A GET that changes something: it notes who has seen the code. While that can't be written the
  // code must not be shown, hence 503, whereas the file below is still delivered with 200.
  const showCode = () => server.ask('/service/registration/v1/confirmation/code/user/u20', { token })
  const read = () => server.ask('/service/document/v1/group/g1/gallery/gd3', { token: tom })
  const other = new Database(database())
  other.exec('BEGIN IMMEDIATE') // nobody else can write now
  expect([(await showCode()).status, (await read()).status]).toEqual([503, 200])
  other.exec('ROLLBACK')
  expect([(await showCode()).status, (await read()).status]).toEqual([200, 200])
  // Looks at a copy, not at the running server: u1 must be on disk as a reader by the time the
  // code was shown.
  const { readers } = registrationOf((await startAfterKill('second')).tenant(), 'u20')!
  expect(readers).toEqual(new Set(['u1']))
})

test('who reads never sees what cannot be kept', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  mkdirSync(join(folder, 'data'))
  const store = openStore(join(folder, 'data'))
  const data = { word: 'kept' }
  // The store gets a function that returns the data, and puts the old values back into the same
  // object when a write fails. That is why the handler can read data.word afterwards and find
  // `kept`.
  store.keep(() => data)
  const app = new Hono<CallEnv>().use(confirmWhenKept(store)).get('/', (call) => call.text(data.word))
  const other = new Database(database())
  other.exec('BEGIN IMMEDIATE') // nobody else can write now
  data.word = 'refused'
  const changed = store.changed()
  // The request begins while the write is under way and memory still says `refused`. The
  // middleware has to hold it until the write has failed and been undone. The rejection is awaited
  // alongside, so that it doesn't go unhandled meanwhile.
  const [answer] = await Promise.all([app.request('/'), expect(changed).rejects.toThrow('locked')])
  expect(await answer.text()).toBe('kept')
  store.end()
})

test('data are there without their log, as they were when the file was begun', async () => {
  const server = await start()
  const links = linksOf(server)
  await addLink(server, await server.signIn('mara'), 'One')
  const copy = join(folder, 'copy')
  mkdirSync(copy)
  // Only the main file is copied. SQLite has its latest changes in a separate log until they are
  // moved over, so the link `One` is missing from the copy, but the data from the beginning must
  // be readable.
  cpSync(database(), join(copy, 'organisations-1.sqlite'))
  expect(linksOf(await start(copy))).toEqual(links)
})

test('where nothing can be kept a start lets people read what there is', async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  const before = await start()
  await before.signIn('mara')
  await stopAll(before)
  const other = new Database(database())
  // Held during the whole start, so neither the start nor the sign-in may depend on a successful
  // write.
  other.exec('BEGIN IMMEDIATE')
  const server = await start()
  const token = await server.signIn('mara')
  expect((await server.ask('/service/group/v1', { token })).data).not.toEqual([])
  expect((await addLink(server, token, 'One')).status).toBe(503)
  // PUT is the method here, but the call just looks people up. It must be answered like a reading
  // one, as must the one for visitors below.
  const people = { method: 'PUT', token, body: { userIds: ['u4'] } }
  expect((await server.ask('/service/user/v1/search', people)).data).toMatchObject({ users: [{ id: 'u4' }] })
  const files = '/service/document/v1/channel/c1/article/gallery/priority/metadata/public' // for visitors
  expect((await server.ask(files, { method: 'PUT', body: { galleryIds: [] } })).status).toBe(200)
  other.exec('ROLLBACK')
  expect((await addLink(server, token, 'Two')).status).toBe(200)
})

/**
 * The tests above may use this although it is defined below them: they run after the whole module
 * has been loaded.
 */
const database = () => join(folder, 'data/organisations-1.sqlite')

/** Changes what a server has left. */
function alter(...statements: string[]) {
  // A connection of its own, used when the server has been stopped. It is closed before the next
  // start so that no lock or open log is left behind.
  const opened = new Database(database())
  for (const statement of statements) opened.exec(statement)
  opened.close()
}

test.each([
  ['is damaged', () => writeFileSync(database(), 'x'.repeat(5000))],
  ['lacks its end', () => truncateSync(database(), 5000)],
  ['is empty', () => truncateSync(database(), 0)],
])('a file that %s stays as it is, and the start names it', async (_case, spoil) => {
  await stopAll(await start())
  // Moves the content of the log into the main file and empties the log. Otherwise SQLite might
  // fill the damaged parts from the log, and the file would not count as spoilt.
  alter('PRAGMA wal_checkpoint(TRUNCATE)')
  spoil()
  // Compared byte for byte after the failed start, which must neither mend the file nor put a
  // fresh one in its place.
  const spoilt = readFileSync(database())
  await expect(start()).rejects.toThrow(join(folder, 'data'))
  expect(readFileSync(database())).toEqual(spoilt)
})

test('what a survey has sent to everybody is kept once, and read as before', async () => {
  const server = await start()
  const formsIn = (from: Server) => [...formsOf(from.tenant()).forms.values()].filter(({ sendingId }) => sendingId)
  // Replaces each form by a plain copy with a change of its own. What it shares with the other
  // forms of the same sending has to be recognised in such a copy too.
  for (const form of formsIn(server)) formsOf(server.tenant()).forms.set(form.id, { ...form, openedAt: 'today' })
  const before = formsIn(server)
  const kept = JSON.stringify([...(server.tenant().own.forms as { forms: Map<string, object> }).forms.values()])
  // The title belongs to the sending, so it may not be repeated in what is written for the forms.
  // After the restart the forms must have it again.
  expect(kept).not.toContain(JSON.stringify(before[0]!.title))
  await stopAll(server)
  expect(formsIn(await start())).toEqual(before)
})

/** As earlier versions have written it: all in one file, with the news of each user apart. */
function writeAsEarlier(server: Server, alter: (tenant: Tenant) => void) {
  // The serializer hands byte arrays to _writeHostObject once the flag further down is set. Each
  // is written as a 1, its length and the bare bytes, and a reader has to take them in that order.
  class Packer extends Serializer {
    _writeHostObject(bytes: Uint8Array) {
      this.writeUint32(1)
      this.writeUint32(bytes.length)
      this.writeRawBytes(bytes)
    }
  }
  const tenant = server.tenant()
  // Chats, comments and readers are maps today and were lists then, so the maps are turned into
  // lists here. Starting on the result has to turn them back.
  const messages = new Map(Array.from(tenant.messages, ([id, chat]) => [id, [...chat.values()]]))
  const list = { values: [{ id: 'g1m63', createdAt: '2026-01-01T08:00:00.000Z', originatorUserId: 'u1' }] }
  const groups = new Map([['g1', { lists: { messageNew: list }, groupSeen: true }]])
  const createdAt = '2025-12-31T08:00:00.000Z'
  // An older message of the same group and type, already seen. It comes to light in the test below
  // when the newer one, g1m63, is withdrawn.
  const seen = [
    { ...list.values[0], createdAt, id: 'g1m62', topType: 'group', topId: 'g1', type: 'messageNew', seen: true },
  ]
  const badges = new Map([['u4', { group: groups, history: seen, lastDisplay: '2026-01-01T09:00:00.000Z' }]])
  const posts = new Map(
    Array.from(postsOf(tenant), ([id, { readers, comments, ...post }]) => {
      const userReadDetails = Array.from(readers.keys(), (userId) => ({ userId }))
      return [id, { ...post, comments: [...comments.values()], userReadDetails }]
    }),
  )
  const imports = new Map(
    Array.from(importsOf(tenant), ([id, { sent, outcomes, ...table }]) => {
      // Today the rows of an import are kept apart from what was sent and what came of it. rowsOf
      // joins the three into the records that stood in the table itself.
      return [id, { ...table, records: rowsOf({ ...table, sent, outcomes }) }]
    }),
  )
  const userSettings = new Map([
    ['u4', { ...settingsOf(tenant, 'u4'), groups: new Map([['g6', {}]]), devices: new Map() }],
  ])
  // One number for each day, counted from the first day on: 3 for firstDay and 4 for the day
  // after.
  const history = { ...historyOf(tenant), acts: { textSentCount: [3, 4] } }
  const own: Tenant['own'] = { ...tenant.own, badges, posts, imports, userSettings, history }
  // The news are in badges here, so today's separate entries must go. The object was made a few
  // lines above, so deleting from it takes nothing from the running server.
  for (const name of Object.keys(own)) if (name.startsWith('news')) delete own[name]
  const earlier = { ...tenant, messages, own } as unknown as Tenant
  // This is the parameter, not the function of that name above. The copies are shallow: replacing
  // or deleting a part of `own` stays in here, but a user or registration that is changed is the
  // very object of the running server.
  alter(earlier)
  const packer = new Packer()
  ;(
    packer as unknown as { _setTreatArrayBufferViewsAsHostObjects(isOn: boolean): void }
  )._setTreatArrayBufferViewsAsHostObjects(true)
  packer.writeHeader()
  // Three values in a row: the number of the format, everything there is, and a closing word. A
  // start on this folder raises the number, which the test of the first version checks.
  for (const part of [1, { tenants: new Map([['tellimora', earlier]]), lastId: 0, passwords: {} }, 'end'])
    packer.writeValue(part)
  mkdirSync(join(folder, 'earlier'))
  writeFileSync(join(folder, 'earlier/organisations'), packer.releaseBuffer())
}

test('data of an earlier version gets what has come since', async () => {
  let code = ''
  writeAsEarlier(await start(), ({ own, users }) => {
    // Builds a new object instead of deleting the key, since the forms object is still the one
    // that the running server uses.
    own.forms = Object.fromEntries(Object.entries(own.forms as object).filter(([name]) => name !== 'sendings'))
    delete own.links
    delete own.listing
    const legalTexts = own.legalTexts as { defaultPrivacy: object }
    legalTexts.defaultPrivacy = { en: { value: 'Earlier', lastModified: '2026-01-01T00:00:00.000Z' } }
    users.get('u5')!.notSearchable = true
    const registrations = own.registrations as Map<string, Partial<Registration> & { code: string }>
    for (const [id, registration] of registrations) {
      // A registration held the whole user then, where it has the userId now. The start must work
      // out userId, sentTo and invitedAs again.
      Object.assign(registration, { user: users.get(id) })
      delete registration.userId
      delete registration.sentTo
      delete registration.invitedAs
    }
    code = registrations.get('u20')!.code
    const { records } = (own.imports as Map<string, { records: object[] }>).get('i3')!
    records[0] = { data: [], code }
  })
  const server = await start(join(folder, 'earlier'))
  const token = await server.signIn('mara')
  const get = async (path: string, as = token) => (await server.ask(`/service/${path}`, { token: as })).data
  // Links that were never there stay an empty list and are not filled with examples.
  expect(linksOf(server)).toEqual([])
  expect((await get('tenant/v1/config/legal/privacy/public')).defaultPrivacy.en.value).toContain('time zone')
  expect((await get('flow/v1/template')).length).toBeGreaterThan(0)
  expect(await get('flow/v1/form/template/t1/multiple')).toEqual([])
  const { users } = server.tenant()
  expect(['u1', 'u5'].map((id) => users.get(id)!.notSearchable)).toEqual([false, undefined]) // only Mara's profile says so
  const remind = { method: 'PUT', token, body: { userId: 'u9' } }
  expect((await server.ask('/service/registration/v1/appinvitation/reminder', remind)).status).toBe(204)
  expect((await get('user/v1/import/i3')).records[0].code).toBe(code)
  expect(registrationOf(server.tenant(), 'u9')!.invitedAs).toBe(users.get('u9')!.alias) // as the next list names them
  expect(await get('content/v1/channel/c1/article/c1a23/comment')).not.toEqual([])

  const tom = await server.signIn('tom')
  expect((await get('badge/v1/user/u4', tom)).badges.g1.messageNew.values).toMatchObject([{ id: 'g1m63' }])
  const history = async () => (await get('badge/v1/user/u4/history', tom)).badges
  // toMatchObject compares the length of lists too, so there is exactly one entry: g1m63 hides the
  // older g1m62 of the same group and type until it is withdrawn.
  expect(await history()).toMatchObject([{ id: 'g1m63', seen: false }])
  withdrawBadge(server.tenant(), 'group', 'g1', 'g1m63')
  expect(await history()).toMatchObject([{ id: 'g1m62', seen: true }])
  expect((await get('message/v1/group/g1/new?fetchSize=500', tom)).messages).toHaveLength(
    server.tenant().messages.get('g1')!.size,
  )
  expect(postsOf(server.tenant()).get('c1a1')!.readers.size).toBeGreaterThan(1)
  expect(settingsOf(server.tenant(), 'u4').groups).toEqual({ g6: {} })
  const { firstDay, acts } = historyOf(server.tenant())
  // The second number of the list `[3, 4]` now stands under the day after firstDay.
  expect(acts.get(String(firstDay + 1))).toEqual({ textSentCount: 4 })
})

test('data of the first version, which counted nothing, start too', async () => {
  // Without these two the start has no first day to count from and no templates or forms, and must
  // do without them.
  writeAsEarlier(await start(), ({ own }) => ['history', 'forms'].forEach((name) => delete own[name]))
  const server = await start(join(folder, 'earlier'))
  expect(server.tenant().messages.get('g1')!.size).toBeGreaterThan(0)
  // Started again, that version refuses the folder: its file tells of a format that it doesn't know.
  const packed = new Deserializer(readFileSync(join(folder, 'earlier/organisations')))
  packed.readHeader()
  // writeAsEarlier wrote a 1 here, so the start itself has changed the old file.
  expect(packed.readValue()).toBeGreaterThan(1)
})

const uploads = () => join(folder, 'data/uploads')
const GROUP_FILES = 'document/v1/group/g1/message/gallery/user/u1/multipart'

/**
 * Sets no Content-Type, because fetch has to add the boundary of the form itself. The answer is
 * read as JSON even when the upload is refused, so 413 and 503 must come with a JSON body too.
 */
async function upload(server: Server, token: string, content: BlobPart, path = GROUP_FILES) {
  const body = new FormData()
  body.set('file', new File([content], 'a.txt'))
  const headers = { 'X-TENANT-KEY': 'tellimora', 'X-AUTH-TOKEN': token }
  const answer = await fetch(`${server.origin}/service/${path}`, { method: 'POST', body, headers })
  return { status: answer.status, address: answer.headers.get('Location'), data: await answer.json() }
}

test('uploads are written once, and go with the last record that holds them', async () => {
  const server = await start()
  const token = await server.signIn('mara')
  // A first change by a call, so that whatever the start has still to write is done before the
  // files are counted.
  await addLink(server, token, 'One')
  const count = () => readdirSync(uploads()).length
  const before = count()
  const put = () => upload(server, token, 'same'.repeat(2000))
  const [first, second] = [await put(), await put()]
  expect(count()).toBe(before + 1)
  // Trashes the record directly in memory and then adds a link by a call. Its answer waits for the
  // writing, so the count after it is up to date.
  const drop = ({ data: { documentMetadata } }: typeof first) => {
    trashFile(server.tenant(), 'g1', documentMetadata.galleryId)
    return addLink(server, token, 'Next')
  }
  await drop(first)
  // The second record holds the same 8000 letters, so the file has to stay until that one goes
  // too.
  expect(count()).toBe(before + 1)
  await drop(second)
  expect(count()).toBe(before)
})

// Three ways to break a record: no value at all, a value that can be read but is null, and one
// that is cut off after 20 letters and can't be read.
test.each(['NULL', "'null'", 'substr(value, 1, 20)'])(
  'while %s stands in the place of a file the others start, and the file is whole when that is mended',
  async (broken) => {
    const log = vi.spyOn(console, 'error').mockReturnValue()
    const before = await start()
    const sent = await upload(before, await before.signIn('mara'), 'text'.repeat(2000))
    const { galleryId } = sent.data.documentMetadata
    await stopAll(before)
    const place = `WHERE path LIKE '%/${galleryId}'`
    // The good value is set aside in a table of its own before it is overwritten, so the order of
    // the two statements matters.
    alter(`CREATE TABLE whole AS SELECT value FROM records ${place}`, `UPDATE records SET value = ${broken} ${place}`)
    const without = await start()
    expect([fileOf(without.tenant(), galleryId), fileOf(without.tenant(), 'gd1')?.galleryId]).toEqual([
      undefined,
      'gd1',
    ])
    expect(log.mock.calls.flat()[0]).toContain(galleryId)
    await stopAll(without)
    // Mending works only if the start between left the broken record and its upload alone, instead
    // of clearing them away as unused.
    alter(`UPDATE records SET value = (SELECT value FROM whole) ${place}`, `DROP TABLE whole`)
    const { content } = fileOf((await start()).tenant(), galleryId)!
    expect((content as KeptBytes).length).toBe(8000)
  },
)

test('nothing stays of a table of people that somebody may not import', async () => {
  const server = await start()
  const before = readdirSync(uploads())
  const body = { filename: 'a.csv', definitions: [], records: [{ data: [{ fieldId: '1', value: 'x'.repeat(2000) }] }] }
  const token = await server.signIn('tom')
  expect((await server.ask('/service/user/v1/import', { method: 'POST', token, body })).status).toBe(400)
  // Compares the names and not just their number. The table may have reached the disk before tom
  // was refused, and then it has to be removed again.
  expect(readdirSync(uploads())).toEqual(before)
})

test('uploads lie on the disk alone, from where players get the part that they ask for; a refused one leaves nothing', async () => {
  const server = await start()
  const token = await server.signIn('mara')
  const { galleryId } = (await upload(server, token, '0123456789'.repeat(100_000))).data.documentMetadata
  // The record holds a reference to the file on disk and not the million bytes themselves.
  expect(fileOf(server.tenant(), galleryId)!.content).toBeInstanceOf(KeptBytes)
  const part = (Range?: string) =>
    fetch(`${server.origin}/service/document/v1/group/g1/gallery/${galleryId}`, {
      headers: { 'X-TENANT-KEY': 'tellimora', 'X-AUTH-TOKEN': token, ...(Range && { Range }) },
    })
  expect((await (await part()).text()).length).toBe(1_000_000)
  // Both ends of a range count, so this asks for 10 bytes. The content repeats every ten digits,
  // so position 599995 holds a 5 and the part reads 5678901234.
  const last = await part('bytes=599995-600004')
  expect([last.headers.get('Content-Length'), await last.text()]).toEqual(['10', '5678901234'])
  const before = readdirSync(uploads())
  server.tenant().properties.maxDocumentUploadSizeInMb = 1
  const path = 'document/v1/channel/c1/article/user/u1/multipart'
  expect((await upload(server, token, 'x'.repeat(2_000_000), path)).status).toBe(413)
  // The refusal may be answered before the part already written is gone, so the folder is asked
  // until it is as before.
  await expect.poll(() => readdirSync(uploads())).toEqual(before)
})

test('an upload for which there is no room is refused alone', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const server = await start()
  const token = await server.signIn('mara')
  const moved = join(folder, 'moved')
  // With its folder gone an upload can't be written. The database lies beside that folder and
  // still can, so the link below is accepted.
  renameSync(uploads(), moved)
  expect((await upload(server, token, 'large'.repeat(2000))).status).toBe(503)
  expect((await addLink(server, token, 'One')).status).toBe(200)
  renameSync(moved, uploads())
  expect((await upload(server, token, 'large'.repeat(2000))).status).toBe(200)
})

test('a copy that lacks an upload has all the rest, and the upload once it is there again', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const server = await start()
  const token = await server.signIn('mara')
  const { data } = await upload(server, token, 'text'.repeat(2000))
  const address = `/service/document/v1/group/g1/gallery/${data.documentMetadata.galleryId}`
  await stopAll(server)
  // The names of the files say nothing here, so the right one is found by its content.
  const [name] = readdirSync(uploads()).filter((each) => readFileSync(join(uploads(), each)).includes('texttext'))
  const [place, moved] = [join(uploads(), name!), join(folder, 'moved')]
  renameSync(place, moved)
  const without = await start()
  // The missing file is answered with nothing, while the record stays. If the start dropped the
  // record, the last step could not get the text back.
  expect((await without.ask(address, { token })).data).toBe('')
  expect((await addLink(without, token, 'One')).status).toBe(200)
  await stopAll(without)
  renameSync(moved, place)
  expect((await (await start()).ask(address, { token })).data).toBe('text'.repeat(2000))
})

test('data is in use by one server, but not by one that has ended or has the original of a copy', async () => {
  const first = await start()
  await expect(start()).rejects.toThrow('in use by another')
  // The copy is made while the first server runs, so it may include whatever marks the folder as
  // used. That must not keep a server from starting on it.
  await startAfterKill('copy')
  await first.stop()
  await start()
})

test("the server's own addresses follow it to another port", async () => {
  const server = await start()
  const token = await server.signIn('mara')
  const icon = readFileSync('public/images/logo.png')
  await upload(server, token, icon, 'image/v1/app/icon')
  const { address } = await upload(server, token, icon, 'image/v1/app/field/attribute/image')
  const option = { names: { en: 'Crane' }, imageUrls: { en: address } }
  const field = { type: 'multi-select', names: { en: 'Machine' }, multiSelectAttributes: [option] }
  await server.ask('/service/tenant/v1/config/field', { method: 'POST', body: field, token })
  const { data: links } = await server.ask('/service/content/v1/link/admin', { token })
  // Saves each link just as it was answered, with full addresses of this server in it. Kept word
  // for word, they would still lead to the old port after the restart.
  for (const link of links as QuickLink[])
    await server.ask(`/service/content/v1/link/${link.id}`, { method: 'PUT', body: link, token })
  const addressesOf = async (asked: Server) => {
    const answers = [
      await asked.ask('/service/tenant/v1/config/app/search?tenantKey=tellimora'),
      await asked.ask('/service/content/v1/link/admin', { token }),
    ]
    // Takes whatever begins with the local address, up to the closing quote, from the answers for
    // the app and for the links.
    return JSON.stringify(answers.map(({ data }) => data)).match(/http:\/\/127[^"]+/g)!
  }
  const before = await addressesOf(server)
  // Makes sure that the address of the uploaded picture is among them, so the comparison below
  // doesn't miss it.
  expect(before).toContain(address)
  const next = await startAfterKill('second')
  expect(await addressesOf(next)).toEqual(before.map((each) => each.replace(server.origin, next.origin)))
})
