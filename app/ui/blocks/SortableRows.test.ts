/*
 * Mounts the list inside an owner that holds the rows, then moves row b by arrow keys and by the
 * action sheet that a click on its handle opens. Both ways are judged by the owner's own array,
 * which the component reorders in place, and at the end by the handles as drawn.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, reactive } from 'vue'
import { sheets } from '../modal/ZvActionSheetService'
import SortableRows from './SortableRows.vue'

test('arrow keys and a choice move a row, stop at the ends and keep the focus', async () => {
  const rows = reactive([{ name: 'a' }, { name: 'b' }, { name: 'c' }])
  const nameOf = (row: { name: string }) => row.name
  // Drawn by its owner, whose list it changes.
  const Owner = defineComponent(
    () => () => h(SortableRows<{ name: string }>, { rows, nameOf, idOf: nameOf }, { default: () => '' }),
  )
  const page = mount(Owner, { global: { plugins: [Quasar] }, attachTo: document.body })
  await vi.dynamicImportSettled() // else the library arrives after the test
  const order = () => rows.map(nameOf).join('')
  const press = async (key: string) => {
    // Found anew for each press, by its label, since a move changes where the handle stands.
    await page.get('[role="button"][aria-label$="move: b"]').trigger('keydown', { key })
    await nextTick()
  }
  await press('ArrowDown')
  expect(order()).toBe('acb')
  expect(document.activeElement!.getAttribute('aria-label')).toMatch(/: b$/)
  // b is last already, so the order stays.
  await press('ArrowDown')
  expect(order()).toBe('acb')
  // Three presses for two steps: acb becomes abc, then bac, and the third finds b at the top.
  await press('ArrowUp')
  await press('ArrowUp')
  await press('ArrowUp')
  expect(order()).toBe('bac')

  const texts = async () => {
    await page.get('[role="button"][aria-label$="move: b"]').trigger('click')
    return sheets.at(-1)!.options.buttons!.map(({ text }) => text.split('.').at(-1))
  }
  expect(await texts()).toEqual(['move_down', 'move_to_bottom'])
  // Index 1 is the second button, to the bottom: bac becomes acb.
  sheets.at(-1)!.options.buttonClicked!(1)
  await vi.waitFor(() => expect(order()).toBe('acb'))
  expect(await texts()).toEqual(['move_up', 'move_to_top'])
  sheets.at(-1)!.options.buttonClicked!(1)
  await vi.waitFor(() => expect(order()).toBe('bac'))
  expect(page.findAll('li').map((row) => row.get('.zv-handle').attributes('aria-label')!.at(-1))).toEqual([
    'b',
    'a',
    'c',
  ])
  page.unmount()
})
