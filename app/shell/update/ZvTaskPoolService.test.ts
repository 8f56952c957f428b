/*
 * Checks how the pool limits, lends and frees its slots, and what becomes of tasks that fail or
 * whose user signs out. Tasks note their names on starting and mostly stay open until a test calls
 * their `end`, so `started` shows which of them got a slot.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { later } from '@/testing/later'

/**
 * Hoisted because `vi.mock` moves above the imports and its factory reads this object.
 */
const user = vi.hoisted(() => ({ signedIn: true }))
vi.mock('../session/UserService', () => ({ UserService: { signedIn: () => user.signedIn } }))

let pool: (typeof import('./ZvTaskPoolService'))['ZvTaskPoolService']
let started: string[]
let end: Record<string, (result?: unknown) => void>

/** A task that runs until the test ends it. */
const task = (name: string) => () => {
  started.push(name)
  const { promise, resolve } = later<unknown>()
  end[name] = resolve
  return promise
}
const submit = (...names: string[]) => names.forEach((name) => void pool.runWithLowPrio(name, task(name)))
/**
 * Moves no time, but lets promise callbacks run, in which an ended task frees its slot.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)

beforeEach(async () => {
  vi.useFakeTimers()
  // The limit, the counts and the queue are module variables: only a fresh import gives each test
  // an empty pool with five slots.
  vi.resetModules()
  pool = (await import('./ZvTaskPoolService')).ZvTaskPoolService
  started = []
  end = {}
  user.signedIn = true
})
afterEach(() => vi.useRealTimers())

it('runs five tasks beside each other and the next in order of arrival', async () => {
  submit('1', '2', '3', '4', '5', '6', '7')
  expect(started).toEqual(['1', '2', '3', '4', '5'])
  end['3']!()
  await settle()
  expect(started).toEqual(['1', '2', '3', '4', '5', '6'])
})

it('lends the slots of slow tasks, also to tasks that come later', async () => {
  submit('1', '2', '3', '4', '5')
  await vi.advanceTimersByTimeAsync(4999)
  submit('6')
  expect(started).toHaveLength(5)
  await vi.advanceTimersByTimeAsync(1)
  submit('7', '8', '9', '10', '11')
  // Ten tasks run and five of them are slow, which leaves 10 - 5 = 5 that count: the limit is
  // reached and '11' waits.
  expect(started).toEqual(['1', '2', '3', '4', '5', '6', '7', '8', '9', '10'])

  end['1']!() // its slot is taken already
  await settle()
  expect(started).toHaveLength(10)
  // This one isn't slow: 8 tasks remain, 4 of them slow, so 4 count and '11' starts.
  end['6']!()
  await settle()
  expect(started).toHaveLength(11)
})

it('raises the limit by the running tasks until nothing runs any more', async () => {
  submit('1', '2', '3')
  pool.increaseMaxParallelTasksTemporary()
  submit('4', '5', '6', '7', '8', '9')
  // Three running tasks raise the limit from 5 to 8, so only '9' waits.
  expect(started).toHaveLength(8)
  for (const name of ['1', '2', '3', '4', '5', '6', '7', '8']) end[name]!()
  await settle()
  end['9']!()
  await settle()
  // The end of '9' left nothing running, which set the limit back to 5: 'f' has to wait.
  submit('a', 'b', 'c', 'd', 'e', 'f')
  expect(started.slice(9)).toEqual(['a', 'b', 'c', 'd', 'e'])
})

it('drops the waiting tasks of a user who signed out, not those that need none', async () => {
  submit('1', '2', '3', '4', '5')
  const dropped = pool.runWithLowPrio('users', task('users'))
  void pool.runWithLowPrioWithoutSignInCheck('image', task('image'))
  user.signedIn = false
  // 'users' is first in the queue, but resolves without taking the free slot, which therefore goes
  // to 'image'.
  end['1']!()
  await expect(dropped).resolves.toBeUndefined()
  expect(started.slice(5)).toEqual(['image'])

  await expect(pool.runWithHighPrio('profile', task('profile'))).resolves.toBeUndefined()
  expect(started).not.toContain('profile')
})

it('tells callers how a task ended, and frees the slot in every case', async () => {
  // With a single slot, each task can start only if the one before gave its slot back.
  pool.setMaxParallelTasks(1)
  const results = Promise.allSettled([
    pool.runWithLowPrio('good', async () => 'data'),
    pool.runWithLowPrio('failing', () => Promise.reject('offline')),
    pool.runWithLowPrio('throwing', () => {
      throw new Error('fault')
    }),
    pool.runWithLowPrio('last', async () => 'end'),
  ])
  await expect(results).resolves.toEqual([
    { status: 'fulfilled', value: 'data' },
    { status: 'rejected', reason: 'offline' },
    { status: 'rejected', reason: new Error('fault') },
    { status: 'fulfilled', value: 'end' },
  ])
})
