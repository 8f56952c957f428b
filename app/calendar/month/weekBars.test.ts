/*
 * Checks how entries are laid out over days and weeks, and that the editor and the cards treat
 * their times and texts correctly. Small builders make entries for March 2027, which go through
 * the same wrapping as in the app before they reach the bars, the day panel or the card. The
 * shared entries lie around the weekend when Europe changes its clocks, where counting a day as 24
 * hours would go wrong.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { afterEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { Calendar, CalendarEntry, CalendarWrapper } from '../data/Calendar'
import { initCalendarEntryWrapper } from '../data/calendarEntries'
import { entryOf, formOf, type EntryForm } from '../edit/editedEntry'
import DayPanel from './DayPanel.vue'
import EntryCard from '../entry/EntryCard.vue'
import { timeOn } from '@/ui/date-choice/calendarDays'
import { barsOf, entriesOn } from './weekBars'

afterEach(() => void vi.useRealTimers())

const calendar = { id: 'k1', types: [{ typeId: 't', color: '#112233' }] } as Calendar

/** From one day of March 2027 until another, the last one included when there is no time. */
function entry(entryId: string, first: number, last: number, times?: [from: number, to: number]) {
  // Whole days end at the midnight after the last one, hence the added day: the festival from the
  // 26th to the 29th ends on the 30th at 0:00.
  const [start, end] = times
    ? [new Date(2027, 2, first, times[0]), new Date(2027, 2, last, times[1])]
    : [new Date(2027, 2, first), new Date(2027, 2, last + 1)]
  const texts = { names: { en: entryId }, descriptions: {}, locations: {} }
  return { ...texts, entryId, typeId: 't', isAllDay: !times, start: start.toISOString(), end: end.toISOString() }
}
const wrap = (...entries: CalendarEntry[]) => entries.map((each) => initCalendarEntryWrapper(calendar, each))

// On the 28th clocks are put forward in Europe.
const wrappers = wrap(entry('meeting', 27, 27, [8, 9]), entry('night', 28, 29, [22, 6]), entry('festival', 26, 29))

test('long entries keep the first lane from week to week, also over a change of clocks', () => {
  const inWeek = (day: number) =>
    barsOf(wrappers, new Date(2027, 2, day)).map(
      ({ wrapper, first, last, lane }) => `${wrapper.entry.entryId} ${first}-${last} ${lane}`,
    )
  // Days count from 0 for Monday the 22nd, so the festival, from Friday on, is cut to 4-6 and goes
  // on as 0-0 in the next week. Night and meeting don't overlap and share lane 1.
  expect(inWeek(22)).toEqual(['festival 4-6 0', 'night 6-6 1', 'meeting 5-5 1'])
  expect(inWeek(29)).toEqual(['festival 0-0 0', 'night 0-0 1'])
})

test('a late shift until midnight stands on its own day only', () => {
  const late = wrap(entry('late', 30, 31, [16, 0]))
  // An end at exactly 0:00 on the 31st doesn't touch that day, so the bar covers just Tuesday the
  // 30th.
  expect(barsOf(late, new Date(2027, 2, 29))).toMatchObject([{ first: 1, last: 1 }])
  expect([30, 31].map((day) => entriesOn(late, new Date(2027, 2, day)).length)).toEqual([1, 0])
  expect(timeOn(late[0]!, new Date(2027, 2, 30))).toContain(' – ')
})

test.each([
  [25, []],
  [26, ['festival']],
  [27, ['festival', 'meeting']],
  [28, ['festival', 'night']],
  [29, ['festival', 'night']],
  [30, []],
])('on the %i there are %o', (day, names) => {
  expect(entriesOn(wrappers, new Date(2027, 2, day)).map(({ entry: { entryId } }) => entryId)).toEqual(names)
})

test.each([entry('days', 26, 29), entry('day', 28, 28), entry('times', 27, 28, [22, 6])])(
  'an entry that is saved unchanged takes place as before: $entryId',
  (calendarEntry) => {
    // The form holds the last day, the entry the midnight after it. For the days from the 26th to
    // the 29th the end goes from the 30th to the 29th and must come back as the 30th; otherwise
    // each save would change the length.
    const form = formOf({ calendarWrapper: { calendar } as CalendarWrapper, calendarEntry }) as EntryForm
    const { selectedDateInfos: infos } = entryOf(form)
    expect([infos.isAllDay, infos.startAsRealDate.toISOString(), infos.endAsRealDate.toISOString()]).toEqual([
      calendarEntry.isAllDay,
      calendarEntry.start,
      calendarEntry.end,
    ])
  },
)

test('a new entry is proposed for the picked day, also when that is known from something late in the evening', () => {
  const calendarWrapper = { calendar } as CalendarWrapper
  // The hour of the picked date is dropped first. So 22:00 on the 28th leads to a proposal for
  // 18:00 on that day and doesn't slip into the next.
  const { period } = formOf({ calendarWrapper, selectedDate: new Date(2027, 2, 28, 22) })
  expect(period.date).toMatchObject({ month: 2, day: 28, hour: 18 })
})

test('a panel that stood open overnight shows the new day as soon as somebody is back', async () => {
  vi.useFakeTimers({ now: new Date(2027, 2, 26, 20) })
  const props = { entries: wrappers, calendarWrapper: { calendar } as CalendarWrapper }
  const panel = mount(DayPanel, { props, global: { plugins: [Quasar] } })
  const names = () => panel.findAll('.zv-day-panel__title').map((name) => name.text())
  expect(names()).toEqual(['festival'])
  // Setting the clock fires no timers, so it is the return to the page that must make the panel
  // look at the date again.
  vi.setSystemTime(new Date(2027, 2, 27, 7))
  document.dispatchEvent(new Event('visibilitychange'))
  await nextTick()
  expect(names()).toEqual(['festival', 'meeting'])
})

test('a long description ends before an address that would be cut', () => {
  // The words take 155 times 5, that is 775 characters, before the address begins. The shortened
  // text must end after a whole word, with no link to half an address.
  const text = `${'word '.repeat(155)}https://example.com/meeting/4711 more`
  const [wrapper] = wrap({ ...entry('meeting', 27, 27), descriptions: { en: text } })
  const props = { wrapper: wrapper!, calendarWrapper: { calendar } as CalendarWrapper }
  const card = mount(EntryCard, { props, global: { plugins: [Quasar] } })
  expect(card.find('.zv-entry-text').text()).toMatch(/word …/)
  expect(card.find('.zv-entry-text a').exists()).toBe(false)
})
