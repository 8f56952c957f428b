// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { deleteMessage, writeMessage } from '../../../backend/chat/messages'
import { postSystemMessage } from '../../../backend/chat/systemMessages'
import { touch } from '../../../backend/frame/tenant'
import { UserCacheService } from '@/user/data/UserCacheService'
import { UserDataService } from '@/user/data/UserDataService'
import { flushPromises } from '@vue/test-utils'
import { appEvents, rootEvents } from '@/shell/events'
import { router } from '@/shell/router'
import { subjects } from '@/shell/subjects'
import { UserService } from '@/shell/session/UserService'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { toasts } from '@/ui/notices/toasts'
import type { Group } from '../Group'
import type { GroupWrapper, NewestEntry } from '../GroupWrapper'
import { findDeleted } from './findDeleted'
import { GroupCacheService } from './GroupCacheService'
import { GroupDataService } from './GroupDataService'
import { mergeGroup } from './groupDerivation'
import * as groupEventsLink from './groupEventsLink'
import * as groupLoading from './groupLoading'
import * as groupStore from './groupStore'
import { newestEntries } from './newestEntries'
import { MessagesDataService } from './MessagesDataService'

/**
 * Taken off the service as plain functions, so they must keep working without their object;
 * GroupNavigationService uses them in the same way.
 */
const { getGroupWrapper, getGroupWrappers, getGroupsMetaData, setActiveGroup } = GroupCacheService
const activeId = () => getGroupsMetaData().activeGroupWrapper?.group.id

/**
 * The backend runs in this process: what a test writes into backend.tenant() is what the next
 * answers contain.
 */
const backend = useBackend(GroupCacheService.start)
const told: string[] = []
const telling = (name: 'group:clearcache' | 'navigate-request:home' | 'groups:change-group' | 'refresh-badges') =>
  appEvents.on(name, (data) => {
    const { groupId, newActiveGroupWrapper } = (data ?? {}) as { groupId?: string; newActiveGroupWrapper?: any }
    // Cuts the name up to its colon and adds the group's id if there is one: "group:clearcache"
    // for x0 becomes "clearcache x0", "navigate-request:home" becomes "home", and "refresh-badges"
    // stays as it is.
    told.push([name.replace(/.*:/, ''), groupId ?? newActiveGroupWrapper?.group.id].filter(Boolean).join(' '))
  })

// These listeners are registered once and stay for the whole run, so the list they fill has to be
// emptied before each test.
for (const name of ['group:clearcache', 'navigate-request:home', 'groups:change-group', 'refresh-badges'] as const)
  telling(name)

/**
 * The spy lets calls through to the real function; it counts them, and single tests make one call
 * fail.
 */
const loadGroups = vi.spyOn(GroupDataService, 'loadGroups')
beforeEach(async () => {
  await backend.signInHere('mara')
  // The sign-in sets off loads of its own. They have to be over before the notes and the call
  // count are cleared, or they would turn up in the expectations of the test.
  await vi.waitUntil(() => getGroupsMetaData().alreadyInitializedLatestMessages)
  await groupLoading.settled()
  told.length = 0
  loadGroups.mockClear()
})
afterEach(() => backend.signOutHere())

/**
 * Looked up anew with each call, so that a test gets the wrapper that is in the list now.
 */
const aGroup = () => getGroupWrappers().find(({ group }) => !group.rapid)!
/** Holds the next answer with the list of groups back. */
const holdNextList = () => backend.hold('GET /service/group/v1')

it('opening a group and going home does not store the list anew, which can be long', () => {
  const stored = vi.spyOn(zvStorage, 'changed')
  void setActiveGroup(aGroup().group.id)
  void setActiveGroup()
  // Checked without waiting: what is stored while a group is opened and closed is the small record
  // of metadata, not the list under "cachedGroupWrappers".
  expect(new Set(stored.mock.calls.flat())).toEqual(new Set(['groupsMetaData']))
  stored.mockRestore()
})

