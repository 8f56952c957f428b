import { h } from 'vue'
import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

/** Its section of the left menu also has the user's events, and stands with them. */
export const calendar: Subject = {
  dialogs,
  favorites: async () => {
    const { default: CalendarList } = await import('./menu/CalendarList.vue')
    return () => h(CalendarList, { onlyFavorites: true })
  },
  servicesWhenSignedIn: async () => [(await import('./data/CalendarCacheService')).CalendarCacheService],
}
