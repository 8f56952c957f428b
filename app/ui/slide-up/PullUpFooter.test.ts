/*
 * Checks the slide-up panel twice: its tap rules as a pure function, and the mounted component by
 * the height of its content. In the mounted tests 0px means put away, 120px the default height and
 * 300px fully open.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { expect, test, vi } from 'vitest'
import PullUpFooter from './PullUpFooter.vue'
import { PullUpFooterState, stateAfterTap, type PullUpFooterSettings } from './pullUpFooterStates'

// Columns are the state before, the settings that differ from the defaults below, and the state
// after. An expanded panel goes back to its initial state, whatever a tap does otherwise.
test.each<[PullUpFooterState, Partial<PullUpFooterSettings>, PullUpFooterState]>([
  ['COLLAPSED', {}, 'MINIMIZED'],
  ['EXPANDED_MEDIUM', {}, 'MINIMIZED'],
  ['MINIMIZED', {}, 'COLLAPSED'],
  ['MINIMIZED', { isDateSelected: true }, 'EXPANDED_MEDIUM'],
  ['EXPANDED', {}, 'COLLAPSED'],
  ['MINIMIZED', { defaultBehavior: 'EXPAND' }, 'EXPANDED'],
  ['EXPANDED', { defaultBehavior: 'EXPAND', initialState: 'MINIMIZED' }, 'MINIMIZED'],
])('a tap on %s with %o leads to %s', (before, settings, after) => {
  expect(stateAfterTap(before, { initialState: 'COLLAPSED', defaultBehavior: 'HIDE', ...settings })).toBe(after)
})

test('a panel that was put away opens for the user only, not for a newly chosen day', async () => {
  // The handler feeds emitted states back as the prop, as `v-model` does in a parent. Without it a
  // tap would leave the prop unchanged.
  const wrapper = mount(PullUpFooter, {
    props: {
      defaultBehavior: 'HIDE' as const,
      isDateSelected: true,
      state: PullUpFooterState.COLLAPSED as PullUpFooterState,
      'onUpdate:state': (state) => wrapper.setProps({ state }),
    },
    slots: { default: 'text', bar: 'Title' },
    global: { plugins: [Quasar] },
  })
  const height = () => wrapper.get<HTMLElement>('.zv-pull-up__content').element.style.height
  const tap = () => wrapper.get('button').trigger('click')
  expect(height()).toBe('120px')
  await tap()
  expect(height()).toBe('0px')
  // The parent asks for the default height, as for a newly chosen day. The panel stays shut and
  // reports MINIMIZED back.
  await wrapper.setProps({ state: 'EXPANDED_MEDIUM' })
  expect([height(), wrapper.props('state')]).toEqual(['0px', 'MINIMIZED'])
  // The same state is reached by the user's tap, because `isDateSelected` is set.
  await tap()
  expect([height(), wrapper.props('state')]).toEqual(['120px', 'EXPANDED_MEDIUM'])
  // A full opening that the parent asks for is obeyed.
  await wrapper.setProps({ state: 'EXPANDED' })
  expect(height()).toBe('300px')
})

test.each([
  ['a small laptop', 500, '120px'],
  ['a phone on its side', 390, '0px'],
])('in the low window of %s it leaves the room to the month, and of %i px a chosen day opens %s', async (...row) => {
  const [, windowHeight, afterChoice] = row
  // A real EventTarget, so that code can listen for turns of the screen.
  const orientation = Object.assign(new EventTarget(), { type: 'landscape-primary' })
  vi.stubGlobal('screen', { width: 1093, height: 614, orientation })
  vi.stubGlobal('innerHeight', windowHeight)
  const wrapper = mount(PullUpFooter, { slots: { default: 'text', bar: 'Title' }, global: { plugins: [Quasar] } })
  const height = () => wrapper.get<HTMLElement>('.zv-pull-up__content').element.style.height
  // Both windows start with the panel put away; they differ once a day is chosen: at 500 px it
  // opens, at 390 px it stays shut.
  expect(height()).toBe('0px')
  await wrapper.setProps({ state: 'EXPANDED_MEDIUM' })
  expect(height()).toBe(afterChoice)
})
