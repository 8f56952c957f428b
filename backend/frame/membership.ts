import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import type { Group } from '@/group/Group'
import { refuse, signedIn, type Call } from './call'
import { isIn, rolesOf, userIdsOf, type Shared } from './rights'
import { isGroupInUse } from './switches'
import type { Tenant } from './tenant'

/* Groups, and whatever else has owners, authors and readers: */

export const isOwner = (tenant: Tenant, group: Shared, user: User) => isIn(tenant, group.ownerRestriction, user)

/** Nobody is in a group or chat while the organisation uses none. */
export const isMember = (tenant: Tenant, group: Shared, user: User) =>
  isGroupInUse(tenant, group) && rolesOf(group).some((restriction) => isIn(tenant, restriction, user))

export const groupsWith = (tenant: Tenant, user: User) =>
  [...tenant.groups.values()].filter((group) => isMember(tenant, group, user))

/** Whether the user is an owner, or a member with extended rights whom the group's option lets. */
export const isOwnerOrAllowedAuthor = (tenant: Tenant, group: Shared, user: User, allowed: boolean | undefined) =>
  isOwner(tenant, group, user) || (Boolean(allowed) && isIn(tenant, group.authorRestriction, user))

export const mayMakeEvents = (tenant: Tenant, group: Group, user: User) =>
  isOwnerOrAllowedAuthor(tenant, group, user, group.options?.eventCreationByAnyUser)

/** Everybody in the group, those who come through user groups included. */
export function membersOf(tenant: Tenant, group: Shared): Set<Id> {
  const members = new Set<Id>()
  for (const restriction of rolesOf(group)) userIdsOf(tenant, restriction, members)
  return members
}

/** The group that a call's address names; 404 for everybody who isn't in it. */
export function groupOfCall(call: Call) {
  const { tenant, me } = signedIn(call)
  const group = tenant.groups.get(call.req.param('groupId') ?? '')
  return group && isMember(tenant, group, me) ? { tenant, me, group } : refuse(404, 'no such group')
}

/** The group of a call that puts something into the chat. */
export function chatOfCall(call: Call) {
  const found = groupOfCall(call)
  const { tenant, me, group } = found
  const onlyOwners = group.options?.messageCreateByOwnerOnly
  if (onlyOwners && !isOwnerOrAllowedAuthor(tenant, group, me, true)) refuse(400, 'only owners write here')
  return found
}

/** The group of a call that only owners may make. */
export function ownGroupOfCall(call: Call) {
  const found = groupOfCall(call)
  return isOwner(found.tenant, found.group, found.me) ? found : refuse(400, 'for owners only')
}

/** The managed group of a call by administrators, who needn't be members. */
export function managedGroupOfCall(call: Call) {
  const { tenant, me } = signedIn(call)
  const group = tenant.groups.get(call.req.param('groupId') ?? '')
  return me.admin && group?.managed && isGroupInUse(tenant, group) ? { tenant, me, group } : undefined
}
