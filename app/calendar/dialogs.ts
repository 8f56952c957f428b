import { fromBottom } from '@/ui/modal/ZvModalService'
import type { Calendar, CalendarEntry, CalendarWrapper } from './data/Calendar'

export interface EditCalendarParameters {
  /** Absent for a new calendar. */
  calendar?: Calendar
}
export interface EditCalendarEntryParameters {
  calendarWrapper: CalendarWrapper
  /** Absent for a new entry. */
  calendarEntry?: CalendarEntry
  /** The day of a new entry. */
  selectedDate?: Date
}

export const dialogs = {
  showAddOrEditCalendar: fromBottom<EditCalendarParameters, true>(() => import('./edit/EditCalendar.vue')),
  /** Gives when the entry that was saved begins. */
  showAddOrEditCalendarEvent: fromBottom<EditCalendarEntryParameters, Date>(() => import('./edit/EditEntry.vue')),
  showSubscribeToEvents: fromBottom<{ showForPublicArea: boolean }>(() => import('./subscribe/SubscribeToEvents.vue')),
}
