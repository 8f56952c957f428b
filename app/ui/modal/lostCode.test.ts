/*
 * Checks that a lost piece of code explains only a failure that follows within a second.
 */
import { expect, test, vi } from 'vitest'
import * as lostCode from './lostCode'

test('code that was lost on its way ahead explains no later failure', () => {
  vi.useFakeTimers()
  lostCode.start()
  const loses = () => window.dispatchEvent(new Event('vite:preloadError'))
  loses()
  // Well past the 1000 ms of `FOLLOWS`, so the first loss no longer counts.
  vi.advanceTimersByTime(5000)
  expect(lostCode.offerReload()).toBe(false)
  loses()
  expect(lostCode.offerReload()).toBe(true)
  vi.useRealTimers()
})
