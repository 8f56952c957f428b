// @vitest-environment node
import { Client, type IMessage } from '@stomp/stompjs'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import type { ChatMessage, Group } from '@/group/Group'
import { bytesOf } from '../document/content'
import { filesOfGroup } from '../document/files'
import { addMessages, messagesOf } from './messages'
import { issueToken } from '../frame/tokens'
import { announceRegistered } from '../group/memberChanges'
import type { BadgeList } from '../notification/badges'
import { startServer } from '../server'
import { addMoreUsers } from '../user/demo/users'

/**
 * One server serves all the tests, so what one test changes is still there for the next. That is
 * why many of them use groups and users of their own or put things back.
 */
let server: Awaited<ReturnType<typeof startServer>>
/**
 * Collects what listen opens, so that the clients can be closed after each test.
 */
let clients: Client[] = []
beforeAll(async () => {
  // Port 0 lets the system choose a free one; the calls read the real number from server.port.
  server = await startServer(0)
})
// The function that beforeEach returns runs after the test. Emptying the list with splice hands
// each client over once, and force drops the socket without waiting for the server's goodbye.
beforeEach(() => () => Promise.all(clients.splice(0).map((client) => client.deactivate({ force: true }))))
afterAll(() => server.stop())

/**
 * The live data of the running server, not a copy made for the tests: they read results from it
 * and change users behind the server's back.
 */
const tenant = () => server.tenants.get('tellimora')!
/**
 * Issued directly, without a sign-in, so a test can act as any user that the tenant has.
 */
const tokenOf = (userId: string) => issueToken(tenant(), tenant().users.get(userId)!)

/** One call by a user; the answer's status and body. */
async function call(userId: string, method: string, path: string, body?: unknown) {
  // For a form, fetch has to write the Content-Type itself, because it contains the boundary
  // between the parts. A header set here would make the body unreadable.
  const isForm = body instanceof FormData
  const response = await fetch(`http://127.0.0.1:${server.port}/service/${path}`, {
    method,
    headers: {
      'X-TENANT-KEY': 'tellimora',
      'X-AUTH-TOKEN': tokenOf(userId),
      ...(isForm ? {} : { 'Content-Type': 'application/json' }),
    },
    body: isForm ? body : body === undefined ? undefined : JSON.stringify(body),
  })
  // Read as text first, since an answer such as a 204 has no body and JSON.parse would throw on
  // it.
  const text = await response.text()
  const isJson = response.headers.get('Content-Type')?.includes('json')
  return { status: response.status, headers: response.headers, body: isJson ? JSON.parse(text) : text }
}

/**
 * The body claims to come from u1 and to be a system message, on purpose: the server has to take
 * the writer from the token and ignore both claims, which the first test checks.
 */
const send = (userId: string, groupId: string, cmId: number, content: string) =>
  call(userId, 'POST', `message/v1/group/${groupId}`, { userId: 'u1', cmId, content, systemMessage: true })

const topicOf = (groupId: string) => `/topic/service.message.v1.group.${groupId}.messages`

/** Opens a group's chat; `heard` fills with what arrives, `errors` with the broker's complaints. */
async function listen(userId: string, groupId: string, token = tokenOf(userId)) {
  // Both lists are returned at once and go on filling while the connection lasts, so tests wait
  // with until before they read them.
  const heard: ChatMessage[] = []
  const errors: string[] = []
  const query = new URLSearchParams({ 'X-TENANT-KEY': 'tellimora', 'X-AUTH-TOKEN': token })
  const address = `ws://127.0.0.1:${server.port}/chat?${query}`
  // A delay of 0 turns reconnecting off. Otherwise a client that the server has cut off would come
  // back, and the test that waits for the cut could miss it.
  const client = new Client({ webSocketFactory: () => new WebSocket(address, ['v12.stomp']), reconnectDelay: 0 })
  clients.push(client)
  // Settles on success and on refusal alike, so a refused listener comes back with its error
  // instead of hanging until the test times out.
  await new Promise<void>((settled) => {
    client.onStompError = ({ headers }) => {
      errors.push(headers.message ?? '')
      settled()
    }
    client.onConnect = () => {
      // The receipt confirms that the subscription is in place; a message sent before that could
      // be missed. The watch is set up before the frame that asks for the receipt goes out.
      client.watchForReceipt('ready', () => settled())
      const hear = ({ body }: IMessage) => void heard.push(JSON.parse(body) as ChatMessage)
      client.subscribe(topicOf(groupId), hear, { receipt: 'ready' })
    }
    // Comes after the handlers are set, so that neither the connection nor an early error finds
    // them missing.
    client.activate()
  })
  return { client, heard, errors }
}

/**
 * Looks every 5 ms and fails after two seconds. Delivery over the socket isn't finished when the
 * HTTP call returns, so a direct comparison would depend on timing.
 */
const until = (condition: () => boolean) => expect.poll(condition, { interval: 5, timeout: 2000 }).toBe(true)