it('has the groups and named chats after the sign-in, and again after a restart without the server', async () => {
  const searches = vi.spyOn(UserDataService, 'loadUserVisibility')
  const chats = getGroupWrappers().filter(({ group }) => group.rapid)
  await vi.waitFor(() => expect(chats.every((chat) => chat.rapidGroupMemberCount)).toBe(true))
  expect(chats.length).toBeGreaterThan(2)
  for (const chat of chats) expect(chat.displayName).toMatch(/\w/)
  expect(getGroupWrappers().some(({ newestEntry }) => newestEntry?.text)).toBe(true)
  expect(aGroup()).toMatchObject({ displayName: aGroup().group.name, isCurrentUserGroupOwner: expect.any(Boolean) })
  appEvents.send('user:updated')
  await flushPromises()
  expect(searches).toHaveBeenCalledTimes(1) // for all chats together

  await setActiveGroup(aGroup().group.id)
  const before = JSON.parse(JSON.stringify(getGroupWrappers()))
  // Copies through JSON stand for a restart: the stored list and the stored metadata no longer
  // share any object. restore has to join them again, which the check for the identical active
  // wrapper below shows.
  for (const key of ['cachedGroupWrappers', 'groupsMetaData'])
    zvStorage.p[key] = JSON.parse(JSON.stringify(zvStorage.p[key]))
  expect(groupStore.restore()).toBe(true)
  expect(JSON.parse(JSON.stringify(getGroupWrappers()))).toEqual(before)
  expect(getGroupsMetaData().activeGroupWrapper).toBe(aGroup())

  // The metadata says whose groups these are. For another user restore refuses and leaves the list
  // empty, so that nobody sees the groups of the person before.
  Object.assign(getGroupsMetaData(), { userId: 'somebody else' })
  expect(groupStore.restore()).toBe(false)
  expect(getGroupWrappers()).toEqual([])
})

it('offers nothing more to whoever has lost the role of an admin, as soon as any answer tells', async () => {
  const { group } = getGroupWrappers().find((wrapper) => wrapper.isCurrentUserGroupOwner)!
  await backend.cause('token', { userId: 'u1', permissions: ['O#other'] })
  await UserCacheService.getCurrentUser(true)
  // Whether the user is an owner is worked out again from the new permissions on the wrappers that
  // are there; the list isn't loaded for it.
  expect(getGroupWrapper(group.id)).toMatchObject({ isCurrentUserGroupOwner: false })
  expect(loadGroups).not.toHaveBeenCalled()
  await backend.cause('reset')
})

it.each([
  ['is renamed, with the next refresh of the menu', 'menu:refresh', { lastname: 'Neumann' }, 'Neumann, Tom'],
  ['is deleted by this administrator, at once', 'user:deleted', { state: 'DELETED' }, 'Deleted user'],
] as const)('a chat follows when the other person %s', async (_, event, change, name) => {
  // The same object is watched to the end: lists and screens hold it, so the new name has to be
  // written into it rather than into a new wrapper.
  const chat = getGroupWrapper('r1')!
  // The first name has to be there before the person is changed; otherwise the first load could
  // already bring the new one, and nothing would have followed.
  await vi.waitFor(() => expect(chat.displayName).toBe('Keller, Tom'))
  const tom = backend.tenant().users.get('u4')!
  Object.assign(tom, change)
  touch(tom)
  appEvents.send(event)
  await vi.waitFor(() => expect(chat.displayName).toBe(name))
  await groupLoading.settled()
  await backend.cause('reset')
})

it('an open chat follows when the other one is deactivated, and comes back', async () => {
  const chat = await vi.waitUntil(() => getGroupWrappers().find(({ otherPersonUserId }) => otherPersonUserId))
  const other = backend.tenant().users.get(chat.otherPersonUserId!)!
  await setActiveGroup(chat.group.id)
  // Both directions are run through, as the mark has to be taken away again as well as set.
  for (const isAway of [true, false]) {
    other.enabled = !isAway
    touch(other)
    await GroupCacheService.refreshActiveGroup()
    await vi.waitFor(() => expect(chat.oneToOneAndMemberDeactivated).toBe(isAway))
  }
})

it('is empty after the sign-out, also when an answer comes late', async () => {
  // The request leaves before the sign-out and its answer is held back until after it. An answer
  // that was still taken over would fill the emptied list with the groups of somebody who has
  // gone.
  const list = await holdNextList()
  const late = groupLoading.reloadList()
  await list.asked()
  await setActiveGroup(aGroup().group.id)
  await UserService.signOut()
  appEvents.send('user:signout')
  await list.release()
  await late
  await flushPromises()
  expect(getGroupWrappers()).toEqual([])
  expect(activeId()).toBeUndefined()
  expect(zvStorage.p.cachedGroupWrappers).toEqual([])
  // A group was opened just before the sign-out, but its change is announced a little later. That
  // announcement has to be dropped, too.
  expect(told).toEqual([])
})

