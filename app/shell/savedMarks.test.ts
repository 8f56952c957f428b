/*
 * Presses one mark several times before the server answers, then settles each request by hand and
 * compares what was sent, shown, stored and taken with the row. Fake timers carry the outbox over
 * its pause after a broken line.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { later } from '@/testing/later'
import { createSavedMarks } from './savedMarks'
import { UNSENT_MARKS } from './storage/keys'
import { zvStorage } from './storage/zvStorage'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const stored = () => Object.keys(zvStorage.p).filter((key) => key.startsWith(UNSENT_MARKS))

// With two presses the wish is off when the first answer confirms "on", so a second request
// follows; with three it is on again and one is enough. A failure without `status` is a 400, which
// refuses; 0 is a broken line, after which the wish goes out as it stands by then.
test.each([
  { presses: 2, fails: undefined, sent: [true, false], ends: false },
  { presses: 3, fails: undefined, sent: [true], ends: true },
  { presses: 2, fails: 0, sent: [true], ends: false },
  { presses: 2, fails: 1, sent: [true, false], ends: true },
  { presses: 2, fails: 0, status: 0, sent: [true, false], ends: false },
  { presses: 3, fails: 0, status: 0, sent: [true, true], ends: true },
])(
  '$presses presses before the first answer, request $fails fails with $status: ends as the server has it',
  async (row) => {
    const requests: { isOn: boolean; answer: ReturnType<typeof later<boolean>> }[] = []
    const taken: boolean[] = []
    let shown = false
    const marks = createSavedMarks({
      name: 'test',
      send: (isOn: boolean) => requests[requests.push({ isOn, answer: later<boolean>() }) - 1]!.answer.promise,
      take: (isOn) => taken.push(isOn),
      show: () => undefined,
    })
    const press = () => marks.toggle('a', shown, (isOn) => (shown = isOn))

    const results = Promise.allSettled(Array.from({ length: row.presses }, press))
    // The iterator also reaches requests that are pushed while the loop waits, so a second one
    // gets its answer in the next round.
    for (const [at, { isOn, answer }] of requests.entries()) {
      expect([requests.length, shown, stored().length]).toEqual([at + 1, row.presses % 2 === 1, 1])
      if (at === row.fails) answer.reject({ status: row.status ?? 400 })
      else answer.resolve(isOn)
      await flushPromises()
      await vi.advanceTimersByTimeAsync(2000) // a broken line is tried again
    }
    const failures = (await results).filter(({ status }) => status === 'rejected')
    const isRefused = row.fails !== undefined && row.status === undefined
    expect([requests.map(({ isOn }) => isOn), shown, stored()]).toEqual([row.sent, row.ends, []])
    // Only the press that began the saving fails; the later ones have just changed the waiting
    // wish and resolve.
    expect([taken, failures.length]).toEqual(isRefused ? [[], 1] : [[row.ends], 0])
  },
)
