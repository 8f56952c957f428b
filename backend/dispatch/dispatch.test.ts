// @vitest-environment node
import { afterAll, beforeAll, beforeEach, expect, it, test } from 'vitest'
import type { DocumentDispatchMappingEntry } from '@/dispatch/data/Dispatch'
import { identifierIn } from '@/dispatch/data/identifierIn'
import { issueToken } from '../frame/tokens'
import { startTestServer } from '../testClient'
import { dispatchOf } from './dispatch'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  server = await startTestServer({ testSwitches: true })
})
// The tests share one server and deliver files, delete people and change fields there. Expected
// ids and counts, such as de2 or a single document, hold only from the starting data.
beforeEach(() => server.cause('reset'))
afterAll(() => server.stop())

/**
 * Issues a token directly, without signing in, so any user of the demo organisation can make a
 * call.
 */
const tokenOf = (userId: string) => {
  const tenant = server.tenants.get('tellimora')!
  return issueToken(tenant, tenant.users.get(userId)!)
}
const call = (userId: string, path: string, method?: string, body?: unknown) =>
  server.ask(`/service/${path}`, { method, body, token: tokenOf(userId) })
const dispatch = (userId: string, path: string, method?: string, body?: unknown) =>
  call(userId, `flow/v1/dispatch/${path}`, method, body)

/**
 * Leaves Content-Type out, because fetch sets it for FormData together with the boundary that
 * separates the parts. The name is percent-encoded, so that letters beyond ASCII and other special
 * characters survive the header of the part.
 */
async function upload(userId: string, batchId: string, name: string) {
  const body = new FormData()
  body.append('file', new File(['x'], encodeURIComponent(name)))
  const headers = { 'X-TENANT-KEY': 'tellimora', 'X-AUTH-TOKEN': tokenOf(userId) }
  const address = `${server.origin}/service/flow/v1/dispatch/mapping/${batchId}/document`
  return (await fetch(address, { method: 'POST', headers, body })).status
}
/**
 * Asks as u3, who sends the demo batches; even the administrator u1 gets 404 for them.
 */
const entriesOf = async (batchId: string) =>
  (await dispatch('u3', `mapping/${batchId}`)).data.entries as DocumentDispatchMappingEntry[]
const documentsOf = async (userId: string) =>
  (await call(userId, 'content/v1/search/document')).data.filter(
    ({ type }: { type: string }) => type === 'dispatch_mapping',
  )
/**
 * The ids of the entries that still have a badge. A list without this key counts as empty.
 */
const newOf = async (userId: string) =>
  (await call(userId, `badge/v1/user/${userId}`)).data.dispatchMappingBadges.flatMap(
    (lists: { dispatchMappingEntryNew?: { values: { id: string }[] } }) =>
      lists.dispatchMappingEntryNew?.values.map(({ id }) => id) ?? [],
  )

// The identifier runs from the last marker to the last dot: "2026_12_P-7.tar.pdf" gives "P-7.tar".
// An empty marker takes the whole name without its extension. A missing marker gives an empty
// text, which finds nobody, since people without a value are left out of the search.
test.each([
  ['Payroll_12345.pdf', 'Payroll_', '12345'],
  ['2026_12_P-7.tar.pdf', '_', 'P-7.tar'],
  ['12345.pdf', '', '12345'],
  ['12345.pdf', '_', ''],
  ['Payroll_.pdf', '_', ''],
])('%s with the marker "%s" is for "%s"', (name, marker, identifier) => {
  expect(identifierIn(name, marker)).toBe(identifier)
})

