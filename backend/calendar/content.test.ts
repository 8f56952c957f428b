// @vitest-environment node
import { afterAll, beforeAll, beforeEach, expect, it, test } from 'vitest'
import type { Calendar, CalendarEntry } from '@/calendar/data/Calendar'
import type { QuickLink } from '@/link/data/Link'
import type { MapView } from '@/place/data/Map'
import { channelsOf } from '../channel/channels'
import { people } from '../frame/people'
import { issueToken } from '../frame/tokens'
import { mapsOf } from '../place/mapService'
import { claimsIn, startTestServer } from '../testClient'
import { calendarsOf } from './calendarService'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  server = await startTestServer({ testSwitches: true })
})
// The tests share one server and change its data, some of them directly in the tenant. They count
// entries and use fixed ids such as k1, which holds only if none sees what another has left.
beforeEach(() => server.cause('reset'))
afterAll(() => server.stop())

function call(userId: string, path: string, method = 'GET', body?: object, headers = {}) {
  const tenant = server.tenant()
  // A token is issued anew for each call, so it carries the rights of that moment. A test that
  // needs an outdated token has to keep one and call server.ask itself.
  const token = issueToken(tenant, tenant.users.get(userId)!)
  return server.ask(`/service/${path}`, { method, body, token, headers })
}
const list = async <T>(userId: string, kind: string, headers = {}): Promise<T[]> =>
  (await call(userId, `content/v1/${kind}`, 'GET', undefined, headers)).data
const find = async <T extends { id: string }>(userId: string, kind: string, id: string) =>
  (await list<T>(userId, kind)).find((record) => record.id === id)!

const entry = { typeId: 'k1t1', isAllDay: true, names: { en: 'Harbour festival' } }
/**
 * Midnights on a clock two hours ahead of UTC: 22:00 on 2 July is the start of 3 July there. The
 * end is the midnight after the last day, so the festival takes 3, 4 and 5 July.
 */
const july = { start: '2027-07-02T22:00:00.000Z', end: '2027-07-05T22:00:00.000Z' }

// A missing right answers 400 here, just as a bad input does. The link with a script has a blank
// in front, so a check that looks at the very first letters alone would let it through.
test.each([
  ['a reader adds an entry', 'u4', 'POST calendar/k1/entry', { ...entry, ...july }, 400],
  ['an author does', 'u3', 'POST calendar/k1/entry', { ...entry, ...july }, 200],
  ['an author changes the calendar', 'u3', 'PUT calendar/k1', {}, 400],
  ['a reader marks a favourite', 'u4', 'PUT calendar/k2/favorite', { favorite: true }, 200],
  ['half a colour', 'u1', 'POST calendar', { names: { en: 'New' }, types: [{ color: '#123' }] }, 400],
  ['an empty second language', 'u1', 'POST calendar', { names: { en: 'New', de: ' \u200B' }, types: [] }, 400],
  ['a reader edits a location', 'u4', 'DELETE mapview/m1/entry/m1e1', undefined, 400],
  ['an author edits where somebody lives', 'u1', 'DELETE mapview/m2/entry/m2u4', undefined, 404],
  ['a member makes a link', 'u4', 'POST link', { names: { en: 'x' }, urls: { en: 'x' } }, 400],
  ['a link that is a script', 'u1', 'POST link', { names: { en: 'x' }, urls: { en: ' javascript:alert(1)' } }, 400],
])('%s', async (_case, userId, request, body, status) => {
  const [method, path] = request.split(' ')
  expect((await call(userId, `content/v1/${path}`, method, body)).status).toBe(status)
})

it('tells rights in the token, and a new calendar in a fresh one', async () => {
  const body = { names: { en: 'Mine' }, types: [{ color: '#112233' }], ownerRestriction: { userIds: ['u1'] } }
  // The answer to the creation has to bring a new token, because the one that was sent can't name
  // a calendar that did not exist yet. Owner rights for k1, m1 and l1 must still be in it.
  const { data, token } = await call('u1', 'content/v1/calendar', 'POST', { ...body, activeInInternalArea: true })
  expect(claimsIn(token).permissions).toEqual(expect.arrayContaining([`CAO#${data.id}`, 'CAO#k1', 'MO#m1', 'LV#l1']))
  // The new calendar is switched on for members, but it names nobody except its owner u1, so the
  // list of u4 stays as it was.
  expect((await list<Calendar>('u4', 'calendar')).map(({ id }) => id)).toEqual(['k1', 'k2'])
})

