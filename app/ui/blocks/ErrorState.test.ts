/*
 * Checks when a shown error tries again without a click: when the browser reports that it is
 * online, and after growing waits. Both tests mount the component from a small render function, so
 * that it can come and go as in a real page.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { afterEach, expect, it, vi } from 'vitest'
import { h, nextTick, ref } from 'vue'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import ErrorState from './ErrorState.vue'

afterEach(() => vi.useRealTimers())

it('each tries again by itself when the line is back, as long as it is shown', async () => {
  vi.spyOn(UserService, 'signedIn').mockReturnValue(true)
  ZvUpdateService.start()
  const [list, news] = [vi.fn<() => void>(), vi.fn<() => void>()]
  const hasList = ref(true)
  // A false entry draws nothing, so clearing the flag unmounts the first error only.
  const page = () => [hasList.value && h(ErrorState, { onRetry: list }), h(ErrorState, { onRetry: news })]
  mount(page, { global: { plugins: [Quasar] } })
  const comeBack = () => window.dispatchEvent(new Event('online'))
  comeBack()
  hasList.value = false
  await nextTick()
  comeBack()
  expect([list, news].map(({ mock }) => mock.calls.length)).toEqual([1, 2])
})

it('tries again by itself for two minutes, ever more rarely, though it goes while its place loads', async () => {
  vi.useFakeTimers()
  const hasFailed = ref(true)
  const tries: number[] = []
  const begun = Date.now()
  // Each try removes the error and brings it back, so the waits must go on growing across a new
  // mount.
  async function load() {
    tries.push(Math.round((Date.now() - begun) / 1000))
    hasFailed.value = false
    await nextTick()
    hasFailed.value = true
  }
  const page = mount(() => hasFailed.value && h(ErrorState, { onRetry: load }), { global: { plugins: [Quasar] } })
  await vi.advanceTimersByTimeAsync(300_000)
  // The waits are 2, 5, 10, 20, 40 and 60 seconds; nothing follows in the rest of the 300.
  expect(tries).toEqual([2, 7, 17, 37, 77, 137])
  page.unmount()
})