it('hands each file to the person in its name, once, and to nobody else', async () => {
  const title = { en: 'January' }
  const create = (text: object) =>
    dispatch('u3', 'mapping', 'POST', {
      cmId: '7',
      dispatchDefinitionId: 'dd1',
      title: text,
      documentMarker: '_',
      ownerRestriction: { userIds: ['u2'], userGroupIds: [] }, // isn't the sender's to say
    })
  // The same cmId stands for the same batch: a client that got no answer can send again, here with
  // a corrected title, without creating a second one.
  const { data: unanswered } = await create({ en: 'Janaury' })
  const { data: batch } = await create(title)
  expect(batch).toMatchObject({ id: unanswered.id, title })
  // One file each for u4, for a number that finds nobody, for no number at all, and for the sender
  // u3. All are accepted; what is wrong shows only in the entry's state.
  for (const name of ['Pay_P-1004.pdf', 'Pay_P-1007.pdf', 'Pay_.pdf', 'Own_P-1003.pdf'])
    expect(await upload('u3', batch.id, name)).toBe(200)
  // The restriction sent above named u2, and still u2 isn't a sender.
  expect(await upload('u2', batch.id, 'Pay_P-1004.pdf')).toBe(404)
  const [own, gone, nobody] = await entriesOf(batch.id)
  expect(own).toMatchObject({ userId: 'u4', lastName: 'Keller', customFieldValue: 'P-1004', state: 'NEW' })
  expect([gone!.state, nobody!.state]).toEqual(['ERROR', 'ERROR'])
  const address = `document/v1/dispatch/document/${own!.documentGalleryId}`
  // Before the delivery the document doesn't exist for the person it is meant for.
  expect((await call('u4', address)).status).toBe(404)

  const deliver = () => dispatch('u3', 'mapping/delivery', 'PUT', { dispatchMappingId: batch.id })
  // Two deliveries at once must act like one. The first turns NEW into DELIVERED, and the other
  // skips what is no longer NEW. Of the four files the two with a person are delivered.
  const [first] = await Promise.all([deliver(), deliver()])
  expect(first!.data.stats).toEqual({ totalCount: 4, deliveredCount: 2 })
  // de2 has its badge from the starting data.
  expect(await newOf('u4')).toEqual(['de2', own!.id])
  expect(await newOf('u3')).toHaveLength(1)
  const found = (await documentsOf('u4')).find(
    ({ thirdLevelKey }: { thirdLevelKey: string }) => thirdLevelKey === own!.id,
  )
  expect(found).toMatchObject({ secondLevelName: title, meta: { currentUserRead: false } })
  expect(await documentsOf('u3')).toHaveLength(1) // not what others have got
  // Only the receiver and the sender can open it; another user and the administrator can't.
  const answers = await Promise.all(['u4', 'u3', 'u2', 'u1'].map((userId) => call(userId, address)))
  expect(answers.map(({ status }) => status)).toEqual([200, 200, 404, 404])

  // Deleting the kind takes its delivered documents and their badges along.
  expect((await dispatch('u1', 'definition/dd1', 'DELETE')).status).toBe(204)
  expect([await documentsOf('u4'), await newOf('u4'), (await call('u4', address)).status]).toEqual([[], [], 404])
})

it('hands a file to whoever has its number when it is delivered, as its sender has seen', async () => {
  const { users } = server.tenant()
  const number = (u4: string, u5: string) => {
    users.get('u4')!.custom1 = u4
    users.get('u5')!.custom1 = u5
  }
  const see = async () => (await entriesOf('dm2')).find(({ documentName }) => documentName === 'Pay_P-1004.pdf')!
  const deliver = () => dispatch('u3', 'mapping/delivery', 'PUT', { dispatchMappingId: 'dm2' })
  await upload('u3', 'dm2', 'Pay_P-1004.pdf')
  expect((await see()).userId).toBe('u4')

  // The two numbers change hands after the sender has seen u4. The first delivery finds u5, notes
  // that and hands nothing over, because the person differs from the one shown. Only the second
  // delivers.
  number('P-1005', 'P-1004')
  await deliver()
  expect(await see()).toMatchObject({ userId: 'u5', lastName: 'Weiß', state: 'NEW' })
  await deliver()
  // Swapping back changes nothing any more, since delivered entries aren't assigned anew.
  number('P-1004', 'P-1005')
  expect(await see()).toMatchObject({ userId: 'u5', lastName: 'Weiß', state: 'DELIVERED' })
  users.get('u5')!.state = 'DELETED'
  expect((await see()).lastName).toBeUndefined()

  // Values are compared as text, so "0017" doesn't find the person with "17".
  number('17', 'P-1005')
  await upload('u3', 'dm2', 'Pay_0017.pdf') // of somebody who has left
  expect((await entriesOf('dm2')).at(-1)).toMatchObject({ matchCount: 0, state: 'ERROR' })
})

it('finds the people of files that wait by the field that an administrator names later', async () => {
  const { data: kinds } = await dispatch('u1', 'definition/admin')
  // This kind has no profile field, so "P-1004" is looked up among the user ids and finds nobody.
  const kind = kinds.find(({ id }: { id: string }) => id === 'dd2')
  const { data: batch } = await dispatch('u3', 'mapping', 'POST', { ...kind, dispatchDefinitionId: 'dd2' })
  await upload('u3', batch.id, 'Course_P-1004.pdf')
  expect(await entriesOf(batch.id)).toMatchObject([{ state: 'ERROR' }])

  const change = { ...kind, customFieldId: '1', important: true }
  const { data: changed } = await dispatch('u1', 'definition/dd2', 'PUT', change)
  // The new field also reaches batches that exist already, and the waiting file finds u4 without
  // another upload.
  expect(await entriesOf(batch.id)).toMatchObject([{ state: 'NEW', userId: 'u4' }])
  await dispatch('u3', 'mapping/delivery', 'PUT', { dispatchMappingId: batch.id })
  // The importance set on the kind goes through the batch into the details of the delivered file,
  // by which this list finds it.
  const { data: unread } = await call('u4', 'content/v1/search/document/important/unread')
  expect(unread).toContainEqual(expect.objectContaining({ secondLevelKey: batch.id }))

  // What is left of a batch that was delivered finds nobody else by another field.
  await upload('u3', batch.id, 'Course_u2.pdf')
  // Without a field "u2" would be read as a user id and match, yet the entry has to remain an
  // ERROR.
  expect((await dispatch('u1', 'definition/dd2', 'PUT', { ...changed, customFieldId: undefined })).status).toBe(200)
  expect(await entriesOf(batch.id)).toMatchObject([{ state: 'DELIVERED' }, { state: 'ERROR' }])
})

