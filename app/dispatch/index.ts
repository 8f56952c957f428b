import type { Subject } from '@/shell/Subject'

export const dispatch: Subject = {
  screens: {
    'home.main.my-documents': () => import('./my-documents/MyDocuments.vue'),
  },
  menu: { myDocuments: () => import('./menu/DocumentSection.vue') },
  favorites: () => import('./menu/DispatchFavorites.vue'),
  servicesWhenSignedIn: async () => [
    (await import('./data/DocumentDispatchCacheService')).DocumentDispatchCacheService,
  ],
}
