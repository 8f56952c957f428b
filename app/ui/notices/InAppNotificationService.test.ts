/*
 * Drives the notification service, the toast list and the notices of the browser on a fake clock,
 * and checks what shows, for how long and for whom. Calls go in through InAppNotificationService;
 * the outcome is read from the shared list of toasts or from a stubbed Notification class that
 * records what reaches the browser. Toasts and their rests are module state that outlives a test,
 * so the clock has to run out after each one.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { Config } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { UserService } from '@/shell/session/UserService'
import { InAppNotificationService } from '@/notification/InAppNotificationService'
import ToastList from './ToastList.vue'
import { holdToast, letNewsWait, releaseToast, shownToasts, toasts } from './toasts'

beforeEach(() => void vi.useFakeTimers())
// Running the timers out closes the toasts that are left and ends their rests. It has to come
// before the real clock is back, since the pending fake timers would never fire after that.
afterEach(() => {
  vi.runAllTimers()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a toast stays for its time, once per text, and under the pointer', () => {
  InAppNotificationService.showInAppNotification('News')
  InAppNotificationService.showInAppNotification('News')
  InAppNotificationService.showInAppNotificationWarning('Careful')
  expect(toasts.map(({ text }) => text)).toEqual(['News', 'Careful'])
  const [news] = toasts
  // The pointer stops the news one millisecond before its 5000 are over. Letting go grants 1000
  // more, so it closes at 4999 + 10,000 + 1000 = 15,999, and the warning at 15,999 + 14,001 =
  // 30,000.
  vi.advanceTimersByTime(4999)
  holdToast(news!)
  vi.advanceTimersByTime(10_000)
  expect(toasts).toHaveLength(2)
  releaseToast(news!)
  vi.advanceTimersByTime(1000)
  expect(toasts.map(({ text }) => text)).toEqual(['Careful'])
  vi.advanceTimersByTime(14_001)
  expect(toasts).toHaveLength(0)
})

test('three toasts at most: the newest news, and warnings before them', () => {
  InAppNotificationService.showInAppNotificationWarning('Careful')
  // The warning, 1 and 2 reach the limit of three; 3 then pushes out 1, and 4 pushes out 2. The
  // warning is the oldest, but news makes room first.
  for (const text of ['1', '2', '3', '4']) InAppNotificationService.showInAppNotification(text)
  expect(toasts.map(({ text }) => text)).toEqual(['Careful', '3', '4'])
})

test('news of a busy place rests for a while, unless its user has looked there or is another one', () => {
  let sum = 0
  const tell = (more: number) => {
    const place = { about: 'g1', sum: (sum += more) }
    InAppNotificationService.showInAppNotification('Message in Staff', undefined, place)
    return toasts.length
  }
  // Told at 0, 10, 30 and 40 seconds. The first toast closes at 5 and rests until 35; 20 or 40
  // more have come by then, above the limit of 2, so the text stays away until 40.
  const seen = [0, 10_000, 20_000, 10_000].map((wait) => {
    vi.advanceTimersByTime(wait)
    return tell(20)
  })
  expect(seen).toEqual([1, 0, 0, 1])
  vi.advanceTimersByTime(10_000)
  expect(tell(1)).toBe(1) // a single answer
  // A text passes while its sum is at most 2 above that of each resting toast. The sums 82 to 87
  // give 1, 0, 0, 0, 1, 1: 83 is 3 above the 80 that rests until second 75, and by 86 those rests
  // are over.
  const lively = Array.from({ length: 6 }, () => {
    vi.advanceTimersByTime(10_000)
    return tell(1)
  })
  expect(lively.filter(Boolean).length).toBeLessThan(4)
  InAppNotificationService.withdraw('g1')
  expect(tell(20)).toBe(1)
  InAppNotificationService.start()
  appEvents.send('close-all-modals', { automaticSignOut: true })
  expect(tell(20)).toBe(1)
})

test('on phones the newest news stands alone, beside a warning', () => {
  Config.isMobileOrTablet = true
  InAppNotificationService.showInAppNotificationWarning('Careful')
  for (const text of ['1', '2']) InAppNotificationService.showInAppNotification(text)
  // Set back before the check, as a failing one would leave the phone to the tests that follow.
  Config.isMobileOrTablet = undefined
  expect(toasts.map(({ text }) => text)).toEqual(['Careful', '2'])
})

test('news that has to wait shows for its whole time afterwards; warnings come at once', () => {
  const shown = () => shownToasts.value.map(({ text }) => text)
  InAppNotificationService.showInAppNotification('1')
  // Waiting news stays in toasts without a timer, and only shownToasts leaves it out. So letting
  // go of the first one starts no countdown, and both get their full 5000 once the wait ends.
  letNewsWait(true)
  InAppNotificationService.showInAppNotification('2')
  InAppNotificationService.showInAppNotificationWarning('Careful')
  releaseToast(toasts[0]!) // the pointer leaves what fades
  vi.advanceTimersByTime(10_000)
  expect(shown()).toEqual(['Careful'])
  letNewsWait(false)
  vi.advanceTimersByTime(4999)
  expect(shown()).toEqual(['1', '2', 'Careful'])
  vi.advanceTimersByTime(1)
  expect(shown()).toEqual(['Careful'])
})

test('a click closes all dialogs before it leads on', async () => {
  const order: string[] = []
  const stop = appEvents.on('close-all-modals', () => void order.push('closed'))
  // Only an element within the document can take the focus, which has to hold the toast as a
  // pointer does.
  const list = mount(ToastList, { global: { plugins: [[Quasar, {}]] }, attachTo: document.body })
  InAppNotificationService.showInAppNotification('New <b>group</b>', () => void order.push('there'))
  await nextTick()
  const toast = document.querySelector<HTMLElement>('.zv-toast__text')!
  toast.focus()
  vi.advanceTimersByTime(10_000) // it waits for the keyboard
  expect(toasts).toHaveLength(1)
  expect(toast.textContent).toContain('New <b>group</b>')
  toast.click()
  expect(order).toEqual(['closed', 'there'])
  expect(toasts).toHaveLength(0)
  stop()
  list.unmount()
})

// The columns are the permission at first, the answer to the question, the number of notices and
// whether it is a phone. The stub's permission stays at its first value even after a grant, so the
// answer itself has to count.
test.each([
  ['granted', undefined, 1],
  ['default', 'granted', 1],
  ['default', 'denied', 0],
  ['denied', undefined, 0],
  ['default', undefined, 0, 'on a phone'],
])('browser notice: permission %s, answer %s', async (permission, answer, shown, isPhone = '') => {
  const notices: string[] = []
  class Notification {
    static permission = permission
    static requestPermission = vi.fn<() => Promise<string | undefined>>(async () => answer)
    constructor(_title: string, { body }: { body: string }) {
      notices.push(body)
    }
    close() {}
  }
  vi.stubGlobal('Notification', Notification)
  Config.isMobileOrTablet = Boolean(isPhone)
  await InAppNotificationService.sendWebappNotification('Anna & Ben', () => undefined)
  Config.isMobileOrTablet = undefined
  expect(notices).toEqual(Array(shown).fill('Anna & Ben'))
  expect(Notification.requestPermission).toHaveBeenCalledTimes(answer ? 1 : 0)
})

test('notices stay when dialogs close, and go with their user', async () => {
  const close = vi.fn<() => void>()
  class Notification {
    static permission = 'granted'
    close = close
  }
  vi.stubGlobal('Notification', Notification)
  InAppNotificationService.start()
  InAppNotificationService.showInAppNotification('New message in chat Anna')
  InAppNotificationService.showInAppNotificationWarning('Careful')
  await InAppNotificationService.sendWebappNotification('New message in chat Anna', () => undefined)
  appEvents.send('close-all-modals')
  expect([toasts.length, close.mock.calls.length]).toEqual([2, 0])
  appEvents.send('close-all-modals', { automaticSignOut: true })
  expect([toasts.length, close.mock.calls.length]).toEqual([0, 1])
})

test('each further message rings, though the notice of the last one is still there; what was read leaves none', async () => {
  const shown = new Map<string, string>()
  const rung: string[] = []
  class Notification {
    static permission = 'granted'
    constructor(
      _title: string,
      private options: { body: string; tag: string },
    ) {
      // The stub replaces a notice of the same tag without a ring. Two rings with one notice left
      // therefore mean that the first was closed, not overwritten.
      if (!shown.has(options.tag)) rung.push(options.tag)
      shown.set(options.tag, options.body)
    }
    close = () => void shown.delete(this.options.tag)
  }
  vi.stubGlobal('Notification', Notification)
  const tell = (sum: number, isMuted = async () => false) =>
    InAppNotificationService.sendWebappNotification('New message in chat Anna', () => undefined, {
      about: 'r1',
      sum,
      isMuted,
    })
  await tell(1)
  await tell(2)
  expect([rung.length, [...shown.values()]]).toEqual([2, ['New message in chat Anna']])
  InAppNotificationService.withdraw('r1')
  expect(shown.size).toBe(0)
  await tell(1)
  expect(rung).toHaveLength(3)
  await tell(2, async () => true)
  // The place is read after the call has begun but before the answer about muting is there, so a
  // check made only at the start would let this one ring.
  await tell(3, async () => Boolean(InAppNotificationService.withdraw('r1'))) // read while the setting loads
  expect(rung).toHaveLength(3)
})

test('whoever allows notices of the browser sees none that were meant for the user before', async () => {
  const Notification = Object.assign(vi.fn<() => void>(), {
    permission: 'default',
    async requestPermission() {
      // The first look at the session after the question gives another user, as if somebody else
      // had signed in while it was open.
      vi.spyOn(UserService, 'getSession').mockReturnValueOnce(-1)
      return 'granted'
    },
  })
  vi.stubGlobal('Notification', Notification)
  await InAppNotificationService.sendWebappNotification('New message in chat Anna', () => undefined)
  expect(Notification).not.toHaveBeenCalled()
})
