// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { effectScope, reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import { UserCacheService } from '../data/UserCacheService'
import { useRoleSectionController } from './RoleSectionController'

const backend = useBackend(UserCacheService.start)

test.each([
  ['jonas', ['ug4']], // which only administrators may select
  ['mara', []],
])('"Remove all" by %s leaves the user groups that are out of sight', async (name, left) => {
  await backend.signInHere(name)
  const restriction = reactive({ userIds: ['u4'], userGroupIds: ['ug1', 'ug4'] })
  const scope = effectScope()
  // The controller registers a clean-up with `onScopeDispose`, so it runs in a scope as it would
  // in a component.
  const section = scope.run(() => useRoleSectionController({ restriction }, () => undefined))!
  // The user groups arrive later. Once ug1 is listed, it is known which of them are out of sight.
  await vi.waitFor(() => expect(section.holders.value.some(({ id }) => id === 'ug1')).toBe(true))
  section.removeAll()
  // The lists are changed in place: `removeAll` empties both and puts back the ids of the unseen
  // groups, here ug4 for jonas.
  expect(restriction).toEqual({ userIds: [], userGroupIds: left })
  scope.stop()
  await backend.signOutHere()
})

test('whoever looks at a list stands in it before the server has told of the others', async () => {
  await backend.signInHere('tom')
  const { user } = await UserCacheService.getCurrentUser()
  // Holds back the answer to the search, so that the list can be looked at while the request is
  // still open.
  const others = await backend.hold('PUT /service/user/v1/search')
  const restriction = reactive({ userIds: [user.id], userGroupIds: [] })
  const scope = effectScope()
  const section = scope.run(() => useRoleSectionController({ restriction }, () => undefined))!
  await others.asked()
  expect(section.holders.value).toMatchObject([{ profile: { userDisplayName: 'Keller, Tom' } }])
  await others.release()
  scope.stop()
  await backend.signOutHere()
})