test('a message reaches everybody who has the chat open, and is stored once however often it is sent', async () => {
  // The second listener of u2 has another group open, which shows that messages go by group and
  // not merely by user.
  const [writer, reader, elsewhere] = await Promise.all([listen('u4', 'g1'), listen('u2', 'g1'), listen('u2', 'g2')])
  const first = await send('u4', 'g1', 77, '<p>Hello</p>')
  const again = await send('u4', 'g1', 77, '<p>Hello</p>')
  // Three sendings under number 77 give two messages: the exact repetition is answered with the id
  // of the first, but another text isn't swallowed as a repetition.
  await send('u4', 'g1', 77, '<p>Another text under the same number</p>')
  await until(() => writer.heard.length === 2 && reader.heard.length === 2)

  expect(first.body).toMatchObject({ userId: 'u4', systemMessage: false, content: '<p>Hello</p>' })
  expect(again.body.id).toBe(first.body.id)
  expect(writer.heard[0]).toMatchObject({ cmId: 77, id: first.body.id })
  expect(reader.heard[0]).toEqual(writer.heard[0])
  // Read only after the others have heard both messages, so an empty list means more than a
  // message still on its way.
  expect(elsewhere.heard).toEqual([])
})

test('outsiders, forged tokens and plain members of a notice group are kept out', async () => {
  const outsider = await listen('u4', 'g8')
  // The token keeps its form, and only its last three characters are replaced, so it is refused
  // for its content and not for its length.
  const forged = await listen('u4', 'g1', `${tokenOf('u4').slice(0, -3)}abc`)
  expect([outsider.errors, forged.errors]).toEqual([['not a member'], ['not signed in']])
  // A group that the user isn't in answers 404, like one that doesn't exist. The next lines are
  // about groups that u4 can see, where the refusal is a 400.
  expect((await send('u4', 'g8', 1, 'x')).status).toBe(404)
  expect((await send('u4', 'g2', 1, 'x')).status).toBe(400)
  expect((await send('u4', 'g1', 1, '')).status).toBe(400)
  // Badges can be read only for oneself, so the other tests ask for them as the user whom they
  // belong to.
  expect((await call('u4', 'GET', 'badge/v1/user/u1')).status).toBe(400)
})

test('who leaves a group hears about it, and nothing after that; for the others it stays where it was', async () => {
  const [leaver, other] = await Promise.all([listen('u5', 'g3'), listen('u3', 'g3')])
  // The date that decides where the group stands in the list of u3, who remains.
  const place = async () => (await call('u3', 'GET', 'badge/v1/user/u3')).body.badges.g3.lastModifiedDisplay
  const before = await place()
  const left = await call('u5', 'DELETE', 'group/v1/g3/member/u5')
  // Compared before anybody writes, so that only the leaving lies between the two readings.
  expect(await place()).toBe(before)
  expect(left.body).toEqual({ currentUserInGroup: false })
  expect(left.headers.get('X-AUTH-TOKEN')).toBeTruthy()
  // The one who stays hears the notice of the removal, then 'after', then 'later'. By the time the
  // third has arrived, the first message would have reached the leaver as well, so the list below
  // can be trusted to be complete.
  await send('u3', 'g3', 5, 'after')
  await until(() => other.heard.length === 2)
  await send('u3', 'g3', 6, 'later')
  await until(() => other.heard.length === 3)

  // The notice itself still reaches the one who leaves; the subscription ends after it, not
  // before.
  expect(leaver.heard.map(({ content }) => JSON.parse(content))).toEqual([
    { type: 'GROUP_MEMBER_REMOVED', value: { memberId: 'u5', lastModifiedBy: 'u5' } },
  ])
  expect((await call('u5', 'GET', 'group/v1/g3')).status).toBe(404)
})

test('who is blocked or falls out of a user group hears nothing more', async () => {
  const users = tenant().users
  // Picks enabled demo users from u16 on by a field that their user group depends on: 'u16'
  // without its letter is 16. The first three get one role each.
  const inHamburg = [...users.values()].filter(
    ({ id, custom2, enabled }) => Number(id.slice(1)) >= 16 && enabled && custom2 === '12',
  )
  const [blocked, moved, staying] = inHamburg.map(({ id }) => id)
  const [first, second, third] = await Promise.all([blocked, moved, staying].map((id) => listen(id!, 'g4')))
  // Both users are changed in the data directly, without a call that would announce it, so the
  // server has to notice by itself that they may no longer read. They stay changed for the tests
  // below.
  users.get(blocked!)!.enabled = false
  users.get(moved!)!.custom2 = '2'
  await send('u1', 'g4', 1, 'only for Hamburg')
  // The one who stays serves as the sign that the message has gone out; only then do the two empty
  // lists mean anything.
  await until(() => third!.heard.length === 1)
  expect([first!.heard, second!.heard]).toEqual([[], []])
  // Cut off, an app loads all that it has missed as soon as its user may read it again.
  await until(() => !first!.client.connected && !second!.client.connected)
})

const newMessages = async (userId: string, groupId: string) => {
  const { badges } = (await call(userId, 'GET', `badge/v1/user/${userId}`)).body
  // No badge for the group and no new messages in it both give an empty list.
  return (badges[groupId]?.messageNew as BadgeList | undefined)?.values.map(({ id }) => id) ?? []
}