it('opens a group that it has to load first, unless the user has gone on', async () => {
  // Created through the data service, past the cache, so the group is unknown here until a list or
  // a single load brings it.
  const { id } = await GroupDataService.create({ name: 'New' })
  await setActiveGroup(id)
  await vi.waitFor(() => expect(told).toContain(`change-group ${id}`))
  expect(activeId()).toBe(id)

  const { id: brought } = await GroupDataService.create({ name: 'Brought by the load before' })
  // A load is already on its way when the group is opened, and the opening asks for a load of its
  // own. The first answer brings the group, so it is open while the second answer is still held
  // back.
  const before = await holdNextList()
  const loaded = groupLoading.reloadList()
  await before.asked()
  const own = await holdNextList()
  await setActiveGroup(brought)
  await before.release()
  await loaded
  await own.asked()
  expect(activeId()).toBe(brought)
  await own.release()
  await groupLoading.settled()

  // An id that the server doesn't know either leads home once the load is over, and leaves no
  // group open.
  await setActiveGroup('gone')
  await vi.waitFor(() => expect(told).toContain('home'))
  expect(activeId()).toBeUndefined()

  // Emptied because the part before has left a "home" here, which would make the last check fail.
  told.length = 0
  const list = await holdNextList()
  await setActiveGroup('gone, too')
  await list.asked()
  // The user goes on to a known group while the missing one is being looked for. The failed search
  // must then neither close that group nor lead home.
  await setActiveGroup(aGroup().group.id)
  await list.release()
  await groupLoading.settled()
  await flushPromises()
  expect(activeId()).toBe(aGroup().group.id)
  expect(told).not.toContain('home')
})

it('keeps the content of the 15 groups opened last', async () => {
  // Put straight into the cache; the server knows nothing of these groups.
  const groups = Array.from({ length: 16 }, (_, index) => mergeGroup({ id: `x${index}`, name: `${index}` } as Group))
  // Opens x0 to x15, one more than are kept, so x0 falls out.
  for (const { group } of groups) await setActiveGroup(group.id)
  // Opening x15 a second time neither enters it twice nor pushes x1 out.
  await setActiveGroup('x15')
  // The quick changes are announced as one, for the group that was opened last.
  await vi.waitFor(() => expect(told).toEqual(['clearcache x0', 'change-group x15']))
  expect(zvStorage.p.lastOpenedGroups).toEqual(groups.slice(1).map(({ group }) => group.id))
  // What goes is the content of the group; the group itself stays in the list.
  expect(getGroupWrapper('x0')).toBeDefined()
})

it('joins list loads, and what changed meanwhile wins over their answers', async () => {
  const [changed, left] = getGroupWrappers().filter(({ group }) => !group.rapid)
  const leftId = left!.group.id
  const list = await holdNextList()
  // The first call sends a request. The other two come while it runs and can't be content with its
  // answer, so they share one more: three calls, two requests.
  const loads = [groupLoading.reloadList(), groupLoading.reloadList(), groupLoading.reloadList()]
  await list.asked()
  // These three changes happen after the first request has left, so its answer is older than they
  // are. The mark only has to differ from the one before, as it is compared for equality.
  mergeGroup({ ...changed!.group, name: 'Changed', lastModified: 'later' })
  mergeGroup({ id: 'created', name: 'Created', lastModified: 'x' } as Group)
  groupLoading.removeGroupLocally(leftId)
  // The second answer is held before the first is let go, so that the state between the two can be
  // looked at.
  const second = await holdNextList()
  await list.release()
  await loads[0]
  expect(changed!.displayName).toBe('Changed')
  expect(getGroupWrapper('created')).toBeDefined()
  expect(getGroupWrapper(leftId)).toBeUndefined()

  await second.release()
  await Promise.all(loads)
  expect(loadGroups).toHaveBeenCalledTimes(2)
  // The second request left after the local changes, so its answer counts. The server never heard
  // of them: its name returns, "created" goes, and the removed group is back.
  expect(changed!.displayName).not.toBe('Changed')
  expect(getGroupWrapper('created')).toBeUndefined()
  expect(getGroupWrapper(leftId)).toBeDefined()
})

it('leads home when the open group has gone', async () => {
  const { id } = await GroupDataService.create({ name: 'Short' })
  await GroupCacheService.getOrLoadGroupWrapper(id)
  await setActiveGroup(id)
  // Deleted past the cache, as if somebody else had done it: the next list lacks the group, and
  // only that tells.
  await GroupDataService.trashGroup(id)
  await groupLoading.reloadList()
  expect(told).toContain('home')
  await vi.waitFor(() => expect(toasts.map(({ text }) => text)).toEqual(['You no longer have access to Short']))
  expect(told).toContain(`clearcache ${id}`)
  expect(activeId()).toBeUndefined()

  const own = await GroupDataService.create({ name: 'Own wish' })
  await GroupCacheService.getOrLoadGroupWrapper(own.id)
  await setActiveGroup(own.id)
  // Deleted by the user through the cache: the group closes, but the count of notices stays at the
  // one from above, since nobody has to be told of their own deed.
  await GroupCacheService.trashGroup(getGroupWrapper(own.id)!)
  expect([activeId(), toasts.length]).toEqual([undefined, 1])

  await setActiveGroup('r1')
  await GroupDataService.hideGroup('r1') // on another device
  await groupLoading.reloadList()
  // A chat hidden elsewhere is closed as well, again without a notice.
  expect([activeId(), toasts.length]).toEqual([undefined, 1])

  const other = await GroupDataService.create({ name: 'Short' })
  await GroupCacheService.getOrLoadGroupWrapper(other.id)
  await GroupDataService.trashGroup(other.id)
  // The second argument makes it ask the server although the group is cached. The answer 404 goes
  // to the caller and also takes the group out of the cache.
  await expect(GroupCacheService.getOrLoadGroupWrapper(other.id, true)).rejects.toMatchObject({ status: 404 })
  expect(getGroupWrapper(other.id)).toBeUndefined()
})