it('hides what is switched off, also from who still has it open', async () => {
  const old = await find<Calendar>('u1', 'calendar', 'k1')
  // Issued while k1 is still switched on, this token keeps the right CAR#k1 in its claims whatever
  // happens to the calendar. It stands for an app that is open during the change.
  const held = issueToken(server.tenant(), server.tenant().users.get('u4')!)
  await call('u1', 'content/v1/calendar/k1', 'PUT', { ...old, activeInInternalArea: false })
  // Only a changed right makes open apps look at their calendars again.
  const { token } = await server.ask('/service/group/v1', { token: held })
  expect([claimsIn(held), claimsIn(token)].map(({ permissions }) => permissions.includes('CAR#k1'))).toEqual([
    true,
    false,
  ])
  // Reader and author get 404, as if the calendar did not exist, although the author may normally
  // write in it. Its owner can still add entries while it is hidden, and so prepare it.
  expect((await call('u4', 'content/v1/calendar/k1/favorite', 'PUT', { favorite: true })).status).toBe(404)
  expect((await call('u3', 'content/v1/calendar/k1/entry', 'POST', { ...entry, ...july })).status).toBe(404)
  expect((await call('u1', 'content/v1/calendar/k1/entry', 'POST', { ...entry, ...july })).status).toBe(200)
})

it('keeps what others have added when the calendar itself is changed', async () => {
  // Read before u3 adds an entry, so the PUT below carries a list that lacks it. The stored
  // calendar must end up with one entry more than this copy, and its first type must keep its id,
  // since entries refer to it.
  const old = await find<Calendar>('u1', 'calendar', 'k1')
  await call('u3', 'content/v1/calendar/k1/entry', 'POST', { ...entry, ...july })
  const { data } = await call('u1', 'content/v1/calendar/k1', 'PUT', { ...old, names: { en: 'Renamed' } })
  expect([data.names, data.types[0].typeId]).toEqual([{ en: 'Renamed' }, 'k1t1'])
  expect(data.entries).toHaveLength(old.entries.length + 1)
})

/** The lines of an address as a calendar program reads it. */
async function fetchFeed(address: string) {
  // A plain fetch without token or tenant header, since calendar programs send neither. Splitting
  // at CRLF leaves folded lines in pieces, the later ones starting with a blank.
  const response = await fetch(address)
  return { status: response.status, lines: (await response.text()).split('\r\n') }
}

// The feed adds 13 hours to a stored midnight and takes the UTC date. 23:00 on 26 March becomes
// noon on the 27th, and 22:00 on 28 March becomes 11:00 on the 29th: two whole days, although they
// last 47 hours. 05:00 from New York becomes 18:00 on the same day.
test.each([
  ['in summer', july, '20270703', '20270706'],
  ['over the change of clocks', { start: '2027-03-26T23:00:00Z', end: '2027-03-28T22:00:00Z' }, '20270327', '20270329'],
  ['from New York', { start: '2027-01-05T05:00:00Z', end: '2027-01-06T05:00:00Z' }, '20270105', '20270106'],
])('whole days stay whole days in the public feed, %s', async (_case, period, first, end) => {
  await call('u1', 'content/v1/calendar/k1/entry', 'POST', {
    ...entry,
    ...period,
    names: { en: 'Harbour\x07 festival' },
  })
  const path = 'content/v1/calendar/public/ical/appkey/tellimora/tenantkey/tellimora/all.ics?language=en'
  const { lines } = await fetchFeed(`${server.origin}/service/${path}`)
  // The name was sent with a control character, which the feed drops, so the line is found without
  // it. The two dates stand directly before SUMMARY in an entry, hence the slice. If the name were
  // missing, the index -1 would yield the closing lines and the comparison would fail.
  const at = lines.indexOf('SUMMARY:Harbour festival')
  expect(lines.slice(at - 2, at)).toEqual([`DTSTART;VALUE=DATE:${first}`, `DTEND;VALUE=DATE:${end}`])
  // Early shifts belong to k2, which is not open to the public.
  expect(lines).not.toContain('SUMMARY:Early shift')
  expect(lines).toEqual(expect.arrayContaining(['X-WR-CALNAME:Tellimora Demo', 'X-PUBLISHED-TTL:PT1H']))
})

