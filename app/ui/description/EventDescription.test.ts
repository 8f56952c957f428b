import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { expect, test, vi } from 'vitest'
import * as composedWords from '../keyboard/composedWords'
import { sheets } from '../modal/ZvActionSheetService'
import EventDescription from './EventDescription.vue'

composedWords.start()

test('the form has each word before the dialog closes, also one that a phone still composes, and the old text when the changes are dropped', async () => {
  const form = { description: 'Bring a coat' as string | undefined }
  const write = (text?: string) => void (form.description = text)
  const closeModal = vi.fn<() => void>()
  const dialog = mount(EventDescription, {
    props: { parameters: { oldDescription: form.description, write }, closeModal },
    global: { plugins: [Quasar] },
    attachTo: document.body,
  })
  const field = dialog.get('textarea')
  for (const stage of ['start', 'update']) await field.trigger(`composition${stage}`)
  field.element.value = 'Bring a coat and a torch'
  await field.trigger('input')
  expect(form.description).toBe('Bring a coat and a torch')

  await dialog.get('footer button').trigger('click')
  expect(closeModal).not.toHaveBeenCalled()
  sheets[0]!.options.destructiveButtonClicked!()
  expect(form.description).toBe('Bring a coat')
  expect(closeModal).toHaveBeenCalledOnce()
})
