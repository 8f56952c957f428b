import { Config } from '@/shell/config'
import { mayHavePlugin, withPlugin } from './plugin'

const NAME = 'CapacitorCalendar'

interface PluginEntry {
  id: string
  title: string
  calendarId: string | null
  location: string | null
  description: string | null
  startDate: number
  endDate: number
  isAllDay: boolean
}
interface PluginCalendar {
  id: string
  title: string | null
  type: number | null
  allowsContentModifications: boolean | null
}
interface CalendarPlugin {
  checkPermission(options: { scope: 'readCalendar' }): Promise<{ result: string }>
  requestFullCalendarAccess(): Promise<{ result: string }>
  listCalendars(): Promise<{ result: PluginCalendar[] }>
  listEventsInRange(range: { from: number; to: number }): Promise<{ result: PluginEntry[] }>
  createEvent(entry: object): Promise<{ id: string }>
  modifyEvent(entry: object): Promise<unknown>
  deleteEvent(options: { id: string }): Promise<void>
  openCalendar(options: { date: number }): Promise<void>
}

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

/** Subscriptions and birthdays. */
const READ_ONLY_TYPES: (number | null)[] = [3, 4]
const REMINDER_MINUTES = 120

const use = <Result>(work: (plugin: CalendarPlugin) => Promise<Result>) => withPlugin(NAME, work)
const isGranted = ({ result }: { result: string }) => result === 'granted'

/** Android tells whole days as days in UTC, iOS lets them end a second too early. */
function wholeDay(time: number, isEnd: boolean) {
  const date = new Date(time)
  if (Config.OS.isAndroid) return new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate())
  const isMidnight = date.getHours() + date.getMinutes() + date.getSeconds() === 0
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + (isEnd && !isMidnight ? 1 : 0))
}

const toEntry = (entry: PluginEntry): CalendarEntry => ({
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
  mayBeThere: () => mayHavePlugin(NAME),
  /** Whether the app may read the calendar, without asking the user. */
  hasAccess: () => use(async (plugin) => isGranted(await plugin.checkPermission({ scope: 'readCalendar' }))),
  /** For reading and writing: systems put it as one question, and only until it was answered. */
  requestAccess: () => use(async (plugin) => isGranted(await plugin.requestFullCalendarAccess())),

  /** Everything that touches the time from `from` until `to`. */
  find: (from: Date, to: Date) =>
    use(async (plugin) =>
      (await plugin.listEventsInRange({ from: Number(from), to: Number(to) })).result
        .map(toEntry)
        .filter(({ start, end }) => start < to && (end > from || start >= from)),
    ),
  /** The calendars with their names, and whether entries can be added. */
  listCalendars: () =>
    use(async (plugin) =>
      (await plugin.listCalendars()).result.map(({ id, title, type, allowsContentModifications }) => ({
        id,
        name: title ?? '',
        isWritable: allowsContentModifications !== false && !READ_ONLY_TYPES.includes(type),
      })),
    ),
  /** Gives the id of the new entry. */
  create: (entry: NewCalendarEntry, calendarId: string) =>
    use(async (plugin) => {
      const options = { ...toPlugin(entry), calendarId, alerts: [-REMINDER_MINUTES] }
      return (await plugin.createEvent(options)).id
    }),
  modify: (id: string, entry: NewCalendarEntry) => use((plugin) => plugin.modifyEvent({ id, ...toPlugin(entry) })),
  remove: (id: string) => use((plugin) => plugin.deleteEvent({ id })),
  open: (date: Date) => use((plugin) => plugin.openCalendar({ date: Number(date) })),
}