it('a hidden chat is in no list, but is there for its events and can be opened', async () => {
  // Hidden on the server only. The new sign-in then starts with a list that has never contained
  // the chat.
  await GroupDataService.hideGroup('r1')
  await backend.signOutHere()
  await backend.signInHere('mara')
  await vi.waitUntil(() => getGroupsMetaData().alreadyInitializedLatestMessages)
  // An event that belongs to an unknown group is the reason to load that group by itself.
  appEvents.send('events:refreshed', [{ groupId: 'r1' }])
  await vi.waitFor(() => expect(getGroupWrapper('r1')?.displayName).toBe('Keller, Tom'))

  await setActiveGroup('r1')
  // The list doesn't contain the open chat. That must not be taken for the loss of it, or a hidden
  // chat would close with the next refresh.
  await groupLoading.reloadList()
  expect([activeId(), getGroupWrappers().includes(getGroupWrapper('r1')!)]).toEqual(['r1', false])

  // A new message from the other person brings the chat back into the list.
  writeMessage(backend.tenant(), 'r1', { userId: 'u4', content: 'Are you there?', messageType: 'TEXT' })
  await groupLoading.reloadList()
  expect(getGroupWrappers()).toContain(getGroupWrapper('r1'))
})

it('lets go of a group that the user has lost by changing the own profile', async () => {
  await backend.signOutHere()
  await backend.signInHere('tom')
  await vi.waitUntil(() => getGroupWrapper('g4'))
  // Tom belongs to g4 through this field of his profile. Nobody changes the group itself, so the
  // list has to be loaded again when the own profile has changed.
  backend.tenant().users.get('u4')!.custom2 = '2'
  appEvents.send('userprofile:changed-own-userprofile')
  await vi.waitFor(() => expect(getGroupWrapper('g4')).toBeUndefined())
})

it('the line under a group is found before hundreds of answers to an event, which are read once', async () => {
  const wrapper = aGroup()
  const value = { userId: 'u3', eventId: 'e1', eventName: 'Party' }
  // Answers to an event are system messages without a line of their own, so the search has to go
  // past them to older messages.
  const answer = () => postSystemMessage(backend.tenant(), wrapper.group.id, { type: 'EVENT_UPDATED_VOTE_POLL', value })
  // The text stays that of the written message while "until" moves on to the newest id: it marks
  // how far the messages have been read.
  const seeLineUntil = async ({ id }: { id: string }) => {
    await newestEntries.load()
    await vi.waitFor(() => expect(wrapper.newestEntry).toMatchObject({ text: 'Who comes?', until: id }))
  }
  writeMessage(backend.tenant(), wrapper.group.id, { userId: 'u3', content: 'Who comes?', messageType: 'TEXT' })
  // So many answers that the written message is far from the newest ones and has to be looked for
  // further back.
  await seeLineUntil(Array.from({ length: 250 }, answer).at(-1)!)

  const listOld = vi.spyOn(MessagesDataService, 'listOld')
  await seeLineUntil(answer())
  // One call for this group is enough for the single new answer: the 250 before it lie behind the
  // mark and aren't read again.
  expect(listOld.mock.calls.filter(([groupId]) => groupId === wrapper.group.id)).toHaveLength(1)
})

// In the second case the deleted message isn't the newest one. The newest id stays the same after
// the deletion, so comparing that alone wouldn't show that the line has to go.
it.each([
  ['the newest one', () => undefined],
  [
    'followed by somebody who joins',
    (groupId: string) =>
      postSystemMessage(backend.tenant(), groupId, {
        type: 'GROUP_INVITATION_JOINED',
        value: { memberId: 'u20', lastModifiedBy: 'u3' },
      }),
  ],
])('the line under a group goes with its message: %s', async (_what, follow) => {
  const wrapper = aGroup()
  const { id } = wrapper.group
  const [before, wrong] = ['Before', 'Wrong'].map((content) =>
    writeMessage(backend.tenant(), id, { userId: 'u3', content, messageType: 'TEXT' }),
  )
  follow(id)
  const shows = async (text: string) => {
    await newestEntries.look()
    expect(wrapper.newestEntry?.text).toBe(text)
  }
  // waitFor repeats the whole check, so each try looks again at the server and not just at the
  // wrapper.
  await vi.waitFor(() => shows(wrong!.content))
  deleteMessage(backend.tenant(), id, wrong!)
  // The message before takes the place of the deleted one; the line doesn't just become empty.
  await vi.waitFor(() => shows(before!.content))
})

