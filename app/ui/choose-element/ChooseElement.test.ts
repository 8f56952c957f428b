/*
 * Mounts the dialog with one titled and one untitled element, to see what their buttons say and
 * what a click hands to closeModal.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { expect, test, vi } from 'vitest'
import { loadTables, useTables } from '@/shell/languages/texts'
import type { CloseModal } from '../modal/ModalPresenterService'
import ChooseElement from './ChooseElement.vue'

test('names an element without a title by its position, and closes with the value of the chosen one', async () => {
  // With the English table in use, the label is "Color" and not its key.
  await loadTables(['en'])
  useTables(['en'])
  const closeModal = vi.fn<CloseModal<unknown>>()
  const elementList = [
    { title: 'Works council', value: 'a' },
    { title: '', value: 'b' },
  ]
  const wrapper = mount(ChooseElement, {
    props: {
      parameters: { elementList, dialogTitle: 'common.label.choose-color', emptyTitleKey: 'common.label.color' },
      closeModal,
    },
    global: { plugins: [Quasar] },
  })
  // The first button isn't one of the elements.
  const [, first, second] = wrapper.findAll('button')
  // Positions count from 1, and a no-break space keeps the number beside its word.
  expect([first!.text(), second!.text()]).toEqual(['Works council', 'Color\u00A02'])
  await second!.trigger('click')
  expect(closeModal).toHaveBeenCalledWith('b')
})
