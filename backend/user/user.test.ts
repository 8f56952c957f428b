// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { User } from '@/user/data/User'
import type { UserImportData } from '@/user/data/UserImport'
import texts from '../../i18n/json/en.json'
import { calendarsOf } from '../calendar/calendarService'
import { formsOf } from '../form/forms'
import { newsOf } from '../notification/badges'
import { claimsIn, startTestServer } from '../testClient'
import { registrationOf } from './registrations'

let server: Awaited<ReturnType<typeof startTestServer>>
// Sets up a server of its own for the test that follows, whose tenant the tests change directly
// through server.tenant(). The spy keeps the log quiet, and one test below uses it as a hook.
beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  server = await startTestServer({ testSwitches: true })
})
afterEach(() => server.stop())

/**
 * Without a token the call goes out as somebody who isn't signed in, which the registration calls
 * rely on.
 */
const call = (method: string, path: string, body?: unknown, token?: string, headers = {}) =>
  server.ask(`/service/${path}`, { method, body, token, headers })
/**
 * Reads the newest message alone, so it has to be asked right after the step that sends the code,
 * before another message follows.
 */
const lastCode = async (): Promise<string> => (await server.ask('/test/outbox')).data.at(-1).code
/**
 * Keeps the order of the answer. Tests that don't care about the order sort the ids or look for
 * single ones.
 */
const idsIn = (answer: { data: { users: User[] } }) => answer.data.users.map((user) => user.id)

test('the directory is searched without regard to accents and case', async () => {
  const token = await server.signIn('tom')
  const search = (value: string, limit = 21) =>
    call('GET', `user/v1/search?value=${encodeURIComponent(value)}&limit=${limit}`, undefined, token)
  // Both pieces have to fit the same person, and they may be beginnings of words: "OZT" stands for
  // Öztürk and "jon" for Jonas.
  expect(idsIn(await search('OZT jon'))).toEqual(['u2'])
  expect(idsIn(await search('weiss'))).toEqual(['u5'])
  expect(idsIn(await search('moretti'))).toEqual([])
  const many = await search('b', 5)
  expect(many.data.users).toHaveLength(5)
  // The list is cut to 5, while fullCount goes on counting the hits that didn't fit.
  expect(many.data.fullCount).toBeGreaterThan(25)

  const advanced = (query: string) => call('GET', `user/v1/search/advanced?${query}&limit=3001`, undefined, token)
  expect((await advanced('')).data.fullCount).toBe(89)
  // These four closed accounts are among the 89 that were just counted. The next test relies on
  // the difference, when people without the directory find 85.
  expect(idsIn(await advanced('enabled=false')).sort()).toEqual(['u29', 'u55', 'u6', 'u83'])
  expect(idsIn(await advanced('role=ADMIN'))).toEqual(['u1'])
  // Two filters narrow together. "ztu" stands inside Öztürk, so this search also looks in the
  // middle of a name, and without regard to the umlauts.
  expect(idsIn(await advanced('lastname=ztu&custom2=2'))).toEqual(['u2'])
  // Builds the circle that the location field is filtered by. The JSON travels as base64url, which
  // needs no further escaping in a query.
  const around = (latitude: number) =>
    Buffer.from(JSON.stringify({ latitude, longitude: 13.405, distance: 30_000, type: 'DISTANCE' })).toString(
      'base64url',
    )
  const nearBerlin = (await advanced(`custom7=${around(52.52)}`)).data.users as User[]
  // Compares the set of sites, not the people: whoever is found near Berlin has the value 2 in
  // custom2.
  expect(new Set(nearBerlin.map((user) => user.custom2))).toEqual(new Set(['2']))
  // The same circle on the equator finds nobody, which shows that the filter isn't simply ignored.
  expect(idsIn(await advanced(`custom7=${around(0)}`))).toEqual([])
})

test('the directory is only for those to whom it is open; who picks people still finds those who can be picked', async () => {
  const tom = await server.signIn('tom')
  const { properties, groups } = server.tenant()
  const count = async (token = tom) => {
    // Both paths end so that "&limit=3001" can follow, and the limit lies far above the number of
    // people. The two listings have to agree at each step below.
    const answers = ['search?value=', 'search/advanced?'].map((path) =>
      call('GET', `user/v1/${path}&limit=3001`, undefined, token),
    )
    return (await Promise.all(answers)).map(({ data }) => data.fullCount)
  }
  // Closes the directory to everybody but administrators. What Tom finds from here on comes from
  // his being allowed to pick people somewhere.
  properties.showUserDirectoryProtection = ['ADMIN']
  expect(await count()).toEqual([85, 85]) // without those whose accounts are closed
  expect(await count(await server.signIn('mara'))).toEqual([89, 89])

  // Takes away the ways to pick people that lie in groups: creating them, chats, and the groups
  // that he already runs.
  Object.assign(properties, { createGroupProtection: ['ADMIN'], rapidGroupEnabled: false, groupEnabled: false })
  expect(await count()).toEqual([0, 0]) // what he owns there is out of use
  // Nothing was given to him anew: the roles that he has in groups count again as soon as groups
  // are in use.
  properties.groupEnabled = true
  expect(await count()).toEqual([85, 85])
  // Takes Tom out of the owners and authors of the groups, in place. Chats are passed over, since
  // they are switched off for the whole tenant by now.
  for (const { rapid, ownerRestriction, authorRestriction } of groups.values())
    for (const { userIds } of rapid ? [] : [ownerRestriction, authorRestriction])
      if (userIds.includes('u4')) userIds.splice(userIds.indexOf('u4'), 1)
  expect(await count()).toEqual([0, 0])
  // Owning a single calendar is reason enough to pick people, and it ends when calendars are
  // switched off two lines below.
  calendarsOf(server.tenant()).get('k1')!.ownerRestriction.userIds.push('u4')
  expect(await count()).toEqual([85, 85])
  properties.calendarEnabled = false
  expect(await count()).toEqual([0, 0])
  const inGroups = (userGroupIds: string[]) => call('PUT', 'user/v1/search', { userIds: [], userGroupIds }, tom)
  // The ids are dropped by the search, not refused, so the answer is an empty list.
  expect(idsIn(await inGroups(['ug1', 'ug4']))).toEqual([]) // the board, and everybody, who reads the same news
  const board = async () => (await call('GET', 'user/v1/usergroup', undefined, tom)).data[0]
  // The user group itself is still listed for him, but the people who were added to it are left
  // out.
  expect(await board()).toMatchObject({ id: 'ug1', additionalUserIds: [] })
  expect(idsIn(await inGroups(['ug2']))).toContain('u3') // they are in a group with him
  // Without fixed recipients the sender has to choose them. That lets Tom pick people again, and
  // with it see who is in the board.
  formsOf(server.tenant()).templates.get('t1')!.recipients = null
  expect(await count()).toEqual([85, 85]) // this form asks whom it is for
  expect((await board()).additionalUserIds).toContain('u1')
})

test('whoever never chose is listed as the organisation has it', async () => {
  const [tom, mara] = [await server.signIn('tom'), await server.signIn('mara')]
  const { properties, users, groups } = server.tenant()
  // Empties the groups first, so that nobody is listed here on account of a group shared with Tom.
  groups.clear()
  const listed = async () => idsIn(await call('GET', 'user/v1/search/advanced?limit=3001', undefined, tom))
  const save = (id: string, notSearchable: boolean) => call('PUT', `user/v1/${id}/profile`, { notSearchable }, mara)
  // While the organisation lists people by default, false is the same as having chosen nothing. It
  // must not be stored as a choice, which shows once the default is turned round below.
  await save('u2', false) // as the form sends it with any other change
  await save('u3', true)
  // One fewer than the 89 of the full directory, because u3 has chosen to be left out.
  expect((await listed()).length).toBe(88)
  expect(await listed()).not.toContain('u3')

  // Now people are hidden unless they chose otherwise. u2 is missing from the list although false
  // was saved for it, while Tom still finds himself.
  properties.userNotSearchable = true
  expect((await listed()).toSorted()).toEqual(['u1', 'u4']) // Mara's profile says that she is there for everybody
  // Against the new default false is a real choice, and u5 appears. The true that is saved for u2
  // is now what the default says anyway.
  await save('u5', false)
  await save('u2', true)
  expect((await listed()).toSorted()).toEqual(['u1', 'u4', 'u5'])
  properties.userNotSearchable = false
  // Back under the old default u2 is listed, so its true wasn't kept as a choice. Only u3, who
  // chose before the change, stays out.
  expect(await listed()).toHaveLength(88)
  expect(users.get('u3')!.notSearchable).toBe(true)
})

