/*
 * Checks how edits that two people make to one group at the same time are merged, for its roles
 * and for its name and options. Each row of the table holds the roles before, as one person wants
 * them, as others have saved them by now, and as they must end.
 */
import { expect, test } from 'vitest'
import { mergeRecords } from '@/tenant/mergeChanges'
import type { Roles } from './groupRules'
import { mergeRoles } from './sharedEditing'

/** "owners / members / members with extended rights", one letter for each person, digits for user groups. */
const roles = (text: string): Roles => {
  // 'a/bc/' gives the owner a, the readers b and c and no authors; `match` returns null for an
  // empty part.
  const [ownerRestriction, readerRestriction, authorRestriction] = text.split('/').map((part) => ({
    userIds: part.match(/[a-z]/g) ?? [],
    userGroupIds: part.match(/\d/g) ?? [],
  }))
  return { ownerRestriction, readerRestriction, authorRestriction } as Roles
}

// Order counts in the results: in the first row d is already saved and c is appended, so 'bdc'.
test.each([
  ['both add somebody', 'a/b/', 'a/bc/', 'a/bd/', 'a/bdc/'],
  ['one adds, the other removes', 'a/bc/', 'a/bcd/', 'a/b/', 'a/bd/'],
  ['who was removed gets no new role', 'a/bc/', 'ac/b/', 'a/b/', 'a/b/'],
  ['the last move counts', 'a/bc/', 'ac/b/', 'a/b/c', 'ac/b/'],
  ['who was moved by the other is still removed', 'a/b/', 'a//', 'ab//', 'ab//'],
  ['both add the same person', 'a//', 'a/b/c', 'ab/c/', 'ab//c'],
  ['user groups', 'a/1/', 'a/12/', 'a/3/', 'a/32/'],
])('%s', (_case, before, wanted, now, result) => {
  expect(mergeRoles(roles(before), roles(wanted), roles(now))).toEqual(roles(result))
})

test('only what was changed of name and options replaces what others have saved', () => {
  const options = (color: string, messageCreateByOwnerOnly = false) => ({
    color,
    messageCreateByOwnerOnly,
    groupInvitationByAnyUser: false,
    eventCreationByAnyUser: false,
  })
  // The colour goes from 1 to 3 on one side, name and owner flag change on the other; all three
  // must survive.
  const before = { name: 'Old', options: options('1') }
  const now = { name: 'New', options: options('1', true) }
  expect(mergeRecords(before, { name: 'Old', options: options('3') }, now)).toEqual({
    name: 'New',
    options: options('3', true),
  })
})
