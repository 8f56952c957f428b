import type { Id } from '@/shell/records'
import { NavigationService } from './NavigationService'

interface Named {
  eventId?: Id
  galleryId?: Id
}

/** Opens a group as an address names it ("/group/documents"): at an event, else at the tab. */
export function openGroupAddress(path: string, groupId: Id, { eventId, galleryId }: Named = {}) {
  NavigationService.pushGroupToHistory(groupId) // the browser may have gone back to it: the move then adds nothing
  if (eventId) return NavigationService.navigateToGroupEventTab(groupId, eventId)
  const tab = path.split('/')[2]
  if (tab === 'events') return NavigationService.navigateToGroupEventTab(groupId)
  if (tab === 'gallery') return NavigationService.navigateToGroupGalleryTab(groupId)
  if (tab === 'members') return NavigationService.navigateToGroupMembersTab(groupId)
  if (tab === 'documents' || galleryId) return NavigationService.navigateToGroupDocumentsTab(groupId)
  NavigationService.navigateToGroup(groupId)
}