it('gives a personal address with what was chosen, which a reset ends', async () => {
  const path = 'user/v1/u4/feed/calendar'
  // Before the first PUT there is no address to give, and the answer is 409 instead of an empty
  // one.
  expect((await call('u4', path)).status).toBe(409)
  const subscribe = async (groupEnabled: boolean, companyEnabled: boolean, resetEnabled = false) =>
    (await call('u4', path, 'PUT', { groupEnabled, companyEnabled, resetEnabled })).data.url as string
  // SUMMARY: has eight characters, and what follows is the name as the file has it, with escaped
  // commas. Of a folded name only the first piece is kept.
  const namesAt = async (url: string) =>
    (await fetchFeed(url)).lines.filter((line) => line.startsWith('SUMMARY:')).map((line) => line.slice(8))
  const infoStand = 'Putting up the info stand'
  const url = await subscribe(true, false)
  const events = await namesAt(url)
  expect(events.length).toBeGreaterThan(2)
  expect(events).toContain('Canceled: Crane training')
  // Changing the choice without a reset must keep the address, or programs that have subscribed
  // would lose it. The same address then brings the company's entries in addition to those of the
  // groups.
  expect(await subscribe(true, true)).toBe(url)
  expect(await namesAt(url)).toEqual(expect.arrayContaining([...events, 'Early shift', 'Company holidays']))
  await call('u3', 'group/v1/g3/trash', 'PUT', {})
  expect(await namesAt(url)).toEqual(expect.arrayContaining(events.filter((name) => name !== infoStand)))
  // Both states are compared, because the absence after the group went to the trash proves
  // something only if the event was there before.
  expect([events.includes(infoStand), (await namesAt(url)).includes(infoStand)]).toEqual([true, false])
  // The reset gives a new address and the old one answers 404 from then on. The new one follows
  // the choice sent with it, so an event of a group is gone as well.
  const next = await subscribe(false, true, true)
  expect([(await fetchFeed(url)).status, (await namesAt(next)).includes(events[0]!)]).toEqual([404, false])
})

it('shows where the people are whom a user finds, in the colour of their site', async () => {
  const { entries } = await find<MapView>('u4', 'mapview', 'm2')
  const tom = entries.find(({ userId }) => userId === 'u4')!
  expect(tom).toMatchObject({ automatic: true, typeId: 'm2t2', infos: { en: { title: 'Keller, Tom' } } })
  expect(entries.some(({ userId }) => userId === 'u6' || userId === 'u7')).toBe(false) // deactivated, deleted
  const visible = await server.ask('/service/content/v1/mapview/public')
  expect(visible.data.map(({ id }: MapView) => id)).toEqual(['m1'])

  const peopleFor = async (userId: string) =>
    (await find<MapView>(userId, 'mapview', 'm2')).entries.filter((one) => one.userId).length
  const { properties } = server.tenant()
  // Set directly in the tenant, as the test server runs in this process. Protection leaves u4 no
  // people on the map while u1 still finds some; with the directory switched off, u1 finds none
  // either.
  properties.showUserDirectoryProtection = ['ADMIN']
  expect([await peopleFor('u4'), (await peopleFor('u1')) > 0]).toEqual([0, true])
  properties.userDirectoryEnabled = false
  expect(await peopleFor('u1')).toBe(0)
})

it('shows whom they do not name what visitors see, and no map of people', async () => {
  const nobody = { userIds: [], userGroupIds: [] }
  // Every map is opened to visitors and names no reader or author. Only m1 may come back: the map
  // of people, m2, stays hidden from u4 even with the public switch on.
  for (const map of mapsOf(server.tenant()).values())
    Object.assign(map, { activeInPublicArea: true, readerRestriction: nobody, authorRestriction: nobody })
  expect((await list<MapView>('u4', 'mapview')).map(({ id }) => id)).toEqual(['m1'])
})

it('gives links to whom and where they are meant for', async () => {
  const idsOn = async (userId: string, system: string) =>
    (await list<QuickLink>(userId, 'link', { 'X-OS': system })).map(({ id }) => id).join()
  // The header X-OS and the user both narrow the list: l4 is missing on IOS, and l5 is missing for
  // u3. The joined ids also check the order.
  expect([await idsOn('u4', 'WEB'), await idsOn('u4', 'IOS'), await idsOn('u3', 'WEB')]).toEqual([
    'l1,l2,l3,l4,l5',
    'l1,l2,l3,l5',
    'l1,l2,l3,l4',
  ])
})

it('changes and deletes one entry, and leaves the others', async () => {
  const { entries } = await find<Calendar>('u3', 'calendar', 'k1')
  const path = `content/v1/calendar/k1/entry/${entries[1]!.entryId}`
  const changed = (await call('u3', path, 'PUT', { ...entries[1], typeId: 'k1t2' })).data.entries as CalendarEntry[]
  // Compares the whole list, so a moved entry, a new id or a changed neighbour fails as well, not
  // just a wrong type.
  expect(changed).toEqual(entries.map((old, index) => (index === 1 ? { ...old, typeId: 'k1t2' } : old)))
  expect((await call('u3', path, 'DELETE')).data.entries).toHaveLength(entries.length - 1)
})

