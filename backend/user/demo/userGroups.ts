import { both } from '../../frame/people'
import type { Tenant } from '../../frame/tenant'
import { everybodyGroup } from '../userGroups'

/** By name, by profile, one that only administrators see, and everybody. */
export function addUserGroups({ userGroups }: Tenant) {
  userGroups.set('ug1', {
    id: 'ug1',
    title: both('Leitung', 'Board'),
    description: both('Leitung der Organisation', 'Heads of the organization'),
    additionalUserIds: ['u1', 'u2', 'u3'],
    readProtection: [],
  })
  userGroups.set('ug2', {
    id: 'ug2',
    title: both('Büro Hamburg', 'Hamburg office'),
    description: both('Alle am Standort Hamburg', 'Everybody at the Hamburg site'),
    additionalUserIds: [],
    userVisibility: { custom2: ['12'] },
    readProtection: [],
  })
  userGroups.set('ug3', {
    id: 'ug3',
    title: both('Nachtschicht', 'Night shift'),
    description: both('Wer nachts arbeitet', 'Those who work at night'),
    additionalUserIds: ['u14'],
    userVisibility: { custom3: ['30'] },
    readProtection: ['ADMIN'],
  })
  userGroups.set('ug4', everybodyGroup('ug4'))
}
