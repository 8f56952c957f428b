/*
 * Mounts the description dialog and drives its textarea with hand-made events, to check what
 * reaches the form and what a paste inserts. In the first test the text goes out through `write`
 * with each input, the footer button only asks, and the answer in the action sheet restores the
 * text and closes. The second looks at whether a paste is taken over or left to the browser.
 */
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
  // No `compositionend` follows, so the word is still open when the input comes; Vue's own
  // `v-model` on a text field would hold it back until then.
  for (const stage of ['start', 'update']) await field.trigger(`composition${stage}`)
  field.element.value = 'Bring a coat and a torch'
  await field.trigger('input')
  expect(form.description).toBe('Bring a coat and a torch')

  await dialog.get('footer button').trigger('click')
  expect(closeModal).not.toHaveBeenCalled()
  // The sheet's answer is called directly; until then the dialog must stay open.
  sheets[0]!.options.destructiveButtonClicked!()
  expect(form.description).toBe('Bring a coat')
  expect(closeModal).toHaveBeenCalledOnce()
})

test('a pasted invitation still leads to its meeting; other lines stay as they are', () => {
  const insert = vi.fn<typeof document.execCommand>(() => true)
  document.execCommand = insert
  const dialog = mount(EventDescription, {
    props: { parameters: { write: vi.fn<() => void>() }, closeModal: vi.fn<() => void>() },
    global: { plugins: [Quasar] },
  })
  // Gives true when the dialog has taken the paste over. Without `cancelable` the event would
  // report false whatever the dialog did.
  const paste = (text: string, html: string) => {
    const clipboardData = { getData: (type: string) => (type === 'text/html' ? html : text) }
    const event = Object.assign(new Event('paste', { cancelable: true }), { clipboardData })
    dialog.get('textarea').element.dispatchEvent(event)
    return event.defaultPrevented
  }
  const site = '<a href="http://www.hansa.example/">www.hansa.example</a>'
  // The label breaks its line where the plain text has a blank, and must be found all the same.
  const join = (day: number) => `<br><a href="https://teams.example/${day}">Join\n the meeting</a>`
  const html = `<b>Teams</b> <a href="https://aka.example">Help?</a>${join(1)}${join(2)}<br>${site}<a href="#_Toc1">Plan</a>`
  expect(paste(`Teams Help?\r\n${'Join the meeting\r\n'.repeat(2)}www.hansa.example\r\nPlan`, html)).toBe(true)
  // Equal lines get their addresses in the order of the links: the first 1, the second 2.
  const lines = [1, 2].map((day) => `Join the meeting https://teams.example/${day}`)
  const text = ['Teams Help?', ...lines, 'www.hansa.example', 'Plan'].join('\r\n')
  expect(insert).toHaveBeenCalledExactlyOnceWith('insertText', false, text)
  expect(paste('www.hansa.example', site)).toBe(false)
  // The link takes a detour, but its words already show the meeting's address, so nothing is
  // added.
  const checked = '<a href="https://safe.example/?url=https%3A%2F%2Fmeet.example%2F1">https://meet.example/1</a>'
  expect(paste('https://meet.example/1', checked)).toBe(false)
  expect(paste('Join the meeting', '')).toBe(false)
})
