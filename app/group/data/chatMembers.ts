/*
 * Gets the people of a chat in one of two ways: with a request of its own when user groups are in
 * it, otherwise by ids that many chats put into one shared request.
 */
import { askTogether } from '@/shell/askTogether'
import { rolesOf, type Restriction } from '@/shell/records'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { Group } from '../Group'
import type { Member } from './chatNames'
import { getAllMemberUserGroupIdsFlatted, getAllMemberUserIdsFlatted } from './groupRules'

const load = (...restrictions: Restriction[]): Promise<Member[]> => {
  const [readers, authors, owners] = restrictions
  return UserCacheService.loadUserVisibility(readers, authors, owners, { addDeletedPlaceholders: true })
}

const loadMembers = askTogether(async (userIds) => {
  const members = await load({ userIds, userGroupIds: [] })
  return new Map(members.map((member) => [member.userId, member]))
})

/** Everybody in a chat, deleted users included. A list load asks for hundreds of chats at once: that costs one request. */
export async function loadChatMembers(chat: Group): Promise<Member[]> {
  // The shared answer is keyed by user id, so it couldn't tell which people a user group brings
  // into this chat.
  if (getAllMemberUserGroupIdsFlatted(chat).length) return load(...rolesOf(chat))
  const ids = new Set(getAllMemberUserIdsFlatted(chat))
  const members = await loadMembers(ids)
  // An id without an answer drops out here.
  return [...ids].flatMap((id) => members.get(id) ?? [])
}
