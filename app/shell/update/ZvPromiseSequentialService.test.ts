/*
 * Checks that calls with the same key run in turn even after failures, that other keys don't wait
 * for them, and that queued calls fail once the session is another. Both tests share the list of
 * begun calls and the queues, hence their different keys.
 */
import { expect, it, vi } from 'vitest'
import { later } from '@/testing/later'
import { UserService } from '../session/UserService'
import { ZvPromiseSequentialService } from './ZvPromiseSequentialService'

const { run } = ZvPromiseSequentialService

const begun: string[] = []
const call =
  (name: string, answer: Promise<unknown> = Promise.resolve()) =>
  () => {
    begun.push(name)
    return answer
  }

it('one call after the other for each key, whatever becomes of them', async () => {
  const answer = later()
  const first = run('a', call('a1', answer.promise))
  // Throws before there is a promise; as the call is made inside `then`, this still becomes a
  // rejection.
  const broken = run('a', () => {
    throw new Error('broken')
  })
  const third = run('a', call('a3'))
  await run('b', call('b1'))
  // 'a3' is queued behind the unanswered 'a1', while 'b1' has its own queue.
  expect(begun).toEqual(['a1', 'b1'])
  answer.reject(new Error('failed'))
  await expect(first).rejects.toThrow('failed')
  await expect(broken).rejects.toThrow('broken')
  await third
  expect(begun).toEqual(['a1', 'b1', 'a3'])
})

it('calls that still wait when the user leaves fail', async () => {
  const answer = later()
  void run('c', () => answer.promise)
  const waiting = run('c', call('never'))
  vi.spyOn(UserService, 'getSession').mockReturnValue(-1)
  answer.resolve()
  await expect(waiting).rejects.toThrow('signed out')
  expect(begun).not.toContain('never')
})
