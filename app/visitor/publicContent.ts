import { byName } from '@/content/byName'
import { calendarCache } from '@/calendar/data/calendarCache'
import { formTemplates } from '@/form/data/formTemplates'
import { LinkCacheService } from '@/link/data/LinkCacheService'
import { mapCache } from '@/place/data/mapCache'

/** What the organisation shows to everybody beside its posts, by its names. Live. */
export const publicContent = {
  forms: () => byName(formTemplates.visible(), ({ formDisplayName }) => formDisplayName),
  calendars: () => byName(calendarCache.list(), ({ calendarDisplayName }) => calendarDisplayName),
  maps: () => byName(mapCache.list(), ({ mapDisplayName }) => mapDisplayName),
  /** The links stand in the organisation's order. */
  links: LinkCacheService.list,
}