test('badges count what others write, until they are reset', async () => {
  // The demo data may hold news already, so the expectation builds on what is there.
  const before = await newMessages('u5', 'g9')
  const { body: message } = await send('u2', 'g9', 1, 'news')
  const { body: taken } = await send('u2', 'g9', 2, 'taken back')
  await call('u2', 'DELETE', `message/v1/group/g9/user/u2/message/${taken.id}`)
  // The message that was taken back has left the badge, too, and the writer isn't told of her own.
  expect(await newMessages('u5', 'g9')).toEqual([...before, message.id])
  expect(await newMessages('u2', 'g9')).toEqual([])

  const { body: unseen } = await send('u2', 'g9', 3, 'written while the reader leaves')
  const reset = 'badge/v1/user/u5/group/g9/type/MESSAGE_NEW'
  // Clears up to the date of the first message only. The one written later stays, as it would if
  // it arrived while the reader is closing the chat.
  await call('u5', 'DELETE', `${reset}?until=${message.creationDate}`)
  expect(await newMessages('u5', 'g9')).toEqual([unseen.id])
  // Removed so that the first message is the newest entry of the history again, where it is
  // expected further down.
  await call('u2', 'DELETE', `message/v1/group/g9/user/u2/message/${unseen.id}`)
  // Without a date the whole badge is cleared.
  expect((await call('u5', 'DELETE', reset)).status).toBe(204)
  expect((await call('u5', 'DELETE', 'badge/v1/user/u5/group/g9/type/NONSENSE')).status).toBe(400)
  expect(await newMessages('u5', 'g9')).toEqual([])
  // A reset empties the badge but not the history, which keeps the entry and marks it as seen.
  const { badges } = (await call('u5', 'GET', 'badge/v1/user/u5/history')).body
  expect(badges[0]).toMatchObject({ topId: 'g9', id: message.id, originatorUserId: 'u2', seen: true })
})

test('the main demo user finds news of all kinds', async () => {
  const { badges } = (await call('u4', 'GET', 'badge/v1/user/u4/history')).body as {
    badges: { topType: string; seen: boolean; createdAt: string }[]
  }
  // The history runs from new to old, so the last 23 entries are the oldest. News that earlier
  // tests have caused stands before them and doesn't disturb the counts.
  const atStart = badges.slice(-23)
  expect(atStart.filter(({ seen }) => !seen)).toHaveLength(7)
  expect(new Set(atStart.map(({ topType }) => topType)).size).toBe(4)
  // toSorted leaves the received list alone; sorting in place would compare it with itself and
  // always succeed.
  expect(badges).toEqual(badges.toSorted((a, b) => b.createdAt.localeCompare(a.createdAt)))
})

// Without an id that it knows, 'new' gives the latest page; with one it gives what follows.
// 'surround' takes up to fetchSize lines on each side and the line itself, so 2 around m0 gives
// m0, m1 and m2. A deleted message still marks its place: 'old' from 'gone', dated 25, finds m0
// and m1.
test.each([
  ['new?fetchSize=3', ['m2', 'm3', 'm4']],
  ['new?fromMessageId=&fetchSize=2', ['m3', 'm4']],
  ['new?fromMessageId=temp_id_1&fetchSize=2', ['m3', 'm4']],
  ['new?fromMessageId=m0&fetchSize=3', ['m1', 'm2', 'm3']],
  ['new?fromMessageId=m4&fetchSize=3', []],
  ['old?fromMessageId=m3&fetchSize=2', ['m1', 'm2']],
  ['old?fromMessageId=m1&fetchSize=5', ['m0']],
  ['next?fromMessageId=m1&fetchSize=2', ['m2', 'm3']],
  ['surround?fromMessageId=m2&fetchSize=1', ['m1', 'm2', 'm3']],
  ['surround?fromMessageId=m0&fetchSize=2', ['m0', 'm1', 'm2']],
  ['old?fromMessageId=gone&fetchSize=2', ['m0', 'm1']],
])('page %s', async (page, expected) => {
  const line = (id: string, creationDate: number): ChatMessage => {
    return { id, creationDate, userId: 'u2', content: id, messageType: 'TEXT', systemMessage: false }
  }
  const lines = [line('m0', 10), line('m1', 20), line('gone', 25), line('m2', 30), line('m3', 40), line('m4', 50)]
  // Each row begins with the same lines, so what the row before has left in the group goes first.
  tenant().messages.delete('g5')
  addMessages(tenant(), 'g5', lines)
  // Deleted by a call instead of being left out above, so that the server still knows where it
  // stood.
  await call('u2', 'DELETE', 'message/v1/group/g5/user/u2/message/gone')
  const { body } = await call('u4', 'GET', `message/v1/group/g5/${page}`)
  expect(body.messages.map(({ id }: ChatMessage) => id)).toEqual(expected)
})

