/** Each tells the user of a failure, and fails then; otherwise it gives the calendar as it is now. */
import { is } from 'quasar'
import type { Dated, Id } from '@/shell/records'
import { entryWrites } from '@/content/entryWrites'
import { mergeRecords } from '@/tenant/mergeChanges'
import { saveMerged } from '@/ui/modal/saveMerged'
import type { Calendar, CalendarEntry, EditedCalendarEntry } from './Calendar'
import { calendarCache, CalendarDataService } from './calendarCache'
import { mayEditEntries } from './calendarEntries'

/** What the server takes of an entry. */
function requestOf({ selectedDateInfos: infos, ...entry }: EditedCalendarEntry) {
  const { isAllDay, startAsRealDate: start, endAsRealDate: end } = infos
  return { ...entry, isAllDay, start: start.toISOString(), end: end.toISOString() }
}

const { change, loadNewest } = entryWrites(calendarCache, (id) => calendarCache.find(id)?.calendar, mayEditEntries)

export const addCalendarEntry = (calendarId: Id, entry: EditedCalendarEntry) =>
  change(calendarId, () => CalendarDataService.addEntry(calendarId, requestOf(entry)), 'creating an entry', entry)

const periodOf = ({ isAllDay, start, end }: CalendarEntry) => ({ isAllDay, start, end })

/** The period is taken as a whole: with the start of one and the end of the other it could end before it begins. */
function merge(before: CalendarEntry, edited: CalendarEntry, newest: CalendarEntry) {
  const isMoved = !is.deepEqual(periodOf(before), periodOf(edited))
  return { ...mergeRecords(before, edited, newest), ...(isMoved && periodOf(edited)) }
}

/** `before` is the entry as the user has found it. Nothing when they leave it to somebody else's text. */
export const saveCalendarEntry = (
  calendarId: Id,
  { entryId, ...entry }: EditedCalendarEntry & { entryId: Id },
  before: EditedCalendarEntry,
) =>
  saveMerged<CalendarEntry & Dated, Calendar>({
    before: { ...requestOf(before), entryId },
    edited: { ...requestOf(entry), entryId },
    load: () => loadNewest(calendarId, entryId),
    merge,
    send: (merged) =>
      change(calendarId, () => CalendarDataService.saveEntry(calendarId, merged), 'saving an entry', merged),
  })

export const deleteCalendarEntry = (calendarId: Id, entryId: Id) =>
  change(calendarId, () => CalendarDataService.removeEntry(calendarId, entryId), 'deleting an entry')
