import { rolesOf, type Id, type Restriction } from '@/shell/records'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { Group } from '../Group'
import type { Member } from './chatNames'
import { getAllMemberUserGroupIdsFlatted, getAllMemberUserIdsFlatted } from './groupRules'

const load = (...restrictions: Restriction[]): Promise<Member[]> => {
  const [readers, authors, owners] = restrictions
  return UserCacheService.loadUserVisibility(readers, authors, owners, { addDeletedPlaceholders: true })
}

/** Takes the ids that are asked for until the present task is over. */
let openRequest: { userIds: Set<Id>; answer: Promise<Map<Id, Member>> } | undefined

function createRequest() {
  const userIds = new Set<Id>()
  const answer = Promise.resolve().then(async () => {
    openRequest = undefined
    const members = await load({ userIds: [...userIds], userGroupIds: [] })
    return new Map(members.map((member) => [member.userId, member]))
  })
  return { userIds, answer }
}

/** Everybody in a chat, deleted users included. A list load asks for hundreds of chats at once: that costs one request. */
export async function loadChatMembers(chat: Group): Promise<Member[]> {
  if (getAllMemberUserGroupIdsFlatted(chat).length) return load(...rolesOf(chat))
  const ids = new Set(getAllMemberUserIdsFlatted(chat))
  const { userIds, answer } = (openRequest ??= createRequest())
  for (const id of ids) userIds.add(id)
  const members = await answer
  return [...ids].flatMap((id) => members.get(id) ?? [])
}
