import { caches } from '@/shell/caches'
import { byName } from '@/content/byName'
import type { Calendar, CalendarWrapper } from './Calendar'
import { calendarCache, wrapCalendar } from './calendarCache'
import { initCalendarEntryWrapper, mayEditEntries } from './calendarEntries'
import { entryActions, entryChanges } from './entryActions'

const { list, find, refresh, clearCache, loadingState } = calendarCache

/**
 * The organisation's calendars. Everything that begins with "get" is live: templates and computed values follow it. What
 * changes something tells the user when it fails, and fails then.
 */
export const CalendarCacheService = {
  start() {
    calendarCache.start()
    caches.CalendarCacheService = { clearCache }
  },
  clearCache,

  /** The calendars by their names. */
  getCachedCalendars: () => byName(list(), ({ calendarDisplayName }) => calendarDisplayName),
  getCachedCalendar: find,
  /** For `listState`. */
  getCalendarsLoadingState: loadingState,
  /** Visitors get those of the public area. */
  refreshCalendars: refresh,
  mayEditEntries: ({ calendar }: CalendarWrapper) => mayEditEntries(calendar.id),
  mayEdit: ({ calendar }: CalendarWrapper) => calendarCache.mayEdit(calendar),

  initCalendarEntryWrapper,
  ...entryChanges,
  ...entryActions,

  markCalendarAsFavorite: calendarCache.markAsFavorite,
  createCalendar: calendarCache.create,
  updateCalendar: calendarCache.update,
  deleteCalendar: ({ id }: Pick<Calendar, 'id'>) => calendarCache.remove(id),
  loadCalendarsForAdminRealm: async () =>
    byName(await calendarCache.loadAll(), (calendar) => wrapCalendar(calendar).calendarDisplayName),
  initCalendarForAppAdminRealm: wrapCalendar,
}