it('the line under a group names its writer by the present name', async () => {
  const { group } = aGroup()
  const author = () => getGroupWrapper(group.id)!.newestEntry?.author?.userDisplayName
  writeMessage(backend.tenant(), group.id, { userId: 'u3', content: 'Hello', messageType: 'TEXT' })
  await newestEntries.load()
  await vi.waitFor(() => expect(author()).toBe('Brandt, Lea'))
  const lea = backend.tenant().users.get('u3')!
  lea.lastname = 'Neumann'
  touch(lea)
  // Only the person is loaded again, not the messages. The name changes all the same, because the
  // line refers to the profile of its author.
  await UserCacheService.reloadUser('u3')
  await vi.waitFor(() => expect(author()).toBe('Neumann, Lea'))
})

// The three forms in which a stored line can name its author: not at all, with a profile, or with
// a bare name as a string.
it.each([
  ['was stored before its writer was known', (entry: NewestEntry) => ({ ...entry, author: undefined })],
  ['is stored with its writer', (entry: NewestEntry) => entry],
  ['an older version has stored with a name', (entry: NewestEntry) => ({ ...entry, author: 'Brandt, Lea' })],
])('a line that %s names them by the present name after a restart', async (_what, storedAs) => {
  const { id } = aGroup().group
  const entry = () => getGroupWrapper(id)!.newestEntry
  writeMessage(backend.tenant(), id, { userId: 'u3', content: 'Before', messageType: 'TEXT' })
  const value = { memberId: 'u20', lastModifiedBy: 'u3' }
  // Somebody joins after the message, so that the line has an "until" that points beyond its own
  // message.
  postSystemMessage(backend.tenant(), id, { type: 'GROUP_INVITATION_JOINED', value })
  await newestEntries.load()
  await vi.waitFor(() => expect(entry()).toMatchObject({ until: expect.any(String), author: { userId: 'u3' } }))

  Object.assign(getGroupWrapper(id)!, { newestEntry: storedAs(entry()!) })
  // After the copies the author in the line is an object of its own, no longer the one that the
  // user cache updates. The link has to be made again after restore.
  for (const key of ['cachedGroupWrappers', 'groupsMetaData'])
    zvStorage.p[key] = JSON.parse(JSON.stringify(zvStorage.p[key]))
  groupStore.restore()
  const lea = backend.tenant().users.get('u3')!
  // Added to the present name, so that it is a new name in each of the three runs, whatever the
  // run before has left on the server.
  lea.lastname = `${lea.lastname}-Neumann`
  touch(lea)
  await UserCacheService.reloadUser('u3')
  await newestEntries.load()
  await vi.waitFor(() => expect(entry()?.author?.userDisplayName).toBe(`${lea.lastname}, Lea`))
})

it('the line under a group is the newest that has a text, also when somebody joins after it', async () => {
  const [known, fresh] = getGroupWrappers().filter(({ group }) => !group.rapid)
  const write = (groupId: string, content: string) =>
    writeMessage(backend.tenant(), groupId, { userId: 'u3', content, messageType: 'TEXT' })
  for (const { group } of [known!, fresh!]) {
    write(group.id, 'Just before')
    const value = { memberId: 'u20', lastModifiedBy: 'u3' }
    postSystemMessage(backend.tenant(), group.id, { type: 'GROUP_INVITATION_JOINED', value })
  }
  // One group keeps its old line and the other has none, so both the update of a line and the
  // first search for one have to go past the person who joined.
  fresh!.newestEntry = undefined
  await newestEntries.load()
  await vi.waitFor(() =>
    expect([known, fresh].map((each) => each!.newestEntry?.text)).toEqual(Array(2).fill('Just before')),
  )

  const message = write(known!.group.id, 'While the chat was open')
  appEvents.send('update:new-message-entry', { groupWrapper: known!, message })
  // Expected at once, without waiting: the message comes with the event, so no request is needed
  // for the line.
  expect(known!.newestEntry!.text).toBe('While the chat was open')

  // The badges are as recent as the newest message, so there is no reason to ask for new numbers.
  for (const each of getGroupWrappers()) each.newestBadgeDate = new Date(message.creationDate).toISOString()
  const asksForNumbers = async () => {
    told.length = 0
    await newestEntries.load()
    return told.includes('refresh-badges')
  }
  expect(await asksForNumbers()).toBe(false)
  // One millisecond older than the message is enough: the badges can't have counted it.
  known!.newestBadgeDate = new Date(message.creationDate - 1).toISOString()
  expect(await asksForNumbers()).toBe(true)

  groupStore.remove(fresh!.group.id) // as one that the user has begun on another device a moment ago
  // The first load finds a message of a group that isn't cached and asks for numbers. The second
  // finds the same message and doesn't ask again, or each load would cause another request.
  expect([await asksForNumbers(), await asksForNumbers()]).toEqual([true, false])
})

