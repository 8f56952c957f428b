/*
 * Checks how a list page chooses between skeleton, empty text, error and rows, and how it draws
 * long lists in portions. The browser's observer is replaced by a stub, so a test says itself when
 * the end of the list comes into sight.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { seeAll } from '../image/whenSeen'
import ListPage from './ListPage.vue'

/** Tells the list that its end is in sight. */
let reachEnd: () => void

// Each new observer overwrites the callback, so reachEnd speaks to the one made last and works
// only after a list is mounted.
beforeEach(() => {
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(callback: (entries: { isIntersecting: boolean }[]) => void) {
        reachEnd = () => callback([{ isIntersecting: true }])
      }
      observe() {}
      disconnect() {}
    },
  )
})
afterEach(() => void vi.unstubAllGlobals())

const make = (count: number) => Array.from({ length: count }, (_, index) => ({ id: String(index) }))

function mountList(props: object) {
  const wrapper = mount(ListPage, {
    props: { items: [], ...props },
    slots: { default: ({ item }: { item: object }) => (item as { id: string }).id, empty: () => 'Nothing here' },
    global: { plugins: [Quasar] },
  })
  return { wrapper, rows: () => wrapper.findAll('li').length }
}

// The list stays empty throughout; loading, then nothing, then an error take turns in the same
// place.
test('shows what there is to say while there are no rows', async () => {
  const { wrapper } = mountList({ loading: true })
  expect(wrapper.find('.zv-skeleton').exists()).toBe(true)
  await wrapper.setProps({ loading: false })
  expect(wrapper.text()).toBe('Nothing here')
  await wrapper.setProps({ error: 'No connection' })
  expect(wrapper.get('[role=alert]').text()).toContain('No connection')
  await wrapper.get('button').trigger('click')
  expect(wrapper.emitted('retry')).toHaveLength(1)
})

test('draws a long list bit by bit, then asks for more, but not while it loads or after an error', async () => {
  const { wrapper, rows } = mountList({ items: make(20), hasMore: true })
  expect(rows()).toBe(15)
  // Five of the 20 rows are still undrawn, so this first sighting draws them and asks the server
  // for nothing.
  reachEnd()
  await wrapper.vm.$nextTick()
  expect(rows()).toBe(20)
  expect(wrapper.emitted('loadMore')).toBeUndefined()

  // Now all rows are drawn, so the same signal asks for more. The two sightings that follow, while
  // loading and after an error, must leave the count at one.
  reachEnd()
  expect(wrapper.emitted('loadMore')).toHaveLength(1)
  await wrapper.setProps({ loading: true })
  reachEnd()
  await wrapper.setProps({ loading: false, error: 'No connection' })
  reachEnd()
  expect(wrapper.emitted('loadMore')).toHaveLength(1)
  expect(rows(), 'what is there stays').toBe(20)
})

test('tries again by itself below rows that could not be renewed', async () => {
  vi.useFakeTimers()
  const { wrapper } = mountList({ items: make(2), error: 'No connection' })
  expect(wrapper.get('[role=alert]').text()).toContain('No connection')
  await vi.advanceTimersByTimeAsync(3000)
  expect(wrapper.emitted('retry')).toHaveLength(1)
  wrapper.unmount()
  vi.useRealTimers()
})

test('on paper a long list is whole, also one that has become longer since', async () => {
  const { wrapper, rows } = mountList({ items: make(100) })
  // Both lengths exceed the 15 rows of a first portion, and the second round grows the list after
  // it was already shown whole.
  for (const count of [100, 200]) {
    await wrapper.setProps({ items: make(count) })
    seeAll(wrapper.element)
    await wrapper.vm.$nextTick()
    expect(rows()).toBe(count)
  }
})

test('a filtered list begins anew, and keeps the rows that it still has', async () => {
  const items = make(40)
  const { wrapper, rows } = mountList({ items, filter: '' })
  reachEnd()
  await wrapper.vm.$nextTick()
  const kept = wrapper.findAll('li')[1]!.element
  // The row with id 1 moves from second to first place. It must keep its element, while the
  // changed filter sets the count back to 15.
  await wrapper.setProps({ items: items.slice(1), filter: 'a' })
  expect([rows(), wrapper.find('li').element === kept]).toEqual([15, true])
})
