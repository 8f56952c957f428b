/*
 * Runs the two start hooks of `StartService` against spies on the layers above, so that the order
 * of clearing, the report of a failed configuration and the splash screen can be read off the
 * calls.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { Config, ENV, zvHelper } from '../config'
import { appEvents } from '../events'
import { zvRemoteLogger } from '../remoteLogger'
import { upperLayers } from '../upperLayers'
import { StartService } from './StartService'

afterEach(() => vi.restoreAllMocks())

it('empties the caches each time a signed-out screen opens, and reports a start that failed', async () => {
  const order: string[] = []
  vi.spyOn(upperLayers, 'clearViewCache').mockImplementation(() => void order.push('views'))
  const stop = appEvents.on('user:signout', () => order.push('user:signout'))
  const log = vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  const popup = vi.spyOn(upperLayers, 'showError').mockReturnValue()
  // Each opening adds its own `catch` to this one rejected promise: two openings log twice, while
  // the popup comes only with the second, in development.
  Config.successfullyCompleted = Promise.reject(new Error('too slow'))

  StartService.onAppStartLoggedOut()
  await flushPromises()
  expect(popup).not.toHaveBeenCalled()
  ENV.name = 'development'
  StartService.onAppStartLoggedOut()
  await flushPromises()
  expect(popup).toHaveBeenCalledTimes(1)
  expect(log).toHaveBeenCalledTimes(2)
  expect(order).toEqual(['views', 'user:signout', 'views', 'user:signout'])
  stop()
})

it('hides the splash screen inside the native app only', async () => {
  const hide = vi.spyOn(upperLayers, 'hideSplashScreen').mockReturnValue()
  StartService.onAppStartLoggedIn()
  // Hiding waits for `zvPlatformReady`, so a wrong call would show only after the promises have
  // run.
  await flushPromises()
  expect(hide).not.toHaveBeenCalled()
  vi.spyOn(zvHelper, 'isNativeShellPresent').mockReturnValue(true)
  StartService.onAppStartLoggedIn()
  await flushPromises()
  expect(hide).toHaveBeenCalledTimes(1)
})
