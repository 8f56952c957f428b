import type { BadgeChange } from '@/shell/Badge'
import type { Id } from '@/shell/records'
import type { ChatMessage } from '../Group'
import type { GroupWrapper } from '../GroupWrapper'

declare module '@/shell/events' {
  interface AppEvents {
    /** The server no longer speaks of a group that is held here, or knows nothing of the chat of this one. */
    'group:lost': { groupId: Id } | undefined
    /** What is stored of the group's content isn't needed any more. */
    'group:clearcache': { groupId: Id }
    /** What was on screen has gone. */
    'navigate-request:home': { lostId: Id } | undefined
    /** The list of the group's documents was on screen. */
    'group:documents-seen': { groupWrapper?: GroupWrapper }
    /** The user has seen who is new in a group. */
    'group:members-seen': { groupWrapper?: GroupWrapper }
    /** The badges can have changed, also by what very many people do at once: then they are asked for `in pace`. */
    'refresh-badges': 'in pace' | undefined
    'badges:groups': BadgeChange
    'documents:refreshed': {
      groupId: Id
      documents?: { active?: boolean; important?: boolean; currentUserRead?: boolean }[]
    }[]
    'events:refreshed': { groupId: Id }[]
    /** What others have changed in one of the group's events is here now. */
    'events:followed': { groupId: Id }
    /** Messages were deleted, by whomever: nothing that shows them may go on doing so. */
    'update:deleted-message-entry': { groupId: Id; messageIds: Id[] }
    'message:new-message-sent': { activeGroupWrapper: GroupWrapper; newSentMessage: ChatMessage }
    'app-admin-console-opened-or-closed': { opened: boolean }
  }
}
