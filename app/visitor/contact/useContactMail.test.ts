/*
 * Tests when leaving the contact form raises a question, with the sending of the mail replaced by
 * a mock.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { SendEmailService } from '@/account/support/SendEmailService'
import { useContactMail } from './useContactMail'

test('a half-written message is asked about, and one that is sent opens the mail app at once', async () => {
  // dispatchEvent returns false when a listener has prevented the default, which is how a page
  // makes the browser ask.
  const asks = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const asked: boolean[] = []
  // Browsers ask before that as well.
  vi.spyOn(SendEmailService, 'sendEmailWithFiles').mockImplementation(async () => void asked.push(asks()))
  let mail!: ReturnType<typeof useContactMail>
  mount({ setup: () => void (mail = useContactMail('Hello,', () => undefined)), render: () => null })
  expect(asks()).toBe(false)
  mail.text.value = 'Hello, where is gate 2?'
  expect(asks()).toBe(true)
  await mail.send('Question')
  // Recorded at the moment of sending: by then the form must no longer object.
  expect(asked).toEqual([false])
})
