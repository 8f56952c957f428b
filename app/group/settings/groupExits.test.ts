// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { CacheService } from '@/account/cache/CacheService'
import { t } from '@/shell/languages/texts'
import { router } from '@/shell/router'
import { NavigationService } from '@/navigation/NavigationService'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { GroupCacheService } from '../data/GroupCacheService'
import { GroupDataService } from '../data/GroupDataService'
import * as groupLoading from '../data/groupLoading'
import { closeWithGroup } from './closeWithGroup'
import { groupExits } from './groupExits'

const backend = useBackend(GroupCacheService.start)
/**
 * Resolves at once with the given answer and carries a `close`, so that it can stand in for a
 * popup that its user has already answered.
 */
const popup = <Answer>(answer: Answer) => Object.assign(Promise.resolve(answer), { close: () => undefined })

beforeEach(async () => {
  // Spies outlive a test, and several tests count calls: without this the calls of the test before
  // would be counted too.
  vi.clearAllMocks()
  vi.spyOn(ZvPopupService, 'confirm').mockImplementation(() => popup(true))
  vi.spyOn(ZvPopupService, 'alert').mockImplementation(() => popup(true as const))
  vi.spyOn(NotificationFactory, 'error').mockResolvedValue()
  vi.spyOn(NavigationService, 'navigateToGroupMembersTab').mockImplementation(() => undefined)
  vi.spyOn(NavigationService, 'navigateToHome').mockReturnValue()
  await backend.cause('reset')
  await backend.signInHere('tom')
  // Waits for the start-up loading to end, so that a failure which a test sets up meets the
  // request it is meant for and not one of these.
  await vi.waitUntil(() => GroupCacheService.getGroupsMetaData().alreadyInitializedLatestMessages)
  await groupLoading.settled()
})
afterEach(() => backend.signOutHere())

/**
 * Makes the group the active one and returns its wrapper. The signed-in user must be able to see
 * the group, otherwise the result is undefined in spite of the `!`.
 */
async function opened(id: string) {
  await GroupCacheService.setActiveGroup(id)
  return GroupCacheService.getGroupWrapper(id)!
}
/**
 * Looks at the active group in the cache, not at the route; without an active group it is false.
 */
const isOnScreen = (id: string) => GroupCacheService.getGroupsMetaData().activeGroupWrapper?.group.id === id

it('a group stays on screen until its user has really left', async () => {
  const kitchen = await opened('g6')
  // `times: 1` spends the failure on the first attempt, so the second `leave` below reaches the
  // server with the same wrapper.
  await backend.cause('fail', { status: 500, times: 1, match: 'DELETE /service/group/v1/g6' })
  expect(await groupExits.leave(kitchen)).toBe(false)
  expect(NotificationFactory.error).toHaveBeenCalledOnce()
  expect(isOnScreen('g6')).toBe(true)

  expect(await groupExits.leave(kitchen)).toBe(true)
  expect(isOnScreen('g6')).toBe(false)
  expect(GroupCacheService.getGroupWrapper('g6')).toBeUndefined()
  // Signed in as tom, the user has the id u4. This reads the backend's own record, as the cache
  // could have dropped the group without anybody having left.
  expect(backend.tenant().groups.get('g6')!.readerRestriction.userIds).not.toContain('u4')
})

it('whoever goes on elsewhere while the group is being left stays there', async () => {
  const kitchen = await opened('g6')
  const leaving = await backend.hold('DELETE /service/group/v1/g6')
  const left = groupExits.leave(kitchen)
  // `leave` remembers the path just before it sends the request. If the route changed earlier,
  // `/my-events` would be the remembered place, and the user would be sent home from it.
  await leaving.asked()
  const place = router.currentRoute.value
  router.currentRoute.value = { ...place, fullPath: '/my-events' }
  await leaving.release()
  expect([await left, vi.mocked(NavigationService.navigateToHome).mock.calls.length]).toEqual([true, 0])
  // The router is shared by all tests here, so the old place is put back.
  router.currentRoute.value = place
})

