import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { Id, Multilingual, ServerDate } from '@/shell/records'
import { startOfDay } from '@/ui/date-choice/calendarDays'
import { eveningPeriod, withEndCorrected, type Period } from '@/ui/date-choice/period'
import { dateInfosOf } from '@/ui/date-choice/possibleEventDates'
import { dayOf } from '@/ui/date-choice/serverDates'
import type { EditedCalendarEntry } from '../data/Calendar'
import { CalendarCacheService } from '../data/CalendarCacheService'
import type { EditCalendarEntryParameters } from '../dialogs'

type Fields = Omit<EditedCalendarEntry, 'entryId' | 'cmId' | 'typeId' | 'selectedDateInfos'>
/** What the form changes of an entry: also the texts that it doesn't have yet are there to be written into. */
export interface EntryForm extends Required<Fields> {
  cmId?: string
  typeId?: Id
  period: Period
}

const dateOf = (date: Date, isAllDay: boolean): ServerDate =>
  isAllDay ? dayOf(date) : { ...dayOf(date), hour: date.getHours(), minute: date.getMinutes() }

/** What the form begins with. */
export function formOf({ calendarWrapper, calendarEntry, selectedDate }: EditCalendarEntryParameters) {
  const { calendar } = calendarWrapper
  if (!calendarEntry)
    return {
      typeId: calendar.types[0]?.typeId,
      names: { [ZvLanguageService.getLanguage()]: '' },
      period: eveningPeriod(selectedDate && startOfDay(selectedDate)),
    }
  const { entryId: _id, isAllDay, start: _start, end: _end, ...fields } = calendarEntry
  const { start, end } = CalendarCacheService.initCalendarEntryWrapper(calendar, calendarEntry)
  return { ...fields, period: { date: dateOf(start, isAllDay), end: dateOf(end, isAllDay) } }
}

/** The texts that are given: those that were taken away aren't sent. */
const given = (texts: Multilingual) => Object.fromEntries(Object.entries(texts).filter(([, text]) => text?.trim()))

export function entryOf({ typeId = '', period, ...fields }: EntryForm): EditedCalendarEntry {
  // An end that was typed a moment ago may still lie before its start.
  const { date, end } = withEndCorrected(period)
  return {
    ...fields,
    typeId,
    descriptions: given(fields.descriptions),
    locations: given(fields.locations),
    selectedDateInfos: dateInfosOf(date, end),
  }
}
