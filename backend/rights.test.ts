// @vitest-environment node
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Id } from '@/shell/records'
import { calendarsOf } from './calendar/calendarService'
import { channelsOf } from './channel/channels'
import { postsOf } from './channel/posts'
import { chatOf, messagesOf } from './chat/messages'
import { dispatchOf } from './dispatch/dispatch'
import { changeFile, fileOf } from './document/files'
import { bytesOf } from './document/content'
import { findEvent } from './event/events'
import { formsOf } from './form/forms'
import { people } from './frame/people'
import { issueToken } from './frame/tokens'
import { addInvitation } from './group/invitations'
import { linksOf } from './link/linkService'
import { mapsOf } from './place/mapService'
import { common, table } from './rightsTable'
import { subjects } from './subjects'
import { startTestServer } from './testClient'
import { registrationOf } from './user/registrations'

/** Every call that the back end answers, as "METHOD service/path". */
const calls = subjects.flatMap(({ services }) =>
  Object.entries(services).flatMap(([name, { routes }]) =>
    routes
      .filter(({ method }) => method !== 'ALL')
      .map(({ method, path }) => `${method} ${name}${path}`.replace(/\{.*?\}/g, '').replace(/\/$/, '')),
  ),
)

// Compares in both directions, so a route without a row and a row without a route both fail, and
// the message lists them. The comparison is textual: the table must spell parameter names as the
// routes do.
test('every call of the back end stands in the table', () => {
  // The routes say :userId even where the table says :other for somebody besides the caller, so
  // PUT user/:other/lock is compared as PUT user/:userId/lock. The set also folds calls that the
  // table holds twice with different values.
  const listed = new Set(table.map(({ call }) => call.replaceAll(':other', ':userId')))
  const missing = calls.filter((call) => !listed.has(call))
  const unknown = [...listed].filter((call) => !calls.includes(call))
  expect({ missing, unknown }).toEqual({ missing: [], unknown: [] })
})

/**
 * The tests share this server and its records, so their order matters: what one test changes, the
 * next one finds changed.
 */
let server: Awaited<ReturnType<typeof startTestServer>>
async function begin() {
  server = await startTestServer()
  await prepare()
}
beforeAll(begin)
// Wrapped in a function because server is still unset when this line runs, and because a later
// test puts another server in its place.
afterAll(() => server.stop())

interface Caller {
  /** Nobody has signed in when absent. */
  userId?: Id
  /**
   * The organisation in whose records userId is looked up and for which the token is issued;
   * tellimora when absent.
   */
  tenantKey?: string
  /** Whom the call names as its caller, and the organisation that it goes to: the caller's own unless given. */
  as?: Id
  to?: string
}

const picture = new File([bytesOf({ content: { shows: 'portrait', seed: 1 } }, 40)], 'A.png', { type: 'image/png' })
/**
 * Matches a call with multipart anywhere in it, a POST to the image service, and a POST that ends
 * in /image or /document, such as POST message/group/:groupId/user/:userId/cm/:cmId/document.
 */
const takesFile = /multipart|^POST (image|.*\/(image|document)$)/
/**
 * Sent with every call, whether it uses the parameters or not. The text is the prefix of the
 * planted words, so that searches can hit them; u7 is the deleted user, and the years enclose the
 * table's dates in 2035.
 */
const query = new URLSearchParams({
  text: 'quince',
  ids: 'u7',
  username: 'lea@demo.example',
  tenantKey: 'tellimora',
  fetchSize: '99',
  start: '2020-01-01',
  end: '2040-01-01',
})

/** Makes a call with these values in its address and body. */
async function make(call: string, own: object, { userId, tenantKey = 'tellimora', as, to }: Caller = {}) {
  // Later spreads win: a part's own values override the common ones, and an own userId even
  // overrides the caller's. The reminder of an invitation names u9 this way while the token stays
  // that of the caller.
  const values: Record<string, unknown> = { userId: as ?? userId, ...common, ...own }
  const [, method = '', service, path = ''] = /^(\w+) (\w+)(.*)$/.exec(call)!
  // A name without a value does not fail here but becomes the text "undefined", as :userId does
  // for a visitor.
  const address = path.replace(/:(\w+)/g, (_, name) => String(values[name]))
  // Without "to" the call goes to tellimora, even when tenantKey names another organisation. That
  // is how a token of hafenwerk is tried on the records of tellimora.
  const headers = new Headers({ 'X-TENANT-KEY': to ?? 'tellimora' })
  const tenant = server.tenants.get(tenantKey)!
  if (userId) headers.set('X-AUTH-TOKEN', issueToken(tenant, tenant.users.get(userId)!))
  let body: BodyInit | undefined
  // Only the file goes into the body; the other values reach the server through the address alone.
  // No Content-Type is set, because fetch has to write it together with the boundary of the form.
  if (takesFile.test(call)) {
    body = new FormData()
    body.set('file', picture)
  } else if (method !== 'GET') {
    // Sends all merged values, needed or not, also with DELETE. GET is left out because fetch
    // refuses a body there.
    body = JSON.stringify(values)
    headers.set('Content-Type', 'application/json')
  }
  const answer = await fetch(`${server.origin}/service/${service}/v1${address}?${query}`, { method, headers, body })
  // Success of whatever 2xx status becomes "ok", as the table writes it. The body is read as text
  // even for files, so that planted words are found there too.
  return { status: answer.ok ? 'ok' : String(answer.status), text: await answer.text() }
}

