import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { expect, test } from 'vitest'
import PullUpFooter from './PullUpFooter.vue'
import type { PullUpFooterState } from './pullUpFooterStates'

test('a panel that was put away opens for the user only, not for a newly chosen day', async () => {
  const wrapper = mount(PullUpFooter, {
    props: {
      day: undefined as Date | undefined,
      state: 'COLLAPSED' as PullUpFooterState,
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
  await tap()
  expect([height(), wrapper.props('state')]).toEqual(['120px', 'COLLAPSED'])
  await tap()
  await wrapper.setProps({ day: new Date() })
  await wrapper.setProps({ state: 'EXPANDED_MEDIUM' })
  expect([height(), wrapper.props('state')]).toEqual(['0px', 'MINIMIZED'])
  await tap()
  expect([height(), wrapper.props('state')]).toEqual(['120px', 'EXPANDED_MEDIUM'])
  await tap()
  expect([height(), wrapper.props('state')]).toEqual(['0px', 'MINIMIZED'])
})