// Each row names the exit, the group to use it on and the request in `GroupDataService` that it
// ends in.
it.each([
  ['leave', 'g6', 'removeMember'],
  ['trash', 'g7', 'trashGroup'],
] as const)('nobody reads that "%s" has failed when only the answer was lost', async (exit, id, call) => {
  const wrapper = await opened(id)
  // Taken before the spy replaces it, so that the mock can still send the real request.
  const send = GroupDataService[call] as (...values: string[]) => Promise<unknown>
  // The backend does what it is asked, and only then the call rejects, with status 0 for an answer
  // that never came. The exit has to look the group up again and take its absence for success.
  vi.spyOn(GroupDataService, call).mockImplementationOnce(async (...values: string[]) => {
    await send(...values)
    throw Object.assign(new Error('connection lost'), { status: 0 })
  })
  expect(await groupExits[exit](wrapper)).toBe(true)
  expect(NotificationFactory.error).not.toHaveBeenCalled()
  expect(GroupCacheService.getGroupWrapper(id)).toBeUndefined()
})

it('who is in a group through a user group stays there, and is told why', async () => {
  // Now u4 is let in twice, by name and through the user group, and taking out the name alone
  // doesn't end the membership.
  backend.tenant().groups.get('g6')!.readerRestriction.userGroupIds.push('all')
  backend
    .tenant()
    .userGroups.set('all', { ...backend.tenant().userGroups.get('ug2')!, id: 'all', additionalUserIds: ['u4'] })
  const kitchen = await opened('g6')
  // True means here that the user is through with it, not that they have left; the last line shows
  // that the group is still open.
  expect(await groupExits.leave(kitchen)).toBe(true)
  expect(ZvPopupService.alert).toHaveBeenCalledOnce()
  expect(isOnScreen('g6')).toBe(true)
})

it('the last owner may leave one person, who takes over, and learns that a group without anybody else ends', async () => {
  const ideas = backend.tenant().groups.get('g7')! // its members are its owner and u15
  // With u5 as an author two others remain, u5 and u15, so nobody takes over by themselves and the
  // user is sent to the members tab.
  ideas.authorRestriction.userIds = ['u5']
  const wrapper = await GroupCacheService.getOrLoadGroupWrapper('g7', true)
  expect(await groupExits.leave(wrapper!)).toBe(true)
  expect(NavigationService.navigateToGroupMembersTab).toHaveBeenCalledWith('g7')
  expect(ideas.ownerRestriction.userIds).toEqual(['u4'])

  // Without u5 only u15 is left. The loaded group is out of date after such a change in the
  // backend, hence the forced reload.
  ideas.authorRestriction.userIds = []
  await GroupCacheService.getOrLoadGroupWrapper('g7', true)
  expect(await groupExits.leave(wrapper!)).toBe(true)
  expect(ideas.ownerRestriction.userIds).toEqual(['u15'])

  const readerRestriction = { userIds: ['u5', 'u6'], userGroupIds: [] }
  const own = await GroupCacheService.create({ name: 'Only me', readerRestriction })
  // `findOthers` filters out deleted users, so the list of others is empty although the group
  // names two, and the question becomes `leave_last`.
  for (const id of ['u5', 'u6']) backend.tenant().users.get(id)!.state = 'DELETED' // the group goes on naming them
  expect(await groupExits.leave(own)).toBe(true)
  // Three exits, but two questions: the first one ended at the members tab before anything was
  // asked.
  const asked = vi.mocked(ZvPopupService.confirm).mock.calls.map(([, body]) => body)
  expect(asked).toEqual((['leave_group', 'leave_last'] as const).map((name) => t(`groupsettings.popup.body.${name}`)))
  expect(backend.tenant().groups.has(own.group.id)).toBe(false)
})

it('an owner who was deactivated takes over nothing: whoever leaves chooses who does', async () => {
  const ideas = backend.tenant().groups.get('g7')!
  ideas.authorRestriction.userIds = ['u5']
  // The second owner, u6, is the deactivated one and doesn't count as a successor, so u4 is
  // treated as the last owner and stays one.
  ideas.ownerRestriction.userIds = ['u6', 'u4']
  const leave = async () => groupExits.leave((await GroupCacheService.getOrLoadGroupWrapper('g7', true))!)
  expect(await leave()).toBe(true)
  expect(NavigationService.navigateToGroupMembersTab).toHaveBeenCalledWith('g7')
  expect(ideas.ownerRestriction.userIds).toContain('u4')

  // With u1 there is an owner who can act, so leaving goes through and takes only u4 out of the
  // list.
  ideas.ownerRestriction.userIds = ['u6', 'u4', 'u1']
  expect(await leave()).toBe(true)
  expect(ideas.ownerRestriction.userIds).toEqual(['u6', 'u1'])
})