test('addresses and protected fields are seen and written only with the right to', async () => {
  const [tom, mara] = [await server.signIn('tom'), await server.signIn('mara')]
  const save = (id: string, body: object, token: string) => call('PUT', `user/v1/${id}/profile`, body, token)
  // Puts a private address into a custom field, to see that it is held back just like the address
  // for signing in.
  await save('u2', { custom5: 'jonas@home.example' }, mara)
  const seen = (await call('GET', 'user/v1/u2', undefined, tom)).data
  expect(seen).toMatchObject({ lastname: 'Öztürk', emailExists: true })
  // The chain is undefined only if none of the three holds a value, so one check covers them all.
  // emailExists still tells Tom that there is an address.
  expect(seen.username ?? seen.email ?? seen.custom5).toBeUndefined()
  expect((await call('GET', 'user/v1/u2', undefined, mara)).data).toMatchObject({
    custom5: 'jonas@home.example',
    role: 'SUPERIOR',
  })

  // Tom may not change the profile of somebody else, whatever the field.
  expect((await save('u3', { lastname: 'X' }, tom)).status).toBe(400)
  // An address that is taken gets the answer that a free one gets.
  for (const name of ['lea', 'nobody'])
    expect((await save('u4', { username: `${name}@demo.example` }, tom)).status).toBe(204)
  // Administrators do get to know that the address is taken, as they have to sort it out.
  expect((await save('u4', { username: 'lea@demo.example' }, mara)).status).toBe(409)
  // Only who has left frees the address or number for the next one.
  const emptyLogin = () => save('u3', { username: '', mobilePhoneNumber: '' }, mara)
  // Someone whose account is open can't be left without both address and number, since there would
  // be nothing to sign in with.
  expect((await emptyLogin()).status).toBe(400)
  // With the account closed the login may be emptied. In the second round the account is open
  // again and the login already empty, and saving the same emptiness is accepted.
  for (const enabled of [false, true]) {
    server.tenant().users.get('u3')!.enabled = enabled
    expect((await emptyLogin()).status).toBe(204)
  }
  // One call mixes fields that Tom may write with others that he may not. The alias is saved and
  // the rest is passed over, without an error for the whole.
  await save('u4', { custom3: '31', custom9: 'CC-1', custom8: '', alias: 'Tom' }, tom)
  const { data: me } = await call('GET', 'user/v1/u4', undefined, tom)
  expect(me).toMatchObject({ alias: 'Tom', superior: false, username: 'tom@demo.example' })
  expect(me.custom3 ?? me.custom8 ?? me.custom9).toBeUndefined()
  // The value 31 in custom3 makes a superior. Tom's own attempt above left superior false, while
  // the same value from Mara takes effect.
  await save('u4', { custom3: '31' }, mara)
  expect((await call('GET', 'user/v1/u4', undefined, tom)).data.superior).toBe(true)
})

test('what somebody signs in with and the own settings are no matter of others', async () => {
  const { users } = server.tenant()
  // Gives both people the same settings, so that differences in what is seen come from the viewer
  // and not from the data.
  for (const id of ['u3', 'u9']) Object.assign(users.get(id)!, { timezone: 'Asia/Tokyo', languageTranslation: 'fr' })
  const seen = async (viewer: string, id: string) => {
    const { data } = await call('GET', `user/v1/${id}`, undefined, await server.signIn(viewer))
    // Drops the fields that the viewer doesn't get, so the expectations list what is visible in a
    // fixed order.
    return [data.username, data.email, data.timezone, data.languageTranslation].filter(Boolean)
  }
  const [lea, eva] = ['lea@demo.example', 'eva@demo.example']
  expect(await seen('lea', 'u3')).toEqual([lea, lea, 'Asia/Tokyo', 'fr'])
  // An administrator gets address and email of Lea, but neither time zone nor translation: those
  // are settings of her own.
  expect(await seen('mara', 'u3')).toEqual([lea, lea])
  expect(await seen('jonas', 'u3')).toEqual([])
  expect(await seen('jonas', 'u9')).toEqual([eva, eva]) // for the sheet that he hands out
  // Jonas saw Eva's address because he may invite. When inviting is left to administrators, the
  // address goes as well.
  server.tenant().properties.inviteNotRegisteredUsersProtection = ['ADMIN']
  expect(await seen('jonas', 'u9')).toEqual([])
})

test('an address tells who has it to those who invite and would find the person, as long as they don’t try them all', async () => {
  const { properties, users } = server.tenant()
  const [tom, mara] = [await server.signIn('tom'), await server.signIn('mara')]
  const lookUp = (username: string, token = tom) =>
    call('GET', `user/v1/lookup?username=${username}@demo.example`, undefined, token)
  // Refused as long as Tom isn't allowed to invite, though the address belongs to somebody.
  expect((await lookUp('iris')).status).toBe(400)
  // An empty list of protections opens inviting to everybody.
  properties.inviteNotRegisteredUsersProtection = []
  expect((await lookUp('iris')).data).toMatchObject({ id: 'u10', lastname: 'Fontaine' })
  server.tenant().groups.clear()
  users.get('u10')!.notSearchable = true
  // Tom can't find Iris any more, so the answer says that the address is in use, but neither whose
  // it is nor her id.
  expect((await lookUp('iris')).data).toEqual({ id: 'unknown', state: 'CONFIRMED' })
  expect((await lookUp('iris', mara)).data.id).toBe('u10')
  const search = async () => (await call('GET', 'user/v1/search?value=fontaine', undefined, tom)).data.fullCount
  expect(await search()).toBe(0)
  // Having invited somebody makes the person findable, yet it doesn't outweigh the person's own
  // wish to be unlisted.
  users.get('u10')!.invitedBy = 'u4' // who goes on to choose the newcomer for a group
  expect(await search()).toBe(0) // the person has chosen not to be listed
  Object.assign(users.get('u10')!, { notSearchable: undefined })
  properties.userNotSearchable = true
  // With no choice of her own, and a default that hides people, it is the invitation by Tom that
  // makes Iris appear. Naming another inviter on the next line takes her away again.
  expect(await search()).toBe(1)
  users.get('u10')!.invitedBy = 'u1'
  expect(await search()).toBe(0)

  const statuses = new Set<number>()
  for (let tries = 0; tries < 400; tries++) statuses.add((await lookUp(`nobody${tries}`)).status)
  // A Set keeps the order in which values first came, so this also says that the lookups were
  // answered normally at first and were held back later.
  expect([...statuses]).toEqual([404, 429])
  const invitation = { email: 'iris@demo.example' }
  // Invitations count against the same limit. Otherwise they would go on telling which addresses
  // are taken after the lookup has stopped.
  expect((await call('POST', 'registration/v1/appinvitation', invitation, tom)).status).toBe(429)
  // The limit belongs to the caller: Mara can look up addresses while Tom has to wait.
  expect((await lookUp('iris', mara)).status).toBe(200)
})

test('what a field that is switched off holds is for administrators, but for what other fields show by', async () => {
  const { properties, users } = server.tenant()
  const fields = properties.tenantConfigProfileFieldResponseList!
  const near = JSON.stringify({ latitude: 53.55, longitude: 9.99, distance: 9000 })
  const ask = async (viewer: string) => {
    const token = await server.signIn(viewer)
    const { custom2, custom7 } = (await call('GET', 'user/v1/u3', undefined, token)).data
    const query = `custom7=${Buffer.from(near).toString('base64url')}&limit=99`
    const { fullCount } = (await call('GET', `user/v1/search/advanced?${query}`, undefined, token)).data
    // The last value tells whether the location filter had an effect. When it is ignored, the
    // search gives at least users.size - 1 people, and the comparison is false.
    return [custom2, Boolean(custom7), fullCount < users.size - 1]
  }
  expect(await ask('tom')).toEqual(['12', true, true])
  // Switches off the site and the location. The site has to stay readable because other fields
  // show by it, while nothing hangs on the location.
  for (const field of fields) if ([2, 7].includes(field.customFieldId)) field.enabled = false
  // Tom's filter by the location is ignored and not answered with hits, as the length of the list
  // would tell him where people are.
  expect(await ask('tom')).toEqual(['12', false, false])
  expect(await ask('mara')).toEqual(['12', true, true])
  const save = async (writer: string) =>
    call('PUT', 'user/v1/u4/profile', { custom2: '21' }, await server.signIn(writer))
  await save('tom') // he would get into the groups of another site
  // The call changed nothing for Tom, though it is his own profile. The same call by Mara goes
  // through below.
  expect(users.get('u4')!.custom2).toBe('12')
  await save('mara')
  expect(users.get('u4')!.custom2).toBe('21')
})

test('people don’t get their own protected values, but for those by which other fields show', async () => {
  const { properties, users } = server.tenant()
  const fields = properties.tenantConfigProfileFieldResponseList!
  const fieldOf = (id: number) => fields.find(({ customFieldId }) => customFieldId === id)!
  // Makes three fields readable for administrators alone, so that what still arrives must come
  // from the exception for dependent fields.
  for (const id of [2, 7, 9]) fieldOf(id).readProtection = ['ADMIN']
  // Field 7 shows by the value of field 9. As field 7 is itself hidden from them, this is no
  // reason to hand out field 9.
  fieldOf(7).visibility = { 9: ['not for them'] } // a field that they don't see either
  users.get('u4')!.custom9 = users.get('u9')!.custom9 = 'not for them'
  const { data: own } = await call('GET', 'user/v1/u4', undefined, await server.signIn('tom'))
  // The answer to a code carries a profile too, and to somebody who isn't signed in yet. It has to
  // keep to the same rules.
  const { data: invited } = await call('POST', 'registration/v1/confirmation/code', { code: 'ABC123' })
  expect([own.custom2, own.custom9, invited.lastname, invited.custom9]).toEqual(['12', undefined, 'Novak', undefined])
})

test('nobody learns from a call who holds a hidden value, or who is in a hidden user group', async () => {
  const tom = await server.signIn('tom')
  const { properties, users, groups } = server.tenant()
  const value = 'mara@home.example'
  // A unique field has to turn down a value that exists, which would be a way to ask whether
  // somebody has it.
  properties.tenantConfigProfileFieldResponseList!.find(({ customFieldId }) => customFieldId === 5)!.unique = true
  users.get('u1')!.custom5 = value
  const ask = async (path: string, body: object) => (await call('PUT', `user/v1/${path}`, body, tom)).status
  // One value that Mara has and one that nobody has. The test lies in both getting the same status
  // at each call.
  const guesses = [value, 'nobody@home.example']
  for (const guess of guesses) {
    expect(await ask('customfield/validate', { customFieldId: 5, value: guess })).toBe(404)
    expect(await ask('u4/profile', { custom5: guess })).toBe(204)
  }
  const nightShift = async () => idsIn(await call('PUT', 'user/v1/search', { userIds: [], userGroupIds: ['ug3'] }, tom))
  expect(await nightShift()).toEqual([])
  // Sharing a group with the night shift lets Tom see its members. Before this, the same call gave
  // an empty list.
  groups.get('g1')!.readerRestriction.userGroupIds.push('ug3')
  expect(await nightShift()).toContain('u14') // they share a group now
})

