// @vitest-environment node
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startTestServer } from './testClient'

/**
 * Shared by the tests below, apart from the second, which starts its own server.
 */
let server: Awaited<ReturnType<typeof startTestServer>>
let token = ''
beforeAll(async () => {
  server = await startTestServer({ plain: true })
  token = await server.signIn('mara')
  // `refuseUnknown` warns at each refusal, and these tests provoke several.
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterAll(() => server.stop())

/**
 * A refusal comes back as one text, such as '400 unknown: cmId', so a test that expects a record
 * fails with the reason in sight.
 */
const ask = async (method: string, path: string, body?: object) => {
  const { status, data } = await server.ask(`/service/${path}`, { method, body, token })
  return status < 400 ? data : `${status} ${data.message}`
}

test('a plain back end refuses, and leaves out, what the page for its providers does not name', async () => {
  const group = { name: 'Kitchen', description: '', options: { color: '1' } }
  const made = await ask('POST', 'group/v1', group)
  expect(made).toMatchObject({ ...group, one2one: null })
  expect(await ask('POST', 'group/v1', { ...group, cmId: '4' })).toBe('400 unknown: cmId')
  const { lastModified } = made
  expect(await ask('PUT', `group/v1/${made.id}`, { ...group, lastModified })).toBe('400 unknown: lastModified')
  expect(await ask('GET', 'group/v1/g1?fresh=1')).toBe('400 unknown: fresh')

  const record = await ask('GET', 'tenant/v1/config/app/search?tenantKey=tellimora')
  // `undefined`, not null: a field that the page names comes as null when it is empty, as
  // `one2one` does above, so these were left out altogether.
  expect([record.title, record.takesAdditions, record.lastModified]).toEqual(['Tellimora Demo', undefined, undefined])
})

test('tests refuse what the app sends beyond that page, but for additions', async () => {
  const ordinary = await startTestServer({ testSwitches: true })
  // `holdAppToPage` checks only JSON calls that carry this header.
  const signedIn = { method: 'POST', token: await ordinary.signIn('mara'), headers: { 'X-RELEASE': '3.8.2' } }
  const send = async (body: object, path = 'group/v1') =>
    (await ordinary.ask(`/service/${path}`, { ...signedIn, body })).data
  expect(await send({ name: 'Kitchen', cmId: '4' })).toMatchObject({ name: 'Kitchen' })
  expect(await send({ name: 'Kitchen', room: 'A1' })).toMatchObject({ message: 'unknown: room' })
  const items = [{ type: 'TEXT' }, { type: 'SIGNATURE' }]
  // Unknown texts are reported in quotes, unknown fields without.
  expect(await send({ type: 'form', items }, 'flow/v1/template')).toMatchObject({ message: 'unknown: "SIGNATURE"' })
  await ordinary.stop()
})

test('its marks tell no more than that something has changed, and a late writer is not refused', async () => {
  const marks: string[] = []
  // The last three counts repeat earlier ones, yet each write must give a new mark.
  for (const additionalParticipants of [1, 2, 3, 4, 5, 6, 7, 8, 9, 8, 7, 6]) {
    const answer = { participationState: 'JOIN', additionalParticipants }
    marks.push((await ask('PUT', 'event/v1/e11/group/g1/userparticipation', answer)).lastModified)
  }
  expect(new Set(marks).size).toBe(marks.length)
  // Marks that rose with time would come out sorted. Twelve hashes do so by chance once in 12!,
  // about 479 million, runs.
  expect(marks.toSorted()).not.toEqual(marks)
  expect((await ask('GET', 'event/v1/e11/group/g1')).lastModified).toBe(marks.at(-1))

  const seen = (await ask('GET', 'content/v1/channel/admin')).find(({ id }: { id: string }) => id === 'c1')
  // Both writes send the mark read before the first. The second is late, but `sentWith` takes the
  // mark out of the body that is handed on.
  for (const en of ['News A', 'News B'])
    expect(await ask('PUT', 'content/v1/channel/c1', { ...seen, names: { en } })).toMatchObject({ names: { en } })
})
