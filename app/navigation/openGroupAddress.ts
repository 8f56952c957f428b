import type { Id } from '@/shell/records'
import { toGroup } from './moves'
import * as navigationHistory from './navigationHistory'

interface Named {
  eventId?: Id
  galleryId?: Id
}

const tabs = { events: 'toEvent', gallery: 'toGallery', members: 'toMembers', documents: 'toDocuments' } as const

/** Opens a group as an address names it ("/group/documents"): at an event, else at the tab. */
export function openGroupAddress(path: string, groupId: Id, { eventId, galleryId }: Named = {}) {
  navigationHistory.recordShown({ type: 'group', id: groupId }) // the browser may have gone back to it, and can go on
  const tab = eventId ? 'events' : (path.split('/')[2] as keyof typeof tabs)
  void toGroup({ noHistory: true }, tabs[tab] ?? (galleryId ? 'toDocuments' : 'toDefaultTab'), groupId, eventId)
}
