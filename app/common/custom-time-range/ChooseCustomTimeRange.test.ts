/*
 * Mounts the time range dialog under a frozen clock and checks its default range, the days each
 * half accepts and the dates it returns. `open` wraps the mounted dialog: `edit` switches to the
 * start or the end, and `pick` and `isSelectable` then act on that half through the calendar.
 * `done` presses the last button and returns what the dialog passed to `closeModal`.
 */
import { mount } from '@vue/test-utils'
import { QDate, Quasar } from 'quasar'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CloseModal } from '../modal/ModalPresenterService'
import ChooseCustomTimeRange, { type CustomTimeRange } from './ChooseCustomTimeRange.vue'

// Months count from zero, so this is 30 June 2026, 15:20. The expected dates below are fixed and
// hold only at this moment.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 5, 30, 15, 20) }))
afterEach(() => void vi.useRealTimers())

function open(parameters: Partial<CustomTimeRange> = {}) {
  const closeModal = vi.fn<CloseModal<CustomTimeRange>>()
  const wrapper = mount(ChooseCustomTimeRange, { props: { parameters, closeModal }, global: { plugins: [Quasar] } })
  const calendar = () => wrapper.getComponent(QDate)
  return {
    edit: (half: 'start' | 'end') => wrapper.findAll('[aria-pressed]')[half === 'start' ? 0 : 1]!.trigger('click'),
    pick: (day: string) => calendar().vm.$emit('update:modelValue', day),
    isSelectable: (day: string) => (calendar().props('options') as (day: string) => boolean)(day),
    async done(): Promise<CustomTimeRange> {
      await wrapper.findAll('button').at(-1)!.trigger('click')
      // The mocked `closeModal` leaves the dialog mounted, so a test can confirm twice and read
      // the latest result.
      return closeModal.mock.lastCall![0]!
    },
  }
}

test('begins with the last 30 days, and a chosen day begins at midnight', async () => {
  const dialog = open()
  expect(await dialog.done()).toEqual({
    startDate: new Date(2026, 4, 31, 15, 20),
    endDate: new Date(2026, 5, 30, 15, 20),
  })
  dialog.pick('2026/06/02')
  expect((await dialog.done()).startDate).toEqual(new Date(2026, 5, 2))
})

test.each([
  ['start', '2024/06/29', false],
  ['start', '2024/06/30', true],
  ['start', '2026/06/20', true],
  ['start', '2026/06/21', false],
  ['end', '2026/06/09', false],
  ['end', '2026/06/10', true],
  ['end', '2026/06/30', true],
  ['end', '2026/07/01', false],
] as const)('the %s can lie on %s: %s', async (half, day, selectable) => {
  const dialog = open({ startDate: new Date(2026, 5, 10, 9), endDate: new Date(2026, 5, 20, 9) })
  await dialog.edit(half)
  expect(dialog.isSelectable(day)).toBe(selectable)
})

test('an end on the day of the start never lies before it', async () => {
  const dialog = open()
  await dialog.edit('end')
  // The default start is 31 May, 15:20. An end at midnight that day would precede it, so the start
  // is expected at midnight too.
  dialog.pick('2026/05/31')
  expect(await dialog.done()).toEqual({ startDate: new Date(2026, 4, 31), endDate: new Date(2026, 4, 31) })
})