const pier = { title: 'Pier', address: 'Quay 3', latitude: 53, longitude: 10 }
const shifts = { types: [{ color: '#112233' }], ownerRestriction: { userIds: ['u1'] } }
/**
 * Each row holds what is sent first, and then the fields that differ when it is sent again. The
 * second body is the first one with these laid over it.
 */
const sentTwice: [string, string, object, object][] = [
  ['an entry', 'content/v1/calendar/k1/entry', { ...entry, ...july }, { names: { en: 'Festival' } }],
  [
    'a location',
    'content/v1/mapview/m1/entry',
    { typeId: 'm1t1', infos: { en: pier } },
    { infos: { en: { ...pier, title: 'Quay' } } },
  ],
  ['a calendar', 'content/v1/calendar', { ...shifts, names: { en: 'Shfits' } }, { names: { en: 'Shifts' } }],
  ['a channel', 'content/v1/channel', { names: { en: 'Nwes' } }, { names: { en: 'News' } }],
  ['a user group', 'user/v1/usergroup', { title: { en: 'Al' } }, { title: { en: 'All' } }],
  [
    'a managed group',
    'group/v1',
    { managed: true, name: 'Doks' },
    { name: 'Docks', ownerRestriction: { userIds: [] } },
  ],
  [
    'a form template',
    'flow/v1/template',
    { type: 'form', flowType: 'LEVEL_ZERO', title: { en: 'Ordr' } },
    { title: { en: 'Order' } },
  ],
  ['a kind of documents', 'flow/v1/dispatch/definition', { title: { en: 'Pya' } }, { title: { en: 'Pay' } }],
]
/**
 * Calls for an entry answer with the whole calendar or map, so a doubled entry makes this list
 * longer. Records without entries give just their own id, and its last item is in both cases what
 * has been created.
 */
const idsIn = ({ id, entries = [] }: Partial<Calendar>) => [id, ...entries.map(({ entryId }) => entryId)]
test.each(sentTwice)(
  '%s that is sent again after a lost answer is there once, as it was sent last',
  async (_case, path, sent, news) => {
    const send = async (body: object) => (await call('u1', path, 'POST', { cmId: '7', ...body })).data
    const first = await send(sent)
    const second = await send({ ...sent, ...news })
    expect(idsIn(second)).toEqual(idsIn(first))
    // A new entry is the last one in its record. For the other kinds there is no entry, and the
    // answer itself is what was created.
    expect(second.entries?.at(-1) ?? second).toMatchObject(news)
  },
)

// A template's number also serves for the next one.
test.each(sentTwice.filter(([, path]) => !path.endsWith('template')))(
  '%s that somebody has edited stays so when its creation arrives again',
  async (_case, path, sent, news) => {
    const create = async () => (await call('u1', path, 'POST', { cmId: '7', ...sent, ...news })).data
    const editPath = path === 'group/v1' ? 'group/v1/admin' : path
    // The edit puts the first wording back in place of the corrected one. When the creation with
    // the corrected wording arrives once more, it must answer with the edited record and not undo
    // the edit.
    const { data: edited } = await call('u1', `${editPath}/${idsIn(await create()).at(-1)}`, 'PUT', sent)
    expect(await create()).toEqual(edited)
  },
)

test.each([
  ['calendar', 'content/v1/calendar/k1', () => calendarsOf(server.tenant()).get('k1')!],
  ['map', 'content/v1/mapview/m1', () => mapsOf(server.tenant()).get('m1')!],
  ['channel', 'content/v1/channel/c1', () => channelsOf(server.tenant()).get('c1')!],
  ['managed group', 'group/v1/g4/member/restriction', () => server.tenant().groups.get('g4')!],
])('the owner of a %s adds no user group that is hidden from them, and loses none', async (_, path, recordOf) => {
  // The group ug3 is hidden from u2 but already stands among the owners, so it has to survive. In
  // the body, ug1 and ug4 are new among the authors: ug1 is taken, while ug4 is dropped without an
  // error, as the status 200 shows.
  const ownerRestriction = people('u2', 'ug3')
  Object.assign(recordOf(), { ownerRestriction, readerRestriction: people(), authorRestriction: people() })
  const body = { ...recordOf(), authorRestriction: people('ug1', 'ug4') }
  expect((await call('u2', path, 'PUT', body)).status).toBe(200)
  expect(recordOf()).toMatchObject({ ownerRestriction, authorRestriction: people('ug1') })
})