test('a blank that nobody sees makes no other value', async () => {
  const mara = await server.signIn('mara')
  const { properties, users } = server.tenant()
  properties.tenantConfigProfileFieldResponseList!.find(({ customFieldId }) => customFieldId === 8)!.unique = true
  const save = async (id: string, custom8: string) =>
    (await call('PUT', `user/v1/${id}/profile`, { custom8 }, mara)).status
  // The entries of an array are awaited one after the other, so u4 has the value before u5 asks
  // for it. The blank in front, the no-break space and the trailing blanks are cut off before
  // comparing, and the second save collides.
  expect([await save('u4', ' Desk 4\u00a0'), await save('u5', 'Desk 4  ')]).toEqual([204, 409])
  // The cut happens before storing as well, not just for the comparison.
  expect(users.get('u4')!.custom8).toBe('Desk 4')
})

test('superiors name superiors; only administrators change with what somebody signs in', async () => {
  const [tom, jonas] = [await server.signIn('tom'), await server.signIn('jonas')]
  const makeSuperior = async (id: string, token: string) =>
    (await call('PUT', `user/v1/${id}/role/superior`, { enabled: true }, token)).status
  // Tom is no superior and can't make himself one. Jonas is, but may not touch the role of u1, who
  // is an administrator. For u3 he succeeds.
  expect([await makeSuperior('u4', tom), await makeSuperior('u1', jonas), await makeSuperior('u3', jonas)]).toEqual([
    400, 400, 204,
  ])
  // Both fields come in one call: the phone in custom4 is saved, and the new address for signing
  // in is left out without an error.
  await call('PUT', 'user/v1/u4/profile', { username: 'other@demo.example', custom4: '+4940123' }, tom)
  expect(server.tenant().users.get('u4')).toMatchObject({ username: 'tom@demo.example', custom4: '+4940123' })
})

test('what is set for all groups overrules single ones, which can be set apart again', async () => {
  const token = await server.signIn('tom')
  const set = (path: string, enabled: boolean) => call('PUT', `user/v1/u4/notification/${path}`, { enabled }, token)
  const settingsFor = async (groupId: string) =>
    (await call('GET', `user/v1/u4/notification/group/${groupId}`, undefined, token)).data
  // Takes a chat, because chats follow rapidGroupPushEnabled and rapidGroupEmailEnabled and not
  // the switches for groups.
  const chat = [...server.tenant().groups.values()].find(({ rapid }) => rapid)!.id
  // The order matters here: the email of g1 is set apart after the switch for all, and push is
  // switched off for all after that.
  await set('email', true)
  await set('group/g1/email', false)
  await set('push', false)
  expect(await settingsFor('g1')).toEqual({ pushEnabled: false, emailEnabled: false })
  // The chat still has what everybody starts with, push on and email off, so switching push off
  // for groups didn't reach it.
  expect(await settingsFor(chat)).toEqual({ pushEnabled: true, emailEnabled: false })
  // The switch for all was already on. Setting it again still clears the exception that g1 had, so
  // its email is on afterwards.
  await set('email', true)
  await set('group/g1/push', true)
  expect(await settingsFor('g1')).toEqual({ pushEnabled: true, emailEnabled: true })
})

test('a value that makes superiors is given by superiors, also where the organisation has left it to all', async () => {
  const [tom, jonas] = [await server.signIn('tom'), await server.signIn('jonas')]
  const { properties, users } = server.tenant()
  const options = properties.tenantConfigProfileFieldResponseList![2]!.multiSelectAttributes!
  // Opens each option of custom3 to everybody. Value 31 must stay out of reach all the same,
  // because it brings the role of a superior.
  for (const option of options) option.writeProtection = []
  const choose = async (id: string, custom3: string, token: string) => {
    await call('PUT', `user/v1/${id}/profile`, { custom3 }, token)
    return [users.get(id)!.custom3, users.get(id)!.superior]
  }
  // Only the value that makes a superior is taken out of Tom's choice. The harmless 30 is stored.
  expect(await choose('u4', '30,31', tom)).toEqual(['30', false])
  properties.editUserProfileSuperiorEnabled = true
  expect(await choose('u4', '30,31', jonas)).toEqual(['30,31', true])
  // Tom now has 31, so he may send it along with other values without losing it. The choice is
  // stored in a fixed order, not in the one he sent.
  expect(await choose('u4', '32,31', tom)).toEqual(['31,32', true]) // who has it keeps it
})

test('of a deleted person nothing is left but the id', async () => {
  for (const name of ['tom', 'jonas', 'mara']) {
    const token = await server.signIn(name)
    // Asks in both ways, alone and in a list. flatMap brings the two answers into one array, so a
    // deleted person has to look the same in either.
    const answers = [
      await call('GET', 'user/v1/u7', undefined, token),
      await call('GET', 'user/v1?ids=u7', undefined, token),
    ]
    // toEqual allows no further field with a value, so a name left behind would fail here, also
    // for Mara as an administrator.
    expect(answers.flatMap(({ data }) => data)).toEqual(Array(2).fill({ id: 'u7', state: 'DELETED' }))
  }
})

test('a dynamic user group follows the profiles, and so do the rights that hang on it', async () => {
  const [tom, mara] = [await server.signIn('tom'), await server.signIn('mara')]
  const members = async () =>
    idsIn(await call('PUT', 'user/v1/search', { userIds: ['u7'], userGroupIds: ['ug2'] }, mara))
  expect(await members()).toContain('u4')
  expect(claimsIn(tom).permissions).toContain('M#g4')
  // Moves Tom from site 12 to site 2. The user group ug2 goes by the profile, so he drops out
  // without anybody editing the group.
  await call('PUT', 'user/v1/u4/profile', { custom2: '2' }, mara)
  expect(await members()).not.toContain('u4')
  const reach = async (asked: string) =>
    (await call('PUT', 'user/v1/search/visibility', { visibility: { custom2: ['2'] } }, asked)).data
  // The rule is matched against the profiles as they are now. The same question from Tom doesn't
  // give him the people.
  expect(await reach(mara)).toContain('u4')
  expect(await reach(tom)).not.toContain('u4')
  // The token with which Tom signed in still names the old right. Loading his own profile brings a
  // new one, whose permissions follow the changed group.
  const { token } = await call('GET', 'user/v1/u4', undefined, tom)
  expect(claimsIn(token).permissions).not.toContain('M#g4')
  expect((await call('GET', 'user/v1/usergroup', undefined, tom)).data).toHaveLength(2)
})

test('a deleted user group does not come back with its rights when it is created again', async () => {
  const mara = await server.signIn('mara')
  // Both user groups come with the same cmId, so an id that was derived from it would be the same
  // twice.
  const create = async () =>
    (await call('POST', 'user/v1/usergroup', { cmId: '7', additionalUserIds: ['u4'] }, mara)).data.id as string
  const first = await create()
  await call('DELETE', `user/v1/usergroup/${first}`, undefined, mara)
  // An id that came back would also bring back whatever still refers to the old group.
  expect(await create()).not.toBe(first)
})

test('who was in a group by a user group stays there when that is deleted', async () => {
  const mara = await server.signIn('mara')
  const { id } = (await call('POST', 'user/v1/usergroup', { additionalUserIds: ['u5'] }, mara)).data
  const none = { userIds: [], userGroupIds: [] }
  // u5 is an owner through the user group alone and isn't named directly, so deleting the group
  // would leave g8 without its owner.
  const roles = {
    readerRestriction: none,
    authorRestriction: none,
    ownerRestriction: { userIds: [], userGroupIds: [id] },
  }
  const group = Object.assign(server.tenant().groups.get('g8')!, roles)
  await call('DELETE', `user/v1/usergroup/${id}`, undefined, mara)
  // The member has moved into userIds, and the id of the deleted group is gone from userGroupIds.
  expect(group.ownerRestriction).toEqual({ userIds: ['u5'], userGroupIds: [] })
})

test('who comes into a group by the profile or a user group finds it marked as new, and on top', async () => {
  const mara = await server.signIn('mara')
  const { userGroups } = server.tenant()
  const began = new Date().toISOString()
  // Reads what the person's list of groups says about g4: whether it was seen, and the time by
  // which it is sorted.
  const topOf = (userId: string) => newsOf(server.tenant(), userId).top('group', 'g4')
  // u2 comes in through the changed profile, u11 through the edited user group. u4 belonged to g4
  // before and serves as the comparison.
  await call('PUT', 'user/v1/u2/profile', { custom2: '12' }, mara)
  await call('PUT', 'user/v1/usergroup/ug2', { ...userGroups.get('ug2'), additionalUserIds: ['u11'] }, mara)
  const tops = ['u2', 'u11', 'u4'].map(topOf)
  expect(tops.map(({ groupSeen }) => groupSeen)).toEqual([false, false, true])
  // ISO times of the same form can be compared as text. Only the two newcomers have a time from
  // after the test began.
  expect(tops.map(({ lastModifiedDisplay }) => lastModifiedDisplay >= began)).toEqual([true, true, false])
})

