/*
 * Checks which stored states are given back and when a layout counts as old. The tests put records
 * straight into `zvStorage.p`, without loading or restarting, and share one `stored`, so what one
 * case leaves there is seen by the next unless it is removed.
 */
import { expect, it, vi } from 'vitest'
import { UserService } from '../session/UserService'
import { storedState } from './storedState'
import { zvStorage } from './zvStorage'

interface Links {
  links: string[]
  info: { userId?: string | null }
}
const stored = storedState<Links>({
  keys: { links: 'testLinks', info: 'testInfo' },
  version: ['testVersion', '1.1'],
  owner: ({ info }) => info.userId,
})

it.each([
  ['my own', 'me', { testLinks: ['a'], testInfo: { userId: 'me' } }, true],
  ['another user’s', 'you', { testLinks: ['a'], testInfo: { userId: 'me' } }, false],
  ["nobody's", null, { testLinks: ['a'], testInfo: { userId: null } }, false],
  ['incomplete', 'me', { testInfo: { userId: 'me' } }, false],
])('gives back what is stored when it is %s: %#', (_case, userId, records, isGiven) => {
  vi.spyOn(UserService, 'getUserId').mockReturnValue(userId)
  // The incomplete case brings no `testLinks`; those of the case before would complete it.
  for (const key of ['testLinks', 'testInfo']) delete zvStorage.p[key]
  Object.assign(zvStorage.p, records)
  expect(stored.restore()).toEqual(isGiven ? { links: ['a'], info: { userId: 'me' } } : undefined)
})

it('tells of an old layout once, and of none after a reset', () => {
  zvStorage.p.testVersion = '1.0'
  // The first call writes `1.1` over `1.0`, so the second finds both layouts equal.
  expect([stored.hasOldLayout(), stored.hasOldLayout()]).toEqual([true, false])
  zvStorage.p.testVersion = '1.0'
  stored.reset({ links: [], info: {} })
  expect(stored.hasOldLayout()).toBe(false)
  expect(zvStorage.p).toMatchObject({ testLinks: [], testInfo: {}, testVersion: '1.1' })
})
