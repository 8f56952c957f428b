/*
 * Checks a switch that saves itself: it shows the new state at once, turns back when saving fails,
 * and sends one save at a time.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { expect, it, vi } from 'vitest'
import SavedSwitch from './SavedSwitch.vue'

/**
 * Feeds each update back into the prop, as a parent with v-model does; without that the switch
 * would never change.
 */
function show(save: (isOn: boolean) => Promise<unknown>) {
  const wrapper = mount(SavedSwitch, {
    props: {
      label: 'Push',
      save,
      modelValue: true,
      'onUpdate:modelValue': (modelValue?: boolean) => void wrapper.setProps({ modelValue }),
    },
    global: { plugins: [[Quasar, {}]] },
  })
  return { wrapper, turn: () => wrapper.find('[role=switch]').trigger('click') }
}

it('turns back when the server refuses', async () => {
  const { wrapper, turn } = show(() => Promise.reject(new Error('500')))
  await turn()
  await flushPromises()
  expect(wrapper.props('modelValue')).toBe(true)
})

it('leaves the server with what was set last, however fast it was turned', async () => {
  const answers: (() => void)[] = []
  const save = vi.fn<(isOn: boolean) => Promise<void>>(() => new Promise((resolve) => answers.push(resolve)))
  const { wrapper, turn } = show(save)
  await turn()
  await turn()
  await turn()
  await turn()
  // Four turns go off, on, off, on. Only the first is sent while its answer is pending; then the
  // last state follows, and the two between are skipped.
  expect(save.mock.calls).toEqual([[false]])
  answers.shift()!()
  await flushPromises()
  expect(save.mock.calls).toEqual([[false], [true]])
  answers.shift()!()
  await flushPromises()
  expect(wrapper.props('modelValue')).toBe(true)
})

it('claims nothing and takes nothing before the setting is known', async () => {
  const save = vi.fn<() => Promise<void>>()
  const { wrapper, turn } = show(save)
  // Undefined stands for a setting that is not known yet.
  await wrapper.setProps({ modelValue: undefined })
  await turn()
  expect(save).not.toHaveBeenCalled()
  expect(wrapper.props('modelValue')).toBeUndefined()
})
