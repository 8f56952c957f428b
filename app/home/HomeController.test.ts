/*
 * Sends badge events to `useHomeController` under fake timers and reads the number and the bell
 * after a given time. Each step builds on the state and the clock that the last one left, so their
 * order matters.
 */
import { effectScope } from 'vue'
import { expect, test, vi } from 'vitest'
import { appEvents } from '@/shell/events'
import type { BadgeTotals } from '@/shell/Badge'
import { useHomeController } from './HomeController'

vi.mock('@/shell/useViewEvents', () => ({ useViewEvents: () => undefined }))

test('the bell rings when news let the number rise, and only then', () => {
  vi.useFakeTimers()
  const scope = effectScope()
  const home = scope.run(useHomeController)!
  const tell = (allBadgeCount: number) => appEvents.send('badges:new-badges', { allBadgeCount } as BadgeTotals)
  const after = (ms: number) => {
    vi.advanceTimersByTime(ms)
    return [home.badgeCountOfAllEntities, home.ringTheNotificationBell]
  }

  tell(2)
  expect(after(100)).toEqual([2, false]) // the number that the app starts with
  tell(3)
  expect(after(100)).toEqual([3, false]) // another part of it
  appEvents.send('badges:news', { topId: 'g1', keys: ['messageNew'], sum: 1 })
  tell(4)
  expect(after(100)).toEqual([4, true])
  expect(after(3000)).toEqual([4, false])
  appEvents.send('badges:news', { topId: 'g1', keys: ['messageNew'], sum: 1 })
  tell(5)
  vi.advanceTimersByTime(50)
  // Starts the 100 ms anew: at 100 ms after the 5 the number is still 4, at 150 ms it jumps to 6.
  tell(6)
  expect(after(50)).toEqual([4, false])
  expect(after(50)).toEqual([6, true])
  expect(after(3000)).toEqual([6, false])
  tell(2)
  expect(after(100)).toEqual([2, false])

  tell(9)
  // Stopping the scope clears the pending timer, so the 9 never arrives.
  scope.stop()
  expect(after(5000)).toEqual([2, false])
})
