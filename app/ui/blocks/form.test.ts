/*
 * Runs the delayed model alone in an effect scope, then two fields inside a mounted form. Fake
 * timers decide when a delay has passed, so what is still held back can be told from what has
 * reached the model. The form tests follow a field from touched and dirty to its message, and a
 * submit from flushing the fields to the focus on the first wrong one.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { effectScope, nextTick, ref } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useForm, type Form } from './form'
import FormField from './FormField.vue'
import { useDelayedModel } from './useDelayedModel'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a delayed model takes the text after the last key, when asked, and when its screen closes', async () => {
  const model = ref('')
  // Takes the place of a component: stopping it runs the flush that a closing screen would cause.
  const scope = effectScope()
  const { value, flush } = scope.run(() => useDelayedModel(model, 300))!

  value.value = 'a'
  vi.advanceTimersByTime(200)
  // Starts the 300 ms again: after 299 more, 499 have passed since the first key, yet the model is
  // still empty.
  value.value = 'ab'
  vi.advanceTimersByTime(299)
  expect(model.value).toBe('')
  vi.advanceTimersByTime(1)
  expect(model.value).toBe('ab')

  value.value = 'abc'
  flush()
  expect(model.value).toBe('abc')

  value.value = 'typing'
  // The timer of "typing" is running, so the watcher leaves the typed text alone, and the later
  // flush overwrites this value.
  model.value = 'from elsewhere'
  await nextTick()
  expect(value.value, 'typing goes on').toBe('typing')
  scope.stop()
  expect(model.value).toBe('typing')

  // Nothing is typed here, so no timer runs and the input follows the model.
  const normalised = ref('')
  const other = effectScope().run(() => useDelayedModel(normalised, 300))!
  normalised.value = '+49 170 1234567'
  await nextTick()
  expect(other.value.value).toBe('+49 170 1234567')
})

function mountForm() {
  const name = ref('')
  const code = ref('')
  // Set in setup, which runs during mount, so it is there when the helper returns.
  let form!: Form
  const wrapper = mount(
    {
      components: { FormField },
      setup: () => ((form = useForm()), { name, code }),
      template: `
        <FormField v-model="name" name="name" :delay="500" :errors="{ required: !name && 'Name is missing' }" />
        <FormField v-model="code" name="code" :errors="{ required: !code && 'Code is missing', length: code.length < 3 && 'Too short' }" />`,
    },
    { global: { plugins: [Quasar] }, attachTo: document.body },
  )
  const input = (field: string) => wrapper.get(`[name=${field}]`)
  const messages = () => wrapper.findAll('[role=alert]').map((message) => message.text())
  return { form, input, messages, name, code }
}

test('a message appears once its field was left and changed, the first error only', async () => {
  const { form, input, messages } = mountForm()
  expect(form.canSubmit, 'nobody has begun').toBe(true)

  await input('code').trigger('focusout')
  expect(messages(), 'touched, not changed').toEqual([])
  await input('code').setValue('a')
  expect(messages()).toEqual(['Too short'])
  expect(form.canSubmit).toBe(false)
  // An empty text breaks both rules, and "required" is the first key.
  await input('code').setValue('')
  expect(messages()).toEqual(['Code is missing'])
  expect(input('code').attributes('aria-invalid')).toBe('true')
})

test('sending takes over what was just typed, shows all messages and goes to the first wrong field', async () => {
  const { form, input, messages, name, code } = mountForm()
  const refused = form.submit()
  await flushPromises()
  expect(await refused).toBe(false)
  expect(messages()).toEqual(['Name is missing', 'Code is missing'])
  // Both fields are wrong, and the name stands first in the document.
  expect(document.activeElement).toBe(input('name').element)

  await input('name').setValue('Mira')
  await input('code').setValue('123')
  // The clock stands still, so the 500 ms never pass; only the flush in submit hands the name on.
  expect(name.value, 'still waiting for more').toBe('')
  expect(await form.submit()).toBe(true)
  expect([name.value, code.value]).toEqual(['Mira', '123'])
  expect(messages()).toEqual([])
})
