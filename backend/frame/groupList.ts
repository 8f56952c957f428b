import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import type { Group } from '@/group/Group'
import { groupsWith } from './membership'
import { choose, ownRecords, type Tenant } from './tenant'

/** The favourites and hidden chats of users, as "user group". */
const choicesOf = ownRecords('groupChoices', () => ({ favorites: new Set<string>(), hidden: new Set<string>() }))
const key = (userId: Id, groupId: Id) => `${userId} ${groupId}`

export const setFavorite = (tenant: Tenant, userId: Id, groupId: Id, favorite: boolean) =>
  choose(choicesOf(tenant).favorites, key(userId, groupId), favorite)

/** Takes a chat out of the user's list until there is news in it. */
export const hideChat = (tenant: Tenant, userId: Id, groupId: Id) =>
  void choicesOf(tenant).hidden.add(key(userId, groupId))

export function showToAll(tenant: Tenant, groupId: Id) {
  const { hidden } = choicesOf(tenant)
  for (const entry of hidden) if (entry.endsWith(` ${groupId}`)) hidden.delete(entry)
}

export const showAgain = (tenant: Tenant, userId: Id, groupId: Id) =>
  void choicesOf(tenant).hidden.delete(key(userId, groupId))

/** The record as one user sees it. */
export const groupFor = (tenant: Tenant, user: User, group: Group): Group => ({
  ...group,
  favorite: choicesOf(tenant).favorites.has(key(user.id, group.id)),
})

/** The groups and chats in a user's list. */
export const groupsOf = (tenant: Tenant, user: User) =>
  groupsWith(tenant, user)
    .filter((group) => !choicesOf(tenant).hidden.has(key(user.id, group.id)))
    .map((group) => groupFor(tenant, user, group))