type Reader = 'mara' | 'members' | 'nobody'
/** Words that stand in the records, with who may read them and what they tell of. */
const words = new Set<string>()
/**
 * Registers the word while making it, so whatever is planted is also looked for later.
 * word('mara', 'payslip') gives quince-mara-payslip; a second run of prepare adds nothing new to
 * the set.
 */
function word(reader: Reader, what: string) {
  const own = `quince-${reader}-${what}`
  words.add(own)
  return own
}
/**
 * The last \w+ stops at a hyphen, so the name of what a word tells of must be a single word, like
 * draftEvent.
 */
const wordsIn = (text: string) => text.match(/quince-\w+-\w+/g) ?? []

/** Writes the words, and takes Nina out of the groups and of the user group by which people see all else. */
async function prepare() {
  const tenant = server.tenant()
  const { groups, users, userGroups } = tenant
  const { templates, forms } = formsOf(tenant)
  // Changes the record in place. Object.assign throws on undefined, so a wrong id stops the
  // preparation instead of leaving a word unplanted.
  const change = (record: object | undefined, changes: object) => void Object.assign(record!, changes)
  type Records<T> = { get(id: string): T | undefined; set(id: string, record: T): unknown }
  // Stores a changed copy through set and leaves the old object as it was. Unlike change, it does
  // not throw on an unknown id: it would store the changes alone.
  const replace = <T extends object>(all: Records<T>, id: string, changes: Partial<T>) =>
    void all.set(id, { ...all.get(id)!, ...changes })
  const show = (reader: Reader, to: string, what: string, record: object | undefined) =>
    change(record, { names: { de: word(reader, what) }, readerRestriction: people(to), activeInPublicArea: false })

  // From here on ug4 depends on custom2 instead of holding everybody. The last call of prepare
  // overwrites Nina's custom2 and so takes her out, while records restricted to ug4 stay readable
  // for members.
  change(userGroups.get('ug4'), { everybody: false, userVisibility: { custom2: ['2', '12', '21'] } })
  for (const [reader, to, n] of [
    ['mara', 'u1', 2],
    ['members', 'ug4', 1],
  ] as const) {
    // With n = 2 Mara alone gets c3, k2, m2, l2 and t5; with n = 1 the members get c2, k1, m1, l1
    // and t4. The table addresses k1, m1, l1 and t4 by id.
    show(reader, to, 'channel', channelsOf(tenant).get(`c${n + 1}`))
    show(reader, to, 'calendar', calendarsOf(tenant).get(`k${n}`))
    show(reader, to, 'map', mapsOf(tenant).get(`m${n}`))
    show(reader, to, 'link', linksOf(tenant).get(`l${n}`))
    const template = templates.get(`t${n + 3}`)!
    // change replaces whole fields, so config and recipients are copied first to keep their other
    // entries.
    const config = { ...template.config, activeInPublicArea: false }
    const recipients = { ...template.recipients, CONFIRM: [{ restriction: people('u1') }] }
    change(template, { title: { de: word(reader, 'template') }, selectRestriction: people(to), config, recipients })
  }
  change(groups.get('g1'), { name: word('members', 'group') })
  replace(chatOf(tenant, 'g1'), messagesOf(tenant, 'g1').at(-1)!.id, { content: word('members', 'message') })
  change(findEvent(tenant, 'e1'), { name: word('members', 'event') })
  const note = { additionalParticipants: 0, personalNote: word('members', 'note') }
  findEvent(tenant, 'e11')!.answers.set('u9', note)
  // The word stands where the id of a user would: who has read a file is for Mara to see, though
  // members may read the file's name.
  const reads = [{ userId: word('mara', 'reader') }]
  changeFile(tenant, fileOf(tenant, 'gd3')!, { filename: word('members', 'document'), reads })
  change(postsOf(tenant).get('c1a23')!.languages.de, { heading: word('members', 'post') })

  change(groups.get('g8'), { name: word('mara', 'group') })
  replace(chatOf(tenant, 'g8'), messagesOf(tenant, 'g8')[0]!.id, { content: word('mara', 'message') })
  change(findEvent(tenant, 'e7'), { name: word('mara', 'draftEvent') })
  change(postsOf(tenant).get('c1a28')!.languages.de, { heading: word('mara', 'draft') })
  // Members may read this post but not who wrote it, since its author is hidden; hence a word for
  // Mara alone in the author's field.
  change(postsOf(tenant).get('c1a22'), { showAuthorEnabled: false, authorUserId: word('mara', 'author') })
  const items = forms.get('f7u2')!.items.map((item, index) => {
    return index === 2 ? { ...item, value: word('mara', 'answer') } : item
  })
  replace(forms, 'f7u2', { items })
  replace(dispatchOf(tenant).batches.get('dm2')!.entries, 'de3', { documentName: word('mara', 'payslip') })
  change(userGroups.get('ug3'), { title: { de: word('mara', 'userGroup') } })
  change(users.get('u10'), { username: word('mara', 'address'), custom5: word('mara', 'protectedField') })
  change(users.get('u8'), { admin: true })
  change(registrationOf(tenant, 'u8'), { code: word('mara', 'codeOfAdministrator') })
  // No caller has "nobody" among the readers, so this word fails the table test wherever it turns
  // up, although the query and the table ask for u7 by id.
  change(users.get('u7'), { lastname: word('nobody', 'deletedUser') })
  for (const definition of dispatchOf(tenant).definitions.values()) definition.ownerRestriction = people('u1')

  const upload = await make('POST document/template/:templateId/user/:other/multipart', {}, { userId: 'u1' })
  // Changes the imported object itself, which make spreads anew for each call, so the table's
  // empty ids are filled before the tests use them. A part with its own galleryId still overrides
  // this one.
  Object.assign(common, {
    galleryId: JSON.parse(upload.text).documentMetadata.galleryId,
    messageId: messagesOf(tenant, 'g1').find(({ userId }) => userId === 'u5')!.id,
    commentId: [...postsOf(tenant).get('c1a23')!.comments.keys()][0]!,
  })
  // Invited before she is taken out: the table expects that this old code does not let her back
  // in.
  addInvitation(tenant, 'NINA55', 'u5', 'g1')
  await make('DELETE group/:groupId/member/:other', { other: 'u5' }, { userId: 'u1' })
  await make('DELETE group/:groupId/member/:userId', { groupId: 'r4' }, { userId: 'u5' })
  // Runs last, since the calls above still act on Nina as a member.
  await make('PUT user/:other/profile', { other: 'u5', custom2: '' }, { userId: 'u1' })
}