test('an import changes, creates and reports', async () => {
  const admin = await server.signIn('mara')
  // The position in this list becomes the fieldId that the cells refer to. CUSTOM_FIELD stands
  // there twice: first the number by which people are known, last the site.
  const definitions = ['CUSTOM_FIELD', 'ACTION', 'LASTNAME', 'LOGIN_EMAIL_ADDRESS', 'CUSTOM_FIELD'].map(
    (type, fieldId) => ({
      fieldId,
      fieldName: type,
      type,
      ...(fieldId === 0 ? { customFieldId: '1', refId: true } : {}),
      ...(fieldId === 4
        ? { customFieldId: '2', multiAttributeMappings: [{ original: 'HH', id: '12' }, { original: 'Mars' }] }
        : {}),
    }),
  )
  // One row for each way it can go: a known number with a new name, a newcomer, a newcomer at
  // Tom's address, somebody to be locked out, and an update for a number that nobody has.
  const rows = [
    ['P-1040', '', 'Neumann', '', 'HH; Mars'],
    ['P-9001', '', 'Fresh', 'fresh@demo.example', ''],
    ['P-9002', 'create', 'Double', 'tom@demo.example', ''],
    ['P-1041', 'Deactivate', '', '', ''],
    ['P-9003', 'update', 'Ghost', '', ''],
  ]
  // Leaves empty cells out of the record, while importRows below sends them as empty text. The
  // import has to cope with both.
  const records = rows.map((row) => ({
    data: row.flatMap((value, column) => (value ? [{ fieldId: `${column}`, value }] : [])),
  }))
  const { data: draft } = await call('POST', 'user/v1/import', { filename: 'a.csv', definitions, records }, admin)
  expect(draft).toMatchObject({ state: 'DRAFT', countTotal: 5 })

  const path = `user/v1/import/${draft.id}`
  // Replaces setTimeout alone, since the calls to the server need the rest of the clock to run as
  // usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  try {
    await call('PUT', `${path}/process`, { action: 'RUN_AND_INVITE' }, admin)
    // Has to be asked before the time is moved on: the import waits for a timer, and until then it
    // can be seen as running.
    expect((await call('GET', path, undefined, admin)).data.state).toBe('RUN_INVITATION')
    vi.advanceTimersByTime(5000)
  } finally {
    // Stands in finally so that a failed expectation doesn't leave the faked timers to the
    // following tests.
    vi.useRealTimers()
  }
  const load = async () => (await call('GET', path, undefined, admin)).data
  await expect.poll(load).toMatchObject({ state: 'DONE_RUN_WITH_INVITATION' })
  const done = await load()
  // The five rows add up: one updated, one invited, one deactivated and two errors. The newcomer
  // counts as invited because the action was RUN_AND_INVITE.
  expect(done).toMatchObject({
    countUpdated: 1,
    countInvited: 1,
    countDeactivated: 1,
    countError: 2,
  })
  expect(done.records.map((row: { state: string }) => row.state)).toEqual([
    'UPDATED',
    'INVITED',
    'ERROR',
    'DEACTIVATED',
    'ERROR',
  ])
  expect(await lastCode()).toBe(done.records[1].code)
  // "Mars" has no id in the mapping and is dropped, so HH gives 12. The alias shows that the first
  // name, for which the file has no column, was kept.
  expect((await call('GET', 'user/v1/u40', undefined, admin)).data).toMatchObject({
    lastname: 'Neumann',
    alias: expect.stringMatching(/^Neumann, \S/),
    custom2: '12',
  })
  // A finished import can no longer be cancelled.
  expect((await call('PUT', `${path}/process`, { action: 'CANCEL' }, admin)).status).toBe(409)
})

/** Lets an administrator import the rows of a file, and gives what came of each. */
async function importRows(definitions: object[], rows: string[][], action = 'RUN') {
  const admin = await server.signIn('mara')
  // Turns the place of a cell into its fieldId, so rows have to follow the order of the
  // definitions. A row may be shorter than these, and the cells at its end are then missing.
  const records = rows.map((row) => ({ data: row.map((value, column) => ({ fieldId: `${column}`, value })) }))
  const { data: draft } = await call('POST', 'user/v1/import', { filename: 'a.csv', definitions, records }, admin)
  return (await runImport(draft.id, action, admin)).records.map((row) => row.state)
}

/**
 * Starts an import that was saved and waits for its end. The clock is faked just around the start,
 * so the first timer can be skipped, and polling then runs in real time.
 */
async function runImport(id: string, action: string, admin: string): Promise<UserImportData> {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  await call('PUT', `user/v1/import/${id}/process`, { action }, admin)
  vi.advanceTimersByTime(5000)
  vi.useRealTimers()
  const load = async () => (await call('GET', `user/v1/import/${id}`, undefined, admin)).data
  await expect.poll(load).toMatchObject({ state: expect.stringMatching(/^DONE/) }) // it works in slices
  const table: UserImportData = await load()
  const reasons = table.records.flatMap(({ errors = [] }) => errors.map(({ value }) => `users.import_error.${value}`))
  // Each reason in the report needs a text under its own key. This check runs with each import
  // that goes through here, so a new reason without a text fails soon.
  expect(Object.keys(texts)).toEqual(expect.arrayContaining(reasons)) // the report words them in its reader's language
  return table
}

test('an import takes the role of a superior with the function that has brought it', async () => {
  const jonas = () => server.tenant().users.get('u2')!
  expect(jonas().superior).toBe(true)
  const definitions = [
    { fieldId: 0, type: 'CUSTOM_FIELD', customFieldId: '1', refId: true },
    { fieldId: 1, type: 'LASTNAME' },
    { fieldId: 2, type: 'CUSTOM_FIELD', customFieldId: '3', multiAttributeMappings: [{ original: 'Staff', id: '30' }] },
  ]
  // The row repeats number and surname as they are, and the mapping turns "Staff" into 30. The
  // only thing that changes is the function.
  await importRows(definitions, [[jonas().custom1!, jonas().lastname!, 'Staff']])
  expect([jonas().custom3, jonas().superior]).toEqual(['30', false])
})

test('an import never mixes people up, and no row of it stops the others', async () => {
  const users = server.tenant().users
  // Without an address the phone is Tom's sole login, which a careless row could overwrite or
  // empty.
  Object.assign(users.get('u4')!, { username: undefined, mobilePhoneNumber: '+491701' }) // signs in by phone alone
  const types = ['CUSTOM_FIELD', 'ACTION', 'LASTNAME', 'LOGIN_EMAIL_ADDRESS', 'LOGIN_MOBILE_PHONE_NUMBER', 'ID']
  // The position becomes the fieldId, and !fieldId marks just the first column as the one by which
  // people are known.
  const definitions = types.map((type, fieldId) => ({ fieldId, type, customFieldId: '1', refId: !fieldId }))
  const fieldOf = (fieldId: number, customFieldId: string) => ({
    fieldId,
    type: 'CUSTOM_FIELD',
    customFieldId,
    refId: false,
  })
  definitions.push(fieldOf(6, '4'), fieldOf(7, '6'))
  // Mixes good rows with faulty ones, so that an error early in the file would show if it stopped
  // those behind it. "4,91714E+11" is a phone number as a spreadsheet shortens it, with its last
  // digits lost.
  const rows = [
    ['', '', 'First', 'family@partner.example'],
    ['', '', 'Second', 'family@partner.example'],
    ['P-9100', '', 'Stranger', 'jonas@demo.example'],
    ['', '', 'Without', 'n/a'],
    ['', '', 'Keller', '', 'none', 'u4'],
    ['', 'delete', '', 'mara@demo.example'],
    ['', '', 'Last', 'last@partner.example', '0171 3920091', '', '0421 / 12 34-56', 'www.last.example'],
    ['', '', 'Same', '', '491713920091'],
    ['P-1005', '', 'Weiß', '', '4,91714E+11'],
    ['', '', 'Typo', 'typo@partner,example'],
    ['P-1003', 'deactivate', 'Brandt', '', '4,91714E+11'],
    ['', '', 'Abroad', 'abroad@partner.example', '436641234569'],
    ['', '', 'Home', 'home@partner.example', '17623920092', '', '4711'], // with a plus it would be a number in America
    ['', '', 'Long', `${'a'.repeat(60)}@partner.example`],
    ['', '', 'Landline', '', '(0421) 12 34-56'],
    ['', '', 'Office', 'office@partner.example', '+49 421 12 34-0'],
    ['', '', 'Colleague', 'colleague@partner.example', '+49 421 12 34-0'],
    ['', '', 'Slip', '', '0171 39'],
  ]
  const states = await importRows(definitions, rows)
  // "First" gets the shared address and "Second" fails on it. "Same" fails because 491713920091
  // and 0171 3920091 are one number, which "Last" already has.
  expect(states.slice(0, 8)).toEqual(['CREATED', 'ERROR', 'ERROR', 'ERROR', 'ERROR', 'ERROR', 'CREATED', 'ERROR'])
  // The shortened number is an error for P-1005, but not for P-1003, who is only locked out: that
  // needs no phone.
  expect(states.slice(8)).toEqual([
    'ERROR',
    'ERROR',
    'DEACTIVATED',
    'CREATED',
    'CREATED',
    'ERROR',
    'CREATED',
    'CREATED',
    'CREATED',
    'ERROR',
  ])
  // The shortened number wasn't stored in place of the good one.
  expect(users.get('u5')!.mobilePhoneNumber).toBe('+491713920001')
  const named = (address: string) => [...users.values()].find(({ username }) => username === address)!
  expect(named('family@partner.example').lastname).toBe('First')
  expect(named('last@partner.example')).toMatchObject({
    mobilePhoneNumber: '+491713920091', // as the sign-in sends it
    custom4: '+49421123456', // as the search looks for it
    custom6: 'https://www.last.example',
  })
  expect(named('abroad@partner.example').mobilePhoneNumber).toBe('+436641234569')
  // 17623920092 has neither 0 nor plus and is read as a German mobile number, while the short 4711
  // stays as it was written.
  expect(named('home@partner.example')).toMatchObject({ mobilePhoneNumber: '+4917623920092', custom4: '4711' })
  expect(users.get('u2')).toMatchObject({ lastname: 'Öztürk', custom1: 'P-1002' })
})

