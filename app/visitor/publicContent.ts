import { byName } from '@/content/byName'
import { CalendarCacheService } from '@/calendar/data/CalendarCacheService'
import { formTemplateStore } from '@/form/data/formTemplateStore'
import { LinkCacheService } from '@/link/data/LinkCacheService'
import { MapCacheService } from '@/place/data/MapCacheService'

/** What the organisation shows to everybody beside its posts, by its names. Live. */
export const publicContent = {
  forms: () => byName(formTemplateStore.visible(), ({ formDisplayName }) => formDisplayName),
  calendars: CalendarCacheService.getCachedCalendars,
  maps: MapCacheService.getCachedMaps,
  /** In the organisation's order. */
  links: LinkCacheService.getCachedLinks,
}
