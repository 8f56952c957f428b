import { is } from 'quasar'
import type { Dated, Id, Iso } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { ColorService } from '@/tenant/ColorService'
import { changeEntries } from '@/content/changeEntries'
import { newestEntry } from '@/content/newestEntry'
import { mergeRecords } from '@/tenant/mergeChanges'
import { startOfDay } from '@/ui/date-choice/calendarDays'
import { saveMerged } from '@/ui/modal/saveMerged'
import type { Calendar, CalendarEntry, CalendarEntryWrapper, EditedCalendarEntry } from './Calendar'
import { calendarCache, CalendarDataService } from './calendarCache'

const UNKNOWN_TYPE = { type: { color: '#888888' }, isFontWhite: true }

function typeInfoOf({ types }: Pick<Calendar, 'types'>, typeId: Id) {
  const type = types.find((candidate) => candidate.typeId === typeId)
  return type ? { type, isFontWhite: ColorService.getContrastColor(type.color) === 'white' } : UNKNOWN_TYPE
}

/** How far the first clocks are ahead of UTC. */
const AHEAD = 13 * 3_600_000

/** Midnight of the day that it was on the clock of whoever wrote the entry, somewhere between New Zealand and Hawaii. */
function midnightHere(moment: Iso) {
  const day = new Date(Date.parse(moment) + AHEAD)
  return new Date(day.getUTCFullYear(), day.getUTCMonth(), day.getUTCDate())
}

/** When an entry begins and ends on this device. Whole days are the same days everywhere. */
export function momentsOf({ isAllDay, start, end }: Pick<CalendarEntry, 'isAllDay' | 'start' | 'end'>) {
  const read = isAllDay ? midnightHere : (moment: Iso) => new Date(moment)
  return { start: read(start), end: read(end) }
}

/** The last day of an entry: whole days end at the midnight after it. */
function lastDayOf(start: Date, end: Date) {
  const last = startOfDay(end, -1)
  return last < start ? start : last
}

/** What screens show of an entry. */
export function initCalendarEntryWrapper(
  calendar: Pick<Calendar, 'types'>,
  entry: CalendarEntry,
): CalendarEntryWrapper {
  const { start, end: exactEnd } = momentsOf(entry)
  const end = entry.isAllDay ? lastDayOf(start, exactEnd) : exactEnd
  return {
    entry,
    typeInfo: typeInfoOf(calendar, entry.typeId),
    start,
    end,
    isSingleDay: start.toDateString() === end.toDateString(),
  }
}

/** What the server takes of an entry. */
function requestOf({ selectedDateInfos: infos, ...entry }: EditedCalendarEntry) {
  const { isAllDay, startAsRealDate: start, endAsRealDate: end } = infos
  return { ...entry, isAllDay, start: start.toISOString(), end: end.toISOString() }
}

/** Whether the user may add and change entries, as authors, owners and administrators do. */
export const mayEditEntries = (calendarId: Id) =>
  UserService.hasRoleAdmin() || UserService.isCalendarAuthor(calendarId) || UserService.isCalendarOwner(calendarId)

const change = (calendarId: Id, request: () => Promise<Calendar>, failure: string, written?: Partial<CalendarEntry>) =>
  changeEntries(
    calendarCache,
    { mayWrite: () => mayEditEntries(calendarId), record: () => calendarCache.find(calendarId)?.calendar },
    request,
    failure,
    written,
  )

/* Each of these tells the user of a failure, and fails then; otherwise it gives the calendar as it is now. */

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
    async load() {
      await calendarCache.reload()
      return newestEntry(calendarCache.find(calendarId)?.calendar, entryId)
    },
    merge,
    send: (merged) =>
      change(calendarId, () => CalendarDataService.saveEntry(calendarId, merged), 'saving an entry', merged),
  })

export const deleteCalendarEntry = (calendarId: Id, entryId: Id) =>
  change(calendarId, () => CalendarDataService.removeEntry(calendarId, entryId), 'deleting an entry')
