/*
 * Checks `useAdminList` against a pretend server: `stored` holds its order as one letter per
 * record, `load` reads it and `reorder` overwrites it. `open` mounts a screen with the list and
 * waits until abc has arrived, so each test starts from there. A test then sets `stored` to play
 * the part of other administrators, or holds back an answer with `later` to decide whether a load
 * or a save ends first.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, KeepAlive } from 'vue'
import { Config } from '@/shell/config'
import { later } from '@/testing/later'
import { useAdminList, type AdminListState } from './useAdminList'

let comeBack: () => unknown
// Keeps the callback of the list mounted last, so that a test can itself play the user's return to
// the app.
vi.mock('@/shell/update/refreshWhileShown', () => ({
  useResumeWhileShown: (_key: string, resumed: () => unknown) => void (comeBack = resumed),
}))

interface Thing {
  id: string
}
const named = (ids: string) => [...ids].map((id) => ({ id }))
const idsOf = (things: Thing[]) => things.map(({ id }) => id).join('')

/** On the server. */
let stored = ''
const load = vi.fn<() => Promise<Thing[]>>()
const reorder = vi.fn<(ids: string) => Promise<void>>()

async function open() {
  let list: AdminListState<Thing>
  const Screen = defineComponent(() => {
    list = useAdminList({ name: 'things', load, reorder: (things) => reorder(idsOf(things)) })
    return () => h('p')
  })
  mount(() => h(KeepAlive, () => h(Screen)))
  await vi.waitFor(() => expect(idsOf(list.items)).toBe('abc'))
  // The inner splice runs first, so `to` counts in the list without the moved record: `move(2, 1)`
  // makes acb of abc.
  const move = (from: number, to: number) => {
    list.items.splice(to, 0, ...list.items.splice(from, 1))
    return list.saveOrder!()
  }
  return { ...list!, move }
}

beforeEach(() => {
  Config.startupCompleted = true
  stored = 'abc'
  load.mockReset().mockImplementation(async () => named(stored))
  reorder.mockReset().mockImplementation(async (ids) => void (stored = ids))
})

test('moves that come while an order is on its way follow it together', async () => {
  const { move } = await open()
  const first = later()
  reorder.mockImplementationOnce(async (ids) => {
    await first.promise
    stored = ids
  })
  // The list goes from abc to acb, cab and cba. The last two moves find a save under way and only
  // mark the list as moved, so cab is never sent.
  const moved = move(2, 1)
  void move(1, 0)
  void move(2, 1)
  first.resolve()
  await moved
  expect(reorder.mock.calls).toEqual([['acb'], ['cba']])
})

// Each row has the server's order, the move made in abc, and the result. In the fourth, abc
// becomes acb; in bac the c is behind a already, so it goes before its next neighbour b: cba.
test.each([
  ['another was moved', 'bca', 2, 0, 'cba'],
  ['one is new', 'abcd', 0, 2, 'bcad'],
  ['another is gone', 'ab', 1, 0, 'ba'],
  ['it stands behind its new neighbour already', 'bac', 2, 1, 'cba'],
  ['what is moved is gone', 'bc', 0, 2, 'bc'],
])('a move leaves alone what has changed since the list was loaded: %s', async (_case, now, from, to, result) => {
  const list = await open()
  stored = now
  await list.move(from, to)
  expect([stored, idsOf(list.items)]).toEqual([result, result])
})

test('an older answer does not undo a move, and a failed load keeps what is there', async () => {
  const list = await open()
  const answer = later<Thing[]>()
  load.mockReturnValueOnce(answer.promise)
  const loaded = list.load()
  // The move raises the counter that the pending load remembers, so its late abc is dropped.
  await list.move(0, 2)
  answer.resolve(named('abc'))
  await loaded
  expect([idsOf(list.items), list.state.value]).toEqual(['bca', 'loaded'])

  load.mockRejectedValueOnce(new Error('away'))
  await list.load()
  expect([idsOf(list.items), list.state.value]).toEqual(['bca', 'failed'])
})

test('who comes back to the list sees what others have changed, and keeps an order that is being saved', async () => {
  const list = await open()
  stored = 'ac'
  await comeBack()
  expect(idsOf(list.items)).toBe('ac')

  const saving = later()
  reorder.mockImplementationOnce(async (ids) => {
    await saving.promise
    stored = ids
  })
  const moved = list.move(0, 1)
  // By now the save has done its own load; the answer prepared below could only go to one started
  // by `comeBack`.
  await vi.waitFor(() => expect(reorder).toHaveBeenCalled())
  const answer = later<Thing[]>()
  load.mockReturnValueOnce(answer.promise)
  const back = comeBack()
  saving.resolve()
  await moved
  answer.resolve(named('ac'))
  await back
  expect(idsOf(list.items)).toBe('ca')
})

test('nothing moves under the hand of whoever comes back: neither what they drag, nor the button of an empty list', async () => {
  const list = await open()
  const drop = list.hold()
  stored = 'cab'
  const back = comeBack()
  expect(list.state.value).toBe('loaded')
  // A timer runs after the settled promises, so the new order has been answered and only the hold
  // keeps it back.
  await new Promise((resolve) => setTimeout(resolve))
  expect(idsOf(list.items)).toBe('abc')
  drop() // where it was
  await back
  expect(idsOf(list.items)).toBe('cab')
})

test('a list that gets its first record is not called empty any more', async () => {
  const list = await open()
  const answer = later<Thing[]>()
  load.mockReturnValueOnce(answer.promise)
  // Without a record no newest one is looked up, so the prepared answer goes to the load after
  // closing.
  const edited = list.edit(
    async () => 'saved',
    () => ({}),
  )
  await vi.waitFor(() => expect(list.state.value).toBe('loading'))
  answer.resolve(named('abcd'))
  await edited
  expect([idsOf(list.items), list.state.value]).toEqual(['abcd', 'loaded'])
})
