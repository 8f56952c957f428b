/*
 * Checks the helpers for links into the app, version numbers, plain text, copying, printing and
 * stopping videos. Many of them depend on shared state, namely `Config`, `ENV`, the page's body
 * and global functions, which the tests change directly and put back afterwards. The printing
 * tests play the browser's part themselves: they fire the load, key and afterprint events and
 * record what a stubbed `print` sees.
 */
import { mount } from '@vue/test-utils'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { defineComponent, h, KeepAlive, nextTick, ref } from 'vue'
import { clipboard } from '@/device/clipboard'
import { BASE_CONFIG, Config, ENV } from '@/shell/config'
import { whenSeen } from '../image/whenSeen'
import { NotificationFactory } from '../modal/NotificationFactory'
import { getTextWithoutHtmlTags } from './htmlText'
import { isInternalAppLink, removeInternalAppLinkDomain } from './ownLinks'
import { pagePrinting } from './printPage'
import { ZvUtilsService } from './ZvUtilsService'

const host = BASE_CONFIG.settings.webappHostname

afterEach(() => {
  // Undoes the spies, but not what `stubGlobal` has replaced; the printing tests take that back
  // themselves.
  vi.restoreAllMocks()
  // These are plain assignments that no mock keeps track of, so each has to be set back by hand.
  Config.IsBuildTargetBrowser = true
  Config.UA = {}
  ENV.name = 'production'
})

// Only the address's own host counts. The app's host in a query, behind a "#", in front of a
// longer domain or as the user name before an "@" leads elsewhere, and so does a scheme that is no
// web address. A relative link is not recognised either.
test.each([
  [`https://${host}/#/content/5`, true],
  [`${location.origin}/#/content/5`, true],
  [`https://other.example/?u=https://${host}`, false],
  [`https://other.example/#https://${host}`, false],
  [`https://${host}.other.example/`, false],
  [`https://${host}@other.example/`, false],
  [`javascript://${host}/%0aalert(1)`, false],
  ['http://192.168.0.4:3000/', false],
  ['#/content/5', false],
])('%s leads into the app: %s', (url, expected) => {
  expect(isInternalAppLink(url)).toBe(expected)
})

test('hosts of developers count while developing only', () => {
  // The same address is refused in the table above, where the name is "production".
  ENV.name = 'development'
  expect(isInternalAppLink('http://192.168.0.4:3000/')).toBe(true)
})

test('links into the app become relative', () => {
  const html = `https://${host}/#/a <a href="https://${host}/#/b">`
  expect(removeInternalAppLinkDomain(html)).toBe('#/a <a href="#/b">')
  // With true only the address inside the href is shortened, and the one in the running text stays
  // whole.
  expect(removeInternalAppLinkDomain(html, true)).toBe(`https://${host}/#/a <a href="#/b">`)
})

test('a link for others names its organisation where the app serves many', () => {
  expect(ZvUtilsService.getAppLink('/user-profile?userId=u1')).toBe(`https://${host}/#/user-profile?userId=u1`)
  // A copy with one flag changed, so that the other features keep their values. The path already
  // has a query, hence the key is expected behind "&".
  vi.spyOn(BASE_CONFIG, 'features', 'get').mockReturnValue({ ...BASE_CONFIG.features, tenantKeyRequired: true })
  expect(ZvUtilsService.getAppLink('/user-profile?userId=u1')).toContain(
    `/#/user-profile?userId=u1&tenantKey=${BASE_CONFIG.settings.serverTenantKey}`,
  )
})

// Parts are compared as numbers from the left, and the first difference decides: 3.8.10 is newer
// than 3.8.2 although "10" sorts before "2" as text, and "4" beats 3.8.2 by its first part alone.
// "3.8" against "3.8.1" runs out of parts while still equal, so it isn't outdated. An empty
// requirement never makes a version outdated.
test.each([
  ['3.8', '3.8.1', false],
  ['3.8.2', '3.10.0', true],
  ['3.8.2', '3.8.2', false],
  ['3.8.2', '3.8.10', true],
  ['4.0.0', '3.9.9', false],
  ['3.8.2', '4', true],
  ['3.8.2', '', false],
])('version %s against %s is outdated: %s', (current, required, expected) => {
  expect(ZvUtilsService.isVersionOutdated(current, required)).toBe(expected)
})

// The end of a paragraph or list item leaves a space, so that words don't run together, and items
// of an ordered list get their number. Entities are decoded once only: "&amp;lt;" becomes "&lt;"
// and not "<". A tag that is never closed is dropped.
test.each([
  ['<p>a</p><p>b</p>', 'a b '],
  ['<ol><li>Mai <b>frei</b></li></ol><p>b</p>', '1. Mai frei b '],
  ['&lt;b&gt; &amp;lt;&nbsp;&#39;&quot;', `<b> &lt; '"`],
  ['a <b', 'a '],
  ['', ''],
])('%s as plain text', (html, text) => {
  expect(getTextWithoutHtmlTags(html)).toBe(text)
})

