import type { Subject } from '@/shell/Subject'

export const dispatch: Subject = {
  menu: { myDocuments: () => import('./menu/DocumentSection.vue') },
  favorites: () => import('./menu/DispatchFavorites.vue'),
  servicesWhenSignedIn: async () => [
    (await import('./data/DocumentDispatchCacheService')).DocumentDispatchCacheService,
  ],
}
