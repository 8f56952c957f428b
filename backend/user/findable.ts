import type { User } from '@/user/data/User'
import { groupsWith, isOwnerOrAllowedAuthor } from '../frame/membership'
import { mayUse, ownsAny } from '../frame/rights'
import { ownParts, type Tenant } from '../frame/tenant'
import { directoryOf } from './userSearch'

const pickersOf = ownParts(() => new Set<(me: User) => boolean>())
/** Brings in where else somebody chooses people than for chats, groups and own records. */
export const addPickers = (tenant: Tenant, mayPick: (me: User) => boolean) => void pickersOf(tenant).add(mayPick)

function mayPick(tenant: Tenant, me: User) {
  const { groupEnabled, createGroupProtection, rapidGroupEnabled, createRapidGroupProtection } = tenant.properties
  return (
    (groupEnabled && mayUse(createGroupProtection, me)) ||
    (rapidGroupEnabled && mayUse(createRapidGroupProtection, me)) ||
    ownsAny(tenant, me) ||
    groupsWith(tenant, me).some(
      (group) => !group.rapid && isOwnerOrAllowedAuthor(tenant, group, me, group.options?.groupInvitationByAnyUser),
    ) ||
    [...pickersOf(tenant)].some((picks) => picks(me))
  )
}

/** Whether the organisation has a directory, and opens it to this user. */
export const hasDirectory = ({ properties }: Tenant, me: User) =>
  Boolean(properties.userDirectoryEnabled) && mayUse(properties.showUserDirectoryProtection, me)
/** Administrators look after people without one, too. */
const seesDirectory = (tenant: Tenant, me: User) => me.admin || hasDirectory(tenant, me)

export const findsPeople = (tenant: Tenant, me: User) => Boolean(seesDirectory(tenant, me) || mayPick(tenant, me))

/** Whom somebody finds by a search: without the right to the directory only who can be picked, by those who pick people. */
export function findableBy(tenant: Tenant, me: User) {
  if (seesDirectory(tenant, me)) return directoryOf(tenant, me)
  return mayPick(tenant, me) ? directoryOf(tenant, me).filter(({ enabled }) => enabled) : []
}
