/*
 * Registers links with the app: screens, dialogs, menu section and favourites. Their components
 * are imported only when asked for.
 */
import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

export const link: Subject = {
  screens: {
    'home.main.externalcontent': () => import('./viewer/ExternalContent.vue'),
    'public.main.externalcontent': () => import('./viewer/ExternalContent.vue'),
    'app-admin.main.links': () => import('./admin/LinksAdmin.vue'),
  },
  dialogs,
  menu: { quickLinks: () => import('./menu/LinkSection.vue') },
  favorites: { quickLinks: () => import('./menu/LinkList.vue') },
  // Visitors need the cache too, as the public area also shows links.
  servicesOfPublicArea: async () => [(await import('./data/LinkCacheService')).LinkCacheService],
}
