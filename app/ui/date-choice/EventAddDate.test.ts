/*
 * Opens the date dialog in a real document and works it as people do, by clicks on days, by keys
 * and through the views of months and years. Days are found by their data-day key, and the results
 * are read from what closeModal was given. The last test puts a made-up device calendar in place
 * before the dialog opens.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { CloseModal } from '../modal/ModalPresenterService'
import { ownsSwipe } from '../modal/ownsSwipe'
import { deviceCalendar } from './deviceCalendar'
import EventAddDate from './EventAddDate.vue'
import type { EventAddDateParameters, EventAddDateResult } from './EventAddDateController'

beforeEach(async () => {
  // The tests look for English texts such as "Back" and "Mar".
  await ZvLanguageService.setLanguage('en')
  // Only Date is faked: timers go on as usual, while today stays January 15, 2026.
  vi.useFakeTimers({ now: new Date(2026, 0, 15, 12), toFake: ['Date'] })
})
afterEach(() => {
  vi.useRealTimers()
  // The service is shared by the whole module, so a calendar left here would show up in the next
  // test.
  deviceCalendar.service = undefined
})

function open(parameters: EventAddDateParameters) {
  const closeModal = vi.fn<CloseModal<EventAddDateResult>>()
  const wrapper = mount(EventAddDate, {
    props: { parameters, closeModal },
    global: { plugins: [Quasar] },
    attachTo: document.body,
  })
  const day = (key: string) => wrapper.get<HTMLButtonElement>(`[data-day="${key}"]`)
  return {
    wrapper,
    day,
    // Goes to the day that has the focus at that moment, so that presses in a row carry on from
    // each other.
    press: (key: string) => wrapper.get(`[data-day="${focusedDay()}"]`).trigger('keydown', { key }),
    async done() {
      await wrapper.findAll('button').at(-1)!.trigger('click')
      return closeModal.mock.lastCall![0]
    },
  }
}
const focusedDay = () => (document.activeElement as HTMLElement).dataset.day

test('one day: the days of other months can be chosen too, those outside the limits cannot', async () => {
  const { wrapper, day, done } = open({ realDateList: [new Date(2026, 0, 20, 9)] })
  // Yesterday: without other limits, days before today are closed.
  expect(day('2026-01-14').element.disabled).toBe(true)
  expect(day('2026-02-01').get('small').attributes('data-text')).toBe('Feb')
  await day('2026-02-01').trigger('click')
  // February 1 has taken the place of January 20, as only one day can be chosen.
  expect(wrapper.findAll('.zv-month__days [aria-pressed="true"]')).toHaveLength(1)
  expect(await done()).toEqual(new Date(2026, 1, 1))
})

test('several days come and go, and stay when a finger swipes over the month', async () => {
  // The second date has a time of day, yet a click on its day finds and removes it: days are
  // compared, not moments.
  const { day, done } = open({ multiSelect: true, realDateList: [new Date(2026, 0, 20), new Date(2026, 0, 21, 9)] })
  expect(ownsSwipe(day('2026-01-21').element)).toBe(true)
  await day('2026-01-21').trigger('click')
  await day('2026-01-31').trigger('click')
  expect(await done()).toEqual([new Date(2026, 0, 20), new Date(2026, 0, 31)])
})

test('the keyboard reaches every month, but no day outside the limits', async () => {
  const { day, press } = open({ realDateList: [new Date(2026, 0, 20)] })
  day('2026-01-20').element.focus()
  // A week up would be January 13, before today, so the focus stops at the 15th.
  await press('ArrowUp')
  expect(focusedDay()).toBe('2026-01-15')
  // One month on is February 15, and the arrow then leads to the 16th.
  await press('PageDown')
  await press('ArrowRight')
  expect(focusedDay()).toBe('2026-02-16')
})

test('a date of birth is a few steps away', async () => {
  // Both limits are replaced; with the usual ones, no day in 1962 could be chosen.
  const limits = { minDateInsteadOfToday: new Date(1800, 0, 1), maxDateInsteadOfInTwoYears: new Date(2200, 11, 31) }
  const { wrapper, day, done } = open({ realDateList: [new Date(2026, 0, 20)], ...limits })
  const press = (text: string) =>
    wrapper
      .findAll('.zv-month button')
      .find((button) => button.text() === text || button.attributes('aria-label') === text)!
      .trigger('click')
  // From the month's heading to the months, from the year to the years, back until 1962 is in
  // sight, then down again to March.
  for (const step of ['January 2026', '2026', ...Array.from({ length: 5 }, () => 'Back'), '1962', 'Mar'])
    await press(step)
  await day('1962-03-04').trigger('click')
  expect(await done()).toEqual(new Date(1962, 2, 4))
})

test('shows what the calendar of the device holds', async () => {
  const entry = { id: '1', title: 'Dentist', start: new Date(2026, 0, 22, 9), end: new Date(2026, 0, 22, 10) }
  const spans: string[][] = []
  deviceCalendar.service = {
    requestReadPermission: () => Promise.resolve(true),
    getCalendarEntriesByDay: async (...span) => {
      // Keeps the span of each request, to show below how often and for which days the dialog
      // asks.
      spans.push(span.map((date) => date.toDateString()))
      return new Map([[entry.start.toDateString(), [{ ...entry, isAllDay: false }]]])
    },
    openNativeCalendar: () => undefined,
  } as typeof deviceCalendar.service
  const { wrapper, day } = open({ multiSelect: true })
  // The permission and the entries both come as promises, and the marks need them.
  await flushPromises()
  // One request covers January and the whole months on either side of it.
  expect(spans).toEqual([['Mon Dec 01 2025', 'Sat Feb 28 2026']])
  expect(day('2026-01-22').classes()).toContain('is-marked')
  await day('2026-01-22').trigger('click')
  expect(wrapper.get('.zv-pull-up').text()).toContain('Dentist9:00 AM – 10:00 AM')
  // A day without entries says so, in place of the list.
  await day('2026-01-23').trigger('click')
  expect(wrapper.get('.zv-pull-up').text()).toContain('no calendar entries on Fri, Jan 23')
})
