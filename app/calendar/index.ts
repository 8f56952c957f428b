import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

/** The section of calendars in the left menu also has the user's events, and stands with them. */
export const calendar: Subject = {
  screens: {
    'app-admin.main.calendar': () => import('./admin/CalendarsAdmin.vue'),
    'home.main.calendar': () => import('./screen/Calendar.vue'),
    'public.main.calendar': () => import('./screen/Calendar.vue'),
  },
  dialogs,
  favorites: { calendars: () => import('./menu/CalendarList.vue') },
  servicesOfPublicArea: async () => [(await import('./data/calendarCache')).calendarCache],
  servicesWhenSignedIn: async () => [(await import('./data/CalendarCacheService')).CalendarCacheService],
}