/**
 * The columns that most imports below share: number, first name, surname, address, phone. Rows are
 * written in this order, and the first column is the one by which people are known.
 */
const personColumns = ['CUSTOM_FIELD', 'FIRSTNAME', 'LASTNAME', 'LOGIN_EMAIL_ADDRESS', 'LOGIN_MOBILE_PHONE_NUMBER'].map(
  (type, fieldId) => ({ fieldId, type, customFieldId: '1', refId: !fieldId }),
)

// A case holds its name, the row, the state to expect and, if needed, the number that Tom has
// before the import. Without that last entry he has P-1004, by the default in the parameters.
test.each([
  ['the next one with a number', ['P-1004', 'Carl', 'von Frisch', 'carl@partner.example'], 'ERROR'],
  ['the next one with a phone', ['', 'Carl', 'von Frisch', 'carl@partner.example', '0171 3920077'], 'ERROR'],
  ['the next Tom with a phone', ['', 'Tom', 'von Frisch', 'frisch@partner.example', '0171 3920077'], 'ERROR'],
  [
    'a child with the address and phone of a parent',
    ['', 'Carl', 'von Keller', 'tom@demo.example', '0171 3920077'],
    'ERROR',
  ],
  ['a child whose parent has no number', ['P-9', 'Carl', 'von Keller', 'tom@demo.example'], 'ERROR', ''],
  [
    'somebody who has married and goes by a short name',
    ['', 'Thomas Tommy', 'von Frisch', 'tom@demo.example'],
    'UPDATED',
  ],
  ['somebody who has married and moved', ['P-1004', 'Tom', 'von Frisch', 'tom@partner.example'], 'UPDATED'],
  ['somebody with a new name at the same address', ['P-1004', 'Carl', 'von Frisch', 'TOM@demo.example'], 'UPDATED'],
  ['nobody who comes with an address from elsewhere', ['P-1004', 'Tom', 'von Frisch', 'tom@else.example'], 'ERROR'],
  ['somebody whose number has lost its zeros', ['4711', 'Tom', 'von Keller'], 'SKIPPED', '004711'],
  ['somebody whose number was kept as a spreadsheet shows it', ['4711', 'Tom', 'von Keller'], 'UPDATED', '4,711'],
  ['somebody whose number has them again', ['004711', 'Tom', 'von Keller'], 'UPDATED', '4711'],
  [
    'a colleague at one address whose number has no zeros',
    ['4711', 'Carl', 'Frisch', 'tom@demo.example'],
    'ERROR',
    '004711',
  ],
])('an import takes %s for who they are', async (_case, row, state, custom1 = 'P-1004') => {
  const tom = server.tenant().users.get('u4')!
  // Gives Tom a surname and phone of his own for this test, so the rows can agree with him in some
  // points and differ in others.
  Object.assign(tom, { lastname: 'von Keller', mobilePhoneNumber: '+491713920077', custom1 })
  expect(await importRows(personColumns, [row])).toEqual([state])
  // After an error Tom must still have his old name. In the other cases he has the name of the
  // row, which for SKIPPED is the one he had.
  const [, firstname, lastname] = state === 'ERROR' ? ['', 'Tom', 'von Keller'] : row
  expect(tom).toMatchObject({ firstname, lastname })
})

test('an import gives nobody the number of a stranger in Germany', async () => {
  const { users, properties } = server.tenant()
  async function importPhones(...phones: string[]) {
    // Makes an address out of the digits of the phone, so a person can be found again without
    // relying on the phone that was stored.
    const address = (phone: string) => `${phone.replace(/\D/g, '')}@partner.example`
    const states = await importRows(
      personColumns,
      phones.map((phone) => ['', 'Ada', `Number ${phone}`, address(phone), phone]),
    )
    const found = [...users.values()]
    // Gives the stored number, or else the state of the row. "CREATED" in the results therefore
    // means that the person was let in but the phone was left out.
    return phones.map(
      (phone, row) => found.find(({ username }) => username === address(phone))?.mobilePhoneNumber ?? states[row],
    )
  }
  const phones = ['0532 123 45 67', '5321234567', '+90 532 123 45 68', '0664 1234570', '1723920093.0']
  // Numbers that don't clearly belong to Germany aren't given a German prefix. With a plus the
  // number is taken as it is, and the ".0" that a spreadsheet adds is cut off.
  expect(await importPhones(...phones)).toEqual(['CREATED', 'CREATED', '+905321234568', 'CREATED', '+491723920093'])
  expect(await importPhones('+48 (0) 503 111 222')).toEqual(['+48503111222']) // Poland has no nought to leave out
  properties.supportPhone = '+43 1 5550100'
  // The Austrian support number makes 0664 an Austrian number. 0171 is still read as German, so
  // the country of the organisation doesn't overrule everything.
  expect(await importPhones('0664 1234570', '0171 3920093')).toEqual(['+436641234570', '+491713920093'])
  properties.supportPhone = ''
  // Without a support number the time zones of the people tell the country, so all of them are
  // changed.
  for (const user of users.values()) user.timezone = 'Europe/London'
  expect(await importPhones('07911 123456')).toEqual(['+447911123456'])
  for (const user of users.values()) user.timezone = 'Asia/Kolkata' // Firefox's name for what is "Asia/Calcutta" elsewhere
  expect(await importPhones('098765 43210')).toEqual(['+919876543210'])
})

const anna = ['', 'Anna', 'Frisch']
/**
 * Variants of one name: with an address, with a phone, and with a personnel number. The tests
 * below combine them, because a name alone doesn't tell two people apart.
 */
const withMail = [...anna, 'anna@partner.example', '']
const withPhone = [...anna, '', '+491713920081']
const phoneUpdate = [...withPhone, 'update']
const withNumber = ['P-9', ...anna.slice(1)]
// A case holds its name, the rows of an earlier import, the rows of the next one and the state to
// expect for each of those. Where it can't be told whether a row means the person who is there or
// a newcomer, ERROR is the right answer.
test.each([
  ['two in the first file', [], [anna, anna], ['CREATED', 'ERROR']],
  ['one of two for the one who is there', [anna], [anna, withNumber], ['ERROR', 'ERROR']],
  ['who is there, and stands twice in the file', [anna], [anna, anna], ['SKIPPED', 'ERROR']],
  ['who has a phone by now, in a list of classes', [withPhone], [anna], ['SKIPPED']],
  ['a newcomer before who has an address', [withMail], [anna, withMail], ['ERROR', 'SKIPPED']],
  [
    'who is in a list of newcomers',
    [withMail],
    [anna, ['', 'Ute', 'Haas'], ['', 'Jan', 'Haas']],
    ['ERROR', 'CREATED', 'CREATED'],
  ],
  ['the same file again', [anna], [anna], ['SKIPPED']],
  ['who is written in another way', [anna], [['', '', 'FRISCH, ANNA']], ['SKIPPED']],
  ['who may be a newcomer', [anna], [withMail], ['ERROR']],
  ['a newcomer before the one who is there', [anna], [withMail, anna], ['INVITED', 'SKIPPED']],
  ['a newcomer after the one who is there', [anna], [anna, withMail], ['SKIPPED', 'INVITED']],
  ['who may have the number', [withNumber], [withPhone], ['ERROR']],
  ['who may get the number', [withPhone], [withNumber], ['ERROR']],
  ['who may have another address by now', [withPhone], [withMail], ['ERROR']],
  ['who may have another number by now', [withNumber], [['P-10', ...anna.slice(1)]], ['ERROR']],
  ['two with addresses of their own', [withPhone], [withPhone, withMail], ['SKIPPED', 'INVITED']],
  ['the first phone of the one who is there', [anna], [phoneUpdate], ['UPDATED']],
  ['the one who is there, and another', [anna], [[...withMail, 'CREATE'], phoneUpdate], ['INVITED', 'UPDATED']],
  ['two who can’t both be there', [anna], [[...withMail, 'UPDATE'], phoneUpdate], ['ERROR', 'ERROR']],
  ['one of two who are there', [anna, withNumber], [phoneUpdate], ['ERROR']],
])('an import gives nobody the account of a namesake: %s', async (_case, earlier, rows, states) => {
  const columns = [...personColumns, { fieldId: 5, type: 'ACTION' }]
  await importRows(columns, earlier)
  const users = () => [...server.tenant().users.values()].filter(({ lastname }) => lastname === 'Frisch')
  // The import may change the user objects in place, so the comparison needs a deep copy from
  // before it.
  const before = structuredClone(users())
  expect(await importRows(columns, rows, 'RUN_AND_INVITE')).toEqual(states)
  // In the cases with an update, Anna had no phone before. She has to end up with her own number
  // and an invitation.
  const withOwnPhone = [expect.objectContaining({ mobilePhoneNumber: '+491713920081', invitationSent: true })]
  // Looks at those who were there before and leaves out newcomers, who stand behind them. Unless a
  // row was meant to update somebody, nothing at all about them may have changed.
  expect(users().slice(0, before.length)).toEqual(states.includes('UPDATED') ? withOwnPhone : before)
})

