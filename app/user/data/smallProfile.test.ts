/*
 * Checks what `smallProfileOf` derives from a user record: names, sort name, state flags and the
 * inviter. The tables feed partial records through casts, so a row holds only the fields that
 * matter to it. One test goes to `normalForm` directly, on which the sort names rest.
 */
import { expect, it, vi } from 'vitest'
import { UserService } from '@/shell/session/UserService'
import { generateUserDisplayName, smallProfileOf } from './smallProfile'
import { normalForm } from '@/ui/utilities/normalForm'
import type { User } from './User'

// A first name alone doesn't sort: "Anna" with the alias "ab" is listed under "ab". The emoji row
// guards the short form, since taking the first UTF-16 unit would cut the emoji in half.
it.each([
  [{ firstname: 'Anna', lastname: 'Berg', alias: 'ab' }, 'Berg, Anna', 'A Berg', 'berg anna'],
  [{ lastname: 'Öz' }, 'Öz', 'Öz', 'oz'],
  [{ firstname: 'Anna', alias: 'ab' }, 'Anna', 'Anna', 'ab'],
  [{ alias: 'Nightshift' }, 'Nightshift', 'Nightshift', 'nightshift'],
  [{ firstname: '', lastname: null, alias: undefined }, '', '', ''],
  [{ firstname: '😀ri', lastname: 'Weiß' }, 'Weiß, 😀ri', '😀 Weiß', 'weiss 😀ri'],
])('%o is shown as "%s", in short "%s", and sorts as "%s"', (names, long, short, sortName) => {
  const { firstname, lastname, alias } = names as Partial<User>
  expect(generateUserDisplayName(firstname, lastname, alias)).toBe(long)
  expect(smallProfileOf({ id: 'x', ...names } as User)).toMatchObject({
    userDisplayName: long,
    userDisplayNameShort: short,
    userSortName: sortName,
  })
})

it('ends the direction in which a name is written with the name', () => {
  // U+202E reverses the writing direction. The isolating marks U+2068 and U+2069 around the name
  // keep that from reaching the text after it.
  const profile = smallProfileOf({ id: 'x', lastname: '\u202Egreb' } as User)
  expect(profile.userDisplayName).toBe('\u2068\u202Egreb\u2069')
})

it('compares letters of all Latin languages by their base letters', () => {
  expect(normalForm('Łukasz Ødegård Æsir İnce')).toBe('lukasz odegard aesir ince')
})

it.each([
  [{ state: 'CONFIRMED', invitationSent: true }, 'isConfirmed'],
  [{ state: 'INVITED', invitationSent: false }, 'isCreated'],
  [{ state: 'INVITED', invitationSent: true }, 'isInvited'],
  [{ state: 'DELETED', lastname: 'Berg' }, 'deleted'],
])('%o counts as %s only', (user, expected) => {
  const profile = smallProfileOf({ id: 'x', ...user } as User)
  const states = ['isConfirmed', 'isCreated', 'isInvited', 'deleted'] as const
  // Comparing the whole filtered list also proves that no second flag is set.
  expect(states.filter((state) => profile[state])).toEqual([expected])
  const { userDisplayName, profileAvatarImageUrl } = profile
  const isDeleted = expected === 'deleted'
  expect([userDisplayName, !profileAvatarImageUrl]).toEqual([
    isDeleted ? 'common.label.deleted_user_name' : '',
    isDeleted,
  ])
})

it('knows whom the signed-in user has invited', () => {
  // A missing inviter must not equal a missing own id.
  expect(smallProfileOf({ id: 'x' } as User).invitedByMe).toBe(false)
  vi.spyOn(UserService, 'getUserId').mockReturnValue('me')
  expect(smallProfileOf({ id: 'x', invitedBy: 'me' } as User).invitedByMe).toBe(true)
})
