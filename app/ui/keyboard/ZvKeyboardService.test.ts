/*
 * Mounts two lists of a kind side by side and takes them away one after the other, while a mock of
 * the device call keeps the last value that the row above the keys was given.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { deviceKeyboard } from '@/device/keyboard'
import SelectBox from '../blocks/SelectBox.vue'
import Reminder from '../date-choice/Reminder.vue'

/**
 * Each mount is an app of its own, in which Vue's `useId` counts anew: without different prefixes
 * two owners could share one id.
 */
const choice = (idPrefix: string) => mount(SelectBox, { props: { choices: [] }, global: { config: { idPrefix } } })
const reminders = (idPrefix: string) =>
  mount(Reminder, { props: { labelKey: 'common.label.date' }, global: { config: { idPrefix } } })

test.each([
  ['choices', choice],
  ['reminders', reminders],
])('the row above the keys stays until the last list of %s has gone', async (_name, show) => {
  let isVisible = false
  vi.spyOn(deviceKeyboard, 'setAccessoryBarVisible').mockImplementation(async (value) => void (isVisible = value))

  const [first, second] = [show('first'), show('second')]
  await flushPromises()
  expect(isVisible).toBe(true)

  first.unmount()
  await flushPromises()
  expect(isVisible).toBe(true)

  second.unmount()
  await flushPromises()
  expect(isVisible).toBe(false)
})
