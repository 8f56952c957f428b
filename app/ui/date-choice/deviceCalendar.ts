import type { Id } from '@/shell/records'
import type { ZvNativeCalendarService } from './ZvNativeCalendarService'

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

/**
 * Whoever can read the device's calendar puts it in at the start. Without it nothing shows what lies on a day, or offers to
 * save something there.
 */
export const deviceCalendar: { service?: typeof ZvNativeCalendarService } = {}
