/*
 * Mounts small screens inside KeepAlive and takes them through being shown, left, shown again and
 * unmounted, to check when the hooks register, ask and stop. The first test replaces the interval
 * service with a map, the second moves a mocked clock, and the third sends window events to the
 * started update service.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { defineComponent, h, KeepAlive, nextTick, ref } from 'vue'
import { UserService } from '../session/UserService'
import { lifecycle } from './lifecycle'
import { useRefreshWhileShown, useResumeWhileShown } from './refreshWhileShown'
import { ZvUpdateService } from './ZvUpdateService'

afterEach(() => vi.restoreAllMocks())

it('runs while its screen is shown, also for a part that came after the screen', async () => {
  const running = new Map<string, () => unknown>()
  // The keys of the map are what runs at the moment, and the test can call the work by hand
  // instead of waiting for a timer. A key that is registered on mounting and again on activation
  // stays one entry.
  vi.spyOn(ZvUpdateService, 'onInterval').mockImplementation((key, refresh) => void running.set(key, refresh))
  vi.spyOn(ZvUpdateService, 'removeInterval').mockImplementation((key) => void running.delete(key))
  const refresh = vi.fn<() => void>()
  const [isShown, hasPart] = [ref(true), ref(false)]
  const part = defineComponent(() => (useRefreshWhileShown('part', () => {}), () => 'part'))
  const screen = defineComponent(() => (useRefreshWhileShown('screen', refresh), () => hasPart.value && h(part)))
  const page = mount(() => h(KeepAlive, () => isShown.value && h(screen)))
  const after = async (change: () => void) => {
    change()
    await nextTick()
    return [...running.keys()]
  }
  expect(await after(() => (hasPart.value = true))).toEqual(['screen', 'part'])
  const isHidden = vi.spyOn(document, 'hidden', 'get')
  // A turn in a hidden tab must not reach refresh; the same turn in a visible tab does, so the
  // count goes from 0 to 1.
  for (const hidden of [true, false]) {
    isHidden.mockReturnValue(hidden)
    running.get('screen')!()
    expect(refresh).toHaveBeenCalledTimes(hidden ? 0 : 1)
  }
  expect(await after(() => (isShown.value = false))).toEqual([])
  expect(await after(() => (isShown.value = true))).toHaveLength(2)
  expect(await after(() => page.unmount())).toEqual([])
})

// Each row gives the seconds away before each return. With six times 25 s the screen asks at 75 s,
// counts anew from there and asks again at 150 s, hence 2; the other returns come before a minute
// has passed.
it.each([
  ['after an hour asks once', [3600, 5], true, 1],
  ['for short visits asks each minute', [25, 25, 25, 25, 25, 25], true, 2],
  ['at once does not ask', [5], true, 0],
  ['without a line does not ask', [3600], false, 0],
])('a screen that comes back %s', async (_when, secondsAway, isOnline, times) => {
  const now = vi.spyOn(Date, 'now').mockReturnValue(0)
  vi.spyOn(lifecycle, 'isOnline').mockReturnValue(isOnline)
  const refresh = vi.fn<() => void>()
  const isShown = ref(true)
  const screen = defineComponent(() => (useRefreshWhileShown('screen', refresh), () => 'screen'))
  const page = mount(() => h(KeepAlive, () => isShown.value && h(screen)))
  for (const seconds of secondsAway) {
    isShown.value = false
    await nextTick()
    now.mockReturnValue(Date.now() + seconds * 1000)
    isShown.value = true
    await nextTick()
  }
  page.unmount()
  expect(refresh).toHaveBeenCalledTimes(times)
})

it('a screen hears that its user is back while it is shown, one for each record', async () => {
  vi.spyOn(UserService, 'signedIn').mockReturnValue(true)
  ZvUpdateService.start()
  const heard: string[] = []
  const shown = ref<string>()
  const screen = defineComponent({
    props: { id: { type: String, required: true } },
    setup({ id }) {
      useResumeWhileShown(`screen/${id}`, () => void heard.push(id))
      return () => id
    },
  })
  // The key makes KeepAlive hold one instance for each record. Each also registers under its own
  // name: with a shared one, the record that is left could remove the registration of the next.
  const page = mount(() => h(KeepAlive, () => shown.value && h(screen, { id: shown.value, key: shown.value })))
  for (const id of ['a', 'b', undefined, 'a']) {
    shown.value = id
    await nextTick()
    for (const event of ['offline', 'online']) window.dispatchEvent(new Event(event))
  }
  page.unmount()
  for (const event of ['offline', 'online']) window.dispatchEvent(new Event(event))
  expect(heard).toEqual(['a', 'b', 'a'])
})
