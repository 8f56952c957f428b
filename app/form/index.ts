import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

export const form: Subject = {
  dialogs,
  menu: {
    forms: async () => (await import('./menu/sections')).forms,
    campaigns: async () => (await import('./menu/sections')).campaigns,
    surveys: async () => (await import('./menu/sections')).surveys,
  },
  favorites: () => import('./menu/FormFavorites.vue'),
  servicesWhenSignedIn: async () => [(await import('./data/FormCacheService')).FormCacheService],
}
