/*
 * Plays through one timeline of changing dates to check when rows may move and when they must
 * rest.
 */
import { effectScope, nextTick, reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { useCalmOrder } from './useCalmOrder'
import { byActivity, idOf } from './recentList'

const entry = (id: string, day: number) => ({ group: { id }, newestBadgeDate: `2026-01-0${day}` }) as GroupWrapper

test('rows change places once in a while, and what has just come stands where it belongs', async () => {
  vi.useFakeTimers()
  const entries = reactive([entry('a', 3), entry('b', 2), entry('c', 1)])
  const scope = effectScope()
  const { dateOf, arrange, isMoving } = scope.run(() => useCalmOrder(() => entries))!
  const order = () => byActivity(entries, dateOf).map(idOf).join('')
  const after = async (ms: number) => {
    await nextTick()
    vi.advanceTimersByTime(ms)
    return order()
  }
  // Nothing moves here, so the pause of 5000 doesn't start and the next change waits for just 500.
  arrange()

  entries[2]!.newestBadgeDate = '2026-01-05'
  expect(await after(400)).toBe('abc')
  expect(await after(100)).toBe('cab')
  expect(isMoving.value).toBe(true)
  entries[1]!.newestBadgeDate = '2026-01-06'
  // The last move was at 500, so the next is due at 5500; this is 5400.
  expect(await after(4900)).toBe('cab')
  expect(isMoving.value).toBe(false)
  // An entry without a remembered date uses its own and needs no timer.
  entries.push(entry('d', 7))
  expect(await after(0)).toBe('dcab')
  expect(await after(100)).toBe('dbca')
  entries[0]!.newestBadgeDate = '2026-01-08'
  // A direct call skips the wait.
  arrange()
  expect(order()).toBe('adbc')
  scope.stop()
})