test('two people have one chat, which the other sees once it has a message; a hidden one comes back with the next', async () => {
  const start = (userIds: string[]) =>
    call('u3', 'POST', 'group/v1', { rapid: true, name: '', ownerRestriction: { userIds, userGroupIds: [] } })
  const listed = async (by = 'u3') => ((await call(by, 'GET', 'group/v1/')).body as Group[]).map(({ id }) => id)
  // The three are awaited one after the other. The second has to find the chat of the first; sent
  // at once, both could find none.
  const [first, second, three] = [await start(['u2']), await start(['u2']), await start(['u2', 'u5'])]
  expect(second.body.id).toBe(first.body.id)
  expect(three.body.id).not.toBe(first.body.id)
  expect(first.headers.get('X-AUTH-TOKEN')).toBeTruthy()
  // Eight others, u20 to u27, are refused.
  expect((await start(Array.from({ length: 8 }, (_, n) => `u${n + 20}`))).status).toBe(400)

  // A chat without a message is listed for the one who started it, while the other learns of it
  // with the first message.
  expect([await listed(), await listed('u2')].map((ids) => ids.includes(first.body.id))).toEqual([true, false])
  await send('u3', first.body.id, 0, 'hello')
  expect(await listed('u2')).toContain(first.body.id)

  const path = `group/v1/${first.body.id}`
  const roles = { readerRestriction: { userIds: ['u5'], userGroupIds: [] } }
  // Members, name, trash and invitations belong to groups and are refused in a chat of two. The
  // path stands beside the status in the comparison, so a failure tells which call it was.
  for (const [method, below, body] of [
    ['PUT', 'member/restriction', roles],
    ['DELETE', 'member/u2', undefined],
    ['PUT', 'change', { name: 'Three' }],
    ['PUT', 'trash', { trash: true }],
    ['GET', 'member/u2/invitation/code', undefined],
  ] as const)
    expect([below, (await call('u3', method, `${path}/${below}`, body)).status]).toEqual([below, 400])

  await call('u3', 'PUT', `${path}/hide`, { hide: true })
  expect(await listed()).not.toContain(first.body.id)
  // Written by the other person: news from outside ends the hiding, without u3 doing anything.
  await send('u2', first.body.id, 1, 'still there?')
  expect(await listed()).toContain(first.body.id)
})

// News other than a message that has to bring a hidden chat back. Each row gets the id of a chat
// that the test has just made.
test.each<[string, (groupId: string) => Promise<unknown>]>([
  [
    'an invitation',
    async (groupId) => {
      const event = { name: 'Talk', date: { date: { year: 2099, month: 0, day: 5 } }, options: {} }
      // An event is created first and published by a second call, which needs the id from the
      // first answer.
      const { body } = await call('u2', 'POST', `event/v1/group/${groupId}/final`, event)
      await call('u2', 'PUT', `event/v1/${body.id}/group/${groupId}/publication`, {})
    },
  ],
  ['its change into a group', (groupId) => call('u2', 'PUT', `group/v1/${groupId}/change`, { name: 'Three' })],
])('a hidden chat takes its notices along, and comes back with them by %s', async (_news, happen) => {
  // Together with u2 these are three people. A chat of two couldn't take the new name in the
  // second row.
  const ownerRestriction = { userIds: ['u3', 'u5'], userGroupIds: [] }
  const { id } = (await call('u2', 'POST', 'group/v1', { rapid: true, name: '', ownerRestriction })).body
  const shown = async () => ({
    chat: ((await call('u3', 'GET', 'group/v1/')).body as Group[]).some((group) => group.id === id),
    notices: (await call('u3', 'GET', 'badge/v1/user/u3/history')).body.badges.some(
      ({ topId }: { topId: string }) => topId === id,
    ),
  })
  // There has to be a notice before the hiding, or its absence afterwards would prove nothing.
  await send('u2', id, 1, 'hello')
  await call('u3', 'PUT', `group/v1/${id}/hide`, { hide: true })
  expect(await shown()).toEqual({ chat: false, notices: false })
  await happen(id)
  expect(await shown()).toEqual({ chat: true, notices: true })
})

test('the events of a hidden chat stay', async () => {
  // Hides the chat from the list of u4, yet its event has to stay in the calendar. The chat
  // remains hidden afterwards.
  await call('u4', 'PUT', 'group/v1/r1/hide', { hide: true })
  const { userEventResponse } = (await call('u4', 'GET', 'event/v1/user/u4')).body
  expect(userEventResponse.find(({ groupId }: { groupId: string }) => groupId === 'r1')).toMatchObject({
    name: 'Lunch',
  })
})