test.each([
  ['', 'ERROR'],
  ['P-9', 'SKIPPED'],
])('who came in by a code on paper is known again, and keeps the own address: “%s”', async (number, state) => {
  const row = [number, ...anna.slice(1)]
  // Brings Anna in by her name alone. The import that follows may add her number, so the two cases
  // differ in what later lists can know her by.
  await importRows(personColumns, [anna])
  await importRows(personColumns, [row])
  const { id } = [...server.tenant().users.values()].find(({ lastname }) => lastname === 'Frisch')!
  // The same call takes the code from the paper and later the one that was sent to the address.
  const enter = (code: string) => call('POST', 'registration/v1/confirmation/code', { code })
  // The steps build on each other: the code gives the registration id, the address is sent with
  // that id, the code from the message confirms it, and the password completes the registration.
  const { id: registrationId } = (await enter(registrationOf(server.tenant(), id)!.code)).data
  await call('POST', 'registration/v1', { username: 'anna@home.example', registrationId, language: 'de' })
  await enter(await lastCode())
  await call('POST', `registration/v1/confirmation/${registrationId}/password`, { password: 'Quay-7-lantern' })
  expect(await importRows(personColumns, [row])).toEqual(['SKIPPED'])
  // The list has another address than the one she registered with. With the number it is clear who
  // is meant, and the row is skipped. By the name alone it could be a namesake.
  expect(await importRows(personColumns, [[...row, 'anna@partner.example']])).toEqual([state])
  const mother = server.tenant().users.get(id)!
  expect(mother.username).toBe('anna@home.example')
  mother.firstname = 'Petra' // the code was for her child, whom lists go on naming
  // The row still says Anna, while the account now says Petra. It is known by what earlier lists
  // called the person, and the name that was put in stays.
  expect(await importRows(personColumns, [row])).toEqual(['SKIPPED'])
  expect(mother.firstname).toBe('Petra')
  mother.enabled = false
  expect(await importRows(personColumns, [anna])).toEqual(['ERROR']) // it may be a newcomer
})

test('an import gives nobody the account of a namesake who has another name by now, and is in the list, too', async () => {
  await importRows(personColumns, [anna])
  const married = [...server.tenant().users.values()].find(({ lastname }) => lastname === 'Frisch')!
  married.lastname = 'Neumann'
  // Both rows could mean the one person who is there. The row with her present name gets her, so
  // Anna Frisch has to be somebody new.
  expect(await importRows(personColumns, [anna, ['', 'Anna', 'Neumann']])).toEqual(['CREATED', 'SKIPPED'])
  expect(await importRows(personColumns, [anna])).toEqual(['SKIPPED']) // by now she is there herself
  expect(married.lastname).toBe('Neumann')
})

test('people keep the name that they have put in, but not a mistake of an earlier list', async () => {
  // The whole name stands in the surname column without a comma, so the import can't tell which
  // part is the first name.
  await importRows(personColumns, [['', '', 'Haas Ben']])
  const ben = [...server.tenant().users.values()].find(({ lastname }) => lastname === 'Haas Ben')!
  // Ben registers and gives a name that has little in common with the one in the list.
  Object.assign(ben, { firstname: 'Ute', lastname: 'Haas', state: 'CONFIRMED' })
  expect(await importRows(personColumns, [['', '', 'Haas Ben']])).toEqual(['SKIPPED'])

  const row = (lastname: string) => ['', 'Carl', lastname, 'carl@partner.example']
  await importRows(personColumns, [row('Frisch')])
  // The address stays the same, so each row means Carl. As long as the name came from a list, the
  // next list may correct it, also back to an earlier one.
  for (const lastname of ['Frosch', 'Frisch', 'Yilmaz'])
    expect(await importRows(personColumns, [row(lastname)])).toEqual(['UPDATED'])

  const carl = [...server.tenant().users.values()].find(({ lastname }) => lastname === 'Yilmaz')!
  carl.lastname = 'Yılmaz'
  // The list still says what it said last time, so it brings no news, and the letter that was
  // corrected by hand stays.
  expect(await importRows(personColumns, [row('Yilmaz')])).toEqual(['SKIPPED'])
  expect(carl.lastname).toBe('Yılmaz')
  // Now the list itself has another spelling than before, and that counts as a change although
  // only an accent differs.
  expect(await importRows(personColumns, [row('Yílmaz')])).toEqual(['UPDATED'])
})

test('people keep the language in which they use the app, unless a row asks for another', async () => {
  const columns = [...personColumns, { fieldId: 5, type: 'ACTION' }, { fieldId: 6, type: 'LANGUAGE' }]
  // Puts the action and the language behind the address and an empty phone, to fit the longer list
  // of columns.
  const row = (action: string) => [[...withMail, action, 'it']]
  await importRows(columns, row(''))
  const user = [...server.tenant().users.values()].find(({ lastname }) => lastname === 'Frisch')!
  expect(user.language).toBe('it')
  // Once confirmed, the person uses the app in German, while the list goes on saying Italian.
  Object.assign(user, { state: 'CONFIRMED', language: 'de' })
  expect(await importRows(columns, row(''))).toEqual(['SKIPPED'])
  expect(user.language).toBe('de')
  // The word in the action column is what makes the difference: the same row without it was
  // skipped.
  expect(await importRows(columns, row('UPDATE'))).toEqual(['UPDATED'])
  expect(user.language).toBe('it')
})

test('landlines in Italy get back the 0 that a spreadsheet has dropped', async () => {
  const { users, properties } = server.tenant()
  properties.supportPhone = '+39 0471 700000'
  const office = { fieldId: 5, type: 'CUSTOM_FIELD', customFieldId: '4', refId: false }
  // The first has lost its 0 and the second still has it. The third is a mobile number, which has
  // none in Italy, so none may be added.
  const phones = ['471700003', '0471 700004', '3355551234', '201', '0499154577123'] // the last one is no German number
  const rows = phones.map((phone, row) => ['', 'Ada', `Office ${row}`, '', '', phone])
  await importRows([...personColumns, office], rows)
  // Gives the numbers of the people imported here, in their order. flatMap turns everybody else
  // into nothing.
  const stored = [...users.values()].flatMap(({ firstname, custom4 }) => (firstname === 'Ada' ? custom4 : []))
  // The two landlines are stored alike, with the 0 behind the prefix. The short extension and the
  // last number stay as they were written.
  expect(stored).toEqual(['+390471700003', '+390471700004', '+393355551234', ...phones.slice(3)])
})

test('two imports of one list at the same time bring nobody twice', async () => {
  const rows = Array.from({ length: 500 }, (_, row) => ['', 'Eva', `Frisch ${row}`]) // more than one slice
  const admin = await server.signIn('mara')
  const records = rows.map((row) => ({ data: row.map((value, column) => ({ fieldId: `${column}`, value })) }))
  const save = () => call('POST', 'user/v1/import', { filename: 'a.csv', definitions: personColumns, records }, admin)
  // Both drafts are saved before either of them runs, so neither knows of the people that the
  // other one will create.
  const ids = [(await save()).data.id, (await save()).data.id]
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  // Both are started while the clock stands still, and then moved on together, so that their
  // slices can fall between each other.
  for (const id of ids) await call('PUT', `user/v1/import/${id}/process`, { action: 'RUN' }, admin)
  vi.advanceTimersByTime(5000)
  const counts = async () => (await call('GET', 'user/v1/import', undefined, admin)).data.slice(-2)
  const state = 'DONE_RUN_WITHOUT_INVITATION'
  // vi.waitFor moves faked timers on while it waits, so the real ones may come back only after it.
  // Polling as in runImport wouldn't advance the slices here.
  await vi.waitFor(async () => expect(await counts()).toMatchObject([{ state }, { state }]), 20_000) // its clock goes on
  vi.useRealTimers()
  // One import creates the 500, and the other finds them there, whichever slices took turns.
  expect(await counts()).toMatchObject([{ countCreated: 500 }, { countCreated: 0 }])
})

test('an import knows people whose names its file has without umlauts', async () => {
  // P-1002 belongs to u2. "Oeztuerk" has to count as Öztürk, or number and name would seem to mean
  // two people.
  expect(await importRows(personColumns, [['P-1002', 'Joe', 'Oeztuerk']])).toEqual(['UPDATED'])
})

test('an import gives an address that a family shares to the first of them', async () => {
  const family = ['Karl', 'Petra', 'Karl'].map((name) => ['', name, 'Frisch', 'frisch@partner.example', '0171 3920077'])
  // Karl and Petra are both let in, though they share address and phone. The second Karl can't be
  // told from the first, in the first import and in the next one.
  expect(await importRows(personColumns, family)).toEqual(['CREATED', 'CREATED', 'ERROR'])
  expect(await importRows(personColumns, family)).toEqual(['SKIPPED', 'SKIPPED', 'ERROR'])
  // Petra comes first now. She mustn't be taken for Karl, who has the address, just because his
  // row hasn't been read yet.
  expect(await importRows(personColumns, [family[1]!, family[0]!])).toEqual(['SKIPPED', 'SKIPPED'])
  const columns = [...personColumns, { fieldId: 5, type: 'ACTION' }]
  expect(await importRows(columns, [[...family[1]!, 'update']])).toEqual(['SKIPPED']) // Petra isn't Karl with a new name
  const next = ['', 'Ute', 'Neumann', '', '0171 3920077', 'update'] // with a phone that was Karl's
  expect(await importRows(columns, [next])).toEqual(['ERROR'])
  const [leonard, leo] = ['Leonard', 'Leo'].map((name) => ['', name, 'Haas', 'haas@partner.example'])
  await importRows(personColumns, [leo!])
  // Leo could be short for Leonard, and both have the same address. Because the list also has a
  // row for Leo himself, Leonard must be somebody else.
  expect(await importRows(personColumns, [leonard!, leo!])).toEqual(['CREATED', 'SKIPPED']) // it isn't Leo’s long name
  const numbered = ['P-8', 'P-9'].map((number) => [number, 'Karl', 'Sohn', 'sohn@partner.example'])
  // Name and address are the same for both, so it is their different numbers that make them two
  // people.
  expect(await importRows(personColumns, numbered)).toEqual(['CREATED', 'CREATED'])
})

