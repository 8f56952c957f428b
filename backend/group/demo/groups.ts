/*
 * Fills a tenant with groups and chats to try the app with. `newGroup` turns short lists of ids
 * into a whole group, and `addGroups` stores the fixed ones before it adds what refers to them by
 * id: pictures, favourites and an invitation. Plain groups come last, because their number depends
 * on how many are there already.
 */
import type { Id } from '@/shell/records'
import type { Group } from '@/group/Group'
import { drawnPicture, setPicture } from '../../document/ownPictures'
import type { DemoOptions } from '../../frame/demoOptions'
import { setFavorite } from '../../frame/groupList'
import { isoMoment, moment } from '../../frame/moments'
import { people } from '../../frame/people'
import { now, type Tenant } from '../../frame/tenant'
import { emptyGroup } from '../groupService'
import { addInvitation } from '../invitations'

/** Who belongs to a group: ids of users, and of user groups ("ug…"). */
interface People {
  /**
   * Ids with one space between them. The first owner also counts as the creator.
   */
  owners: string
  authors?: string
  members?: string
}

/**
 * Without a list there are no ids at all. An empty text would give one empty id instead, so leave
 * the role out.
 */
const namedIn = (ids?: string) => people(...(ids?.split(' ') ?? []))

/**
 * Turns on one choice at most. The one for invitations brings that for events with it.
 */
const option = (color: string, on?: 'messageCreateByOwnerOnly' | 'groupInvitationByAnyUser') => ({
  color,
  messageCreateByOwnerOnly: on === 'messageCreateByOwnerOnly',
  groupInvitationByAnyUser: on === 'groupInvitationByAnyUser',
  eventCreationByAnyUser: on === 'groupInvitationByAnyUser',
})

/**
 * The day rests on the length of the id: "g1" gives 62 and "g10" gives 63. `more` comes last, so
 * it can replace anything set before, as the notices do with their options.
 */
export const newGroup = (id: Id, name: string, color: string, roles: People, more: Partial<Group> = {}): Group => ({
  ...emptyGroup(id, roles.owners.split(' ')[0]!, moment(`${60 + id.length} 09:00`)),
  name,
  options: option(color),
  ownerRestriction: namedIn(roles.owners),
  authorRestriction: namedIn(roles.authors),
  readerRestriction: namedIn(roles.members),
  ...more,
})

/**
 * All people of a chat are owners, as in those that the service creates, and it has no name.
 */
const chat = (id: Id, owners: string) => newGroup(id, '', '-1', { owners }, { rapid: true })

/**
 * A function, so that each call makes new objects: tenants filled from one list would otherwise
 * change each other's groups.
 */
const groups = (): Group[] => [
  newGroup(
    'g1',
    'Project Harbour',
    '0',
    { owners: 'u1 u3', members: 'u2 u4 u5 u15' },
    { description: 'Umbau von Kai 4: Planung, Termine, Fotos.', createdAt: isoMoment('380 16:40') },
  ),
  newGroup(
    'g2',
    'Notices',
    '1',
    { owners: 'u1 u2', members: 'u3 u4 u5 u16 u17 u18' },
    { options: option('1', 'messageCreateByOwnerOnly') },
  ),
  newGroup(
    'g3',
    'Volunteers',
    '2',
    { owners: 'u3', authors: 'u4', members: 'u2 u5 u19 u20' },
    { options: option('2', 'groupInvitationByAnyUser') },
  ),
  newGroup('g4', 'Hamburg', '3', { owners: 'u1', members: 'ug2' }, { managed: true }),
  newGroup('g5', 'Quiet room', '-1', { owners: 'u2', members: 'u4 u21' }),
  newGroup('g6', 'Kitchen', '4', { owners: 'u5', members: 'u1 u3 u4 u22 u23' }),
  newGroup('g7', 'Ideenkiste', '5', { owners: 'u4', members: 'u15' }),
  newGroup('g8', 'Betriebsausflug', '6', { owners: 'u1', members: 'u2 u3 u24 u25' }),
  newGroup('g9', 'IT Support', '0', { owners: 'u2', members: 'u1 u3 u4 u5 u26' }),
  newGroup('g10', 'Lauftreff', '2', { owners: 'u3', members: 'u4 u27 u28 u29' }),
  newGroup('g11', 'Marketing', '4', { owners: 'u1', members: 'u3 u4 u30' }),
  newGroup('g12', 'Fahrgemeinschaft Nord', '5', { owners: 'u5', members: 'u4 u31' }),
  chat('r1', 'u1 u4'),
  chat('r2', 'u4 u15'),
  chat('r3', 'u1 u3 u4'),
  chat('r4', 'u1 u3 u4 u5'),
  chat('r5', 'u4 u6'),
]

/** Plain groups, to try long lists. */
function addMoreGroups(tenant: Tenant, count: number) {
  for (let n = 1; n <= count; n++) {
    const creationDate = now() - n * 3600_000
    const createdAt = new Date(creationDate).toISOString()
    // The third member goes round from u16 to u85: 1 gives u17, 69 gives u85, and 70 gives u16
    // again.
    const roles = { owners: 'u1', members: `u2 u4 u${16 + (n % 70)}` }
    const dates = { creationDate, createdAt, lastModified: createdAt }
    const group = newGroup(`gx${n}`, `Team ${n}`, String(n % 7), roles, dates)
    tenant.groups.set(group.id, group)
  }
}

export function addGroups(tenant: Tenant, { groups: wanted = 0 }: DemoOptions) {
  for (const group of groups()) tenant.groups.set(group.id, group)
  for (const [index, id] of ['g1', 'g3', 'g4', 'g8', 'g10', 'g11'].entries())
    setPicture(tenant, `group ${id}`, drawnPicture({ shows: 'landscape', seed: index }))
  for (const id of ['g1', 'r1']) setFavorite(tenant, 'u4', id, true)
  // u4 isn't in g8 yet, so there is something to confirm with this code.
  addInvitation(tenant, 'GRP777', 'u4', 'g8')
  // Fills up to the wanted number: 17 are fixed, so 100 in a tenant that was empty means 83 more.
  // Without a wish the count is negative, and the loop adds none.
  addMoreGroups(tenant, wanted - tenant.groups.size)
}

/** The one group of the second organisation. */
export function addHafenwerkGroup(tenant: Tenant) {
  tenant.groups.set('g1', newGroup('g1', 'Werkstatt', '3', { owners: 'u1', members: 'u4' }))
}
