import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { expect, it, vi } from 'vitest'
import { h, nextTick, ref } from 'vue'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import ErrorState from './ErrorState.vue'

it('each tries again by itself when the line is back, as long as it is shown', async () => {
  vi.spyOn(UserService, 'signedIn').mockReturnValue(true)
  ZvUpdateService.start()
  const [list, news] = [vi.fn<() => void>(), vi.fn<() => void>()]
  const hasList = ref(true)
  const page = () => [hasList.value && h(ErrorState, { onRetry: list }), h(ErrorState, { onRetry: news })]
  mount(page, { global: { plugins: [Quasar] } })
  const comeBack = () => window.dispatchEvent(new Event('online'))
  comeBack()
  hasList.value = false
  await nextTick()
  comeBack()
  expect([list, news].map(({ mock }) => mock.calls.length)).toEqual([1, 2])
})
