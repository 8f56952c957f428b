/*
 * Adds the deletion event and its ids to the shared `AppEvents`.
 */
import type { Id } from '@/shell/records'

declare module '@/shell/events' {
  interface AppEvents {
    'update:document-deleted': { groupId: Id; galleryId: Id }
  }
}
