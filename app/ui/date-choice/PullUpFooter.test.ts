/*
 * Mounts the footer and reads the inline height of its content, which is 120px when open and 0px
 * when put away. Taps and newly set days are the two inputs whose effects are told apart.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { expect, test, vi } from 'vitest'
import PullUpFooter from './PullUpFooter.vue'

function show() {
  const wrapper = mount(PullUpFooter, { slots: { default: 'text' }, global: { plugins: [Quasar] } })
  return {
    height: () => wrapper.get<HTMLElement>('.zv-pull-up__content').element.style.height,
    tap: () => wrapper.get('button').trigger('click'),
    choose: (date: number) => wrapper.setProps({ day: new Date(2026, 0, date) }),
  }
}

test('a panel that was put away opens for the user only, not for a newly chosen day', async () => {
  const { height, tap, choose } = show()
  expect(height()).toBe('120px')
  await tap()
  expect(height()).toBe('0px')
  await choose(1)
  expect(height()).toBe('0px')
  await tap()
  expect(height()).toBe('120px')
  // The user has opened the panel again, so a further day leaves it open.
  await choose(2)
  expect(height()).toBe('120px')
  await tap()
  expect(height()).toBe('0px')
})

test.each([
  ['a small laptop', 500, '120px'],
  ['a phone on its side', 390, '0px'],
])('in the low window of %s it leaves the room to the month, and of %i px a chosen day opens %s', async (...row) => {
  const [, windowHeight, afterChoice] = row
  const orientation = Object.assign(new EventTarget(), { type: 'landscape-primary' })
  vi.stubGlobal('screen', { width: 1093, height: 614, orientation })
  // Screen and orientation are the same in both rows; only this height differs, so 500 against 390
  // decides whether a chosen day opens the panel.
  vi.stubGlobal('innerHeight', windowHeight)
  const { height, tap, choose } = show()
  expect(height()).toBe('0px')
  await choose(1)
  expect(height()).toBe(afterChoice)
  if (afterChoice === '0px') await tap()
  expect(height()).toBe('120px')
})
