import type { Subject } from '@/shell/Subject'
import { isInUse } from '@/tenant/inUse'

/** Loads the guided tours in the few builds that name a service for them. */
async function guidedTours() {
  if (!isInUse('guidance')) return []
  return [(await import('./guidance/guidedTours')).guidedTours]
}

export const home: Subject = {
  screens: {
    home: () => import('./Home.vue'),
    'home.main.dashboard': () => import('./dashboard/Dashboard.vue'),
    404: () => import('./placeholder/NotFound.vue'),
  },
  menu: { favorites: () => import('./sidemenu/FavoriteSection.vue') },
  servicesWhenSignedIn: guidedTours,
}