it('marks one group only as the open one, and nothing of a chat on what has become a group', async () => {
  const [first, second] = getGroupWrappers()
  await setActiveGroup(first!.group.id)
  const stored = JSON.parse(JSON.stringify(zvStorage.p.cachedGroupWrappers)) as GroupWrapper[]
  // The stored list now carries two marks, the one set here and that of the first group. restore
  // has to leave a single one.
  stored.find(({ group }) => group.id === second!.group.id)!.active = true // by another tab
  zvStorage.p.cachedGroupWrappers = stored
  groupStore.restore()
  expect(getGroupWrappers().filter(({ active }) => active)).toHaveLength(1)

  const chat = getGroupWrappers().find(({ rapidGroupMemberCount = 0 }) => rapidGroupMemberCount > 2)!
  // A chat that becomes a group keeps its wrapper. What holds for chats only, such as the count of
  // members, has to be cleared from it, and the name now comes from the record.
  mergeGroup({ ...chat.group, rapid: false, name: 'Was a chat', lastModified: 'later' })
  expect(chat).toMatchObject({ displayName: 'Was a chat', rapidGroupMemberCount: undefined })
})

it('loads a group anew when its members have changed, unless it knows already', async () => {
  const { id } = aGroup().group
  const load = vi.spyOn(GroupDataService, 'load')
  const notice = (creationDate: number) =>
    rootEvents.send('update:members-changed', { userId: 'u3', groupId: id, creationDate })
  // A change 1001 ms older than the request that brought the record is already contained in that
  // record, so nothing is loaded.
  notice(aGroup().beginLoading! - 1001)
  expect(load).not.toHaveBeenCalled()
  // Changed without touch, so the record keeps its old mark. The new name has to arrive even
  // though the mark says that nothing has changed.
  backend.tenant().groups.get(id)!.name = 'Renamed, same mark'
  notice(Date.now())
  await vi.waitFor(() => expect(getGroupWrapper(id)!.displayName).toBe('Renamed, same mark'))
})

it('takes over what documents and events ask of the user, for new groups too', async () => {
  const { id } = await GroupDataService.create({ name: 'New' })
  // Neither group is cached. The list is loaded for them once: the new group is in it, and
  // "hidden" stays unknown without causing a second load.
  appEvents.send('documents:refreshed', [
    { groupId: id, documents: [{ active: true, important: true }] },
    { groupId: 'hidden' },
  ])
  await vi.waitFor(() => expect(getGroupWrapper(id)?.hasUnreadAndImportantDocument).toBe(true))
  expect(loadGroups).toHaveBeenCalledTimes(1)
  // An entry without documents takes the mark away; it isn't passed over as if it said nothing.
  appEvents.send('documents:refreshed', [{ groupId: id }])
  await vi.waitFor(() => expect(getGroupWrapper(id)?.hasUnreadAndImportantDocument).toBe(false))

  subjects.event = {
    getEventInfos: () => ({ userHasToVote: true }),
    load: async () => undefined,
    refreshEvents: async () => undefined,
    removeFromCachedList: () => undefined,
  } as unknown as typeof subjects.event
  appEvents.send('events:refreshed', [{ groupId: id }])
  await vi.waitFor(() => expect(getGroupWrapper(id)?.userHasToVote).toBe(true))
  // The records in the list don't say what events ask of the user, so a refresh has to keep or
  // renew that mark.
  await GroupCacheService.refreshGroupWrappers()
  expect(getGroupWrapper(id)?.userHasToVote).toBe(true)
})

it('asks for the events again later when a changed one could not be loaded, as people are told', async () => {
  const refreshEvents = vi.fn<() => Promise<void>>().mockResolvedValue()
  subjects.event = { load: () => Promise.reject({ status: 500 }), refreshEvents } as unknown as typeof subjects.event
  // Runs the delayed task at once instead of waiting for its time, and answers as the real
  // function does after a success.
  vi.spyOn(ZvUpdateService, 'callWithDelayAndLowPrio').mockImplementationOnce(async (_key, _delay, task) => {
    await task()
    return 'success'
  })
  const { id: groupId } = aGroup().group
  rootEvents.send('update:event', { groupId, eventId: 'e1', change: 'updated', userDisplayName: 'Lea' })
  // The single event couldn't be loaded, so the whole list of events has to make up for it.
  await vi.waitFor(() => expect(refreshEvents).toHaveBeenCalledOnce())
  // The subjects are shared by the whole module, so the stub has to be taken out again.
  subjects.event = undefined
})

