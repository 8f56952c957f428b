import type { Subject } from '@/shell/Subject'
import { interruptedUploads } from './composer/interruptedUploads'
import { messageDrafts } from './composer/messageDrafts'
import { MessagesCacheService } from './data/MessagesCacheService'
import { dialogs } from './dialogs'

export const chat: Subject = {
  screens: { 'home.main.group.messages': () => import('./Messages.vue') },
  dialogs,
  menu: {
    groups: () => import('./menu/GroupSection.vue'),
    rapidGroups: () => import('./menu/ChatSection.vue'),
  },
  favorites: () => import('./menu/GroupFavorites.vue'),
  services: [MessagesCacheService, messageDrafts, interruptedUploads],
}
