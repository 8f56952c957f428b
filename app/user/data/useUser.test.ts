/*
 * Drives the composable against the real store and a stubbed loader whose calls share one promise.
 * That separates the two sources of a name: what the store holds shows without waiting, and what
 * the loader answers counts only while its id is still the wanted one.
 */
import { effectScope, nextTick, ref } from 'vue'
import { expect, it, vi } from 'vitest'
import type { User, UserWrapper } from './User'
import { UserCacheService } from './UserCacheService'
import * as userStore from './userStore'
import { useUser } from './useUser'
import { later } from '@/testing/later'

const userNamed = (id: string, lastname: string) => ({ id, lastname, lastModified: lastname }) as User

it('shows held users at once, follows their changes, and never an answer for another id', async () => {
  const answer = later<UserWrapper>()
  const load = vi.spyOn(UserCacheService, 'getUser').mockReturnValue(answer.promise)
  userStore.hold(userNamed('b', 'Berg'))
  const id = ref('a')
  const shown = effectScope().run(() => useUser(id))!
  const name = () => shown.value?.smallProfile.userDisplayName
  expect(name()).toBeUndefined()

  id.value = 'b'
  expect(name()).toBe('Berg')
  // The name came straight from the store; the watcher that calls the loader runs only with this
  // tick.
  await nextTick()
  expect(load.mock.calls).toEqual([['a'], ['b']])
  userStore.hold(userNamed('b', 'Brandt'))
  expect(name()).toBe('Brandt')

  id.value = 'c'
  answer.resolve({ user: { id: 'a' }, smallProfile: { userDisplayName: 'A' } } as UserWrapper)
  await nextTick()
  expect(name()).toBeUndefined()
  userStore.hold(userNamed('c', 'Cohn')) // came with another screen's request
  expect(name()).toBe('Cohn')
})
