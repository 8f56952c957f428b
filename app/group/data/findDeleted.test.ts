/*
 * Runs findDeleted against a small chat in which m4 is missing and m0 lies before the beginning.
 * Each row gives another way for listSurround to answer, while listNew always gives the end of the
 * chat. The result is either the missing ids or the text of the failure.
 */
import { expect, test, vi } from 'vitest'
import type { ChatMessage } from '../Group'
import { findDeleted } from './findDeleted'
import { MessagesDataService } from './MessagesDataService'

const chat = ['m1', 'm2', 'm3', 'm5', 'm6', 'm7']
const pageOf = (ids: string[]) => ({ messages: ids.map((id) => ({ id }) as ChatMessage) })
const around = (id: string, size: number) =>
  chat.filter((other) => Math.abs(Number(other.slice(1)) - Number(id.slice(1))) <= size)
const refuse = () => Promise.reject(Object.assign(new Error('refused'), { status: 404 }))
/** A second after the first question all servers of a back end have what has just come. */
let isEverywhere = false

// In the first row m4, the middle of five, is asked for with size 3: that page shows m2, m3 and
// m5, so only m0 needs a second question.
test.each([
  ['leaves it out', async (id: string, size: number) => pageOf(around(id, size)), ['m0', 'm4']],
  [
    'refuses it',
    async (id: string, size: number) => (chat.includes(id) ? pageOf(around(id, size)) : refuse()),
    ['m0', 'm4'],
  ],
  ['refuses everything', refuse, 'refused'],
  ['has just got it', async (id: string) => pageOf(isEverywhere ? [id] : []), []],
])('finds a deleted message when the back end %s', async (_what, surround, expected) => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  vi.spyOn(MessagesDataService, 'listSurround').mockImplementation((_groupId, size, id) => surround(id!, size))
  vi.spyOn(MessagesDataService, 'listNew').mockImplementation(async (_groupId, size) => pageOf(chat.slice(-size)))
  setTimeout(() => (isEverywhere = true), 1000)
  // Caught at once, so that a refusal becomes a text to compare and isn't left unhandled while the
  // timers run.
  const found = findDeleted('g1', ['m2', 'm3', 'm4', 'm5', 'm0']).catch((error: Error) => error.message)
  await vi.runAllTimersAsync()
  vi.useRealTimers()
  const result = await found
  expect(Array.isArray(result) ? result.toSorted() : result).toEqual(expected)
})
