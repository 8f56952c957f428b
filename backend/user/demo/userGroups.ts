/*
 * Stores four demo groups: one lists people by id, one matches a profile value, one does both, and
 * the last takes in everybody. The ids and option values refer to the demo users, so they have to
 * change together.
 */
import type { Id, Multilingual } from '@/shell/records'
import type { UserGroup } from '@/user/data/User'
import { both } from '../../frame/people'
import type { Tenant } from '../../frame/tenant'
import { everybodyGroup } from '../userGroups'

/** By name, by profile, one that only administrators see, and everybody. */
export function addUserGroups({ userGroups }: Tenant) {
  // The fields in more are spread last and so replace the empty defaults.
  const add = (id: Id, title: Multilingual, description: Multilingual, more: Partial<UserGroup>) =>
    userGroups.set(id, { id, title, description, additionalUserIds: [], readProtection: [], ...more })
  add('ug1', both('Leitung', 'Board'), both('Leitung der Organisation', 'Heads of the organization'), {
    additionalUserIds: ['u1', 'u2', 'u3'],
  })
  add(
    'ug2',
    both('Büro Hamburg', 'Hamburg office'),
    both('Alle am Standort Hamburg', 'Everybody at the Hamburg site'),
    {
      userVisibility: { custom2: ['12'] },
    },
  )
  // u14 has no custom3 in the demo data, so the profile rule alone would miss them.
  add('ug3', both('Nachtschicht', 'Night shift'), both('Wer nachts arbeitet', 'Those who work at night'), {
    additionalUserIds: ['u14'],
    userVisibility: { custom3: ['30'] },
    readProtection: ['ADMIN'],
  })
  userGroups.set('ug4', everybodyGroup('ug4'))
}
