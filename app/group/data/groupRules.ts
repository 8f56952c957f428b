import { serverClock } from '@/shell/http/serverClock'
import { rolesOf, type Id, type Restriction } from '@/shell/records'
import { ColorService } from '@/tenant/ColorService'
import type { TenantProperties } from '@/tenant/TenantProperties'
import type { VisibleUser } from '@/user/data/userDirectory'
import type { Group } from '../Group'
import type { GroupWrapper } from '../GroupWrapper'

export const ROLES = ['ownerRestriction', 'readerRestriction', 'authorRestriction'] as const
export type Role = (typeof ROLES)[number]
export type Roles = Pick<Group, Role>

/** Fills in what is missing, so that everybody can rely on the lists. */
export function initRestrictions(group: Partial<Roles>) {
  for (const role of ROLES) {
    const restriction = (group[role] ??= {} as Restriction)
    restriction.userIds ??= []
    restriction.userGroupIds ??= []
  }
}

const inAllRoles = (kind: 'userIds' | 'userGroupIds') => (roles: Roles) => rolesOf(roles).flatMap((role) => role[kind])

export const getAllMemberUserIdsFlatted = inAllRoles('userIds')
export const getAllMemberUserGroupIdsFlatted = inAllRoles('userGroupIds')

/** Everybody has one role: who was added to one leaves the others. */
export function keepOneRoleEach(roles: Roles, changed: Role) {
  const holders = new Set(roles[changed].userIds)
  for (const role of ROLES)
    if (role !== changed) roles[role].userIds = roles[role].userIds.filter((id) => !holders.has(id))
}

/** Who may do more in the group than a role allows. */
export function usersAbove(role: Role, { ownerRestriction, authorRestriction }: Roles): Id[] {
  if (role === 'ownerRestriction') return []
  return role === 'authorRestriction'
    ? ownerRestriction.userIds
    : [...ownerRestriction.userIds, ...authorRestriction.userIds]
}

/**
 * Whoever leaves may leave one other person alone, but no group without an owner. One who was deactivated counts only where
 * nobody else could take over.
 */
export function mustFindOwner({ ownerRestriction }: Roles, userId: Id, others: VisibleUser[]) {
  const { userIds: owners, userGroupIds } = ownerRestriction
  const active = others.filter(({ smallProfile }) => smallProfile.enabled !== false)
  const hasOther = (active.length ? active : others).some((other) => owners.includes(other.userId))
  return owners.includes(userId) && !userGroupIds.length && !hasOther && others.length > 1
}

export const isOlderThanMidnight = ({ createdAt, creationDate }: Group, now = serverClock.now()) =>
  Date.parse(createdAt) < new Date(now).setHours(0, 0, 0, 0) || creationDate > now

/** A group has one of the organisation's colours or is white; chats have the organisation's main colour. */
export function colorsOf(
  { rapid, options }: { rapid?: boolean; options?: { color: string } },
  tenant: TenantProperties,
) {
  if (!rapid && options?.color === '-1') return colors('white', 'white', true)
  const index = rapid ? -1 : Number(options?.color || -1)
  const color = tenant.backgroundColorSchemeMerge?.[index]
  const light = tenant.backgroundColorSchemeLightMerge?.[index]
  if (!color || !light) return colors('var(--zvPrimaryColor)', 'var(--zvPrimaryColorLight)', false)
  return colors(color, light, ColorService.isLightColor(light))
}

const colors = (color: string, light: string, isLightBright: boolean) => ({
  backgroundColor: color,
  backgroundColorLight: light,
  brightBackgroundColorLight: isLightBright,
})

/** What is new in all groups together, and in all chats. */
export function badgeCountSum(wrappers: GroupWrapper[]) {
  const sumOf = (isChat: boolean) =>
    wrappers.reduce((sum, { group, badges }) => sum + (Boolean(group.rapid) === isChat ? (badges?.sum ?? 0) : 0), 0)
  return { newBadgeCountGroups: sumOf(false), newBadgeCountRapidGroups: sumOf(true) }
}
