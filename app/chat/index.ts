import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

export const chat: Subject = {
  screens: { 'home.main.group.messages': () => import('./Messages.vue') },
  dialogs,
  menu: {
    groups: () => import('./menu/GroupSection.vue'),
    rapidGroups: () => import('./menu/ChatSection.vue'),
  },
  favorites: { groups: () => import('./menu/GroupList.vue') },
  async servicesWhenSignedIn() {
    const [{ MessagesCacheService }, messageDrafts, { lostDrafts }, keptFiles] = await Promise.all([
      import('./data/MessagesCacheService'),
      import('./composer/messageDrafts'),
      import('./composer/lostDrafts'),
      import('@/document/upload/keptFiles'),
    ])
    return [MessagesCacheService, messageDrafts, lostDrafts, keptFiles]
  },
}
