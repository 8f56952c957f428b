import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { Config, zvHelper } from '@/shell/config'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { ZvModalService } from '../modal/ZvModalService'
import { timeOn } from './calendarDays'
import { deviceCalendar } from './deviceCalendar'
import { ZvNativeCalendarService } from './ZvNativeCalendarService'

vi.mock('@ebarooni/capacitor-calendar', async (load) => ({
  ...(await load<typeof import('@ebarooni/capacitor-calendar')>()),
  get CapacitorCalendar() {
    return plugin
  },
}))

/** A calendar of a device, in memory. */
let entries: any[]
let access = 'granted'
const plugin = {
  checkPermission: async () => ({ result: access }),
  requestFullCalendarAccess: async () => ({ result: access }),
  listCalendars: async () => ({
    result: [
      { id: 'c1', title: 'Private', type: 0, allowsContentModifications: true },
      { id: 'c2', title: 'Birthdays', type: 4 },
    ],
  }),
  listEventsInRange: async ({ from, to }: { from: number; to: number }) => ({
    result: entries.filter(({ startDate, endDate }) => startDate < to && endDate > from),
  }),
  async createEvent(entry: object) {
    entries.push({ ...entry, id: 'new' })
    return { id: 'new' }
  },
  /** What isn't there on its way to the device stays as it was. */
  modifyEvent: async (change: { id: string }) =>
    Object.assign(
      entries.find(({ id }) => id === change.id),
      JSON.parse(JSON.stringify(change)),
    ),
  deleteEvent: async ({ id: deleted }: { id: string }) => void (entries = entries.filter(({ id }) => id !== deleted)),
}

/** `on(5, 18)` is 5 March 2026 at six in the evening. */
const on = (day: number, hour = 0, minute = 0) => new Date(2026, 2, day, hour, minute)
const entry = (title: string, start: Date, end: Date, isAllDay = false) => ({
  id: title,
  title,
  calendarId: 'c1',
  startDate: Number(start),
  endDate: Number(end),
  isAllDay,
})

beforeEach(async () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  vi.spyOn(zvHelper, 'isNativeShellPresent').mockReturnValue(true)
  vi.useFakeTimers({ now: on(4, 12), toFake: ['Date'] })
  await ZvLanguageService.setLanguage('en')
  entries = []
  access = 'granted'
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  Config.OS.isAndroid = false
})

const inMarch = () => ZvNativeCalendarService.getCalendarEntriesByDay(on(1), on(31))
const markedDays = async () => Array.from((await inMarch()).keys(), (day) => new Date(day).getDate())

type Moment = [day: number, hour?: number, minute?: number]
test.each<[string, Moment, Moment, boolean, number[]]>([
  ['from yesterday until tomorrow', [3, 9], [5, 10], false, [4, 5]],
  ['over midnight', [9, 22], [10, 2], false, [9, 10]],
  ['until midnight', [9, 22], [10], false, [9]],
  ['a whole day that ends a moment too early', [9], [9, 23, 59], true, [9]],
  ['over a change of the clocks', [28], [31], true, [28, 29, 30]],
])('marks the days of an entry %s', async (_name, start, end, isAllDay, days) => {
  entries = [entry('A', on(...start), on(...end), isAllDay)]
  expect(await markedDays()).toEqual(days)
})

it('shows the entries of a day by their time', async () => {
  Config.OS.isAndroid = true
  const utc = (day: number) => new Date(Date.UTC(2026, 2, day))
  entries = [
    entry('Afternoon', on(9, 13), on(9, 14)),
    entry('Night', on(9, 22), on(10, 2)),
    entry('Morning', on(9, 9), on(9, 10)),
    entry('Holiday', utc(9), utc(10), true),
  ]
  expect(await markedDays()).toEqual([9, 10])
  const [shown = [], onNextDay = []] = (await inMarch()).values()
  expect(shown.map(({ title }) => title)).toEqual(['Holiday', 'Morning', 'Afternoon', 'Night'])
  expect(shown[0]).toMatchObject({ isAllDay: true, calendar: 'Private' })
  expect(shown.map((each) => timeOn(each, on(9)))).toEqual([
    'all day',
    '9:00 AM – 10:00 AM',
    '1:00 PM – 2:00 PM',
    'starts at 10:00 PM',
  ])
  expect(onNextDay.map((each) => timeOn(each, on(10)))).toEqual(['ends at 2:00 AM'])
  expect(await ZvNativeCalendarService.getCalendarEntriesForDate(on(10))).toHaveLength(1)
})

it('writes, moves and deletes the entry of an event, and no other', async () => {
  const { createOrModifyEntry, deleteEntry, findEntry } = ZvNativeCalendarService
  const event = {
    id: 'e1',
    name: 'Picnic',
    description: 'Bring food',
    location: 'Park',
    start: on(9, 12),
    end: on(9, 15),
  }
  const foreign = { ...entry('Other', on(9, 12), on(9, 15)), description: 'Ref: e11' }
  entries = [foreign]
  const choose = vi.fn<typeof ZvModalService.showChooseElement>().mockResolvedValueOnce(null).mockResolvedValue('c1')
  ZvModalService.showChooseElement = choose

  expect(await createOrModifyEntry(event)).toBeUndefined()
  expect(entries).toEqual([foreign])
  expect(await createOrModifyEntry(event)).toBe('new')
  expect(choose.mock.lastCall![0].elementList).toEqual([{ title: 'Private', value: 'c1' }])
  expect(entries[1].description).toMatch(/^Bring food\n\nhttps:.*external\/calendar\?eventId=e1\n\n---\nRef: e1$/)

  expect(await findEntry('e1', event)).toBe('new')
  const moved = { ...event, location: undefined, start: on(20, 12), end: on(20, 15) }
  expect(await createOrModifyEntry(moved, 'new', event)).toBe('new')
  expect(entries).toMatchObject([foreign, { startDate: Number(moved.start), location: '' }])
  await deleteEntry('e1', moved, 'new')
  expect(entries).toEqual([foreign])
  expect(await createOrModifyEntry(moved, 'new')).toBeUndefined() // the user has deleted it: no new one
  expect(choose).toHaveBeenCalledTimes(2)
})

it('is there on devices only, and silent without a permission', async () => {
  access = 'denied'
  entries = [{ ...entry('A', on(9), on(10)), description: 'Ref: e1' }]
  const event = { id: 'e1', name: 'A', start: on(9), end: on(10) }
  expect(await ZvNativeCalendarService.findEntry('e1', event)).toBeUndefined()
  await expect(ZvNativeCalendarService.createOrModifyEntry(event)).rejects.toThrow('No access')
  vi.mocked(zvHelper.isNativeShellPresent).mockReturnValue(false)
  ZvNativeCalendarService.start()
  expect(deviceCalendar.service).toBeUndefined()
})
