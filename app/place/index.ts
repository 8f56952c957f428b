/*
 * Gathers the map screens, dialogs, menu parts and services for the app, with screens and services
 * imported only when they are asked for.
 */
import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

const mapPage = () => import('./map/MapPage.vue')

export const place: Subject = {
  screens: {
    'app-admin.main.map': () => import('./admin/MapsAdmin.vue'),
    'home.main.map': mapPage,
    'public.main.map': mapPage,
  },
  dialogs,
  menu: { maps: () => import('./menu/MapSection.vue') },
  favorites: { maps: () => import('./menu/MapList.vue') },
  // Visitors get the cache itself, signed-in users MapCacheService.
  servicesOfPublicArea: async () => [(await import('./data/mapCache')).mapCache],
  servicesWhenSignedIn: async () => [(await import('./data/MapCacheService')).MapCacheService],
}
