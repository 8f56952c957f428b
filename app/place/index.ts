import { h } from 'vue'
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
  favorites: {
    maps: async () => {
      const { default: MapList } = await import('./menu/MapList.vue')
      return () => h(MapList, { onlyFavorites: true })
    },
  },
  servicesOfPublicArea: async () => [(await import('./data/mapCache')).mapCache],
  servicesWhenSignedIn: async () => [(await import('./data/MapCacheService')).MapCacheService],
}