test.each([
  ['in capitals', (name: string) => name.toUpperCase()],
  ['without umlauts', (name: string) => name.replace('ü', 'ue').replace('ö', 'oe').replace('ß', 'ss')],
  ['by a Mac', (name: string) => name.normalize('NFD')],
])('an import knows everybody again whose names the next list has %s, in another order', async (_case, write) => {
  // Makes three families of three: one with address and phone, one with the same address alone,
  // one with just a name. So people have to be told apart with less and less to go by.
  const people = ['Müller', 'Groß-Weber', 'von Bergen'].flatMap((last, family) => {
    const [address, phone] = [`family${family}@partner.example`, `0171 392008${family}`]
    return [
      ['', 'Käthe', last, address, phone],
      ['', 'Jörg', last, address],
      ['', 'Anna', last],
    ]
  })
  await importRows(personColumns, people)
  const logins = () =>
    [...server.tenant().users.values()].map((user) => [user.id, user.username, user.mobilePhoneNumber])
  const before = logins()
  // Turns the order round and writes both names in the other way, but leaves address and phone
  // untouched.
  const next = people.toReversed().map(([key, first, last, ...login]) => [key!, write(first!), write(last!), ...login])
  const states = await importRows(personColumns, next)
  // Collects what is neither UPDATED nor SKIPPED, so a failure shows the states that are wrong.
  expect(states.filter((state) => state !== 'UPDATED' && state !== 'SKIPPED')).toEqual([])
  // The ids are compared too, so this fails if somebody was created anew, and also if two members
  // of a family have swapped their logins.
  expect(logins()).toEqual(before)
})

test('an import leaves names as they are that its file has in one column', async () => {
  // The comma shows that the surname comes first, and the name is the one that Tom has already.
  expect(await importRows(personColumns, [['', '', 'Keller, Tom', 'tom@demo.example']])).toEqual(['SKIPPED'])
  // The name fits Tom in the other order, but the address is new and there is no number, so the
  // row may mean a namesake.
  expect(await importRows(personColumns, [['', '', 'Tom Keller', 'moved@demo.example']])).toEqual(['ERROR'])
  const sister = ['', '', 'Keller, Ute', 'tom@demo.example'] // at an address that they share
  expect(await importRows(personColumns, [sister])).toEqual(['ERROR'])
  // Who registers as “Neumann, Ada” would have to add a first name, and be “Neumann, Ada, Ada” from then on.
  for (const lastname of ['Neumann', 'Frisch']) {
    // In the second round the same address comes with another surname, and first name and alias
    // have to follow as if the name stood in two columns.
    await importRows(personColumns, [['', '', `${lastname}, Ada`, 'ada@partner.example']])
    const ada = [...server.tenant().users.values()].find(({ username }) => username === 'ada@partner.example')
    expect(ada).toMatchObject({ firstname: 'Ada', lastname, alias: `${lastname}, Ada` })
  }
})

test('an import finds whoever signs in with a landline', async () => {
  // Leaves Tom with a landline as his only login, so the import has to compare that and not just
  // mobile numbers.
  Object.assign(server.tenant().users.get('u4')!, { username: undefined, mobilePhoneNumber: '+4942112345' })
  const columns = [...personColumns, { fieldId: 5, type: 'ACTION' }]
  // The number is written with blanks here and stored without them. Both forms have to be the same
  // for the comparison.
  const row = ['', 'Tom', 'Keller', '', '+49 421 12345', 'DEACTIVATE']
  expect(await importRows(columns, [row])).toEqual(['DEACTIVATED'])
})

test.each(['INVITED', 'CONFIRMED'] as const)(
  'lists that repeat a former address leave the one that was put right by hand: %s',
  async (state) => {
    const row = (address: string) => ['P-9', 'Carl', 'Frisch', address, '0171 3920077']
    const update = (address: string) => importRows(personColumns, [row(address)])
    await update('old@partner.example')
    const carl = [...server.tenant().users.values()].find(({ lastname }) => lastname === 'Frisch')!
    carl.state = state
    // What the administrator puts right by hand differs from the list in both address and phone.
    const typed = { username: 'carl@home.example', mobilePhoneNumber: '+491713920078' }
    await call('PUT', `user/v1/${carl.id}/profile`, typed, await server.signIn('mara'))
    // The middle one is the address typed by hand, as an exported file would have it. Seeing it
    // must not make the former address look new when it comes again.
    for (const address of ['old@partner.example', typed.username, 'old@partner.example'])
      expect(await update(address)).toEqual(['SKIPPED']) // also after an export was imported
    expect(carl).toMatchObject(typed)
    // An address that no list had before replaces the typed one. After that, the old one is news
    // again, because it differs from what the list said last.
    for (const username of ['new@partner.example', 'old@partner.example']) {
      expect(await update(username)).toEqual(['UPDATED']) // the list has changed, and corrects itself
      // The phone in the list never changed, so the typed number stays while the address moves.
      expect(carl).toMatchObject({ ...typed, username })
    }
  },
)

test('a couple keeps the addresses that were typed by hand in place of the one that lists go on giving both', async () => {
  const couple = ['Karl', 'Petra'].map((name, row) => [`P-${row}`, name, 'Frisch', 'frisch@partner.example'])
  expect(await importRows(personColumns, couple)).toEqual(['CREATED', 'CREATED'])
  const [karl, petra] = [...server.tenant().users.values()].filter(({ lastname }) => lastname === 'Frisch')
  // Karl and Petra now have addresses of their own, and neither is the one that the list repeats
  // for both.
  for (const user of [karl!, petra!]) user.username = `${user.firstname}@partner.example`
  expect(await importRows(personColumns, couple)).toEqual(['SKIPPED', 'SKIPPED'])
})

test('lists of names know people again whose address was put right by hand, and give a leaver nothing back', async () => {
  const row = [...withMail.slice(0, 4), '0171 3920081']
  await importRows(personColumns, [row])
  const user = [...server.tenant().users.values()].find(({ lastname }) => lastname === 'Frisch')!
  Object.assign(user, { username: 'anna@home.example', mobilePhoneNumber: '+491713920082' })
  // Address and phone of the row no longer match the account. The name, together with what an
  // earlier list gave, is enough to know her.
  expect(await importRows(personColumns, [row])).toEqual(['SKIPPED'])
  // Somebody leaves, and address and phone are set free.
  Object.assign(user, { username: undefined, mobilePhoneNumber: undefined, enabled: false }) // for whoever comes next
  expect(await importRows(personColumns, [row])).toEqual(['SKIPPED'])
  const next = ['', 'Ute', 'Neumann', 'anna@partner.example', '0171 3920081']
  // Anna's old row gives her nothing back, though both are free. So the next person in the same
  // list can have them.
  expect(await importRows(personColumns, [row, next])).toEqual(['SKIPPED', 'CREATED'])
  expect([user.username, user.mobilePhoneNumber]).toEqual([undefined, undefined])
})

test('a namesake who gets an address that was put right for somebody else is not taken for them', async () => {
  const columns = [...personColumns, { fieldId: 5, type: 'ACTION' }]
  await importRows(personColumns, [withMail])
  const user = [...server.tenant().users.values()].find(({ lastname }) => lastname === 'Frisch')!
  const username = 'anna.frisch@partner.example'
  Object.assign(user, { username, email: username })
  // The row may mean the user by the former address, or a namesake who has it now. Deleting
  // somebody on such a guess couldn't be taken back, so it is an error.
  expect(await importRows(columns, [[...withMail, 'DELETE']])).toEqual(['ERROR'])
  const right = [...anna, username]
  // With both addresses in one list it is clear: the right one belongs to the user who is there,
  // and the other to a namesake, who is created.
  expect(await importRows(personColumns, [withMail, right])).toEqual(['CREATED', 'SKIPPED'])
  // The row that was an error before now has somebody to whom the address belongs, and it deletes
  // that person.
  expect(await importRows(columns, [[...withMail, 'DELETE']])).toEqual(['DELETED'])
  // The first user is still there, with the address that was put right.
  expect(user).toMatchObject({ state: 'INVITED', username })
})

test.each([
  ['was still taken', '', 'SKIPPED'],
  ['came with an invitation', 'INVITE', 'INVITED'],
])('a number that %s comes with the next list', async (_case, action, state) => {
  const columns = [...personColumns, { fieldId: 5, type: 'ACTION' }]
  const row = (phone: string, word = '') => ['P-9', 'Carl', 'Frisch', 'carl@partner.example', phone, word]
  // Ute gets the number that Carl's next row will ask for.
  await importRows(columns, [row('0171 3920081'), ['P-8', 'Ute', 'Haas', '', '0171 3920082']])
  const find = (name: string) => [...server.tenant().users.values()].find(({ lastname }) => lastname === name)!
  // Carl can't have the number while Ute has it. The row does the rest of what it says, and isn't
  // reported as an update.
  expect(await importRows(columns, [row('0171 3920082', action)])).toEqual([state])
  find('Haas').state = 'DELETED'
  // The list says the same as the last time, but the number wasn't given out then. It must not be
  // taken for one that Carl has changed by hand.
  expect(await importRows(columns, [row('0171 3920082')])).toEqual(['UPDATED'])
  expect(find('Frisch').mobilePhoneNumber).toBe('+491713920082')
})