describe('copying', () => {
  // In a browser the message is expected to be empty. The device's row expects the text's key, so
  // `t` has to give back keys here.
  test.each([
    ['browser', true, ''],
    ['device', false, 'common.notification.copied_to_clipboard_success'],
  ])('says so in a %s', async (_build, isBrowser, message) => {
    Config.IsBuildTargetBrowser = isBrowser
    const copy = vi.spyOn(clipboard, 'copy').mockResolvedValue()
    const success = vi.spyOn(NotificationFactory, 'success')
    await ZvUtilsService.copyTextToClipboard('<b>a</b>', true)
    expect(copy).toHaveBeenCalledWith('a')
    expect(success).toHaveBeenCalledWith(message)
  })

  test.each([
    ['silent in a browser', true, 0],
    ['an error on a device', false, 1],
  ])('that fails is %s', async (_name, isBrowser, errors) => {
    Config.IsBuildTargetBrowser = isBrowser
    // The failure is caught inside, so the awaited call below resolves in both rows, and it
    // returns before the success message.
    vi.spyOn(clipboard, 'copy').mockRejectedValue(new Error('refused'))
    const success = vi.spyOn(NotificationFactory, 'success')
    const unexpectedError = vi.spyOn(NotificationFactory, 'unexpectedError').mockReturnValue(undefined)
    await ZvUtilsService.copyTextToClipboard('a')
    expect(success).not.toHaveBeenCalled()
    expect(unexpectedError).toHaveBeenCalledTimes(errors)
  })
})

test('only the dialog is printed, with pictures that nobody had seen, and afterwards the page is as before', async () => {
  // An observer that never reports anything: the picture can't come into view, so only printing
  // can make it load. It is a `function` because an arrow function can't be called with `new`.
  vi.stubGlobal('IntersectionObserver', function () {
    return { observe() {}, unobserve() {} }
  })
  document.body.innerHTML =
    '<div class="zv-modal__box"><header><button>Print</button></header><p class="zv-user-text"><img></p></div>'
  const picture = document.querySelector('img')!
  whenSeen(picture, () => void (picture.src = 'data:,'))
  const dialog = document.querySelector('.zv-modal__box')!
  const button = document.querySelector('button')!
  const printed: string[] = []
  // Notes the id and the class at the moment of printing, as both are gone again after
  // "afterprint".
  vi.stubGlobal('print', () => printed.push(`${dialog.id} ${document.body.className}`))
  button.addEventListener('click', (event) => void ZvUtilsService.printModal(event))
  button.click()
  await nextTick()
  // The picture has its source by now, but printing still waits for it to load; the next line
  // supplies that event.
  expect([picture.src, printed.length]).toEqual(['data:,', 0])
  picture.dispatchEvent(new Event('load'))
  await vi.waitFor(() => expect(printed).toEqual(['print-section printing-via-js']))
  dispatchEvent(new Event('afterprint'))
  expect([dialog.id, document.body.className]).toEqual(['', ''])
  vi.unstubAllGlobals()
})

test('who prints by key gets the pictures that are still to come, once, and without them the browser’s own command', async () => {
  document.body.innerHTML = '<main><span class="zv-image is-coming"></span></main>'
  const place = document.querySelector('span')!
  const print = vi.fn<() => void>()
  vi.stubGlobal('print', print)
  pagePrinting.start()
  const press = () => {
    // Without `cancelable` the event's `defaultPrevented` would stay false whatever the listener
    // did.
    const event = new KeyboardEvent('keydown', { key: 'p', ctrlKey: true, bubbles: true, cancelable: true })
    document.body.dispatchEvent(event)
    return event.defaultPrevented
  }
  expect(press()).toBe(true)
  await vi.waitUntil(() => document.getElementById('print-section'))
  // A second press during the wait is held back from the browser too, but starts no second
  // printing.
  expect([press(), print.mock.calls.length]).toEqual([true, 0])
  place.classList.remove('is-coming')
  await vi.waitUntil(() => print.mock.calls.length)
  dispatchEvent(new Event('afterprint'))
  // With no picture outstanding the key is left to the browser, so the count stays at the one call
  // from before.
  expect([press(), print.mock.calls.length]).toEqual([false, 1])
  Config.UA = { browser: { name: 'Firefox' } } // it wouldn't wait for Vue
  expect(press()).toBe(true)
  await vi.waitUntil(() => print.mock.calls.length > 1)
  vi.unstubAllGlobals()
})

test('a screen that is left stops its videos', async () => {
  const pause = vi.spyOn(HTMLMediaElement.prototype, 'pause').mockReturnValue()
  const Screen = defineComponent({
    setup() {
      // Has to run during setup, since it asks for the current instance to find the screen's
      // element later.
      ZvUtilsService.pauseAllVideosOnLeave()
      return () => h('div', h('video'))
    },
  })
  const shown = ref(true)
  // `KeepAlive` only deactivates a screen that is left, so its video stays in memory and could
  // play on.
  mount(() => h(KeepAlive, () => (shown.value ? h(Screen) : undefined)))
  await nextTick()
  expect(pause).not.toHaveBeenCalled()
  shown.value = false
  await nextTick()
  await nextTick()
  expect(pause).toHaveBeenCalledOnce()
})
