import { caches } from '@/shell/caches'
import { byName } from '@/content/byName'
import type { CalendarWrapper } from './Calendar'
import { calendarCache } from './calendarCache'
import { initCalendarEntryWrapper, mayEditEntries } from './calendarEntries'
import * as entryActions from './entryActions'
import { entryChanges } from './entryActions'

const nameOf = ({ calendarDisplayName }: CalendarWrapper) => calendarDisplayName

/**
 * The organisation's calendars, by their names; visitors have those of the public area. What changes something tells the user
 * when it fails, and fails then.
 */
export const CalendarCacheService = {
  ...calendarCache,
  start() {
    calendarCache.start()
    caches.CalendarCacheService = { clearCache: calendarCache.clearCache }
  },
  list: () => byName(calendarCache.list(), nameOf),
  loadAll: async () => byName(await calendarCache.loadAll(), (calendar) => nameOf(calendarCache.wrap(calendar))),
  mayEditEntries: ({ calendar }: CalendarWrapper) => mayEditEntries(calendar.id),

  initCalendarEntryWrapper,
  ...entryChanges,
  ...entryActions,
}
