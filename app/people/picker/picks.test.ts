/*
 * Checks the rules of picking through the notices they cause and the order of what is left in the
 * map. A first table taps people one by one, a second test picks a whole search result, and the
 * last one looks at the search among user groups. The notices land in one shared list, which is
 * emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { UserWrapper } from '@/user/data/User'
import type { AddUsersParameters } from '@/user/picker/records'
import { UserCacheService } from '@/user/data/UserCacheService'
import { useAllowedUserGroups } from './useAllowedUserGroups'
import { createPicks } from './picks'

const person = (id: string) => ({ user: { id }, smallProfile: { userDisplayName: `Name ${id}` } }) as UserWrapper
const told: unknown[] = []

beforeEach(async () => {
  await ZvLanguageService.setLanguage('en')
  // Emptied in place, since the constant is shared by the mock and the expectations.
  told.length = 0
  vi.spyOn(UserService, 'getUserId').mockReturnValue('me')
  vi.spyOn(NotificationFactory, 'info').mockImplementation((text) => void told.push(text))
})

const LIMIT = 'No more'
// In the taps column each id is one call of pickUser. The limit of 0 has its own row because it
// must count as a limit and not as a missing one.
test.each<[string, AddUsersParameters, taps: string, picked: string, notices: string[]]>([
  ['a second tap takes somebody out again', {}, 'a b a', 'b', []],
  ['nobody picks themselves', {}, 'me a', 'a', ['You cannot invite yourself.']],
  ['unless the caller wants it', { canInviteHimself: true }, 'me', 'me', []],
  [
    'who is in the list stays there once',
    { alreadyIncludedUserIds: ['a'] },
    'a b',
    'b',
    ['Name a is already in the list.'],
  ],
  ['no more than allowed', { maxNewMembersCount: 2, maxNewMembersCountReachedMessage: LIMIT }, 'a b c', 'a b', [LIMIT]],
  ['not even one', { maxNewMembersCount: 0, maxNewMembersCountReachedMessage: LIMIT }, 'a', '', [LIMIT]],
])('%s', (_name, parameters, taps, picked, notices) => {
  const { users, pickUser } = createPicks(parameters)
  for (const id of taps.split(' ')) pickUser(person(id))
  expect([...users.keys()].join(' ')).toBe(picked)
  expect(told).toEqual(notices)
})

test('all who were found are picked up to the limit, which is told once', () => {
  const picks = createPicks({
    alreadyIncludedUserIds: ['b'],
    pickedSinglyUserIds: ['admin'],
    maxNewMembersCount: 3,
    maxNewMembersCountReachedMessage: LIMIT,
  })
  picks.pickUser(person('c'))
  // Left after the filter are a, d, e and f: me is the signed-in user, admin may only be picked
  // singly, b is in the list and c is picked. With c there already, a and d fill the limit of 3, e
  // is refused with the one notice, and f isn't tried.
  picks.pickAll(['me', 'admin', 'a', 'b', 'c', 'd', 'e', 'f'].map(person))
  expect([...picks.users.keys()]).toEqual(['c', 'a', 'd'])
  expect(told).toEqual([LIMIT])
})

test('user groups are found by the beginning of their title, also with the blank that phones add to a word', async () => {
  const groups = ['Everybody', 'Night shift'].map((en) => ({ id: en, title: { en } }))
  // The mock never calls the function that load passes in, so the groups come from the resolved
  // value alone.
  vi.spyOn(UserCacheService, 'loadUserGroups').mockResolvedValue(groups as never)
  const { load, shown } = useAllowedUserGroups(() => 'everybody ')
  await load()
  expect(shown.value.map(({ id }) => id)).toEqual(['Everybody'])
})
