/*
 * Adds an event that carries a group id to the app's typed events.
 */
import type { Id } from '../../../../common/records'

declare module '../../../../shell/events' {
  interface AppEvents {
    'update:deleted-message-entry': { groupId: Id }
  }
}
