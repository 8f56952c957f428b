import type { Span } from './calendarDays'
import type { Id } from '@/shell/records'
import type { ZvNativeCalendarService } from './ZvNativeCalendarService'

/** An entry of the device's calendar, with the name of that calendar. */
export interface DeviceEntry extends Span {
  id: string
  title: string
  location?: string
  calendar?: string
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
