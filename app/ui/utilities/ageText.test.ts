/*
 * Checks that the time from `useNow` catches up as soon as the page's visibility changes, without
 * waiting for the minute timer.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useNow } from './ageText'

afterEach(() => void vi.useRealTimers())

test('whoever takes a phone out of the pocket reads true ages at once: its timers have slept as well', () => {
  vi.useFakeTimers({ now: Date.parse('2026-10-02T16:00:00Z') })
  const scope = effectScope()
  const now = scope.run(useNow)!
  const monday = Date.parse('2026-10-05T06:00:00Z')
  // Moves the clock without firing any timer, just as sleep does.
  vi.setSystemTime(monday)
  document.dispatchEvent(new Event('visibilitychange'))
  expect(now.value).toBe(monday)
  scope.stop()
})
