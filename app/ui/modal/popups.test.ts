/*
 * Runs the popups, notices, spinners and action sheets against the real hosts, mounted in the
 * document, with a clock that moves only when a test moves it. Tests call a service, flush
 * promises so that the hosts can draw, then press buttons or send keys and read the result from
 * the document or from the shared `notice`, `popups` and `sheets`. Those three outlive a single
 * test, so each test has to close or hide what it has opened.
 */
import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'
import DialogHosts from './DialogHosts.vue'
import { notice } from './notice'
import { NotificationFactory } from './NotificationFactory'
import { popups } from './popups'
import { reportFailure } from './reportFailure'
import { showActions } from './showActions'
import { withSpinner } from './withSpinner'
import { placeSheet, sheets } from './ZvActionSheetService'
import { ZvPopupService } from './ZvPopupService'

let hosts: VueWrapper
// The tests look things up through `document`, so the hosts have to be attached to the body.
beforeEach(() => {
  vi.useFakeTimers()
  hosts = mount(DialogHosts, { global: { plugins: [[Quasar, {}]] }, attachTo: document.body })
})
// Pending timers run out while the hosts are still mounted and the clock is still the fake one;
// otherwise a notice's timer could reach into the next test.
afterEach(() => {
  vi.runAllTimers()
  hosts.unmount()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * `place` counts the buttons of all popups in the document, from 0, so only one popup should be
 * there. The first flush lets it be drawn, the second lets its answer reach whoever waits for it.
 */
async function press(place: number) {
  await flushPromises()
  document.querySelectorAll<HTMLElement>('.zv-popup__buttons button')[place]!.click()
  await flushPromises()
}

// Opening the question takes a success notice away, hence `undefined`, but the work behind a
// spinner still goes on and keeps its notice.
test('a question is not hidden by the news of what went well before, and leaves a spinner alone', () => {
  for (const [show, kind] of [
    [NotificationFactory.successWithLongShowTime, undefined],
    [NotificationFactory.showWithSpinner, 'spinner'],
  ] as const) {
    show('Documents')
    const popup = ZvPopupService.confirm('Delete?', '')
    expect(notice.value?.kind).toBe(kind)
    popup.close()
  }
  NotificationFactory.hide()
})

test('values in titles and bodies are plain text', async () => {
  const popup = ZvPopupService.alert('<i id="title">', 'Ben & <img id="body" src=x>')
  await flushPromises()
  expect(document.querySelector('.zv-popup__body')!.textContent).toBe('Ben & <img id="body" src=x>')
  // Had either string been read as markup, an element with one of these ids would exist.
  expect(document.querySelector('#title, #body')).toBeNull()
  popup.close()
})

// Button 0 cancels and button 1 confirms. An empty text that is confirmed gives '', which callers
// can tell from the `undefined` of a cancel.
test('an input popup answers with the text, and with nothing after a cancel', async () => {
  for (const [place, typed, expected] of [
    [1, 'secret', 'secret'],
    [1, '', ''],
    [0, 'secret', undefined],
  ] as const) {
    const { promise } = ZvPopupService.showWithInputField('password', 'OK', 'Password', '')
    await flushPromises()
    const input = document.querySelector<HTMLInputElement>('#popup-input-field')!
    input.value = typed
    // Setting `value` from code fires no event, so the popup would not learn of the text without
    // this one.
    input.dispatchEvent(new Event('input'))
    await press(place)
    expect(await promise).toBe(expected)
    // Lets the closing finish before the next round, which looks for a field with the same id.
    vi.runAllTimers()
    await flushPromises()
  }
})

describe('a question that can be switched off', () => {
  const CANCEL = 0
  const OK = 1
  // `callCallback` holds the answer that was given, so that it can be repeated without asking.
  const stored = (callCallback: boolean) => ({ doNotShowThisDialogAnymore: true, callCallback })

  // Columns: button, tick, `storeAlsoWhenConfirmed`, what is stored. That option stores a yes
  // without the tick, but never a no: the last row expects nothing.
  test.each([
    ['yes with tick', OK, true, false, stored(true)],
    ['no with tick', CANCEL, true, false, stored(false)],
    ['yes counts anyway', OK, false, true, stored(true)],
    ['no without tick', CANCEL, false, true, undefined],
  ])('%s', async (_name, place, tick, storeAlsoWhenConfirmed, expected) => {
    // No earlier answer is stored, so the question does appear.
    vi.spyOn(ZvLocalSettings, 'getProperty').mockResolvedValue(undefined)
    const setProperty = vi.spyOn(ZvLocalSettings, 'setProperty').mockReturnValue(undefined as never)
    const callback = vi.fn<(answer?: unknown) => void>()
    void ZvPopupService.confirmWithDoNotShowAgainOption('T', 'B', 'OK', 'key', callback, { storeAlsoWhenConfirmed })
    await flushPromises()
    if (tick) document.querySelector<HTMLElement>('.zv-popup__tick input')!.click()
    await press(place)
    expect(callback).toHaveBeenCalledExactlyOnceWith(place === OK)
    expect(setProperty.mock.calls).toEqual(expected ? [['key', expected]] : [])
  })

  // A stored yes calls back with the string 'callCallback', not with true; a stored no calls back
  // without arguments, hence `[[]]`. The last row expects no call at all.
  test.each([
    ['yes', stored(true), {}, [['callCallback']]],
    ['no', stored(false), {}, [[]]],
    ['silent', stored(true), { skipCallbackIfSuppressed: true }, []],
  ])('afterwards: %s', async (_name, setting, options, calls) => {
    vi.spyOn(ZvLocalSettings, 'getProperty').mockResolvedValue(setting)
    const callback = vi.fn<(answer?: unknown) => void>()
    await ZvPopupService.confirmWithDoNotShowAgainOption('T', 'B', 'OK', 'key', callback, options)
    expect(popups).toHaveLength(0)
    expect(callback.mock.calls).toEqual(calls)
  })
})

// The spinner replaces the success notice after 900 ms and must not be ended by what was left of
// that one's time. The info notice then lasts 4000 ms: still there at 3999, gone one later.
test('a notice ends by its own time only', () => {
  NotificationFactory.success('Sent')
  vi.advanceTimersByTime(900)
  NotificationFactory.showWithSpinner('Saving')
  vi.advanceTimersByTime(60_000)
  expect(notice.value?.kind).toBe('spinner')
  NotificationFactory.info('Saved')
  vi.advanceTimersByTime(3999)
  expect(notice.value?.message).toBe('Saved')
  vi.advanceTimersByTime(1)
  expect(notice.value).toBeUndefined()
})

// A failure is passed on to the caller and the spinner goes. When the work has put its own notice
// in the spinner's place, that one must survive the end of the work.
test('a spinner ends with its work, and leaves what the work has told', async () => {
  const fail = () => Promise.reject(new Error('500'))
  await expect(withSpinner(fail, 'Saving')).rejects.toThrow('500')
  expect(notice.value).toBeUndefined()
  await withSpinner(async () => NotificationFactory.success('Saved'))
  expect(notice.value?.message).toBe('Saved')
})

// The `false` entry is dropped before the buttons are numbered, so index 1 is Delete although it
// stands third in the list. Cancelling gives `undefined`.
test('an action sheet offers what applies, and gives what the chosen action gives', async () => {
  const offer = () => {
    const chosen = showActions('T', [
      false,
      { text: 'Copy', run: () => 'copied' },
      { text: 'Delete', run: () => 'gone' },
    ])
    return { chosen, ...sheets.at(-1)!.options }
  }
  const { chosen, buttons, buttonClicked } = offer()
  expect(buttons!.map(({ text }) => text)).toEqual(['Copy', 'Delete'])
  buttonClicked!(1)
  expect(await chosen).toBe('gone')
  const left = offer()
  left.cancel!()
  expect(await left.chosen).toBeUndefined()
  // Emptied in place, because the array is shared with the other tests.
  sheets.splice(0)
})

// The key is sent to the body itself, so it has to be stopped before it gets to the listener
// there. The second press shows that this ends with the spinner.
test('the page under a spinner gets no keys', async () => {
  const pressed = vi.fn<() => void>()
  document.body.addEventListener('keydown', pressed)
  const press = () => document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  NotificationFactory.showWithSpinner()
  await flushPromises()
  press()
  expect(pressed).not.toHaveBeenCalled()
  NotificationFactory.hide()
  await flushPromises()
  press()
  expect(pressed).toHaveBeenCalledOnce()
})

// With `letsWrite`, an input gets letters but not Enter, which could submit a form, while a
// textarea needs Enter for its line breaks. Escape gets through to neither, and a button gets no
// key.
test.each([
  ['saves the text', false, []],
  ['only gets files ready', true, ['input b', 'textarea b', 'textarea Enter']],
])('while a spinner %s, the text gets these keys', async (_name, letsWrite, expected) => {
  const typed: string[] = []
  NotificationFactory.showWithSpinner(undefined, letsWrite)
  await flushPromises()
  for (const name of ['input', 'textarea', 'button']) {
    const element = document.body.appendChild(document.createElement(name))
    element.addEventListener('keydown', ({ key }) => typed.push(`${name} ${key}`))
    // These events don't bubble, so they can be held back only on their way down to the element.
    for (const key of ['b', 'Enter', 'Escape']) element.dispatchEvent(new KeyboardEvent('keydown', { key }))
    element.remove()
  }
  NotificationFactory.hide()
  expect(typed).toEqual(expected)
})

test('what covers the spinner, as the screen lock does, gets its keys', async () => {
  const cover = document.body.appendChild(Object.assign(document.createElement('dialog'), { open: true }))
  const field = cover.appendChild(document.createElement('input'))
  NotificationFactory.showWithSpinner()
  await flushPromises()
  // `dispatchEvent` gives false when a listener has prevented a cancelable event, so true means
  // that the key would be typed.
  const isTyped = field.dispatchEvent(new KeyboardEvent('keydown', { key: 'S', bubbles: true, cancelable: true }))
  NotificationFactory.hide()
  cover.remove()
  expect(isTyped).toBe(true)
})

// The error also takes the spinner away. Both calls share one popup, which is still open after an
// hour, and both promises resolve with its one answer. After that the same error may be shown
// again.
test('the same error is shown once, until its user closes it', async () => {
  NotificationFactory.showWithSpinner()
  const errors = [NotificationFactory.error('No connection'), NotificationFactory.error('No connection')]
  expect(notice.value).toBeUndefined()
  vi.advanceTimersByTime(3_600_000)
  expect(popups.map(({ isOpen }) => isOpen)).toEqual([true])
  popups[0]!.answer()
  await Promise.all(errors)
  void NotificationFactory.error('No connection')
  // A popup that was answered can still be in the list, so only open ones count.
  const [again, ...others] = popups.filter((popup) => popup.isOpen)
  expect(others).toEqual([])
  again!.answer()
})

test('what has worked only in part is told until its user closes it', () => {
  NotificationFactory.warning('Saved without its picture')
  vi.advanceTimersByTime(3_600_000)
  const [told] = popups.filter((popup) => popup.isOpen)
  expect([told?.kind, told?.buttons.length]).toEqual(['message', 1])
  told!.answer()
  expect(popups.some((popup) => popup.isOpen)).toBe(false)
})

// Without `tell`, a server out of reach is only reported silently. Of the three failures told
// afterwards, 0 and 502 both mean that the service is offline and share one popup, so two titles
// remain.
test('only who has asked a server out of reach for something is told so, and once', async () => {
  const told = async () => {
    await flushPromises()
    return [...document.querySelectorAll('.zv-popup__title')].map(({ textContent }) => textContent)
  }
  reportFailure({ status: 0 }, 'Test: Error loading')
  expect(await told()).toEqual([])
  for (const status of [0, 502, 500]) reportFailure({ status }, 'Test: Error saving', { tell: true })
  expect(await told()).toEqual([
    'common.servererror.notification.title.service_offline',
    'common.notification.title.unexpected_error',
  ])
})

// The sheet is 260 by 200 on a screen 1000 wide. Left is 500 - 260 = 240, but 50 - 260 is negative
// and becomes the margin of 10. At top 700 it would end at 900, below the 800 of the screen, so it
// goes up to 700 - 200 = 500. With height 300, 190 - 200 is negative too and gives 10. Without an
// element it is centred across, (1000 - 260) / 2 = 370, and lies 30 above the middle.
test.each([
  ['left of the element', { left: 500, top: 100 }, { left: 240, top: 100 }],
  ['at the left edge', { left: 50, top: 100 }, { left: 10, top: 100 }],
  ['ends at the element near the bottom', { left: 500, top: 700 }, { left: 240, top: 500 }],
  ['no room above either', { left: 500, top: 190 }, { left: 240, top: 10 }, 300],
  ['without an element', undefined, { left: 370, top: 270 }],
])('action sheet: %s', (_name, anchor, expected, height = 800) => {
  expect(placeSheet({ width: 1000, height }, { width: 260, height: 200 }, anchor)).toEqual(expected)
})
