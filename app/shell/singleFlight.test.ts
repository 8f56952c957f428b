/*
 * Checks that callers asking for one key share a load, and that paced work builds on this. A fake
 * loader notes each request in a list, made anew before each test, and the test settles it by hand
 * when it chooses. The last test leaves that loader aside and moves fake time on instead.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { UserService } from './session/UserService'
import { inPace, singleFlight } from './singleFlight'

/** What was asked for, each with the way to answer it. */
let asked: { name: string; answer(text: string): void; fail(): void; isOver(): boolean }[]
let loads: ReturnType<typeof singleFlight<[name: string], string>>

beforeEach(() => {
  asked = []
  loads = singleFlight(
    (isOver, name: string) =>
      new Promise<string>((resolve, reject) => {
        asked.push({ name, answer: resolve, fail: () => reject(new Error('500')), isOver })
      }),
  )
})
afterEach(() => vi.restoreAllMocks())

it('shares the running load of each key, and ends it also when it fails', async () => {
  const all = [loads.join('a'), loads.join('b'), loads.join('a')]
  // The loader runs within `join` itself, so nothing has to be awaited here: three calls, two
  // loads.
  expect(asked.map(({ name }) => name)).toEqual(['a', 'b'])
  asked[0]!.fail()
  asked[1]!.answer('B')
  expect((await Promise.allSettled(all)).map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'rejected'])
  expect(loads.isRunning('a')).toBe(false)
})

it('all who ask for the next one share a load that begins after the running one', async () => {
  const first = loads.join('a')
  const next = [loads.joinNext('a'), loads.joinNext('a')]
  const end = loads.settled('a').then(() => 'settled')
  expect(asked).toHaveLength(1)
  asked[0]!.answer('old')
  expect(await first).toBe('old')
  await vi.waitFor(() => expect(asked).toHaveLength(2))
  // `settled` looks again after each load. It was called after `joinNext`, so the second load
  // already runs when it does.
  expect(await Promise.race([end, new Promise((resolve) => setTimeout(resolve, 5, 'runs'))])).toBe('runs')
  asked[1]!.answer('new')
  expect(await Promise.all([...next, end])).toEqual(['new', 'new', 'settled'])
})

it.each([
  ['that was forgotten', () => loads.forget('a'), [true, false]],
  ['of the last session', () => vi.spyOn(UserService, 'getSession').mockReturnValue(-1), [true, true]],
])('nobody joins a load %s', async (_name, end, areOver) => {
  const late = loads.join('a')
  void loads.join('b')
  end()
  expect(asked.map(({ isOver }) => isOver())).toEqual(areOver)
  // The old load is still unanswered here; being over is enough for `join` to begin another.
  const fresh = loads.join('a')
  asked[0]!.answer('old')
  await late
  expect(loads.join('a')).toBe(fresh) // the end of the old one doesn't end this one
})

it('what comes in crowds is followed at once, then together', async () => {
  vi.useFakeTimers()
  const work = vi.fn<(id: string, news: number) => void>()
  const follow = inPace(work)
  for (const news of [1, 2, 3]) follow('poll', news)
  follow('event', 1)
  expect(work.mock.calls).toEqual([
    ['poll', 1],
    ['event', 1],
  ])
  // Both waiting calls wake when the first pause of 3000 ms ends. The one with 2 begins the load
  // and the one with 3 joins it, so `work` gets 2 and never 3.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(work).toHaveBeenCalledTimes(3)
  follow('poll', 4)
  expect(work).toHaveBeenCalledTimes(4)
  vi.useRealTimers()
})
