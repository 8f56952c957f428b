/*
 * Puts each piece of HTML on the page, focuses its field and sends it an Enter, then checks the
 * key's hint, whether the press was cancelled and whether the focus has gone.
 */
import { afterEach, expect, test } from 'vitest'
import { Config } from '@/shell/config'
import { returnCloses } from './returnCloses'

returnCloses.start()
afterEach(() => void (Config.isMobileOrTablet = undefined))

test.each([
  ['an editor on a phone', '<form class="zv-editor"><input></form>', true, true],
  ['a search on a phone', '<input type="search">', true, true],
  ['a title that wraps on a phone', '<textarea enterkeyhint="done"></textarea>', true, true],
  ['several lines on a phone', '<form class="zv-editor"><textarea></textarea></form>', true, false],
  ['the sign-in on a phone', '<form><input></form>', true, false],
  ['an editor on a desktop', '<form class="zv-editor"><input></form>', false, false],
  ['the end of a composed word in Safari', '<input type="search">', true, false, 229],
] as const)(
  'the return key closes the keyboard and saves nothing: %s',
  (_, html, isPhone, closes, keyCode: number = 13) => {
    Config.isMobileOrTablet = isPhone
    document.body.innerHTML = html
    const field = document.querySelector<HTMLElement>('input, textarea')!
    field.focus()
    // The hint is there from the focus on, before a key is known: so the row with 229 expects
    // "done" too, though its press closes nothing.
    expect(field.getAttribute('enterkeyhint')).toBe(closes || keyCode === 229 ? 'done' : null)
    // Without `cancelable`, `dispatchEvent` would return true even after `preventDefault`, and no
    // row could see a cancelled press.
    const press = new KeyboardEvent('keydown', { key: 'Enter', keyCode, bubbles: true, cancelable: true })
    const goesOn = field.dispatchEvent(press)
    expect([!goesOn, document.activeElement !== field]).toEqual([closes, closes])
  },
)
