/*
 * Runs the address check in an effect scope that stands for an open form, with fake timers to skip
 * the wait between questions. Status 0 plays the missing answer, 404 the free address.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import type { UserWrapper } from './User'
import { useAddressCheck } from './useAddressCheck'

afterEach(() => void vi.useRealTimers())

it('asks again until there is an answer, as long as the form is open', async () => {
  vi.useFakeTimers()
  const find = vi.fn<(address: string) => Promise<UserWrapper>>().mockRejectedValue({ status: 0 })
  const form = effectScope()
  const { state, check, isFree } = form.run(() => useAddressCheck(undefined, find))!
  check('nele@demo.example')
  expect(await isFree()).toBe(false)
  find.mockRejectedValueOnce({ status: 404 })
  await vi.runOnlyPendingTimersAsync()
  expect(state).toEqual({ isChecking: false, outcome: 'free' })

  check('tom@demo.example')
  form.stop()
  check('tom@demo.example') // a profile that was opened over it closes later
  await vi.runAllTimersAsync()
  // Two questions for the first address, one for the second; after the stop, nothing more is
  // asked.
  expect(find).toHaveBeenCalledTimes(3)
})