test('at home an administrator of another organisation finds nothing of this one', async () => {
  // Token and address both belong to hafenwerk here, unlike in the table test, where the same
  // administrator calls tellimora.
  const stranger = { userId: 'u1', tenantKey: 'hafenwerk', to: 'hafenwerk' }
  const found: string[] = []
  for (const { call, values } of table.filter(({ call }) => call.startsWith('GET')))
    if (wordsIn((await make(call, values, stranger)).text).length) found.push(call)
  expect(found).toEqual([])
})

const switches = [...new Set(table.flatMap(({ closedBy }) => closedBy ?? []))]
const withoutSwitches = async (names: typeof switches, work: () => Promise<void>) => {
  // These are the live properties of the running server, so a switch takes effect at once. They
  // are put back even when the work fails, or later tests would run with closed calls.
  const { properties } = server.tenant()
  const before = { ...properties }
  for (const name of names) Object.assign(properties, { [name]: false })
  await work().finally(() => Object.assign(properties, before))
}

test.each(switches)('while %s is off, the calls that it closes are refused to its administrator', (name) =>
  withoutSwitches([name], async () => {
    const answered: string[] = []
    for (const { call, values } of table.filter(({ closedBy }) => closedBy === name)) {
      const { status } = await make(call, values, { userId: 'u1' })
      // Both 400 and 404 count as refused. Any other status is reported, also 401, 409 or a server
      // error.
      if (!['400', '404'].includes(status)) answered.push(`${status} ${call}`)
    }
    expect(answered).toEqual([])
  }),
)

test('nobody reads elsewhere of what is switched off', () =>
  withoutSwitches(switches, async () => {
    // Maps each word to the last call that showed it, so that a failure names the place.
    const read = new Map<string, string>()
    for (const { call, values } of table.filter(({ call }) => call.startsWith('GET')))
      for (const found of wordsIn((await make(call, values, { userId: 'u1' })).text)) read.set(found, call)
    // Leaves out channels, posts and links, whose calls no switch closes. The hyphen makes kinds
    // match exactly: -group does not catch -userGroup.
    const isOff = /-(calendar|map|template|group|message|event|draftEvent|document|answer|payslip)$/
    expect([...read].filter(([found]) => isOff.test(found))).toEqual([])
  }))

