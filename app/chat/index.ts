import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

export const chat: Subject = {
  screens: { 'home.main.group.messages': () => import('./Messages.vue') },
  dialogs,
  menu: {
    groups: () => import('./menu/GroupSection.vue'),
    rapidGroups: () => import('./menu/ChatSection.vue'),
  },
  favorites: () => import('./menu/GroupFavorites.vue'),
  servicesWhenSignedIn: async () => [
    (await import('./data/MessagesCacheService')).MessagesCacheService,
    (await import('./composer/messageDrafts')).messageDrafts,
    (await import('./composer/interruptedUploads')).interruptedUploads,
  ],
}
