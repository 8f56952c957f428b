/*
 * Checks when typed text leaves the search field: after the delay, or at once on a change event or
 * when cleared. Fake timers make the delay exact.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import SearchField from './SearchField.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('the text is taken after the delay, at once with Enter, and cleared to an empty one', async () => {
  const field = mount(SearchField, {
    props: { label: 'Search users', delay: 300, modelValue: '' },
    global: { plugins: [Quasar] },
  })
  const taken = () => field.emitted('update:modelValue')?.flat() ?? []
  const input = field.get<HTMLInputElement>('input[aria-label="Search users"]')
  const type = (text: string) => {
    input.element.value = text
    return input.trigger('input')
  }
  await type('an')
  // One millisecond short of the 300 nothing may be sent yet.
  vi.advanceTimersByTime(299)
  expect(taken()).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(taken()).toEqual(['an'])
  await type('anna')
  await input.trigger('change') // as Enter does
  expect(taken()).toEqual(['an', 'anna'])
  await field.get('[role=button]').trigger('click')
  // A further full delay shows that no timer left over from typing sends a value again.
  vi.advanceTimersByTime(300)
  expect(taken()).toEqual(['an', 'anna', ''])
})
