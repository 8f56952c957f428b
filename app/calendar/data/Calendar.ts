import type { Id, Iso, Multilingual } from '@/shell/records'
import type { Span } from '@/ui/date-choice/calendarDays'
import type { DateInfos } from '@/ui/date-choice/possibleEventDates'
import type { EntryType, RecordWithEntries } from '@/content/ContentRecord'

/**
 * Something that takes place. Whole days begin at midnight on the clock of whoever wrote it, and end at the midnight after
 * the last day.
 */
export interface CalendarEntry {
  entryId: Id
  typeId: Id
  isAllDay: boolean
  start: Iso
  end: Iso
  names: Multilingual
  /** Plain text. */
  descriptions?: Multilingual
  locations?: Multilingual
}

/** A calendar that the organisation keeps for its people. */
export type Calendar = RecordWithEntries<EntryType, CalendarEntry>
/** The server gives the id. */
export type NewCalendar = Omit<Calendar, 'id'> & { id?: Id }

/** A calendar that the user may see, with what the app derives for showing it. */
export interface CalendarWrapper {
  calendar: Calendar
  calendarDisplayName: string
}

/** An entry as screens show it. */
export interface CalendarEntryWrapper extends Span {
  entry: CalendarEntry
  typeInfo: { type: Pick<EntryType, 'color'> & Partial<EntryType>; isFontWhite: boolean }
  isSingleDay: boolean
}

/** An entry as its editor holds it: a new one has no id yet. */
export interface EditedCalendarEntry extends Omit<CalendarEntry, 'entryId' | 'start' | 'end' | 'isAllDay'> {
  entryId?: Id
  /** The editor's number for a new entry: sent again after a lost answer, it stays one. */
  cmId?: string
  selectedDateInfos: Pick<DateInfos, 'isAllDay' | 'startAsRealDate' | 'endAsRealDate'>
}
