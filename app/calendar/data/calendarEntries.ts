import type { Id, Iso } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { ColorService } from '@/tenant/ColorService'
import { spanOf } from '@/ui/date-choice/calendarDays'
import type { Calendar, CalendarEntry, CalendarEntryWrapper } from './Calendar'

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

/** What screens show of an entry. */
export function initCalendarEntryWrapper(
  calendar: Pick<Calendar, 'types'>,
  entry: CalendarEntry,
): CalendarEntryWrapper {
  const span = spanOf(entry.isAllDay, momentsOf(entry))
  return {
    entry,
    typeInfo: typeInfoOf(calendar, entry.typeId),
    ...span,
    isSingleDay: span.start.toDateString() === span.end.toDateString(),
  }
}

/** Whether the user may add and change entries, as authors, owners and administrators do. */
export const mayEditEntries = (calendarId: Id) =>
  UserService.hasRoleAdmin() || UserService.isCalendarAuthor(calendarId) || UserService.isCalendarOwner(calendarId)
