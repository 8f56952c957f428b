/*
 * Follows one operation of `whenUsed` through a failed load and a successful second try, counting
 * loads and messages.
 */
import { expect, test, vi } from 'vitest'
import { NotificationFactory } from './NotificationFactory'
import { loadOperations, whenUsed } from './whenUsed'

test('operations whose code was lost on the way say so, and work when it can be loaded', async () => {
  const tell = vi.spyOn(NotificationFactory, 'unexpectedError').mockReturnValue()
  const operations = { double: async (value: number) => value * 2 }
  const load = vi.fn<() => Promise<typeof operations>>(async () => operations)
  load.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const { double } = whenUsed(load, 'double')
  expect(load).not.toHaveBeenCalled()
  await expect(double(4)).rejects.toThrow('Failed to fetch')
  expect(tell).toHaveBeenCalledOnce()
  expect(await double(4)).toBe(8)
  await loadOperations()
  // Three loads: the failed one, the retry and `loadOperations`, which calls `load` again. Only
  // the failure was told.
  expect([load.mock.calls.length, tell.mock.calls.length]).toEqual([3, 1])
})
