import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { Id, Multilingual, ServerDate } from '@/shell/records'
import { startOfDay } from '@/ui/date-choice/calendarDays'
import { eveningPeriod, withEndCorrected, type Period } from '@/ui/date-choice/period'
import { dateInfosOf } from '@/ui/date-choice/possibleEventDates'
import { dayOf } from '@/ui/date-choice/serverDates'
import type { EditedCalendarEntry } from '../data/Calendar'
import { CalendarCacheService } from '../data/CalendarCacheService'
import type { EditCalendarEntryParameters } from '../dialogs'

/** What the form changes of an entry. */
export interface EntryForm {
  cmId?: string
  typeId?: Id
  names: Multilingual
  descriptions: Multilingual
  locations: Multilingual
  period: Period
}

const dateOf = (date: Date, isAllDay: boolean): ServerDate =>
  isAllDay ? dayOf(date) : { ...dayOf(date), hour: date.getHours(), minute: date.getMinutes() }

export function formOf({ calendarWrapper, calendarEntry, selectedDate }: EditCalendarEntryParameters): EntryForm {
  const { calendar } = calendarWrapper
  if (!calendarEntry)
    return {
      typeId: calendar.types[0]?.typeId,
      names: { [ZvLanguageService.getLanguage()]: '' },
      descriptions: {},
      locations: {},
      period: eveningPeriod(selectedDate && startOfDay(selectedDate)),
    }
  const { typeId, names, descriptions = {}, locations = {}, isAllDay } = calendarEntry
  const { start, end } = CalendarCacheService.initCalendarEntryWrapper(calendar, calendarEntry)
  return {
    typeId,
    names,
    descriptions,
    locations,
    period: { date: dateOf(start, isAllDay), end: dateOf(end, isAllDay) },
  }
}

/** The texts that are given: those that were taken away aren't sent. */
const given = (texts: Multilingual) => Object.fromEntries(Object.entries(texts).filter(([, text]) => text?.trim()))

export function entryOf({ cmId, typeId = '', names, descriptions, locations, period }: EntryForm): EditedCalendarEntry {
  // An end that was typed a moment ago may still lie before its start.
  const { date, end } = withEndCorrected(period)
  return {
    cmId,
    typeId,
    names,
    descriptions: given(descriptions),
    locations: given(locations),
    selectedDateInfos: dateInfosOf(date, end),
  }
}
