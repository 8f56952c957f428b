/*
 * Runs completeStart on fake timers with a platform that is ready before or after the watchdog's
 * 10 s, and checks when start-up is released, that this happens once, and how the promise settles.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Config } from '@/shell/config'
import { rootEvents } from '@/shell/events'

const platform = vi.hoisted(() => ({ ready: () => Promise.resolve() }))
vi.mock('@/shell/update/zvPlatformReady', () => ({ zvPlatformReady: () => platform.ready() }))
const { completeStart } = await import('./completion')

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each([
  ['ready after 2 s', 2000, 2000, 'resolved'],
  ['ready after the watchdog', 12_000, 10_000, 'rejected'],
])('releases start-up once: %s', async (_, readyAfter, releasedAfter, outcome) => {
  const release = vi.fn<() => void>()
  const stop = rootEvents.on('zv-startup-completed', release)
  platform.ready = () => new Promise((resolve) => setTimeout(resolve, readyAfter))

  completeStart()
  await vi.advanceTimersByTimeAsync(releasedAfter - 1)
  expect(release).not.toHaveBeenCalled()
  // Readiness at 2000 ms only schedules the release with a further setTimeout, so it needs a few
  // milliseconds more.
  await vi.advanceTimersByTimeAsync(5)
  expect(release).toHaveBeenCalledOnce()
  // Goes past 12 s, when the late platform finds start-up already released.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(release).toHaveBeenCalledOnce()

  const settled = await Config.successfullyCompleted!.then(
    () => 'resolved',
    () => 'rejected',
  )
  expect(settled).toBe(outcome)
  stop()
})
