/*
 * Follows one user from sign-in to a running tour and checks what the outside service is told and
 * when tours are visible. The service and the loading of its script are replaced by mocks, and
 * fake timers skip the delays. The steps build on each other, since the tested module keeps its
 * state between them.
 */
import { flushPromises } from '@vue/test-utils'
import dayjs from 'dayjs'
import { expect, test, vi } from 'vitest'
import { BASE_CONFIG, Config } from '@/shell/config'
import { router } from '@/shell/router'
import { authToken } from '@/shell/session/testToken'
import { UserService } from '@/shell/session/UserService'
import { LazyJsInitializer } from '@/shell/update/LazyJsInitializer'
import { tenant } from '@/tenant/tenantRecord'
import { modals, type OpenModal } from '@/ui/modal/ModalPresenterService'
import type { User } from '@/user/data/User'
import * as userStore from '@/user/data/userStore'
import { guidedTours } from './guidedTours'

test('the service knows the user, and draws only where there is room', async () => {
  vi.useFakeTimers()
  Config.AppVersion = '3.8.2'
  const service = vi.fn<(command: string, ...values: unknown[]) => void>()
  const calls = (name: string) => service.mock.calls.filter(([command]) => command === name)
  // The module looks the function up by this global name at each call.
  vi.stubGlobal('Userlane', service)
  const loadScript = vi.spyOn(LazyJsInitializer, 'loadScript').mockResolvedValue()
  Object.assign(BASE_CONFIG.settings, {
    userGuidanceAccountId: 'abc12',
    userGuidanceScriptUrl: 'https://x.example/a.js',
  })
  const isShown = () => document.body.classList.contains('shows-guided-tours')
  // As long as the module waits before it loads the script.
  const settle = async () => {
    await vi.advanceTimersByTimeAsync(3000)
    await flushPromises()
  }
  router.addRoute({ path: '/home', name: 'home.main.dashboard', component: {} })
  router.addRoute({ path: '/other', component: {} })

  guidedTours.start()
  UserService.signIn(authToken({ id: 'u1' }))
  // Written and formatted in local time, so the expected text is the same in any time zone.
  const createdAt = dayjs('2024-03-01T14:05:09').toISOString()
  userStore.setCurrent({ id: 'u1', createdAt, language: 'en' } as User)
  await settle()
  // The user is signed in, but the tenant hasn't enabled guidance yet.
  expect(loadScript).not.toHaveBeenCalled()

  tenant.value = { userGuidanceEnabled: true }
  await router.push('/other')
  await settle()
  // 3.8.2 is worked out step by step: 3, then 3 * 1000 + 8 = 3008, then 3008 * 1000 + 2 = 3008002.
  const record = { userId: 'u1', appVersionAsNumber: 3_008_002, createdAt: '2024-03-01 14:05:09', languageKey: 'en' }
  expect(calls('identify')).toEqual([['identify', 'u1', expect.objectContaining(record)]])
  // Away from the start page the user is made known, but `init` has to wait.
  expect(calls('init')).toEqual([])
  expect(isShown()).toBe(false)

  await router.push('/home')
  await settle()
  expect(calls('init')).toEqual([['init', 'abc12']])
  expect(isShown()).toBe(true)

  modals.push({ id: 'm' } as OpenModal)
  await settle()
  expect(isShown()).toBe(false)
  modals.pop()
  await settle()
  // Takes the callback that the module registered and calls it as the service would when a tour
  // begins.
  const [, startTour] = calls('onStart')[0] as [string, () => void]
  startTour()
  modals.push({ id: 'm' } as OpenModal)
  await settle()
  // The same dialog that hid the tours before leaves them visible during a running one.
  expect(isShown()).toBe(true)
  // The record hasn't changed since it was first sent, so it isn't sent again.
  expect(calls('identify')).toHaveLength(1)
  vi.useRealTimers()
})
