import { h } from 'vue'
import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

export const place: Subject = {
  dialogs,
  menu: { maps: () => import('./menu/MapSection.vue') },
  favorites: async () => {
    const { default: MapList } = await import('./menu/MapList.vue')
    return () => h(MapList, { onlyFavorites: true })
  },
  servicesWhenSignedIn: async () => [(await import('./data/MapCacheService')).MapCacheService],
}
