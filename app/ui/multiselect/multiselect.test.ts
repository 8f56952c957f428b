/*
 * Tests the dialog for several choices and the form row that opens it. The dialog is mounted alone
 * and judged by what it passes to `closeModal`; the row gets a mocked dialog, whose answers the
 * test supplies.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { expect, test, vi } from 'vitest'
import type { CloseModal } from '../modal/ModalPresenterService'
import { NotificationFactory } from '../modal/NotificationFactory'
import { ZvModalService } from '../modal/ZvModalService'
import MultiSelect from './MultiSelect.vue'
import type { MultiSelectOption } from './MultiSelectOption'
import ZvSelectMultipleValues from './ZvSelectMultipleValues.vue'

const global = { plugins: [Quasar] }
/**
 * Covers ticked and unticked, each free and disabled. Every call builds new objects, so a fresh
 * list can show whether an earlier one was changed.
 */
const options = (): MultiSelectOption[] => [
  { value: 1, description: 'Draft', isChecked: true },
  { value: 2, description: 'Sent', isChecked: true, disabled: true },
  { value: 3, description: 'Answered' },
  { value: 4, description: 'Closed', disabled: true },
]
const ticked = (list: MultiSelectOption[]) => list.filter(({ isChecked }) => isChecked).map(({ value }) => value)

test('"All" and "None" leave disabled choices alone, and the list handed in stays as it was', async () => {
  const selectOptions = options()
  const closeModal = vi.fn<CloseModal<MultiSelectOption[]>>()
  const wrapper = mount(MultiSelect, { props: { parameters: { title: 'States', selectOptions }, closeModal }, global })
  const [, all, none, cancel, done] = wrapper.findAll('button')

  await none!.trigger('click')
  await done!.trigger('click')
  // 1 loses its tick, while 2 is disabled and keeps it.
  expect(ticked(closeModal.mock.lastCall![0]!)).toEqual([2])
  await all!.trigger('click')
  await done!.trigger('click')
  // 3 is ticked as well, but 4 is disabled and stays out.
  expect(ticked(closeModal.mock.lastCall![0]!)).toEqual([1, 2, 3])
  await wrapper.findAll('input')[0]!.setValue(false)
  await done!.trigger('click')
  expect(ticked(closeModal.mock.lastCall![0]!)).toEqual([2, 3])

  await cancel!.trigger('click')
  // A cancel passes no argument at all, not even an empty list.
  expect(closeModal.mock.lastCall).toEqual([])
  expect(selectOptions).toEqual(options())
})

test('the form row shows the choice and takes over a new one only when the dialog was confirmed', async () => {
  const showMultiSelect = vi.fn<() => Promise<unknown>>()
  Object.assign(ZvModalService, { showMultiSelect })
  const wrapper = mount(ZvSelectMultipleValues, {
    props: { titleKey: 'common.label.title', selectOptions: options() },
    global,
  })
  // The answer is set before the click that asks for it, and the flush lets the row deal with it
  // before its text is read.
  const openWith = async (answer: Promise<unknown>) => {
    showMultiSelect.mockReturnValueOnce(answer)
    await wrapper.get('button').trigger('click')
    await flushPromises()
    return wrapper.get('.ellipsis').text()
  }

  // `null` stands for a cancelled dialog: the two ticked options remain and nothing is emitted.
  expect(await openWith(Promise.resolve(null))).toBe('Draft, Sent')
  expect(wrapper.emitted('changeOptions')).toBeUndefined()
  // The confirmed option has no `isChecked`, so nothing is chosen and the row shows its prompt.
  expect(await openWith(Promise.resolve([{ value: 1, description: 'Draft' }]))).toBe('common.label.select')
  // A single entry, so the cancelled dialog before it added none.
  expect(wrapper.emitted('changeOptions')).toEqual([[{ selectOptions: [{ value: 1, description: 'Draft' }] }]])

  const unexpectedError = vi.spyOn(NotificationFactory, 'unexpectedError').mockReturnValue(undefined)
  await openWith(Promise.reject(new Error('No connection')))
  expect(unexpectedError).toHaveBeenCalledOnce()
})