it('keeps the groups when the server fails, and tries the newest messages again', async () => {
  const groups = [...getGroupWrappers()]
  loadGroups.mockRejectedValueOnce({ status: 500 })
  // The failure doesn't reach the caller. It shows in the loading state alone, and the groups that
  // were there remain.
  await expect(groupEventsLink.refreshEventsAndGroups()).resolves.toBeUndefined()
  expect(getGroupWrappers()).toEqual(groups)
  expect(getGroupsMetaData().groupsLoadingState).toBe('groups_refreshing_error')

  const [unknown, known] = getGroupWrappers().filter(({ newestEntry }) => newestEntry?.text)
  const { text } = known!.newestEntry!
  // One group loses its line and the other keeps it, to show that the failure is written only
  // where there is nothing better.
  Object.assign(unknown!, { newestEntry: undefined })
  // Makes the next load of the list fetch the newest messages as for the first time; that request
  // then fails.
  groupStore.setMetaData({ alreadyInitializedLatestMessages: false })
  vi.spyOn(MessagesDataService, 'listLatestMessagesForGroups').mockRejectedValueOnce({ status: 500 })
  await groupLoading.reloadList()
  await vi.waitFor(() => expect(unknown!.newestEntry).toEqual({ text: 'Loading error' }))
  expect(known!.newestEntry!.text).toBe(text)
  // The groups themselves have come, so their state is a success although the messages are
  // missing.
  expect(getGroupsMetaData().groupsLoadingState).toBe('groups_loaded')
  await GroupCacheService.refreshLatestMessagesForGroupsIfDirty()
  expect(unknown!.newestEntry?.text).not.toBe('Loading error')

  // Status 0 means that no answer came at all. The load is made up for as soon as the browser
  // reports a connection, without anybody asking.
  loadGroups.mockRejectedValueOnce({ status: 0 })
  await groupEventsLink.refreshEventsAndGroups()
  window.dispatchEvent(new window.Event('online'))
  await vi.waitFor(() => expect(getGroupsMetaData().groupsLoadingState).toBe('groups_loaded'))
  // The load after the reconnection has to end here, or it would run into the next test.
  await groupLoading.settled()
})

it('has the lines after a sign-in whose start page asked for them before the groups came', async () => {
  // Sent while the start page isn't on screen, so the news is remembered as not shown yet and
  // loadIfDirty has something to do.
  appEvents.send('badges:groups', {} as never) // behind a chat, say
  await backend.signOutHere()
  const list = await holdNextList()
  // The lines are asked for while the list of groups is still held back. With no groups there is
  // nothing to write them to, so this early request must not count as done.
  await Promise.all([
    backend.signInHere('mara'),
    list
      .asked()
      .then(newestEntries.loadIfDirty)
      .then(() => list.release()),
  ])
  await vi.waitFor(() => expect(getGroupWrappers().some(({ newestEntry }) => newestEntry?.text)).toBe(true))
})

it('remembers over a restart that the start page lacks what is new', async () => {
  await newestEntries.load()
  appEvents.send('badges:groups', {} as never) // behind a chat, say
  // Looks at the stored copy and not at the live one, since only what is stored outlasts a
  // restart.
  expect(zvStorage.p.groupsMetaData).toMatchObject({ hasUnshownNews: true })
})

it('loads the newest messages once when many groups have news on the start page', async () => {
  const load = vi.spyOn(MessagesDataService, 'listLatestMessagesForGroups').mockClear()
  const route = router.currentRoute.value
  // The route is set by hand, without a navigation: the start page counts as shown, but no screen
  // is opened that could load something itself.
  router.currentRoute.value = { ...route, name: 'home.main.dashboard' }
  const rose = (name: string) => name === 'messageSum'
  // One event for each group, all in the same turn. They have to be gathered into one request,
  // which fetches the messages for the groups together.
  for (const { group } of getGroupWrappers()) appEvents.send('badges:groups', { topId: group.id, rose, isReset: false })
  await flushPromises()
  // The router is shared with the other tests, so the route from before is put back.
  router.currentRoute.value = route
  expect(load).toHaveBeenCalledTimes(1)
})

const people = (...userIds: string[]) => ({ userIds, userGroupIds: [] })
/**
 * The three roles belong together, as a managed group is saved with all of them; u3 stays the
 * owner throughout, so that only the readers differ.
 */
const rolesWith = (readerRestriction: Group['readerRestriction']) => ({
  readerRestriction,
  authorRestriction: people(),
  ownerRestriction: people('u3'),
})

