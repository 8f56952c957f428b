import { calendar, type CalendarEntry, type NewCalendarEntry } from '@/device/calendar'
import { zvHelper } from '@/shell/config'
import type { Id } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvPromiseSequentialService } from '@/shell/update/ZvPromiseSequentialService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ZvModalService } from '../modal/ZvModalService'
import { getAppLink } from '../utilities/ownLinks'
import { daysOf, isWholeDay, spanOf, startOfDay } from './calendarDays'
import { deviceCalendar, type CalendarEvent, type DeviceEntry, type Period } from './deviceCalendar'

/** Passes on how the work ends, and logs a failure. */
async function logged<Result>(what: string, work: Promise<Result>) {
  try {
    return await work
  } catch (error) {
    zvRemoteLogger.error(`ZvNativeCalendarService: Error ${what}`, error)
    throw error
  }
}

const isAllowed = (question: Promise<boolean>) => question.catch(() => false)
const requestPermission = () => isAllowed(calendar.requestAccess())

/** One search after the other: a poll with twenty dates asks for all of them at once. */
const find = ({ start, end }: Period) =>
  ZvPromiseSequentialService.run('calendar.findEvent', () =>
    logged('loading native calendar entries', calendar.find(start, end)),
  )

/** What the screen shows of a period, by the time at which it begins. */
async function entriesIn(start: Date, end: Date) {
  const found = await find({ start, end })
  const names = new Map((await calendar.listCalendars().catch(() => [])).map(({ id, name }) => [id, name]))
  return found
    .toSorted((a, b) => Number(a.start) - Number(b.start) || a.title.localeCompare(b.title))
    .map((entry): DeviceEntry => ({
      ...entry,
      ...spanOf(isWholeDay(entry), entry),
      calendar: names.get(entry.calendarId ?? ''),
    }))
}

const getCalendarEntriesForDate = async (day: Date) =>
  (await isAllowed(calendar.hasAccess())) ? entriesIn(startOfDay(day), startOfDay(day, 1)) : []

/** The days on which something lies, from today on, by their `toDateString`. */
async function getCalendarEntriesByDay(from: Date, to: Date) {
  const start = startOfDay(from < new Date() ? new Date() : from)
  const byDay = new Map<string, DeviceEntry[]>()
  for (const entry of await entriesIn(start, startOfDay(to, 1)))
    for (const day of daysOf(entry, start, to))
      byDay.set(day.toDateString(), [...(byDay.get(day.toDateString()) ?? []), entry])
  return byDay
}

/** The entry that belongs to an event names it in its notes, whatever the user has changed there. */
const isAbout = (eventId: Id) => (entry: CalendarEntry) =>
  [...(entry.notes ?? '').matchAll(/(?:eventId=|Ref: )([^\s&<"]+)/g)].some(
    ([, id]) => id === eventId || id === encodeURIComponent(eventId),
  )

async function findOwn(eventId: Id, period: Period, entryId?: string) {
  const entries = (await find(period)).filter(isAbout(eventId))
  return (entries.find(({ id }) => id === entryId) ?? entries[0])?.id
}

/** The id of the event's entry. Never asks for access: it runs whenever events come in. */
const findEntry = async (eventId: Id, period: Period) =>
  (await isAllowed(calendar.hasAccess())) ? findOwn(eventId, period) : undefined

function toEntry({ id, name, description, location, start, end }: CalendarEvent) {
  const link = getAppLink(`/external/calendar?eventId=${encodeURIComponent(id)}`)
  return {
    title: `${name} [${TenantConfigurationService.getTenantProperties().title ?? ''}]`,
    location,
    notes: `${description ? `${description}\n\n` : ''}${link}\n\n---\nRef: ${id}`,
    start,
    end,
  }
}

async function needPermission() {
  if (!(await requestPermission())) throw new Error('No access to the calendar')
}

/**
 * Changes the event's entry, which lies in `before`, or lets the user choose a calendar for a new one. Gives the entry's id:
 * nothing when the user has deleted the entry or chosen no calendar.
 */
async function createOrModifyEntry(event: CalendarEvent, entryId?: string, before: Period = event) {
  await needPermission()
  // A search that fails doesn't stop the change of an entry that is known.
  const found = await findOwn(event.id, before, entryId).catch((error) => entryId ?? Promise.reject(error))
  if (!found) return entryId ? undefined : create(toEntry(event))
  await logged('modifying calendar entry', calendar.modify(found, toEntry(event)))
  return found
}

/** Adds an entry, which won't change with its event, to the calendar that the user chooses. Gives nothing when they choose none. */
async function create(entry: NewCalendarEntry) {
  const calendars = await logged('listing available calendars', calendar.listCalendars())
  const writable = calendars.filter(({ isWritable, name }) => isWritable && name)
  const calendarId = await ZvModalService.showChooseElement({
    elementList: writable
      .toSorted((a, b) => a.name.localeCompare(b.name))
      .map(({ id, name }) => ({ title: name, value: id })),
    dialogTitle: 'events.calendar.label.select_calendar',
    dialogHelptext: 'events.calendar.helptext.select_calendar',
    emptyTitleKey: 'common.label.calendar',
  })
  if (!calendarId) return undefined
  return logged('creating calendar entry', calendar.create(entry, calendarId as string))
}

async function deleteEntry(eventId: Id, period: Period, entryId?: string) {
  await needPermission()
  const found = await findOwn(eventId, period, entryId).catch((error) => entryId ?? Promise.reject(error))
  if (found) await logged('deleting calendar entry', calendar.remove(found))
}

/** The user's own calendar on the device. */
export const ZvNativeCalendarService = {
  start() {
    if (zvHelper.isNativeShellPresent()) deviceCalendar.service = ZvNativeCalendarService
  },
  requestReadPermission: requestPermission,
  requestWritePermission: requestPermission,
  getCalendarEntriesForDate,
  getCalendarEntriesByDay,
  openNativeCalendar: (date?: Date) =>
    date && logged('opening native calendar', calendar.open(date)).catch(() => undefined),
  findEntry,
  createOrModifyEntry,
  createEntry: create,
  deleteEntry,
}