test('nobody acts in the name of somebody else', async () => {
  const done: string[] = []
  for (const { call, values } of table.filter(({ call }) => call.includes(':userId'))) {
    // The token is Tom's while address and body name u3. The refusal has to be 400 for all of
    // these calls, whatever the table expects of them otherwise.
    const { status } = await make(call, values, { userId: 'u4', as: 'u3' })
    if (status !== '400') done.push(`${status} ${call}`)
  }
  expect(done).toEqual([])
})

// The rows run one after the other on the same records, so the expected answers include what
// earlier callers did. Tom turns r4 into a group, which is why the same call answers Mara with
// 400.
test.each<[string, keyof (typeof table)[number]['expected'], Caller, Reader[]]>([
  ['a visitor', 'visitor', {}, []],
  ['somebody deactivated', 'visitor', { userId: 'u6' }, []],
  ['an administrator of another organisation', 'visitor', { userId: 'u1', tenantKey: 'hafenwerk' }, []],
  ['Nina, who was taken out,', 'removed', { userId: 'u5' }, []],
  ['Tom, a member,', 'member', { userId: 'u4' }, ['members']],
  ['Mara, who owns and administers,', 'owner', { userId: 'u1' }, ['members', 'mara']],
])('%s gets the answers of the table, and reads what the app shows', async (_, column, caller, readers) => {
  const answers: string[] = []
  const read = new Map<string, string>()
  for (const { call, values } of table) {
    const { status, text } = await make(call, values, caller)
    answers.push(`${status} ${call}`)
    for (const found of wordsIn(text)) read.set(found, call)
  }
  expect(answers).toEqual(table.map(({ expected, call }) => `${expected[column]} ${call}`))
  // The two checks below go both ways: nothing beyond these words may be read, and each of them
  // must have been read somewhere. A list that wrongly turned out empty would therefore fail as
  // well.
  const shown = [...words].filter((each) => readers.some((reader) => each.startsWith(`quince-${reader}`)))
  expect([...read].filter(([found]) => !shown.includes(found))).toEqual([])
  expect(shown.filter((each) => !read.has(each))).toEqual([])
})

test('of what was deleted nobody reads a word any more', async () => {
  await server.stop()
  await begin() // the calls above have changed most of it
  // Besides DELETE this takes the calls that end in /trash and the PUT that marks a file of a
  // group as trashed. Badges are left out, as removing them deletes no content.
  const deletes = /^DELETE (?!badge)|\/trash$|gallery\/:galleryId\/user/
  for (const { call, values } of table.filter(({ call }) => deletes.test(call)))
    expect([call, (await make(call, values, { userId: 'u1' })).status]).toEqual([call, 'ok'])
  const read = new Map<string, string>()
  for (const { call, values } of table.filter(({ call }) => call.startsWith('GET')))
    for (const userId of ['u1', 'u4'])
      for (const found of wordsIn((await make(call, values, { userId })).text)) read.set(found, call)
  // Only what those calls hit: gd3 with its readers, e11 with its note, c1a23, t4, k1, m1 and l1.
  // The names of g1 and e1 are missing here because neither is trashed.
  const isDeleted = /-members-(note|document|post|template|calendar|map|link)$|-reader$/
  expect([...read].filter(([found]) => isDeleted.test(found))).toEqual([])
})

test.each([
  ['is removed', [], ['u3'], 404, undefined],
  ['is a plain member', ['u4'], ['u3'], 200, 'Old'],
  ['shares it with another owner', ['u5'], ['u3', 'u4'], 200, 'Old'],
])(
  'who has created a group and %s now changes nothing by sending that again',
  async (state, readers, others, status, name) => {
    const tenant = server.tenant()
    const as = (userId: string) => issueToken(tenant, tenant.users.get(userId)!)
    const create = (named: string) => {
      // The state serves as cmId, so each case has a group of its own while its three requests
      // share one id. The second request therefore reaches the group of the first and renames it
      // from Odl to Old.
      const body = { cmId: state, name: named, ownerRestriction: { userIds: ['u3'], userGroupIds: [] } }
      return server.ask('/service/group/v1', { method: 'POST', body, token: as('u4') })
    }
    await create('Odl')
    const { id } = (await create('Old')).data
    const owners = { userIds: others, userGroupIds: [] }
    const members = { userIds: readers, userGroupIds: [] }
    const body = { readerRestriction: members, ownerRestriction: owners }
    await server.ask(`/service/group/v1/${id}/member/restriction`, { method: 'PUT', body, token: as('u3') })
    // The same request once more, after u3 has changed the restrictions. A removed creator gets
    // 404 and no name; one who is still in the group gets it back unchanged, so Old and not Mine.
    const again = await create('Mine')
    expect([again.status, again.data.name]).toEqual([status, name])
    expect(tenant.groups.get(id)).toMatchObject({ name: 'Old', readerRestriction: members, ownerRestriction: owners })
  },
)
