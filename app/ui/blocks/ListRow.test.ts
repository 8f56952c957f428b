/*
 * Checks that a control inside a clickable row keeps its key presses and clicks to itself, while
 * the row still answers its own.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { expect, test, vi } from 'vitest'
import { h } from 'vue'
import ListRow from './ListRow.vue'

test('keys pressed on a control of the row reach only the control', async () => {
  const onClick = vi.fn<() => void>()
  const row = mount(ListRow, {
    props: { title: 'Ada', onClick },
    slots: { side: () => h('button', { id: 'control' }) },
    global: { plugins: [Quasar] },
    attachTo: document.body,
  })
  await row.get('#control').trigger('keyup', { keyCode: 13 })
  await row.get('#control').trigger('click')
  expect(onClick).not.toHaveBeenCalled()
  // The first button found is the row's, not the control in its slot.
  await row.get('button').trigger('click') // so does Enter on a button
  expect(onClick).toHaveBeenCalledOnce()
})