it('who is left with deactivated people only can leave them, once one of them is an owner', async () => {
  const { groups, users } = backend.tenant()
  const ideas = groups.get('g7')! // its members are its owner and u15
  // Both who remain, u6 and u15, are deactivated, so there is nobody to choose. As u6 is an owner
  // already, the user isn't sent to the members tab.
  ideas.ownerRestriction.userIds = ['u4', 'u6']
  Object.assign(users.get('u15')!, { enabled: false, lastModified: new Date().toISOString() })
  expect(await groupExits.leave((await GroupCacheService.getOrLoadGroupWrapper('g7', true))!)).toBe(true)
  expect(ideas.ownerRestriction.userIds).toEqual(['u6'])
})

it('who has become the last owner unnoticed is told so, not to try again', async () => {
  const ideas = backend.tenant().groups.get('g7')!
  ideas.authorRestriction.userIds = ['u5']
  ideas.ownerRestriction.userIds = ['u4', 'u1']
  const wrapper = await GroupCacheService.getOrLoadGroupWrapper('g7', true)
  // Changed after loading: the wrapper still names u1 as an owner, so the first check lets the
  // user go on. Only the refusal by the server makes `leave` reload the group, check again and
  // send them to the members.
  ideas.ownerRestriction.userIds = ['u4']
  expect(await groupExits.leave(wrapper!)).toBe(true)
  expect(NavigationService.navigateToGroupMembersTab).toHaveBeenCalledWith('g7')
  expect(NotificationFactory.error).not.toHaveBeenCalled()
})

it('who deletes a group after losing the right to it is told so, not to try again', async () => {
  const wrapper = await opened('g7')
  const people = (...userIds: string[]) => ({ userIds, userGroupIds: [] })
  const roles = { ownerRestriction: people('u15'), authorRestriction: people('u4') }
  // The wrapper was opened while u4 was the owner and keeps the old roles; on the server u4 is a
  // mere author by now.
  Object.assign(backend.tenant().groups.get('g7')!, roles)
  expect(await groupExits.trash(wrapper)).toBe(false)
  expect(ZvPopupService.alert).toHaveBeenCalledExactlyOnceWith('This is no longer possible', expect.any(String))
  expect(NotificationFactory.error).not.toHaveBeenCalled()
})

it('a group that could not be deleted stays, also for administrators who are not in it', async () => {
  const wrapper = await opened('g7')
  // The pattern covers more than the deletion: looking the group up afterwards fails as well, and
  // a look-up that fails must not pass for a group that is gone.
  await backend.cause('fail', { status: 200, times: 9, match: '/service/group' })
  expect(await groupExits.trash(wrapper)).toBe(false)
  expect(isOnScreen('g7')).toBe(true)
  await backend.cause('reset')

  const nobody = { userIds: [], userGroupIds: [] }
  const roles = { ownerRestriction: nobody, authorRestriction: nobody, readerRestriction: nobody }
  // Nobody is in g4 any more, so mara can reach it only through the administrators' list.
  Object.assign(backend.tenant().groups.get('g4')!, roles)
  await backend.signOutHere()
  await backend.signInHere('mara')
  await groupLoading.settled()
  const managed = (await GroupCacheService.loadGroupsForAdminRealm()).find(({ id }) => id === 'g4')!
  // Only the deletion fails this time. Mara's own groups lack g4 anyway, which proves nothing, so
  // `isDeleted` has to find it in the administrators' list to know that it still exists.
  await backend.cause('fail', { status: 200, times: 3, match: '/g4/trash' })
  // The first half of the test may have reported errors of its own; only the one of this attempt
  // is to be counted.
  vi.mocked(NotificationFactory.error).mockClear()
  expect(await groupExits.trash(GroupCacheService.initGroupForAppAdminRealm(managed))).toBe(false)
  expect(NotificationFactory.error).toHaveBeenCalledOnce()
})

