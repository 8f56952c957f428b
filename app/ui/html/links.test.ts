/*
 * Checks which digits linkedText takes for phone numbers, and that they become links only while
 * Config.isMobileOrTablet is set. The tests switch that shared flag on themselves, and it is
 * cleared after each one. The last test sends a number through ZvLinkifyService twice.
 */
import { afterEach, expect, test } from 'vitest'
import { Config } from '@/shell/config'
import { linkedText } from './links'
import { ZvLinkifyService } from './ZvLinkifyService'

afterEach(() => void (Config.isMobileOrTablet = undefined))

test.each([
  ['Call 0171 3334455 or +48 503 111 222.', ['tel:0171%203334455', 'tel:+48%20503%20111%20222']],
  ['0171/3334455 10 o’clock, (040) 555 01-00', ['tel:0171/3334455', 'tel:(040)%20555%2001-00']],
  ['+49 (0)40 5550100, 01713334455', ['tel:+49%2040%205550100', 'tel:01713334455']],
  ['0171 3334455 8 Uhr, 0171 333 44 55 (2. Stock)', ['tel:0171%203334455', 'tel:0171%20333%2044%2055']],
  ['NL91 ABNA 0417 1643 00, +10.000.000 €, #0012345678, AB-0123456789, 0532013000', []],
  ['01.01.2027 15:32, 01/01/2027, 0800-1600, 0.0123456789', []],
  ['DE89 3704 0044 0532 0130 00, 4006381333931, 2027-0001234', []],
])('on phones the numbers in “%s” can be called', (text, links) => {
  // Builds the text anew at each call, because linkedText reads the flag while it runs.
  const hrefs = () => [...linkedText(text).querySelectorAll('a')].map((link) => link.getAttribute('href'))
  expect(hrefs()).toEqual([])
  expect(linkedText(text).querySelectorAll('bdi')).toHaveLength(links.length) // in one piece within Arabic
  Config.isMobileOrTablet = true
  expect(hrefs()).toEqual(links)
  // Only the target is rewritten: “+49 (0)40” loses its (0) in the href but keeps it in the text.
  expect(linkedText(text).textContent).toBe(text)
})

test('a number in a post, which is prepared twice, is still known as one when it is copied', () => {
  Config.isMobileOrTablet = true
  const prepare = ZvLinkifyService.doLinkifyHtmlAndReplaceImagePlaceholder
  // The quote and the blank require zv-phone to be the first of several classes.
  expect(prepare(prepare('<p>0171 3334455</p>'))).toContain('"zv-phone ')
})
