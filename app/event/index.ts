/*
 * Describes the event area as one Subject: its screens, menu section and signed-in services each
 * sit behind a function that imports their modules when it is called.
 */
import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

export const event: Subject = {
  screens: {
    'home.main.group.events': () => import('./tab/Events.vue'),
    'home.main.my-events': () => import('./list/MyEvents.vue'),
  },
  dialogs,
  menu: { calendars: () => import('./menu/CalendarSection.vue') },
  async servicesWhenSignedIn() {
    const [{ EventCacheService }, { eventNews }] = await Promise.all([
      import('./data/EventCacheService'),
      import('./news'),
    ])
    return [EventCacheService, eventNews]
  },
}
