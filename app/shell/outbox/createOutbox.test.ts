/*
 * Plays the server, the clock and the other tabs by hand, and checks in which order an outbox
 * sends, what stays in storage and which tab a word belongs to. `write` sends a word; `answer`
 * settles the newest request and lets the outbox react before the test goes on. The storage is
 * shared, so a test that leaves a word behind clears it at its end.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { later } from '@/testing/later'
import { openPages } from '../session/openPages'
import { forgetUser } from '../session/signedInUser'
import { UNSENT_COMMENTS } from '../storage/keys'
import { zvStorage } from '../storage/zvStorage'
import { createOutbox } from './createOutbox'
import { createWaitingItems, type Waiting } from './waitingItems'

interface Word extends Waiting {
  place: string
  text: string
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** An outbox whose requests the test answers. */
function open() {
  const items = createWaitingItems<Word>({
    key: UNSENT_COMMENTS,
    isWhole: ({ place }) => place,
    placeOf: ({ place }) => place,
  })
  const requests: ReturnType<typeof later<string>>[] = []
  const taken: string[] = []
  const outbox = createOutbox(items, async ({ cmId, text }) => {
    // push returns the new length, so this is the request just added. A word is noted after the
    // wait: a refused request leaves nothing in `taken`.
    await requests[requests.push(later<string>()) - 1]!.promise
    taken.push(`${cmId} ${text}`)
  })
  const write = (cmId: string, text = '') => {
    // Gives words written one after the other different times.
    vi.advanceTimersByTime(1)
    return outbox.send({ cmId, place: 'p', text })
  }
  async function answer(status?: number) {
    const request = requests.at(-1)!
    if (status === undefined) request.resolve('')
    else request.reject({ status })
    await flushPromises()
  }
  const stored = () => Object.keys(zvStorage.p).filter((key) => key.startsWith(UNSENT_COMMENTS))
  return { items, write, answer, stored, taken }
}

test.each([
  { status: 0, state: { isCutOff: true }, taken: ['a ', 'b '], left: [] },
  { status: 503, state: { isCutOff: true }, taken: ['a ', 'b '], left: [] },
  { status: 511, state: { isCutOff: true }, taken: ['a ', 'b '], left: [] },
  { status: 400, state: { hasFailed: true }, taken: ['b '], left: ['a'] },
])('after status $status the later words keep their place', async ({ status, state, taken, left }) => {
  const { items, write, answer, stored, ...server } = open()
  // Handled from the start, so that a refusal isn't reported as an unhandled rejection. After a
  // cut-off the promise stays open until the word has arrived; after 400 it gives { status }.
  const first = write('a').then(
    () => undefined,
    (error: unknown) => error,
  )
  void write('b')
  expect(stored()).toHaveLength(2)
  await answer(status)
  expect(items.find('a')).toMatchObject(state)
  // Within two seconds a cut-off word goes out again, and b follows it. After 400 only b goes, so
  // the second answer below finds no new request.
  await vi.advanceTimersByTimeAsync(2000)
  await answer()
  await answer()
  expect([server.taken, items.all().map(({ cmId }) => cmId), stored().length]).toEqual([taken, left, left.length])
  expect(await first).toEqual(left.length ? { status } : undefined)
  items.all().slice().forEach(items.remove)
})

test('the order stays when the clock of the device is set back', async () => {
  const { items, write, answer, taken } = open()
  void write('a')
  void write('b')
  // c is now written an hour earlier than a and b, and still goes last. `answer` reaches just the
  // newest request, so the three arrive only if they are sent one at a time.
  vi.setSystemTime(Date.now() - 3_600_000)
  void write('c')
  for (const _ of 'abc') await answer()
  expect([taken, items.all()]).toEqual([['a ', 'b ', 'c '], []])
})

test('what is written anew while it is on its way goes out after it, and counts', async () => {
  const { items, write, answer, taken } = open()
  void write('a', 'yes')
  void write('a', 'no')
  await answer()
  // That answer was for "yes"; the item stays because "no" is still to be sent.
  expect(items.all()).toHaveLength(1)
  await answer()
  expect([taken, items.all()]).toEqual([['a yes', 'a no'], []])
})

test('what has waited for more than a day is left to its writer', async () => {
  const { items, write, answer, taken } = open()
  void write('a')
  await answer(0)
  // Setting the clock fires no timers. The two seconds after it do, and the word, by then 25 hours
  // old, is given up instead of sent.
  vi.setSystemTime(Date.now() + 25 * 3600_000)
  await vi.advanceTimersByTimeAsync(2000)
  expect([items.find('a'), taken]).toMatchObject([{ hasFailed: true, isCutOff: false }, []])
  items.remove(items.find('a')!)
})

/** Another tab stores the word, and this one hears of it. */
function storeElsewhere(word: Word) {
  // Browsers tell the other tabs of a change, not the one that made it, so the event is sent by
  // hand. It carries the word as JSON, a line break and the time.
  const newValue = `${JSON.stringify(word)}\n${Date.now()}`
  window.dispatchEvent(new StorageEvent('storage', { key: `zv.${UNSENT_COMMENTS}${word.cmId}`, newValue }))
}
const word = (page: string, text = '') => ({ cmId: 'a', place: 'p', text, createdAt: new Date().toISOString(), page })

test('of several tabs one takes over what a closed one has left', async () => {
  await zvStorage.load()
  vi.spyOn(openPages, 'own').mockReturnValue('this')
  const closed = new Map<string | undefined, () => void>()
  // Keeps the callbacks, so that the test decides when a tab closes.
  vi.spyOn(openPages, 'whenGone').mockImplementation((page, take) => void closed.set(page, take))
  const { items } = open()
  items.restore(() => undefined)
  storeElsewhere(word('first'))
  storeElsewhere(word('second'))
  // By now the word belongs to the second tab, so the end of the first moves nothing.
  closed.get('first')!()
  expect(items.all()).toEqual([])
  closed.get('second')!()
  expect(items.all()).toMatchObject([{ cmId: 'a', page: 'this' }])
  items.remove(items.find('a')!)
})

test('what a closed tab has left waits when its user has signed out meanwhile', () => {
  const { items, stored } = open()
  vi.spyOn(openPages, 'own').mockReturnValue('this')
  let close = () => {}
  vi.spyOn(openPages, 'whenGone').mockImplementation((_page, take) => void (close = take))
  const createdAt = new Date().toISOString()
  zvStorage.set(`${UNSENT_COMMENTS}a`, { cmId: 'a', place: 'p', text: '', createdAt, page: 'other' })
  items.restore(() => {})
  // Has to come before the tab closes: the callback registered for the earlier user must then
  // leave the word in storage.
  void forgetUser()
  close()
  expect([items.all(), stored().length]).toEqual([[], 1])
  zvStorage.set(`${UNSENT_COMMENTS}a`, undefined)
})

test('what becomes of a word that was written anew in another tab changes nothing there', async () => {
  await zvStorage.load()
  vi.spyOn(openPages, 'own').mockReturnValue('this')
  vi.spyOn(openPages, 'whenGone').mockReturnValue()
  const { items, write, answer } = open()
  items.restore(() => undefined)
  void write('a', 'yes')
  // Makes the other tab's word the later one. The cut-off of the own request must not overwrite it
  // in storage.
  vi.advanceTimersByTime(1)
  storeElsewhere(word('other', 'no'))
  await answer(0)
  expect(zvStorage.p[`${UNSENT_COMMENTS}a`]).toMatchObject({ page: 'other', text: 'no' })
  zvStorage.set(`${UNSENT_COMMENTS}a`, undefined)
})
