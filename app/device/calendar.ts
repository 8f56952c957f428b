import type { CalendarEvent } from '@ebarooni/capacitor-calendar'
import { Config } from '@/shell/config'
import { pluginsOf } from './plugin'

const use = pluginsOf(() => import('@ebarooni/capacitor-calendar'))

/** An entry of the device's calendar. `end` itself no longer belongs to it. */
export interface CalendarEntry {
  id: string
  title: string
  calendarId?: string
  location?: string
  notes?: string
  start: Date
  end: Date
  isAllDay: boolean
}
export interface NewCalendarEntry {
  title: string
  notes: string
  location?: string
  start: Date
  end: Date
}

const REMINDER_MINUTES = 120

const isGranted = ({ result }: { result: string }) => result === 'granted'

/** Android tells whole days as days in UTC, iOS lets them end a second too early. */
function wholeDay(time: number, isEnd: boolean) {
  const date = new Date(time)
  if (Config.OS.isAndroid) return new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate())
  const isMidnight = date.getHours() + date.getMinutes() + date.getSeconds() === 0
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + (isEnd && !isMidnight ? 1 : 0))
}

const toEntry = (entry: CalendarEvent): CalendarEntry => ({
  id: entry.id,
  title: entry.title,
  calendarId: entry.calendarId ?? undefined,
  location: entry.location ?? undefined,
  notes: entry.description ?? undefined,
  start: entry.isAllDay ? wholeDay(entry.startDate, false) : new Date(entry.startDate),
  end: entry.isAllDay ? wholeDay(entry.endDate, true) : new Date(entry.endDate),
  isAllDay: entry.isAllDay,
})

/** The plugin keeps what it isn't given: the place is emptied when the event no longer has one. */
const toPlugin = ({ title, notes, location = '', start, end }: NewCalendarEntry) => ({
  title,
  description: notes,
  location,
  startDate: Number(start),
  endDate: Number(end),
})

/** The user's own calendar. */
export const calendar = {
  /** Whether the app may read the calendar, without asking the user. */
  hasAccess: () =>
    use(async ({ CapacitorCalendar, CalendarPermissionScope: { READ_CALENDAR: scope } }) =>
      isGranted(await CapacitorCalendar.checkPermission({ scope })),
    ),
  /** For reading and writing: systems put it as one question, and only until it was answered. */
  requestAccess: () =>
    use(async ({ CapacitorCalendar }) => isGranted(await CapacitorCalendar.requestFullCalendarAccess())),

  /** Everything that touches the time from `from` until `to`. */
  find: (from: Date, to: Date) =>
    use(async ({ CapacitorCalendar }) =>
      (await CapacitorCalendar.listEventsInRange({ from: Number(from), to: Number(to) })).result
        .map(toEntry)
        .filter(({ start, end }) => start < to && (end > from || start >= from)),
    ),
  /** The calendars with their names, and whether entries can be added; Android doesn't tell that. */
  listCalendars: () =>
    use(async ({ CapacitorCalendar, CalendarType: { SUBSCRIPTION, BIRTHDAY } }) =>
      (await CapacitorCalendar.listCalendars()).result.map(({ id, title, type, allowsContentModifications }) => ({
        id,
        name: title ?? '',
        isWritable: allowsContentModifications !== false && type !== SUBSCRIPTION && type !== BIRTHDAY,
      })),
    ),
  /** Gives the id of the new entry. */
  create: (entry: NewCalendarEntry, calendarId: string) =>
    use(async ({ CapacitorCalendar }) => {
      const options = { ...toPlugin(entry), calendarId, alerts: [-REMINDER_MINUTES] }
      return (await CapacitorCalendar.createEvent(options)).id ?? undefined
    }),
  modify: (id: string, entry: NewCalendarEntry) =>
    use(({ CapacitorCalendar }) => CapacitorCalendar.modifyEvent({ id, ...toPlugin(entry) })),
  remove: (id: string) => use(({ CapacitorCalendar }) => CapacitorCalendar.deleteEvent({ id })),
  open: (date: Date) => use(({ CapacitorCalendar }) => CapacitorCalendar.openCalendar({ date: Number(date) })),
}