test('whoever a list lets in again gets what else it says, but keeps a number that was put right by hand', async () => {
  const columns = [...personColumns, { fieldId: 5, type: 'ACTION' }]
  const row = (phone: string, action = '') => ['P-9', 'Carl', 'Frisch', '', phone, action]
  await importRows(columns, [row('0171 3920081')])
  const carl = [...server.tenant().users.values()].find(({ lastname }) => lastname === 'Frisch')!
  carl.mobilePhoneNumber = '+491713920082'
  // The first pair repeats the number of the earlier list, so the one typed by hand stays. The
  // second brings a number that is new to the list, and that one is taken over.
  for (const [phone, kept] of [
    ['0171 3920081', '+491713920082'],
    ['0171 3920083', '+491713920083'],
  ]) {
    expect(await importRows(columns, [row(phone!, 'DEACTIVATE')])).toEqual(['DEACTIVATED'])
    // The row that lets Carl in again is also read for its other values, which is why the number
    // can change here.
    expect(await importRows(columns, [row(phone!, 'ACTIVATE')])).toEqual(['ACTIVATED'])
    expect(carl).toMatchObject({ enabled: true, mobilePhoneNumber: kept })
  }
  // Nobody is in whom the report calls an error.
  expect(await importRows(columns, [['P-9', 'Carl', 'Frisch', 'carl.example', '', 'ACTIVATE']])).toEqual(['ACTIVATED'])
  // There is nobody with the number P-10 who could be let in, and ACTIVATE doesn't create anybody.
  expect(await importRows(columns, [['P-10', 'Ute', 'Haas', '', '', 'ACTIVATE']])).toEqual(['ERROR'])
})

test('an import invites those anew whose address it corrects', async () => {
  const row = (address: string) => ['P-9', 'Carl', 'Frisch', address]
  await importRows(personColumns, [row('crl@partner.example')], 'RUN_AND_INVITE')
  const code = await lastCode()
  // The state is UPDATED and not INVITED, because Carl was there already, but a message goes out
  // all the same.
  expect(await importRows(personColumns, [row('carl@partner.example')], 'RUN_AND_INVITE')).toEqual(['UPDATED'])
  expect((await server.ask('/test/outbox')).data.at(-1)).toMatchObject({ to: 'carl@partner.example' })
  // The first code went to a wrong address, so the new message carries another one.
  expect(await lastCode()).not.toBe(code)

  const admin = await server.signIn('mara')
  await importRows(personColumns, [row('c@partner.example')])
  const { data: imports } = await call('GET', 'user/v1/import', undefined, admin)
  // The address changed in a run without invitations. Inviting from that import later has to use
  // the new address.
  await runImport(imports.at(-1).id, 'INVITE', admin)
  expect((await server.ask('/test/outbox')).data.at(-1)).toMatchObject({ to: 'c@partner.example' })
})

test('of those whom an import locks out together none takes over a group from another', async () => {
  const team = ['u40', 'u41', 'u42', 'u43', 'u44']
  const group = [...server.tenant().groups.values()].find(({ rapid }) => !rapid)!
  const people = (...userIds: string[]) => ({ userIds, userGroupIds: [] })
  // u40 is the owner, and the other four only read. Of these, u44 is the one whom the import
  // doesn't touch.
  const roles = {
    ownerRestriction: people('u40'),
    authorRestriction: people(),
    readerRestriction: people(...team.slice(1)),
  }
  Object.assign(group, roles)
  const columns = ['ID', 'ACTION'].map((type, fieldId) => ({ fieldId, type }))
  // Locks out the first four in one import and lets them in again in the next. A group that loses
  // its owner goes to somebody else, who must not be one of those about to be locked out.
  for (const action of ['DEACTIVATE', 'ACTIVATE'])
    await importRows(
      columns,
      team.slice(0, 4).map((id) => [id, action]),
    )
  // u44 took over and stays an owner, and u40 is one again. Had u41 to u43 been handed the group
  // in between, they would stand here as well.
  expect(group.ownerRestriction.userIds).toEqual(['u40', 'u44'])
})

test('those whom an import has created are invited later, whatever has become of their codes and of others', async () => {
  const admin = await server.signIn('mara')
  const names = ['ada', 'ben', 'cleo']
  const rows = names.map((name) => ['', '', name, `${name}@partner.example`])
  // Dora has no address, so an invitation can't reach her.
  await importRows(personColumns, [...rows, ['', '', 'dora']])
  const [ada, ben] = names.map((name) => [...server.tenant().users.values()].find((user) => user.lastname === name)!)
  // Making Ada a superior changes her account after the import. Her invitation and the code in the
  // report have to fit together in spite of it.
  await call('PUT', `user/v1/${ada!.id}/role/superior`, { enabled: true }, admin)
  // Ben registers while Ada is being invited.
  vi.mocked(console.log).mockImplementation(() => {
    // The log is written during the invitations, which makes it a place to slip in Ben's
    // registration halfway through.
    registrationOf(server.tenant(), ben!.id)!.completed = true
    ben!.state = 'CONFIRMED'
  })
  const { data: imports } = await call('GET', 'user/v1/import', undefined, admin)
  const { countInvited, countUnreached, records } = await runImport(imports.at(-1).id, 'INVITE', admin)
  const sent: { to: string; code: string }[] = (await server.ask('/test/outbox')).data
  // Ada and Cleo are invited, and Dora can't be reached. Ben needs no invitation any more, and
  // counts as neither.
  expect([countInvited, countUnreached]).toEqual([2, 1])
  expect(sent.map(({ to }) => to)).toEqual(['ada@partner.example', 'cleo@partner.example'])
  // The report has to show the codes that were really sent. Ben's row has none, since he has
  // registered by then.
  expect(records.slice(0, 3).map(({ code }) => code)).toEqual([sent[0]!.code, undefined, sent[1]!.code])
})

test('whoever hasn’t registered is reminded by a list that asks for invitations, but not without end', async () => {
  await importRows(personColumns, [withMail], 'RUN_AND_INVITE')
  const columns = [...personColumns, { fieldId: 5, type: 'ACTION' }]
  const count = async () => (await server.ask('/test/outbox')).data.length
  const before = await count()
  // The person was invited just before. Two more lists send a reminder, and the third is skipped.
  // The second row of each list is the same person again and sends nothing.
  for (const state of ['INVITED', 'INVITED', 'SKIPPED'])
    expect(await importRows(columns, Array(2).fill([...withMail, 'INVITE']))).toEqual([state, 'SKIPPED']) // two contracts
  // Two reminders from three lists, and not four or six, although the row stands twice in each of
  // them.
  expect(await count()).toBe(before + 2)
  const { data: imports } = await call('GET', 'user/v1/import', undefined, await server.signIn('mara'))
  // A reminder counts as an update in the totals although its row says INVITED, so that
  // countInvited tells how many people are new.
  const counts = [1, 1, 0].map((countUpdated) => ({ countUpdated, countInvited: 0 })) // nobody is new
  expect(imports.slice(-3)).toMatchObject(counts)
})

test('an import invites nobody who was deactivated', async () => {
  await importRows(personColumns, [['', '', 'ada', 'ada@partner.example']])
  const ada = [...server.tenant().users.values()].find(({ lastname }) => lastname === 'ada')!
  const columns = ['ID', 'ACTION', 'LOGIN_EMAIL_ADDRESS'].map((type, fieldId) => ({ fieldId, type }))
  const act = (...row: string[]) => importRows(columns, [[ada.id, ...row]], 'RUN_AND_INVITE')
  // Comes first to show that the invitation works while the account is open. Only then is Ada
  // locked out.
  await act('INVITE')
  await act('DEACTIVATE')
  const count = async () => (await server.ask('/test/outbox')).data.length
  const before = await count()
  // A direct request to invite her is an error. The update takes over the new address, but sends
  // no message to it, even in a run that invites.
  expect([await act('INVITE'), await act('UPDATE', 'new@partner.example')]).toEqual([['ERROR'], ['UPDATED']])
  expect(await count()).toBe(before)
  const { data: imports } = await call('GET', 'user/v1/import', undefined, await server.signIn('mara'))
  // Covers the imports with DEACTIVATE, INVITE and UPDATE, in this order. The last two tell that
  // somebody in them is locked out.
  expect(imports.slice(-3)).toMatchObject([0, 1, 1].map((countLockedOut) => ({ countLockedOut }))) // as the list tells
})

test('one user group has everybody, also those of whom nothing is known, and stays', async () => {
  const [mara, tom] = [await server.signIn('mara'), await server.signIn('tom')]
  const { users, userGroups } = server.tenant()
  // Without a site Tom no longer fits a rule that goes by it, so what he still may do has to come
  // from the group for everybody.
  delete users.get('u4')!.custom2
  // A token comes along only if there is a new one to give, so the check falls back to the one
  // from signing in.
  expect(claimsIn((await call('GET', 'user/v1/u4', undefined, tom)).token ?? tom).permissions).toContain('CV#c1')
  const edited = { ...userGroups.get('ug4'), title: { en: 'The club' }, everybody: false }
  const { data } = await call('PUT', 'user/v1/usergroup/ug4', edited, mara)
  // The new title is saved, but everybody stays true: the mark can't be taken from this group by
  // an edit.
  expect(data).toMatchObject({ title: { en: 'The club' }, everybody: true })
  expect((await call('DELETE', 'user/v1/usergroup/ug4', undefined, mara)).status).toBe(400)
  const { data: made } = await call('POST', 'user/v1/usergroup', { title: { en: 'A' }, everybody: true }, mara)
  // The mark can't be given to a new group either. It is dropped, and the group is created without
  // it.
  expect(made.everybody).toBeUndefined()
})
