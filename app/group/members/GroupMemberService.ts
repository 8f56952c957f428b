import { whenUsed } from '@/ui/modal/whenUsed'
import { mayStartChat } from '../create/groupRights'

/** Chooses the people of chats and groups that are about to be created. */
export const GroupMemberService = {
  mayStartChat,
  ...whenUsed(() => import('./memberChoice'), 'selectMembersAndStartDirectMessage', 'selectMembersAndCreateGroup'),
}
