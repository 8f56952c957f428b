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

interface DeviceCalendar {
  requestReadPermission(): Promise<boolean>
  /** Remembers the entries of these days. */
  getDayWithMinOneCalendarEntry(from: Date, to: Date): Promise<Date[]>
  getCalendarEntriesForDateFromCache(day: Date): CalendarDisplayEntry[]
  openNativeCalendar(day: Date): unknown
}

/** Whoever can read the device's calendar puts it in at the start. Until then no dialog shows what lies on a day. */
export const deviceCalendar: { service?: DeviceCalendar } = {}
