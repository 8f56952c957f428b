/*
 * Checks which addresses leave the app, in what form and by which way: a new tab, the browser view
 * of a device, its mail composer or a mail link. The pure functions that build links are tested
 * with tables, and the service with spies in place of the device's parts. Each test begins as a
 * browser; those about devices switch Config themselves, and the clean-up switches it back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { browserView } from '@/device/browserView'
import { mail } from '@/device/mail'
import { Config } from '@/shell/config'
import { ZvKeyboardMessagesService } from '../keyboard/ZvKeyboardMessagesService'
import { NotificationFactory } from '../modal/NotificationFactory'
import { ZvPopupService } from '../modal/ZvPopupService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { mailtoLink, normaliseUrl, phoneLink } from './addresses'
import { ZvOpenUrlService } from './ZvOpenUrlService'
import { later } from '@/testing/later'

const open = vi.fn<typeof window.open>()
const openedUrls = () => open.mock.calls.map(([url]) => url)

// The one mock for window.open serves the whole file, so its calls are cleared each time. The
// organisation's properties supply the one store address that may open and the colour of the
// browser view.
beforeEach(() => {
  open.mockReset().mockReturnValue(null)
  vi.spyOn(window, 'open').mockImplementation(open)
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue({
    androidStoreURL: 'market://details?id=example.app',
    topBarBackgroundColor: '#123456',
  } as never)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  Config.IsBuildTargetBrowser = true
  Config.OS.isAndroid = Config.OS.isIOS = false
})

// The last two bad ones are no complete addresses and fail to parse. The other store address
// parses, but only the exact one of the organisation counts; the first three are of kinds that are
// not on the list.
test('only addresses that cannot run anything open', () => {
  const good = ['https://a.example', 'mailto:a@b.example', 'tel:123', 'market://details?id=example.app']
  const bad = [
    'javascript:alert(1)',
    'data:text/html,x',
    'file:///etc',
    'market://details?id=other',
    'www.a.example',
    '',
  ]
  for (const url of [...good, ...bad]) ZvOpenUrlService.openUrl(url)
  expect(openedUrls()).toEqual(good)
})

// Pairs like %2F and square brackets are cut out and kept, and only the rest is encoded. So the
// lone % of "100%" becomes %25 while %26 stays, and the brackets of an IPv6 host survive.
test.each([
  ['https://a.example/b%20c', 'https://a.example/b%20c'],
  ['https://a.example/b c/ü', 'https://a.example/b%20c/%C3%BC'],
  ['https://a.example/?next=%2Fx%26y&rate=100%', 'https://a.example/?next=%2Fx%26y&rate=100%25'],
  ['http://[::1]/?q=%5B1%5D', 'http://[::1]/?q=%5B1%5D'],
])('%s is encoded once', (url, encoded) => expect(normaliseUrl(url)).toBe(encoded))

// Line breaks become %0D%0A, and an & or ? within a value is encoded, so that text can't add a
// field such as bcc. Half an emoji turns into U+FFFD, as encoding it would throw. Empty values
// leave no field behind.
test.each([
  [['a+b@c.example'], 'mailto:a+b@c.example'],
  [[], 'mailto:'],
  [['a@c.example', 'R&D?'], 'mailto:a@c.example?subject=R%26D%3F'],
  [[undefined, '', 'one\n100% #1&bcc=x@y.example'], 'mailto:?body=one%0D%0A100%25%20%231%26bcc%3Dx%40y.example'],
  [['a\ud83d@c.example', 'half \ud83d'], 'mailto:a%EF%BF%BD@c.example?subject=half%20%EF%BF%BD'],
  [['a@c.example?bcc=x@y.example', 'S', 'B'], 'mailto:a@c.example%3Fbcc=x@y.example?subject=S&body=B'],
] as const)('a mail to %s', (values, link) => expect(mailtoLink(...values)).toBe(link))

// "(0)" goes only straight after a country's code: "+49 (0)40" becomes "+49 40". It stays after
// 39, without a code, and where other digits stand between, as in "+49 40 555-(0)". The # needs
// its own step, since encodeURI leaves it alone.
test.each([
  ['+49 (0)40 555-0', 'tel:+49%2040%20555-0'],
  ['0049-(0)40-5550', 'tel:0049-40-5550'],
  ['(+49) (0)40 5550', 'tel:(+49)%2040%205550'],
  ['+39 (0)6 5550', 'tel:+39%20(0)6%205550'],
  ['+49 40 555-(0)', 'tel:+49%2040%20555-(0)'],
  ['(0)40 5550', 'tel:(0)40%205550'],
  ['*21#', 'tel:*21%23'],
])('a call to %s', (number, link) => expect(phoneLink(number)).toBe(link))

// A part that is a link and has a slash opens directly, even in the middle of a text; anything
// else becomes a search.
test('places on the map', () => {
  ZvOpenUrlService.openGoogleMaps('Müller & Sohn, Bonn')
  ZvOpenUrlService.openGoogleMaps('Teams (https://teams.example/l/19%3ameeting?p=a)')
  ZvOpenUrlService.openGoogleMaps('meet.google.com/abc-defg-hij')
  ZvOpenUrlService.openGoogleMaps('Praxis Dr.med. Maier')
  ZvOpenUrlService.openGoogleMapsWithLatLng(50.7, '7.1')
  expect(openedUrls()).toEqual([
    'https://www.google.com/maps/search/?api=1&query=M%C3%BCller%20%26%20Sohn%2C%20Bonn',
    'https://teams.example/l/19%3ameeting?p=a',
    'https://meet.google.com/abc-defg-hij',
    'https://www.google.com/maps/search/?api=1&query=Praxis%20Dr.med.%20Maier',
    'http://www.google.com/maps/place/50.7,7.1',
  ])
})

test('the keyboard leaves the page alone until a moment after the browser view of a device is closed', async () => {
  vi.useFakeTimers()
  Config.IsBuildTargetBrowser = false
  vi.spyOn(browserView, 'isAvailable').mockResolvedValue(true)
  const view = later()
  const show = vi.spyOn(browserView, 'show').mockReturnValue(view.promise)
  const pause = vi.spyOn(ZvKeyboardMessagesService, 'pauseListener')
  const goOn = vi.spyOn(ZvKeyboardMessagesService, 'removePauseListener')

  const shown = ZvOpenUrlService.openUrlInAppBrowser('https://a.example/b.pdf')
  // The time lets the question whether there is a view be answered; the call itself then hangs on
  // the view until it is resolved.
  await vi.advanceTimersByTimeAsync(1000)
  expect(show).toHaveBeenCalledWith('https://a.example/b.pdf', '#123456')
  view.resolve()
  await shown
  expect([pause.mock.calls.length, goOn.mock.calls.length]).toEqual([1, 0])
  await vi.advanceTimersByTimeAsync(100)
  // Equal arguments matter: the pause has to be lifted under the name that it was set with.
  expect(goOn.mock.calls).toEqual(pause.mock.calls)

  // On Android an address with .pdf doesn't suit the view, so it goes to window.open and the count
  // of views stays at one.
  Config.OS.isAndroid = true
  await ZvOpenUrlService.openUrlInAppBrowser('https://a.example/b.pdf')
  expect(show).toHaveBeenCalledOnce()
  expect(openedUrls()).toEqual(['https://a.example/b.pdf'])
})

test('mails of a device go through its composer when it has one', async () => {
  Config.IsBuildTargetBrowser = false
  const canCompose = vi.spyOn(mail, 'canCompose').mockResolvedValue(true)
  const compose = vi.spyOn(mail, 'compose').mockResolvedValue()
  const openLink = vi.spyOn(mail, 'openLinkOrFail').mockRejectedValue(new Error('No mail app'))
  const info = vi.spyOn(NotificationFactory, 'info').mockReturnValue(undefined as never)
  const send = () => ZvOpenUrlService.sendEmailTo('a@b.example', 'S', '<b>B</b>', ['data:image/png;base64,AA=='], 'B')

  await send()
  expect(compose).toHaveBeenCalledWith({
    to: ['a@b.example'],
    subject: 'S',
    body: '<b>B</b>',
    attachments: ['data:image/png;base64,AA=='],
  })
  expect(openLink).not.toHaveBeenCalled()

  // Two ways lead to the link: a composer that fails, and none at all. Both links carry the plain
  // body instead of the HTML, and as the link fails too, the user is told each time.
  compose.mockRejectedValue(new Error('No mail app'))
  await send()
  canCompose.mockResolvedValueOnce(false)
  await send()
  expect(openLink.mock.calls).toEqual(Array(2).fill(['mailto:a@b.example?subject=S&body=B']))
  expect(info).toHaveBeenCalledTimes(2)
})

test('a mail that no program of the computer takes goes back to whoever wrote it', async () => {
  vi.useFakeTimers()
  const show = vi.spyOn(ZvPopupService, 'show').mockResolvedValue(undefined)
  const send = () => ZvOpenUrlService.sendEmailTo('a@b.example', 'Question', '', [], 'Where is gate 2?')
  // Not awaited, because the blur and the fake clock have to come while the mail is still on its
  // way.
  void send()
  dispatchEvent(new Event('blur')) // a program has come to the front
  await vi.runAllTimersAsync()
  expect(show).not.toHaveBeenCalled()

  // Without a blur nothing has taken the mail, so the address, the subject and the text all have
  // to be in the popup.
  void send()
  await vi.runAllTimersAsync()
  for (const part of ['a@b.example', 'Question', 'Where is gate 2?'])
    expect(show).toHaveBeenCalledWith(expect.any(String), expect.stringContaining(part), expect.anything())
})