it('administrators end groups that members have made, and learn nothing of what is in them', async () => {
  const { groups } = backend.tenant()
  Object.assign(groups.get('g7')!, { readerRestriction: { userIds: ['u4'], userGroupIds: [] } })
  await backend.signOutHere()
  // Nobody is signed in at this moment, so the list has to be refused.
  expect(await GroupCacheService.loadOtherGroups().catch(() => 'refused')).toBe('refused')
  await backend.signInHere('mara')
  await groupLoading.settled()
  const others = await GroupCacheService.loadOtherGroups()
  // Expected are all groups that are neither chats nor managed. Both sides are sorted, because the
  // order doesn't matter here.
  expect(others.map(({ id }) => id).sort()).toEqual(
    [...groups.values()].flatMap(({ id, rapid, managed }) => (rapid || managed ? [] : [id])).sort(),
  )
  const wrapper = GroupCacheService.initGroupForAppAdminRealm(others.find(({ id }) => id === 'g7')!)
  // Being listed gives no access: for mara, who isn't a member, loading the group itself answers
  // 404.
  await expect(GroupDataService.load('g7')).rejects.toMatchObject({ status: 404 })
  await backend.cause('fail', { status: 200, times: 3, match: '/g7/trash' })
  expect(await groupExits.trash(wrapper)).toBe(false)
  expect(groups.has('g7')).toBe(true)
  expect(await groupExits.trash(wrapper)).toBe(true)
  // Whoever tidies up deletes one after the other.
  expect(ZvPopupService.confirm).toHaveBeenLastCalledWith(
    'Delete group',
    expect.stringContaining('“Ideenkiste”'),
    'Yes, delete',
  )
  expect(groups.has('g7')).toBe(false)
})

it('a chat that could not be hidden comes back', async () => {
  await backend.cause('fail', { status: 500, times: 1, match: '/r1/hide' })
  const chat = await opened('r1')
  // Not awaited, so that the next line sees the lists before the server has answered: the chat
  // leaves them at once and returns only after the failure.
  const hidden = groupExits.hide(chat)
  expect([isOnScreen('r1'), GroupCacheService.getGroupWrappers()]).toEqual([false, expect.not.arrayContaining([chat])])
  await hidden
  expect(GroupCacheService.getGroupWrappers()).toContain(chat)
  // Loading that is still under way must not take the chat out again.
  await groupLoading.settled()
  expect(GroupCacheService.getGroupWrappers()).toContain(chat)
})

it('a picture that can not be sent makes no second group', async () => {
  const count = backend.tenant().groups.size
  await backend.cause('fail', { status: 500, times: 1, match: 'POST /service/image' })
  // Only the picture's request fails. `create` still resolves with the group, and the count below
  // would be two higher if it had been sent again.
  const { group } = await GroupCacheService.create({ name: 'New' }, 'data:image/png;base64,iVBORw0KGgo=')
  expect(GroupCacheService.getGroupWrapper(group.id)?.isCurrentUserGroupOwner).toBe(true)
  expect(backend.tenant().groups.size).toBe(count + 1)
})

it('the settings of a group close when it has gone, not when all groups are loaded anew', async () => {
  const close = vi.spyOn(ModalPresenterService, 'closeWithUpper').mockReturnValue()
  await opened('g6')
  // The watcher in `closeWithGroup` needs an owner outside a component; stopping the scope at the
  // end stops it.
  const dialog = effectScope()
  dialog.run(() => closeWithGroup('g6', vi.fn<() => void>()))
  const loaded = GroupCacheService.refreshGroupWrappers()
  await nextTick()
  // Makes sure that the gap really occurs: the wrapper is missing while the groups load, and
  // `closeWithGroup` holds on to its former value meanwhile.
  expect(GroupCacheService.getGroupWrapper('g6')).toBeUndefined()
  await loaded
  await nextTick()
  expect(close).not.toHaveBeenCalled()

  // Now the wrapper is missing with nothing being loaded, so the watched value turns undefined and
  // the dialog closes.
  groupLoading.dropGroup('g6', false)
  await vi.waitFor(() => expect(close).toHaveBeenCalledOnce())
  dialog.stop()
})

it('a group whose local data is rebuilt opens again, also when the groups come only at a later try', async () => {
  const kitchen = await opened('g6')
  await backend.cause('fail', { status: 500, times: 2, match: 'GET /service/group/v1' })
  CacheService.clearCacheForGroup(kitchen)
  await vi.waitFor(() => expect(NotificationFactory.error).toHaveBeenCalledOnce())
  await groupLoading.settled()
  expect(isOnScreen('g6')).toBe(false)
  // The failures are spent, so this load succeeds. Nobody calls `setActiveGroup` again: the group
  // that was open has to come back by itself.
  await groupLoading.reloadList()
  await vi.waitFor(() => expect(isOnScreen('g6')).toBe(true))
})
