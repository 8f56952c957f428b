import { coming } from '@/ui/modal/ZvModalService'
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
  showAddOrEditCalendar: coming<EditCalendarParameters, 'calendar_updated_or_created' | 'calendar_deleted'>(),
  showAddOrEditCalendarEvent: coming<EditCalendarEntryParameters>(),
  showSubscribeToEvents: coming<{ showForPublicArea: boolean }>(),
}

type Rows = typeof dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}
