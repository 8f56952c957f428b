import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { isMember } from '../frame/membership'
import { now, ownRecords, type Tenant } from '../frame/tenant'

/** The number of the last change, and with which number each user came to know each group. */
const stateOf = ownRecords('feeds', () => ({ last: 0, joined: new Map<Id, Map<Id, number>>() }))

/** Numbers a change. They go by the time, so that clients can go on with their marks after a restart. */
export function nextChange(tenant: Tenant) {
  const state = stateOf(tenant)
  return (state.last = Math.max(now(), state.last + 1))
}

/**
 * To be called when a user has lost a group: clients drop all they hold of it. When it is back, it is told as
 * a whole.
 */
export const forgetInFeeds = (tenant: Tenant, userId: Id, groupId: Id) =>
  void stateOf(tenant).joined.get(userId)?.delete(groupId)

/**
 * What a change feed over the user's groups has to tell since the client's mark. A group that the user has joined
 * meanwhile is told as a whole.
 */
export function feedFor(tenant: Tenant, user: User, mark: string | undefined) {
  const state = stateOf(tenant)
  const known = state.joined.get(user.id)
  const joined = new Map<Id, number>()
  for (const group of tenant.groups.values())
    if (isMember(tenant, group, user)) joined.set(group.id, known?.get(group.id) ?? nextChange(tenant))
  state.joined.set(user.id, joined)
  const since = Number(mark) <= state.last ? Number(mark) : 0
  return {
    lastUpdate: String(state.last),
    isNews: (groupId: Id | undefined, change: number) =>
      joined.has(groupId ?? '') && Math.max(change, joined.get(groupId!)!) > since,
  }
}
