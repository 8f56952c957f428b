/*
 * Checks which texts tell people of the same name apart. Each test first writes its users into the
 * store with `update` and only then asks `differenceOf`, because the answer depends on who else is
 * in the store at that moment.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AppSystemService } from '@/tenant/AppSystemService'
import { profileFields } from '../../backend/tenant/demo/profileFields'
import type { User } from './data/User'
import * as userStore from './data/userStore'
import { differenceOf, fullNameOf } from './differenceOf'

beforeEach(() => {
  vi.spyOn(AppSystemService, 'getUserProfileCustomFields').mockReturnValue(profileFields())
  // The cases reuse the ids u0, u1 and so on. With nobody signed in this empties the map of users,
  // so that nobody from an earlier case counts as a namesake.
  userStore.clear()
})

const berlin = { custom2: '2' }
const hamburg = { custom2: '12' }
const staff = { custom3: '30' }
const lead = { custom3: '31' }

// A text is told only if it rules out somebody who is still alike. For the first of "sites and
// functions", "Berlin" rules out the third person and "Staff" then the second; for the third,
// "Hamburg" rules out both at once, so "Staff" is left out.
test.each<[what: string, people: Partial<User>[], differences: (string | undefined)[]]>([
  ['a name that nobody else has', [berlin], [undefined]],
  ['another name', [berlin, { ...hamburg, firstname: 'Olaf' }], [undefined, undefined]],
  [
    'sites',
    [
      { ...berlin, custom1: '7' },
      { ...hamburg, custom1: '8' },
    ],
    ['Berlin', 'Hamburg'],
  ],
  [
    'sites and functions',
    [
      { ...berlin, ...staff },
      { ...berlin, ...lead },
      { ...hamburg, ...staff },
    ],
    ['Berlin, Staff', 'Berlin, Team lead', 'Hamburg'],
  ],
  ['somebody of whom nothing is known', [berlin, {}], ['Berlin', undefined]],
  [
    'a number, where nothing else differs',
    [
      { ...berlin, custom1: '7' },
      { ...berlin, custom1: '8' },
    ],
    ['7', '8'],
  ],
  [
    'the address to sign in with, whichever kind it is',
    [{ email: 'olga@a.example' }, { mobilePhoneNumber: '+491711' }, { mobilePhoneNumber: '+491712' }],
    ['olga@a.example', '+491711', '+491712'],
  ],
  ['what the user may not read', [{ custom5: 'a@b.example' }, { custom5: 'c@d.example' }], [undefined, undefined]],
  ['somebody who was deleted', [berlin, { ...hamburg, state: 'DELETED' }], [undefined, undefined]],
])('people are told apart: %s', (_what, people, differences) => {
  const wrappers = people.map((known, index) =>
    userStore.update({ id: `u${index}`, firstname: 'Olga', lastname: 'Müller', ...known } as User),
  )
  expect(wrappers.map(({ smallProfile }) => differenceOf(smallProfile))).toEqual(differences)
})

test('a difference goes with the other person, and follows a change', () => {
  const [first, second] = [berlin, hamburg].map((site, index) =>
    userStore.update({ id: `u${index}`, lastname: 'Müller', ...site } as User),
  )
  expect(differenceOf(first!.smallProfile)).toBe('Berlin')
  expect(fullNameOf(first!.smallProfile)).toBe('Müller · Berlin')
  // The new `lastModified` makes this news; with the old one `update` would leave the record as it
  // is. The same object is written to, so `first` shows the change.
  userStore.update({ ...first!.user, custom2: '21', lastModified: 'now' })
  expect(differenceOf(first!.smallProfile)).toBe('Vienna')
  userStore.drop(second!.user.id)
  expect(differenceOf(first!.smallProfile)).toBeUndefined()
})
