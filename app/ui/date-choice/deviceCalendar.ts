import type { NewCalendarEntry } from '@/device/calendar'
import type { Id } from '@/shell/records'

/** An entry of the device's calendar as it is shown for one day. All dates and times are texts. */
export interface CalendarDisplayEntry {
  id: string
  title: string
  calendar?: string
  location?: string
  isAllDayEvent: boolean
  startDate: string
  endDate: string
  startTime: string
  endTime: string
  /** Only there for an entry that reaches beyond the day. */
  moreThanOneDayEventInfos?: { startsForCurrentDate: boolean; endsForCurrentDate: boolean }
}

/** An event as it goes into the device's calendar. */
export interface CalendarEvent {
  id: Id
  name: string
  description?: string
  location?: string
  start: Date
  end: Date
}
export interface Period {
  start: Date
  end: Date
}

interface DeviceCalendar {
  requestReadPermission(): Promise<boolean>
  requestWritePermission(): Promise<boolean>
  getCalendarEntriesForDate(day: Date): Promise<CalendarDisplayEntry[]>
  /** Remembers the entries of these days. */
  getDayWithMinOneCalendarEntry(from: Date, to: Date): Promise<Date[]>
  getCalendarEntriesForDateFromCache(day: Date): CalendarDisplayEntry[]
  openNativeCalendar(day?: Date): unknown
  /** Gives the id of the event's entry. */
  findEntry(eventId: Id, period: Period): Promise<string | undefined>
  /**
   * Changes the event's entry, which lies in `before`, or lets the user choose a calendar for a new one. Gives the entry's
   * id: nothing when the user has deleted the entry or chosen no calendar.
   */
  createOrModifyEntry(event: CalendarEvent, entryId?: string, before?: Period): Promise<string | undefined>
  /** Adds an entry that won't change with its event. Gives nothing when the user has chosen no calendar. */
  createEntry(entry: NewCalendarEntry): Promise<string | undefined>
  deleteEntry(eventId: Id, period: Period, entryId?: string): Promise<void>
}

/**
 * Whoever can read the device's calendar puts it in at the start. Without it nothing shows what lies on a day, or offers to
 * save something there.
 */
export const deviceCalendar: { service?: DeviceCalendar } = {}