test('roles decide who changes members, and one owner always stays', async () => {
  const restriction = (...userIds: string[]) => ({ userIds, userGroupIds: [] })
  const change = (by: string, roles: object) => call(by, 'PUT', 'group/v1/g10/member/restriction', roles)
  // Leaves the owners out, so each call below adds just what it is about.
  const roles = { readerRestriction: restriction('u4', 'u27', 'u5'), authorRestriction: restriction() }
  // Refused in turn: a change by somebody who isn't an owner, an empty list of owners, a whole
  // user group brought in by u3, and the last owner leaving while others remain.
  expect((await change('u4', roles)).status).toBe(400)
  expect((await change('u3', { ...roles, ownerRestriction: restriction() })).status).toBe(400)
  expect((await change('u3', { ...roles, readerRestriction: { userIds: [], userGroupIds: ['ug1'] } })).status).toBe(400)
  expect((await call('u3', 'DELETE', 'group/v1/g10/member/u3')).status).toBe(400)

  const { body } = await change('u3', { ...roles, ownerRestriction: restriction('u3', 'u4') })
  // u4 was sent both as reader and as owner. The higher role wins, and u4 is gone from the
  // readers, so nobody is listed twice.
  expect(body).toMatchObject({ readerRestriction: restriction('u27', 'u5'), ownerRestriction: restriction('u3', 'u4') })
  const { badges } = (await call('u5', 'GET', 'badge/v1/user/u5')).body
  expect(badges.g10).toMatchObject({ groupSeen: false })
  // The dates sort as text, so the last one after sorting is the latest.
  const dates = Object.values<{ lastModifiedDisplay: string }>(badges).map((each) => each.lastModifiedDisplay)
  expect(badges.g10.lastModifiedDisplay).toBe(dates.sort().at(-1)) // it stands first, however old it is
  expect(badges.g10).not.toHaveProperty('memberNew') // whoever comes isn't told of having come
  const newMembers = async () =>
    (await call('u27', 'GET', 'badge/v1/user/u27')).body.badges.g10.memberNew.values.map(({ id }: { id: string }) => id)
  // u27 is told of u5, and no longer once u5 has been removed: news about somebody who has gone
  // goes with them.
  expect(await newMembers()).toEqual(['u5'])
  await call('u3', 'DELETE', 'group/v1/g10/member/u5')
  expect(await newMembers()).toEqual([])
  expect((await call('u4', 'PUT', 'group/v1/invitation/confirm/code', { userId: 'u4', code: 'GRP777' })).body).toEqual({
    groupId: 'g8',
  })
  expect((await call('u4', 'GET', 'group/v1/g8')).status).toBe(200)
  // The code worked before, but whoever has been put out by somebody else can't use it to come
  // back.
  await call('u1', 'DELETE', 'group/v1/g8/member/u4')
  const again = await call('u4', 'PUT', 'group/v1/invitation/confirm/code', { userId: 'u4', code: 'GRP777' })
  expect(again.status).toBe(404)
})

test.each([
  ['group', false, ['u9']],
  ['chat', true, []],
])(
  'who is new in a %s to its owner, and to nobody else, when an invited person has registered',
  async (_, rapid, expected) => {
    // u9 is invited in both rows. The group also has u5 as a reader, to show that a plain member
    // isn't told; in the chat u5 is no member and has no badge before or after.
    const ownerRestriction = { userIds: ['u9'], userGroupIds: [] }
    const readerRestriction = { userIds: rapid ? [] : ['u5'], userGroupIds: [] }
    const group = { name: 'Choir', rapid, ownerRestriction, readerRestriction }
    const { id } = (await call('u4', 'POST', 'group/v1', group)).body as Group
    const badgesOf = async (userId: string) => (await call(userId, 'GET', `badge/v1/user/${userId}`)).body.badges[id]
    const before = await badgesOf('u5')
    // The state is changed while the argument is evaluated, so the user is already confirmed when
    // the announcement runs.
    announceRegistered(tenant(), Object.assign(tenant().users.get('u9')!, { state: 'CONFIRMED' }))
    // No badge counts as an empty list, which is what the row with the chat expects.
    const news: BadgeList['values'] = (await badgesOf('u4'))?.memberNew?.values ?? []
    expect(news.map((entry) => entry.id)).toEqual(expected)
    expect(await badgesOf('u5')).toEqual(before)
  },
)

test('nobody who comes with a whole user group is told of as if alone', async () => {
  const readerRestriction = { userIds: [], userGroupIds: ['ug2', 'ug3'] }
  // Sends the stored group back with only its readers replaced, so that nothing else about it
  // changes.
  await call('u1', 'PUT', 'group/v1/admin/g4', { ...tenant().groups.get('g4'), readerRestriction })
  const { badges } = (await call('u4', 'GET', 'badge/v1/user/u4')).body
  expect(badges.g4.memberNew).toBeUndefined()
})

test('whoever leaves a group to a deactivated owner leaves it to a member, too', async () => {
  const restriction = (...userIds: string[]) => ({ userIds, userGroupIds: [] })
  const roles = { ownerRestriction: restriction('u30', 'u42'), readerRestriction: restriction('u8', 'u41') }
  const { id } = (await call('u30', 'POST', 'group/v1', { name: 'Choir', ...roles })).body as Group
  // The call sets the lock, so enabled: true deactivates the account and enabled: false, further
  // down, activates it again.
  await call('u1', 'PUT', 'user/v1/u42/lock', { enabled: true })
  await call('u30', 'DELETE', `group/v1/${id}/member/u30`)
  // u42 keeps the role but can't act on it, so a member is added. It is u41 and not u8, who stands
  // first but hasn't registered yet.
  expect(tenant().groups.get(id)).toMatchObject({
    ownerRestriction: restriction('u42', 'u41'),
    readerRestriction: restriction('u8'),
  })
})

test('an owner who steps down before the next one has registered stays, and nobody else gets the role', async () => {
  const restriction = (...userIds: string[]) => ({ userIds, userGroupIds: [] })
  const roles = { ownerRestriction: restriction('u30', 'u8'), readerRestriction: restriction('u41', 'u42') }
  const { id } = (await call('u30', 'POST', 'group/v1', { name: 'Choir', ...roles })).body as Group
  // Names only u8 as owner and moves u30 to the readers. As u8 hasn't registered, u30 is kept as
  // owner in the answer, and neither u41 nor u42 moves up.
  const wanted = { ownerRestriction: restriction('u8'), readerRestriction: restriction('u41', 'u42', 'u30') }
  const { body } = await call('u30', 'PUT', `group/v1/${id}/member/restriction`, wanted)
  expect((body as Group).ownerRestriction.userIds).toEqual(['u8', 'u30'])
})

