/*
 * Drives the dialog through its two halves, start and end, and through the events of its calendar,
 * then reads the range that it closes with. The clock is fixed, because the default range and the
 * limits are counted from now.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { dayjs } from '@/shell/languages/dates'
import MonthCalendar from './MonthCalendar.vue'
import type { CloseModal } from '../modal/ModalPresenterService'
import ChooseCustomTimeRange, { type CustomTimeRange } from './ChooseCustomTimeRange.vue'

// Months count from 0, so this is June 30.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 5, 30, 15, 20) }))
afterEach(() => void vi.useRealTimers())

function open(parameters: Partial<CustomTimeRange> = {}) {
  const closeModal = vi.fn<CloseModal<CustomTimeRange>>()
  const wrapper = mount(ChooseCustomTimeRange, { props: { parameters, closeModal }, global: { plugins: [Quasar] } })
  const calendar = () => wrapper.getComponent(MonthCalendar)
  return {
    edit: (half: 'start' | 'end') => wrapper.findAll('[aria-pressed]')[half === 'start' ? 0 : 1]!.trigger('click'),
    // Emitted by the calendar component itself, so no day has to be drawn. A date written with
    // slashes is read as local midnight.
    pick: (day: string) => calendar().vm.$emit('pick', new Date(day)),
    limits: () => [calendar().props('min'), calendar().props('max')].map((limit) => dayjs(limit).format('YYYY/MM/DD')),
    async done(): Promise<CustomTimeRange> {
      await wrapper.findAll('button').at(-1)!.trigger('click')
      // The latest call counts, as a test can press the button more than once.
      return closeModal.mock.lastCall![0]!
    },
  }
}

test('begins with the last 30 days, and a chosen day begins at midnight', async () => {
  const dialog = open()
  // 30 days before June 30 is May 31; both ends keep the time of day.
  expect(await dialog.done()).toEqual({
    startDate: new Date(2026, 4, 31, 15, 20),
    endDate: new Date(2026, 5, 30, 15, 20),
  })
  dialog.pick('2026/06/02')
  expect((await dialog.done()).startDate).toEqual(new Date(2026, 5, 2))
})

test('the start lies within two years before the end, the end between it and today', async () => {
  const dialog = open({ startDate: new Date(2026, 5, 10, 9), endDate: new Date(2026, 5, 20, 9) })
  // June 30, 2024 is two years before the fixed today; the upper limit is the day of the end.
  expect(dialog.limits()).toEqual(['2024/06/30', '2026/06/20'])
  await dialog.edit('end')
  expect(dialog.limits()).toEqual(['2026/06/10', '2026/06/30'])
})

test('an end on the day of the start never lies before it', async () => {
  const dialog = open()
  await dialog.edit('end')
  // The default start is May 31 at 15:20, later than midnight of the same day, so the start has to
  // become midnight too.
  dialog.pick('2026/05/31')
  expect(await dialog.done()).toEqual({ startDate: new Date(2026, 4, 31), endDate: new Date(2026, 4, 31) })
})