it('hands over nothing by a number that people can write themselves, and goes on once it is protected', async () => {
  const number = server.tenant().properties.tenantConfigProfileFieldResponseList![0]!
  const waiting = async () => (await entriesOf('dm2')).find(({ id }) => id === 'de4')!
  const deliver = () => dispatch('u3', 'mapping/delivery', 'PUT', { dispatchMappingId: 'dm2' })
  // As long as people can write the field themselves, peopleByValue returns an empty map and every
  // waiting entry becomes an ERROR. Protection for superiors alone isn't enough.
  for (const writeProtection of [[], ['SUPERIOR']] as const) {
    number.writeProtection = [...writeProtection]
    await deliver()
    expect(await waiting()).toMatchObject({ state: 'ERROR' })
  }
  expect((await documentsOf('u2')).length).toBe(1) // what was delivered before stays

  number.writeProtection = ['ADMIN']
  // Reading the batch is enough to find the person again; no new upload is needed.
  expect(await waiting()).toMatchObject({ state: 'NEW', userId: 'u5' })
  await deliver()
  expect(await waiting()).toMatchObject({ state: 'DELIVERED' })
})

it('brings no file to anybody by a field that has got the number of the deleted one', async () => {
  const fields = (method: string, path = '', body?: unknown) =>
    call('u1', `tenant/v1/config/field${path}`, method, body)
  // The new field is protected like the old one, so the ERROR below can't come from people being
  // able to write it.
  const field = { names: { en: 'Locker' }, type: 'text', unique: true, writeProtection: ['ADMIN'] }
  await fields('POST', '', field)
  await fields('DELETE', '/1')
  const { data: all } = await fields('POST', '', field)
  expect(all.at(-1).customFieldId).toBe(1)
  // Would match "Pay_12.pdf" if the batch still searched by the number 1, which now belongs to
  // another field.
  server.tenant().users.get('u4')!.custom1 = '12'
  await upload('u3', 'dm2', 'Pay_12.pdf')
  expect((await entriesOf('dm2')).at(-1)).toMatchObject({ documentName: 'Pay_12.pdf', state: 'ERROR' })
  // An editor that still shows the old field doesn't mean this one.
  const { data: kinds } = await dispatch('u1', 'definition/admin')
  const chosen = { ...kinds[0], customFieldId: '1', fieldCreatedAt: new Date(0).toISOString() }
  expect((await dispatch('u1', 'definition/dd1', 'PUT', chosen)).status).toBe(404)
})

// Whoever doesn't send the documents gets 404, as if they didn't exist, and that includes the
// administrator for a batch. The sender u3 knows the kind and gets 400 for what only
// administrators may do.
test.each([
  ['u4', 'definition/dd1/mapping', 'GET', 404],
  ['u1', 'mapping/dm1', 'GET', 404],
  ['u4', 'mapping/delivery', 'PUT', 404],
  ['u4', 'mapping/dm1/entry/de1', 'DELETE', 404],
  ['u3', 'definition/dd1', 'PUT', 400],
  ['u3', 'definition/admin', 'GET', 400],
])('%s is refused %s %s', async (userId, path, method, status) => {
  const body = method === 'PUT' ? { dispatchMappingId: 'dm2' } : undefined
  expect((await dispatch(userId, path, method, body)).status).toBe(status)
})

it('lets nobody who no longer sends a kind of documents rename a batch by creating it again', async () => {
  const create = (dispatchDefinitionId: string, en: string) =>
    dispatch('u3', 'mapping', 'POST', { cmId: '8', dispatchDefinitionId, title: { en } })
  const { data: batch } = await create('dd1', 'January')
  const { definitions, batches } = dispatchOf(server.tenant())
  // u3 loses dd1 but still sends dd2. Creating with dd2 is therefore allowed in itself, and the
  // refusal has to come from the earlier batch that the same cmId leads to.
  definitions.get('dd1')!.ownerRestriction = { userIds: ['u2'], userGroupIds: [] }
  expect((await create('dd2', 'Mine')).status).toBe(404)
  expect(batches.get(batch.id)!.title).toEqual({ en: 'January' })
})