it('saving a managed group brings nobody back whom another administrator has removed meanwhile', async () => {
  const onServer = backend.tenant().groups.get('g4')!
  // The server has u6 by now, while the form was opened when u5 was still the reader.
  Object.assign(onServer, rolesWith(people('u6')))
  const before = { name: onServer.name, options: onServer.options!, ...rolesWith(people('u5')) }
  const wanted = { ...before, name: 'Quay', ...rolesWith(people('u5', 'u4')) }
  await GroupCacheService.changeManaged(before, wanted, { ...onServer, ...before })
  // Only the difference between before and wanted is carried over, which is u4. So u5, who is in
  // both, isn't added again, and u6, whom the form never saw, isn't removed: u6 and u4 remain.
  expect(onServer).toMatchObject({ name: 'Quay', readerRestriction: { userIds: ['u6', 'u4'] } })
})

it('the late answer to a change brings back no group that the user has left by it', async () => {
  const ownerRestriction = { userIds: ['u3'], userGroupIds: [] }
  const { id } = await GroupDataService.create({ name: 'Handed over', ownerRestriction })
  const { group } = (await GroupCacheService.getOrLoadGroupWrapper(id))!
  // The change reaches the server, but its answer is held until the group has been dropped here.
  const answer = await backend.hold(`PUT /service/group/v1/${id}/member/restriction`)
  const saved = GroupCacheService.changeRoles(group, { ...group, ownerRestriction }, { withOwners: true })
  await answer.asked()
  groupLoading.dropGroup(id, true) // the chat has told of it
  await groupLoading.settled()
  // The answer contains the record of the group. Merged without a check it would put the group
  // back into the list, where the user no longer belongs.
  await answer.release()
  await saved
  expect(getGroupWrapper(id)).toBeUndefined()
})

it('a chat that was made without an answer is the one that the next try opens', async () => {
  const chat = { rapid: true, name: '', ownerRestriction: { userIds: ['u2', 'u3'] } }
  const lost = { status: 0 }
  // Taken before the spy is set, so that the replacement can still create the chat for real.
  const { create } = GroupDataService
  // The chat is made on the server, then the call fails as if the connection had broken before the
  // answer.
  vi.spyOn(GroupDataService, 'create').mockImplementationOnce(async (group) => {
    await create(group)
    throw lost
  })
  // The list fails as well, so the first try can't find out that its chat exists and has to pass
  // the error on.
  loadGroups.mockRejectedValueOnce(lost)
  const before = backend.tenant().groups.size
  await expect(GroupCacheService.create(chat)).rejects.toBe(lost)
  // The second try finds the chat by its people, the creator u1 included, and opens it: the server
  // has one more group than before, not two.
  const { group } = await GroupCacheService.create(chat)
  expect(group.ownerRestriction.userIds.toSorted()).toEqual(['u1', 'u2', 'u3'])
  expect(backend.tenant().groups.size).toBe(before + 1)
  // The try before was answered, so the same people now mean a further chat.
  await GroupCacheService.create(chat) // on purpose
  expect(backend.tenant().groups.size).toBe(before + 2)
})

it('administrators have a managed group as soon as they have put themselves into it, and no longer than that', async () => {
  const onServer = Object.assign(backend.tenant().groups.get('g4')!, rolesWith(people()))
  // Nobody but the owner u3 is in the group now, so the reload takes it out of this user's list if
  // it was there.
  await groupLoading.reloadList()
  const outside = { name: onServer.name, options: onServer.options!, ...rolesWith(people()) }
  const inside = { ...outside, ...rolesWith(people('u1')) }
  // u1, who is signed in, becomes a reader. The group has to be cached when the call is over,
  // without waiting for the next list.
  await GroupCacheService.changeManaged(outside, inside, onServer)
  expect(GroupCacheService.existsCachedGroup('g4')).toBe(true)
  // The same the other way round: having removed themselves, they must not keep the group until a
  // list comes.
  await GroupCacheService.changeManaged(inside, outside, onServer)
  expect(GroupCacheService.existsCachedGroup('g4')).toBe(false)
})

it('lets go of a hidden chat that the server does not know any more: no list could tell', async () => {
  const { group } = getGroupWrappers().find(({ group: { rapid } }) => rapid)!
  // Hidden first, because a hidden chat is missing from the list anyway: its absence there says
  // nothing about whether it still exists.
  await GroupCacheService.hideGroup(getGroupWrapper(group.id)!)
  backend.tenant().groups.delete(group.id)
  // The answer 404 to a question about its messages is the sign that the chat is gone. The caller
  // gets the error, and the cache lets go of the chat and its content.
  await expect(findDeleted(group.id, ['m1'])).rejects.toMatchObject({ status: 404 })
  await vi.waitFor(() => expect(getGroupWrapper(group.id)).toBeUndefined())
  expect(told).toContain(`clearcache ${group.id}`)
  await backend.cause('reset')
})
