// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { NavigationService } from '@/navigation/NavigationService'
import { t } from '@/shell/languages/texts'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { AddUsersParameters, PickedUser } from '@/user/picker/records'
import { GroupCacheService } from '../data/GroupCacheService'
import { GroupDataService } from '../data/GroupDataService'
import { GroupMemberService } from './GroupMemberService'

const backend = useBackend(GroupCacheService.start)
/**
 * Takes the place of real navigation; the tests read the new group's id from its first argument.
 */
const opened = vi.spyOn(NavigationService, 'navigateToGroup').mockReturnValue(undefined)
let asked: AddUsersParameters

/** The user picks these people, or goes back. */
function answer(ids?: string[]) {
  // Null means going back, while an empty array means going on with nobody picked. The parameters
  // are kept in `asked` for the expectations.
  ZvModalService.showAddUsersAndUserGroupsFromRight = async (parameters = {}) => {
    asked = parameters
    return ids ? { users: ids.map((userId) => ({ userId }) as PickedUser), userGroups: [] } : null
  }
}

beforeEach(async () => {
  // The spy is shared by the tests, so without this `calls[0]` could come from an earlier one.
  opened.mockClear()
  await backend.signInHere('tom')
})
afterEach(() => backend.signOutHere())

test('a group is created with those who were picked, and its creator has the rights at once', async () => {
  // u2 is picked twice, yet the readers expected below hold u2 once, in the order of picking.
  answer(['u2', 'u3', 'u2'])
  const created = await GroupMemberService.selectMembersAndCreateGroup({ name: 'Sailing', description: '' })
  expect(created).toBe('success')
  const wrapper = GroupCacheService.getGroupWrapper(opened.mock.calls[0]![0])!
  expect(wrapper).toMatchObject({ displayName: 'Sailing', isCurrentUserGroupOwner: true })
  expect(wrapper.group.readerRestriction.userIds).toEqual(['u2', 'u3'])
  expect(asked).toMatchObject({ showBackInsteadOfCancelButton: true })
})

test('the limit of a chat counts whoever begins it', async () => {
  // With a limit of 8 the dialog may take 7 people, as the user fills one place; the message still
  // names 8.
  const properties = { ...TenantConfigurationService.getTenantProperties(), maxMembersInRapidGroup: 8 }
  const tenant = vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue(properties)
  ZvModalService.showAddUsersAndUserGroupsFromBottom = async (parameters = {}) => {
    asked = parameters
    return null
  }
  await GroupMemberService.selectMembersAndStartDirectMessage()
  // Restored before the expectations, so that a failing one doesn't leave the changed tenant to
  // later tests.
  tenant.mockRestore()
  const message = t('addmembers.notification.info.no_more_members_in_rapid_group_allowed', properties)
  expect(asked).toMatchObject({ maxNewMembersCount: 7, maxNewMembersCountReachedMessage: message })
})

test('who goes back creates nothing, and a failure leaves the form to try again', async () => {
  const count = backend.tenant().groups.size
  answer()
  expect(await GroupMemberService.selectMembersAndCreateGroup({ name: 'Sailing' })).toBeUndefined()
  // Picking nobody still goes on to create the group, which then meets the status 500.
  answer([])
  await backend.cause('fail', { match: 'POST /service/group', status: 500 })
  await expect(GroupMemberService.selectMembersAndCreateGroup({ name: 'Sailing' })).rejects.toThrow('500')
  expect([backend.tenant().groups.size, opened.mock.calls.length]).toEqual([count, 0])
})

test('a lost answer makes no second group, and who tries again finds the people picked', async () => {
  const count = backend.tenant().groups.size
  // Taken before the spy replaces it, so that the mock can still call the real one.
  const create = GroupDataService.create
  // The same object goes into both tries and carries the picked people from the first to the
  // second.
  const chosen = {}
  const select = () => GroupMemberService.selectMembersAndCreateGroup({ name: 'Rowing' }, undefined, undefined, chosen)
  const noAnswer = Object.assign(new Error('no answer'), { status: 0 })
  const list = vi.spyOn(GroupDataService, 'loadGroups')
  // The group does reach the backend, but the caller gets an error with status 0. As the list
  // fails too, loading it can't show that the group exists.
  vi.spyOn(GroupDataService, 'create').mockImplementationOnce(async (group) => {
    await create(group)
    list.mockRejectedValue(noAnswer) // whoever asks: other loads run beside it
    throw noAnswer
  })
  answer(['u2'])
  await expect(select()).rejects.toThrow('no answer')
  list.mockRestore()

  answer(['u2', 'u3'])
  expect(await select()).toBe('success')
  // The second dialog starts with u2 from the first try, and the single group ends up with both u2
  // and u3.
  expect(asked.pickedUsers).toEqual([{ userId: 'u2' }])
  expect(backend.tenant().groups.size).toBe(count + 1)
  const group = [...backend.tenant().groups.values()].find(({ name }) => name === 'Rowing')!
  expect(group.readerRestriction.userIds).toEqual(['u2', 'u3'])
})