test('a group outlives the account of its last owner, deactivated or deleted, and everybody can leave it', async () => {
  const restriction = (...userIds: string[]) => ({ userIds, userGroupIds: [] })
  const roles = { readerRestriction: restriction('u8', 'u31'), authorRestriction: restriction('u32') }
  const { id } = (await call('u30', 'POST', 'group/v1', { name: 'Choir', ...roles })).body as Group
  const group = () => tenant().groups.get(id)
  await call('u30', 'DELETE', 'user/v1/u30/profile')
  // The author comes before the readers, although u8 and u31 were named as well.
  expect(group()!.ownerRestriction.userIds).toEqual(['u32'])
  const { badges } = (await call('u32', 'GET', 'badge/v1/user/u32')).body
  expect(badges[id].memberAdminNew.values).toMatchObject([{ id: 'u32' }])
  expect(badges[id].memberAdminNew.values[0]).not.toHaveProperty('originatorUserId') // who has left appoints nobody
  await call('u1', 'PUT', 'user/v1/u32/lock', { enabled: true })
  // A deactivated owner keeps the role beside the successor, as the account may come back; a
  // deleted one is taken out, as the check after the next call shows.
  expect(group()!.ownerRestriction.userIds).toEqual(['u32', 'u31']) // u8 hasn't registered yet
  await call('u1', 'DELETE', 'user/v1/u32/profile')
  expect(group()!.ownerRestriction.userIds).toEqual(['u31'])

  // With u8 gone, u31 is the last person in the group. Then even the only owner may leave, and the
  // group is removed with them.
  await call('u31', 'DELETE', `group/v1/${id}/member/u8`)
  expect((await call('u31', 'DELETE', `group/v1/${id}/member/u31`)).status).toBe(200)
  expect(group()).toBeUndefined()
})

test.each([
  ['deleted', 'u34', 'DELETE', 'profile', ['u1']],
  ['deactivated', 'u35', 'PUT', 'lock', ['u35', 'u1']],
] as const)(
  'the group of somebody who is %s falls to the administrator who does it',
  async (_, owner, method, path, owners) => {
    const restriction = (...userIds: string[]) => ({ userIds, userGroupIds: [] })
    // u1 is a plain reader here and still goes before the author u38, because it is u1 who deletes
    // or deactivates the owner.
    const roles = { readerRestriction: restriction('u1', 'u36', 'u37'), authorRestriction: restriction('u38') }
    const { id } = (await call(owner, 'POST', 'group/v1', { name: 'Choir', ...roles })).body as Group
    await call('u1', method, `user/v1/${owner}/${path}`, { enabled: true })
    expect(tenant().groups.get(id)!.ownerRestriction.userIds).toEqual(owners)
    // Both a plain member and the new owner are told of the appointment.
    for (const member of ['u36', 'u1']) {
      const { badges } = (await call(member, 'GET', `badge/v1/user/${member}`)).body
      expect(badges[id].memberAdminNew.values).toMatchObject([{ id: 'u1' }])
    }
  },
)

test.each([
  ['leaves again when nothing was opened', false, ['u51']],
  ['stays after a look into the group', true, ['u51', 'u1']],
])('who has come in place of an owner who is back %s', async (_, isOpened, owners) => {
  // u1 isn't a member of this group and comes in only because the owner is deactivated.
  const readerRestriction = { userIds: ['u53', 'u54'], userGroupIds: [] }
  const { id } = (await call('u51', 'POST', 'group/v1', { name: 'Choir', readerRestriction })).body as Group
  const newMembers = async () => (await call('u53', 'GET', 'badge/v1/user/u53')).body.badges[id].memberNew.values
  await call('u1', 'PUT', 'user/v1/u51/lock', { enabled: true })
  expect(await newMembers()).toMatchObject([{ id: 'u1' }])
  // Resetting this badge is what counts as a look into the group. After it, u1 stays even when the
  // owner is back.
  if (isOpened) await call('u1', 'DELETE', `badge/v1/user/u1/group/${id}/type/MEMBER_NEW`)
  await call('u1', 'PUT', 'user/v1/u51/lock', { enabled: false })
  expect(tenant().groups.get(id)!.ownerRestriction.userIds).toEqual(owners)
  // One owner means that u1 has left and the news of the arrival has gone, too: 1 - 1 = 0. With
  // two owners one entry remains.
  expect(await newMembers()).toHaveLength(owners.length - 1)
})

