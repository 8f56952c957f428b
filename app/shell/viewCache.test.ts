/*
 * Opens a screen in the same tick in which the kept ones are cleared, and checks that its enter
 * and leave events both still come.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent, h, KeepAlive, shallowRef } from 'vue'
import { expect, it, vi } from 'vitest'
import { useViewEvents } from './useViewEvents'
import { clearViewCache, forgottenViews } from './viewCache'

it('a screen that opens while those before it are forgotten hears that it is shown, and that it is left', async () => {
  const events = { entered: vi.fn<() => void>(), left: vi.fn<() => void>() }
  const home = defineComponent({ name: 'Home', setup: () => (useViewEvents(events), () => h('p')) })
  const visitors = defineComponent({ name: 'Visitors', render: () => h('p') })
  const current = shallowRef(visitors)
  mount({ render: () => h(KeepAlive, { exclude: forgottenViews.value }, () => h(current.value)) })
  current.value = home
  // Home has not rendered yet at this point. clearViewCache waits a tick first, so Home is active
  // before the pattern excludes every named view.
  void clearViewCache()
  await flushPromises()
  expect(events.entered).toHaveBeenCalledOnce()
  current.value = visitors
  await flushPromises()
  expect(events.left).toHaveBeenCalledOnce()
})
