import { Hono } from 'hono'
import type { Dated, Id, Restriction, Whole } from '@/shell/records'
import type { User, UserGroup } from '@/user/data/User'
import {
  bodyOf,
  protectionOf,
  refuse,
  ruleOf,
  signedIn,
  signedInAdmin,
  textsByLanguage,
  textsOf,
  type CallEnv,
  type Sent,
} from '../frame/call'
import { edit, NEVER, noteEdit } from '../frame/edits'
import { onForgotten } from '../frame/forgotten'
import { isInUserGroup, mayUse, seesUserGroup, userIdsOf } from '../frame/rights'
import { createdByClients } from '../frame/sentBefore'
import { newId, ownFollowers, type Tenant } from '../frame/tenant'
import { changeUserGroups } from '../notification/badges'
import { findsPeople } from './findable'
import { forgetInRule, onDeletedField } from './profile'
import { slotOf } from './users'

export const userGroups = new Hono<CallEnv>()
const created = createdByClients('userGroups')

type IsNamedIn = (people: Restriction) => boolean
type KeepPeople = <Kind extends Restriction>(people: Kind) => Kind
const deletions = ownFollowers<[IsNamedIn, KeepPeople]>()
/** Tells where a user group is named that is deleted, and how its people stay there: each by name. */
export const onDeletedUserGroup = deletions.add

/** Whoever edits a user group would else find a row for everybody who has ever left. */
function dropDeleted(tenant: Tenant) {
  for (const group of tenant.userGroups.values()) {
    const present = group.additionalUserIds.filter((id) => tenant.users.get(id)?.state !== 'DELETED')
    if (present.length === group.additionalUserIds.length) continue
    group.additionalUserIds = present
    noteEdit(group)
  }
}

/** The group by which something is given to the whole organisation, whatever stands in people's profiles. */
export const everybodyGroup = (id: Id): UserGroup => ({
  id,
  title: { de: 'Alle Nutzer', en: 'All users' },
  description: { de: 'Alle in der Organisation', en: 'Everybody in the organization' },
  additionalUserIds: [],
  everybody: true,
  readProtection: ['ADMIN'], // nobody else gives something to the whole organisation
})

/** A group that goes by deleted profile values only has nobody any more but those who were added one by one. */
export function startUserGroups(tenant: Tenant) {
  const { userGroups: groups } = tenant
  if (![...groups.values()].some(({ everybody }) => everybody)) groups.set('everybody', everybodyGroup('everybody'))
  dropDeleted(tenant) // earlier versions have kept them
  onForgotten(tenant, () => dropDeleted(tenant))
  onDeletedField(tenant, (fieldId, options) => {
    for (const group of tenant.userGroups.values()) {
      const userVisibility = forgetInRule(group.userVisibility, fieldId, slotOf, options)
      if (!userVisibility) continue
      group.userVisibility = userVisibility
      noteEdit(group)
    }
  })
}

function groupFrom(sent: Sent, id: string): Whole<Omit<UserGroup, keyof Dated | 'everybody'>> {
  return {
    id,
    title: textsByLanguage(sent.title),
    description: textsByLanguage(sent.description),
    additionalUserIds: textsOf(sent.additionalUserIds),
    userVisibility: ruleOf(sent.userVisibility),
    readProtection: protectionOf(sent.readProtection),
  }
}

const groupsOf = (tenant: Tenant) => [...tenant.userGroups.values()].map((group) => ({ lastModified: NEVER, ...group }))

/** Who is in them is only for those who see that elsewhere, too. */
userGroups.get('/', (call) => {
  const { tenant, me } = signedIn(call)
  const choosesPeople = findsPeople(tenant, me)
  const groups = groupsOf(tenant).filter((group) => mayUse(group.readProtection, me))
  return call.json(
    groups.map((group) =>
      seesUserGroup(tenant, me, group.id, choosesPeople) ? group : { ...group, additionalUserIds: [] },
    ),
  )
})

userGroups.get('/admin', (call) => call.json(groupsOf(signedInAdmin(call).tenant)))

userGroups.post('/', async (call) => {
  const { tenant, me } = signedInAdmin(call)
  const body = await bodyOf(call)
  // A deleted one doesn't come back: records may still name it.
  const sentBefore = tenant.userGroups.get(created.find(tenant, me, body.cmId) ?? '')
  if (sentBefore && created.isEdited(tenant, me, body.cmId, sentBefore)) return call.json(sentBefore)
  const group: UserGroup = groupFrom(body, sentBefore?.id ?? newId('ug'))
  tenant.userGroups.set(group.id, group)
  created.note(tenant, me, body.cmId, group.id, group)
  return call.json(group)
})

userGroups.put('/:id', async (call) => {
  const { tenant } = signedInAdmin(call)
  const body = await bodyOf(call)
  const group = tenant.userGroups.get(call.req.param('id')) ?? refuse(404, 'no such user group')
  edit(group, body, () => {
    const wanted = { ...group, ...groupFrom(body, group.id) }
    const isJoining = (user: User) => isInUserGroup(wanted, user) && !isInUserGroup(group, user)
    changeUserGroups(tenant, [...tenant.users.values()].filter(isJoining), () => Object.assign(group, wanted))
  })
  return call.json(group)
})

userGroups.delete('/:id', (call) => {
  const { tenant } = signedInAdmin(call)
  const id = call.req.param('id')
  const group = tenant.userGroups.get(id) ?? refuse(404, 'no such user group')
  if (group.everybody) refuse(400, 'this group stays')
  const members = userIdsOf(tenant, { userIds: [], userGroupIds: [id] })
  const isNamedIn: IsNamedIn = ({ userGroupIds }) => userGroupIds.includes(id)
  deletions.tell(tenant, isNamedIn, (people) =>
    isNamedIn(people)
      ? {
          ...people,
          userIds: [...new Set([...people.userIds, ...members])],
          userGroupIds: people.userGroupIds.filter((other) => other !== id),
        }
      : people,
  )
  tenant.userGroups.delete(id)
  return call.body(null, 204)
})
