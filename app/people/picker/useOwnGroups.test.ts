// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { expect, test, vi } from 'vitest'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { createPicks } from './picks'
import { useOwnGroups } from './useOwnGroups'

const backend = useBackend(() => {
  UserCacheService.start()
  GroupCacheService.start()
})

test('a group stands for all in it, also by user groups, until it is taken out again', async () => {
  const group = [...backend.tenant().groups.values()].find(({ name }) => name === 'Hamburg')!
  // With a user group in the restriction, u4 can be expected below without being named in userIds.
  group.readerRestriction = { userIds: ['u7', 'u9'], userGroupIds: ['ug2'] } // u7 is deleted
  await backend.signInHere('mara')
  // Lets the signed-in user be picked too, should the group contain them.
  const picks = createPicks({ canInviteHimself: true })
  const groups = useOwnGroups(picks, () => 'ham')
  const wrapper = await vi.waitUntil(() => groups.shown.value.find(({ displayName }) => displayName === 'Hamburg'))
  // Picked by hand before the group, to show that taking the group out leaves others alone.
  picks.pickUser((await UserCacheService.getUser('u2')) as never)
  await groups.pick(wrapper)
  expect([...picks.users.keys()]).toEqual(expect.arrayContaining(['u2', 'u4', 'u9']))
  expect([picks.users.has('u7'), groups.signOf(wrapper)]).toEqual([false, 'picked'])
  // The second call takes out the ids noted for the group; u2 isn't among them and stays.
  await groups.pick(wrapper)
  expect([[...picks.users.keys()], groups.signOf(wrapper)]).toEqual([['u2'], 'free'])
})
