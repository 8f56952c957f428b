/*
 * Mounts SelectDate and Reminder and checks the values they emit. The modal service's date dialog
 * is replaced by a promise with a fixed day, and in most tests the emitted value goes back in as a
 * prop, as v-model would do it. Values are UTC strings while days and hours are typed in Berlin
 * time, so the expected results include the offset.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { h, nextTick, ref } from 'vue'
import type { ServerDate } from '@/shell/records'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { ZvModalService } from '../modal/ZvModalService'
import Reminder from './Reminder.vue'
import SelectDate from './SelectDate.vue'

// Berlin is one hour ahead of UTC in winter and two in summer; in another zone the expected
// strings would not fit.
beforeEach(() => void vi.stubEnv('TZ', 'Europe/Berlin'))
afterEach(() => void vi.unstubAllEnvs())

const keys = {
  setKey: 'common.button.add',
  changeKey: 'common.label.date',
  timeKey: 'common.label.time',
} as const

test('a new day keeps the time, and what is told is UTC', async () => {
  await ZvLanguageService.setLanguage('de')
  ZvModalService.showEventAddDate = () => Promise.resolve(new Date(2026, 6, 2))
  const wrapper = mount(SelectDate, {
    props: {
      ...keys,
      modelValue: '2026-01-10T23:30:00.000Z',
      'onUpdate:modelValue': (modelValue) => wrapper.setProps({ modelValue }),
    },
    global: { plugins: [Quasar] },
  })
  await wrapper.get('.zv-select-date__date').trigger('click')
  await flushPromises()
  // 23:30 UTC on 10 January is 00:30 on the 11th in Berlin. The same 00:30 on 2 July is 22:30 UTC
  // on the day before, because of summer time.
  expect(wrapper.props('modelValue')).toBe('2026-07-01T22:30:00.000Z')

  const [hour, minute] = wrapper.findAll('input')
  await hour!.setValue('9')
  await hour!.trigger('change')
  await minute!.setValue('61')
  await minute!.trigger('change')
  await flushPromises()
  // 61 is no minute, so the 30 stays and 9:30 in Berlin is told as 07:30 UTC.
  expect(wrapper.props('modelValue')).toBe('2026-07-02T07:30:00.000Z')
  expect([hour, minute].map((input) => input!.element.value)).toEqual(['09', '30'])

  await ZvLanguageService.setLanguage('en')
  await wrapper.get('.zv-time button').trigger('click')
  // English uses the twelve-hour clock, where the button turns 9:30 AM into 9:30 PM.
  expect(wrapper.props('modelValue')).toBe('2026-07-02T19:30:00.000Z')
  await hour!.setValue('12')
  await hour!.trigger('change')
  // 12 in the second half of the day is noon, not midnight: 12:30 in Berlin is 10:30 UTC.
  expect(wrapper.props('modelValue')).toBe('2026-07-02T10:30:00.000Z')

  await wrapper.get('.zv-select-date__remove').trigger('click')
  expect(wrapper.props('modelValue')).toBeUndefined()
})

test('the first time of an end on the day of the beginning is after that', async () => {
  const start = new Date(2030, 2, 15, 9)
  const wrapper = mount(SelectDate, {
    props: { ...keys, minDate: start, 'onUpdate:modelValue': (modelValue) => wrapper.setProps({ modelValue }) },
    global: { plugins: [Quasar] },
  })
  // Only Date is faked, so flushPromises can still rely on real timers. The start at 9:00 matters
  // on the 15th, where 10:00 is expected; on the 16th it is 2:00, with the clock at 1:00.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2030, 0, 1, 1) })
  for (const [day, hour] of [
    [15, 10],
    [16, 2],
  ] as const) {
    // Without a value the dialog's day gets a first time; with one it would keep the time from the
    // round before.
    await wrapper.setProps({ modelValue: undefined })
    ZvModalService.showEventAddDate = () => Promise.resolve(new Date(2030, 2, day))
    await wrapper.get('.zv-select-date__set').trigger('click')
    await flushPromises()
    expect(wrapper.props('modelValue')).toBe(new Date(2030, 2, day, hour).toISOString())
  }
  vi.useRealTimers()
})

test('a deadline comes along with an event that moves before it, and goes back with it as far as it was, also in another edit', async () => {
  let maxDate: ServerDate = { year: 2027, month: 0, day: 6, hour: 18, minute: 0 }
  let modelValue: string | undefined = '2027-01-05T11:00:00.000Z'
  for (const [moved, deadline] of [
    [{ year: 2026, month: 11, day: 29, hour: 18, minute: 0 }, '2026-12-29T17:00:00.000Z'],
    [{ year: 2026, month: 11, day: 30 }, '2026-12-30T11:00:00.000Z'],
    [{ year: 2027, month: 0, day: 5, hour: 9, minute: 0 }, '2027-01-05T11:00:00.000Z'],
  ] as const) {
    const wrapper = mount(SelectDate, {
      props: { ...keys, maxDate, modelValue, recordId: 'e1', 'onUpdate:modelValue': (date) => (modelValue = date) },
      global: { plugins: [Quasar] },
    })
    // The limit has to change after mounting, because the controller's watcher does not run for
    // the value it starts with. In the first row noon on 5 January gives way to 18:00 on 29
    // December, which is 17:00 UTC.
    await wrapper.setProps({ maxDate: (maxDate = moved) })
    await flushPromises()
    expect(modelValue).toBe(deadline)
    wrapper.unmount()
  }
})

test('"24:00" on New Year\'s Eve is the beginning of the new year, also when it is the latest day', async () => {
  await ZvLanguageService.setLanguage('de')
  const wrapper = mount(SelectDate, {
    props: {
      ...keys,
      maxDate: { year: 2026, month: 11, day: 31 },
      modelValue: '2026-12-31T14:30:00.000Z',
      'onUpdate:modelValue': (modelValue) => wrapper.setProps({ modelValue }),
    },
    global: { plugins: [Quasar] },
  })
  const [hour, minute] = wrapper.findAll('input')
  await hour!.setValue('24')
  await minute!.setValue('00')
  await flushPromises()
  // Midnight at the start of 1 January in Berlin is 23:00 UTC on 31 December.
  expect(wrapper.props('modelValue')).toBe('2026-12-31T23:00:00.000Z')
  // An equal limit in a new object still sets off the watcher, and the midnight that ends the
  // latest day must survive it.
  await wrapper.setProps({ maxDate: { year: 2026, month: 11, day: 31 } })
  expect(wrapper.props('modelValue')).toBe('2026-12-31T23:00:00.000Z')
  await hour!.setValue('23') // still of that evening
  expect(wrapper.props('modelValue')).toBe('2026-12-31T22:00:00.000Z')
  await hour!.setValue('24')
  // Leaving the field settles the midnight as part of 1 January, so the 23 that follows belongs to
  // that evening and no longer to New Year's Eve.
  await hour!.trigger('blur')
  await hour!.setValue('23')
  expect(wrapper.props('modelValue')).toBe('2027-01-01T22:00:00.000Z')
})

test('reminders stand in their order, each lead time once, and an empty one at the end', async () => {
  const told: number[][] = []
  const ofEnd = ref(false)
  const reminders = ref([48, 2, 24].map((hours) => ({ hours })))
  const wrapper = mount(() =>
    h(Reminder, {
      labelKey: 'common.label.date',
      ofEnd: ofEnd.value,
      modelValue: reminders.value,
      'onUpdate:modelValue'(changed) {
        reminders.value = changed
        told.push(changed.map(({ hours }) => hours))
      },
    }),
  )
  const choices = () => wrapper.findAll('select').at(-1)!.findAll('option')
  // The last select is the empty reminder. It doesn't offer 48, 24 and 2, which the others have
  // taken.
  expect(choices().map((option) => Number(option.element.value))).toEqual([-1, 0, 4, 72, 120])
  await wrapper.findAll('select').at(-1)!.setValue('72')
  await wrapper.findAll('select')[1]!.setValue('-1')
  // Two choices make three reports: the first is the initial list, sorted and with the empty -1
  // added. Choosing -1 in the second select then removes the 48.
  expect(told).toEqual([
    [48, 24, 2, -1],
    [72, 48, 24, 2, -1],
    [72, 24, 2, -1],
  ])
  ofEnd.value = true
  await nextTick()
  // For an end there is no 0, and 48 is free again since its reminder was removed.
  expect(choices().map((option) => Number(option.element.value))).toEqual([-1, 4, 48, 120])
})