test.each([
  [
    'registers',
    'INVITED',
    () => announceRegistered(tenant(), Object.assign(tenant().users.get('u43')!, { state: 'CONFIRMED' })),
  ],
  ['is activated again', 'CONFIRMED', () => call('u1', 'PUT', 'user/v1/u43/lock', { enabled: false })],
] as const)('a group with nobody left who can sign in belongs to the first member who %s', async (_, state, come) => {
  const readerRestriction = { userIds: ['u43'], userGroupIds: [] }
  const { id } = (await call('u44', 'POST', 'group/v1', { name: 'Choir', readerRestriction })).body as Group
  const owners = () => tenant().groups.get(id)!.ownerRestriction.userIds
  // Either way u43 can't sign in at first: as INVITED the account is enabled but not registered,
  // as CONFIRMED it is registered but deactivated.
  Object.assign(tenant().users.get('u43')!, { state, enabled: state === 'INVITED' })
  await call('u1', 'PUT', 'user/v1/u44/lock', { enabled: true })
  // Nobody can take over yet, so the deactivated owner stays the only one until u43 can sign in.
  expect(owners()).toEqual(['u44'])
  await come()
  expect(owners()).toEqual(['u44', 'u43'])
  const { badges } = (await call('u43', 'GET', 'badge/v1/user/u43')).body
  expect(badges[id].memberAdminNew.values).toMatchObject([{ id: 'u43' }])
  // Undone because the next row creates its group as u44 again.
  await call('u1', 'PUT', 'user/v1/u44/lock', { enabled: false })
})

test('pictures: drawn ones, uploads by their content, and a new date for the owner', async () => {
  // The token goes in the address here, not in a header, as an image element in a page can't send
  // headers of its own.
  const drawn = await fetch(
    `http://127.0.0.1:${server.port}/service/image/v1/user/u1/avatar?last_modified=1&X-TENANT-KEY=tellimora&X-AUTH-TOKEN=${tokenOf('u4')}`,
  )
  expect(drawn.headers.get('Content-Type')).toBe('image/png')
  expect(drawn.headers.get('Vary')).toContain('X-AUTH-TOKEN') // else the browser shows it after the sign-out
  const bytes = new Uint8Array(await drawn.arrayBuffer())
  const form = (content: BlobPart) => {
    const data = new FormData()
    // The name is percent-encoded and the type always claims PNG, whatever the content, so only
    // the bytes can tell a picture from something else.
    data.set('file', new File([content], 'me%20%C3%BC.png', { type: 'image/png' }))
    return data
  }
  const { lastModified } = tenant().users.get('u4')!
  // Markup that calls itself a PNG is refused by its content, even for one's own picture.
  expect((await call('u4', 'POST', 'image/v1/user/u4', form('<svg onload="x">'.repeat(9)))).status).toBe(400)
  // With this setting u2 may change the picture of u5, but neither u4 nor u2 that of u1. It stays
  // on for the tests below.
  tenant().properties.editUserProfileSuperiorEnabled = true
  const portraits = [
    ['u4', 'u1', 400],
    ['u2', 'u1', 400],
    ['u2', 'u5', 200],
  ] as const
  for (const [by, of, status] of portraits)
    expect((await call(by, 'POST', `image/v1/user/${of}`, form(bytes))).status).toBe(status)
  expect((await call('u4', 'POST', 'image/v1/user/u4', form(bytes))).status).toBe(200)
  expect(tenant().users.get('u4')!.lastModified > lastModified).toBe(true)
  expect((await call('u4', 'GET', 'image/v1/user/u15/avatar')).status).toBe(404)
  // Set in the data directly and put back two lines later, as u2 is still needed below.
  tenant().users.get('u2')!.state = 'DELETED'
  expect((await call('u4', 'GET', 'image/v1/user/u2/avatar')).status).toBe(404)
  tenant().users.get('u2')!.state = 'CONFIRMED'
})

test('others see a picture, alone and in the gallery, once its message is sent; it stands after those that were sent before', async () => {
  // A demo picture drawn at 120, which is the width expected for the upload at the end.
  const drawn = bytesOf(
    filesOfGroup(tenant(), 'g1').find(({ picture }) => picture)!,
    120,
  )
  // Uploads only and returns the id. No message names the picture yet, so it is still private to
  // the one who uploaded it.
  const attach = async (userId: string): Promise<string> => {
    const data = new FormData()
    data.set('file', new File([drawn], 'Quay.png', { type: 'image/png' }))
    const { body } = await call(userId, 'POST', `image/v1/group/g1/gallery/user/${userId}/multipart`, data)
    return body.imageMetadata[0].galleryId
  }
  const newerThan = async (galleryId: string) =>
    (await call('u2', 'GET', `image/v1/group/g1/gallery/metadata?galleryId=${galleryId}`)).body.imageMetadata
  const sendPicture = (userId: string, galleryId: string) =>
    call(userId, 'POST', 'message/v1/group/g1', { cmId: 31, content: '', imageEmbeddedGalleryIds: [galleryId] })
  // Uploaded in this order but sent the other way round, so the two orders can be told apart.
  const [early, late] = [await attach('u4'), await attach('u5')]
  expect(await newerThan('gp12')).toEqual([])
  const isSeenBy = async (userId: string) =>
    (await call(userId, 'GET', `image/v1/group/g1/gallery/${late}/small`)).status === 200
  expect([await isSeenBy('u5'), await isSeenBy('u2')]).toEqual([true, false])
  await sendPicture('u5', late)
  expect(await isSeenBy('u2')).toBe(true)
  expect(await newerThan('gp12')).toMatchObject([{ galleryId: late }])
  await sendPicture('u4', early)
  // The picture uploaded first now stands after the other, because its message was sent later.
  expect(await newerThan(late)).toMatchObject([{ galleryId: early, width: 120, userId: 'u4' }])
})

