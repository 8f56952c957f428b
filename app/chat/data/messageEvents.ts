/*
 * Merges a deletion event, which carries only the group's id, into the shared `AppEvents`.
 */
import type { Id } from '@/shell/records'

declare module '@/shell/events' {
  interface AppEvents {
    'update:deleted-message-entry': { groupId: Id }
  }
}
