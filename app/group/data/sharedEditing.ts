import type { Id } from '@/shell/records'
import { getAllMemberUserIdsFlatted, ROLES, usersAbove, type Role, type Roles } from './groupRules'

const without = (ids: Id[], others: Id[]) => ids.filter((id) => !others.includes(id))

/**
 * What somebody has changed from `before` to `wanted`, applied to the roles as they are `now`: others have perhaps changed
 * them meanwhile. Who was removed by others isn't brought back by a new role, and of two who add somebody the higher role
 * holds.
 */
export function mergeRoles(before: Roles, wanted: Roles, now: Roles): Roles {
  const members = new Set(getAllMemberUserIdsFlatted(now))
  const removedByOthers = getAllMemberUserIdsFlatted(before).filter((id) => !members.has(id))
  const addedByOthersAbove = (role: Role) => without(usersAbove(role, now), getAllMemberUserIdsFlatted(before))
  const added = (role: Role) =>
    without(wanted[role].userIds, [...before[role].userIds, ...removedByOthers, ...addedByOthersAbove(role)])
  const moved = ROLES.flatMap(added)

  const merged = (role: Role) => {
    const [old, mine, current] = [before[role], wanted[role], now[role]]
    const gone = [...without(old.userIds, mine.userIds), ...moved]
    const goneGroups = without(old.userGroupIds, mine.userGroupIds)
    return {
      userIds: [...without(current.userIds, gone), ...added(role)],
      userGroupIds: [
        ...new Set([...without(current.userGroupIds, goneGroups), ...without(mine.userGroupIds, old.userGroupIds)]),
      ],
    }
  }
  return {
    ownerRestriction: merged('ownerRestriction'),
    readerRestriction: merged('readerRestriction'),
    authorRestriction: merged('authorRestriction'),
  }
}