test('a voice message is stored once, with its file', async () => {
  // The number 9 in the path is the same for both uploads, as when an app repeats one whose answer
  // was lost.
  const upload = () => {
    const data = new FormData()
    data.set('file', new File(['sound'], 'voice.m4a', { type: 'audio/mp4' }))
    data.set('meta', JSON.stringify({ voice: true }))
    return call('u4', 'POST', 'message/v1/group/g6/user/u4/cm/9/document', data)
  }
  const { heard } = await listen('u3', 'g6')
  expect([(await upload()).status, (await upload()).status]).toEqual([200, 200])
  // A marker at the end: had the repetition been announced, it would have arrived before this
  // line.
  await send('u3', 'g6', 1, 'heard it')
  await until(() => heard.some(({ content }) => content === 'heard it'))
  // For arrays, toMatchObject also compares the length, so a second voice message would fail here.
  expect(heard).toMatchObject([{ messageType: 'VOICE', cmId: 9, userId: 'u4' }, { userId: 'u3' }])
})

test('open chats hear of a deletion, which leaves no line there, nor the words in an answer', async () => {
  const { heard } = await listen('u2', 'g9')
  const { body: quote } = await send('u4', 'g9', 11, 'taken back')
  // The answer carries the quoted message along, so its words exist in a second place that the
  // deletion has to reach.
  const { body: answer } = await call('u1', 'POST', 'message/v1/group/g9', { cmId: 12, content: 'Really?', quote })
  expect(answer.quote.content).toBe('taken back')
  await call('u4', 'DELETE', `message/v1/group/g9/user/u4/message/${quote.id}`)
  await until(() => heard.length === 3)
  const value = { messageId: quote.id, lastModifiedBy: 'u4' }
  // The notice goes out as a system message with JSON as its content, so open chats can remove the
  // line.
  expect([heard[2]!.systemMessage, JSON.parse(heard[2]!.content)]).toEqual([true, { type: 'MESSAGE_DELETED', value }])
  // The latest line is the answer and not the notice, so the notice is sent but not kept as a
  // message. The quote still names its writer, with empty content.
  const { messages } = (await call('u2', 'GET', 'message/v1/group/g9/new?fetchSize=1')).body
  expect(messages).toMatchObject([{ id: answer.id, quote: { id: quote.id, userId: 'u4', content: '' } }])
})

test('a deleted message takes its attachments along, but no file of somebody else that it names', async () => {
  // Reads the group's files anew at each call, leaving out those in the trash and those with an
  // owner.
  const kept = () => filesOfGroup(tenant(), 'g1').filter(({ markedAsTrash, owner }) => !markedAsTrash && !owner)
  const before = kept()
  const picture = before.find((file) => file.picture)!
  const writer = picture.uploadBy
  // Same uploader as the picture; the next one comes from somebody else. The message names all
  // three.
  const own = before.find((file) => !file.picture && file.uploadBy === writer)!
  const foreign = before.find((file) => !file.picture && file.uploadBy !== writer)!
  const { body: message } = await call(writer, 'POST', 'message/v1/group/g1', {
    cmId: 77,
    content: 'meant for another group',
    documentEmbeddedGalleryIds: [own.galleryId, foreign.galleryId],
    imageEmbeddedGalleryIds: [picture.galleryId],
  })
  // Deleted by u1 and not by the writer, so whose files go has to follow from the message and not
  // from who deletes it.
  await call('u1', 'DELETE', `message/v1/group/g1/user/u1/message/${message.id}`)
  // What was there before and is missing now, compared as sets because the order doesn't matter.
  expect(new Set(before.filter((file) => !kept().includes(file)))).toEqual(new Set([own, picture]))
})

test('the bot answers in its own chat, without the markup that it was sent', async () => {
  const { heard } = await listen('u4', 'r2')
  await send('u4', 'r2', 1, '<p>Hi <b>you</b> <img src=x onerror=alert(1)></p>')
  // The first entry is the user's own line, so the answer is the second. It is waited for longer,
  // as the bot writes after the call has returned. Of the markup only the words are left: 'Hi
  // you'.
  await expect
    .poll(() => heard.at(1), { timeout: 4000 })
    .toMatchObject({ userId: 'u15', content: '<p>Noted: Hi you</p>' })
})

test('thousands who join at once are one line in the chat', async () => {
  // The added users stay in the shared tenant, and a test placed after this one would meet them.
  addMoreUsers(tenant(), 2900)
  const userIds = [...tenant().users.keys()]
  const roles = { readerRestriction: { userIds, userGroupIds: [] } }
  const { body } = await call('u1', 'PUT', 'group/v1/g11/member/restriction', roles)
  expect((body as Group).readerRestriction.userIds.length).toBeGreaterThan(2900)
  // One line for the whole change, not one for each person who was added.
  expect(messagesOf(tenant(), 'g11').filter(({ content }) => content.includes('GROUP_INVITATION'))).toHaveLength(1)
})
