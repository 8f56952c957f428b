/*
 * Runs the version check once as a browser tab and once as an installed app, with network, dialogs
 * and reload replaced. The first test follows half-written text through the dialog, the reload and
 * a reopened form; the second changes the organisation's required version while the app runs.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { installedVersion } from '@/device/shell'
import { Config } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { writtenWords } from '@/shell/session/writtenWords'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { later } from '@/testing/later'
import { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { startVersionCheck } from './versionCheck'

vi.mock('@/device/shell')
/**
 * The tests write into the shared `Config`, so its values are copied here and put back after each
 * test.
 */
const build = { ...Config }
afterEach(() => {
  Object.assign(Config, build)
  vi.useRealTimers()
})

test.each([
  { changes: { text: 'Begun' }, body: 'app_outdated_nothing_lost', left: { text: 'Begun', picture: '' } },
  { changes: { text: 'Begun', picture: 'file' }, body: 'app_outdated', left: { text: 'Begun', picture: '' } },
])('a new version says of $changes whether the reload loses any of it', async ({ changes, body, left }) => {
  // Has to come before `startVersionCheck`, or the poll would be set on the real clock.
  vi.useFakeTimers()
  writtenWords.belongTo('u1')
  Object.assign(Config, { IsBuildTargetBrowser: true, AppVersion: '3.0.0' })
  vi.spyOn(window, 'fetch').mockImplementation((_, options) => {
    // A request that accepts a cached file gets the running version, 3.0.0, and would open no
    // dialog.
    const isFresh = options?.cache === 'no-store'
    return Promise.resolve(Response.json({ webapp_version: isFresh ? '3.1.0' : '3.0.0' }))
  })
  const confirm = vi.spyOn(ZvPopupService, 'confirm')
  confirm.mockReset().mockReturnValue(Object.assign(Promise.resolve(true), { close() {} }))
  const isAskedAgain = new Promise<boolean>((tell) => {
    // `dispatchEvent` returns false when a listener cancels the event, so `true` here means that
    // the browser would ask before leaving.
    const leave = () => tell(!dispatchEvent(new Event('beforeunload', { cancelable: true })))
    vi.spyOn(location, 'reload').mockImplementation(leave)
  })
  const open = () => {
    const keep = { name: 'post', except: ['picture' as const] }
    const record = { text: '', picture: '' }
    const scope = effectScope()
    const work = scope.run(() => useWorkingCopy({ name: 'Test', record, closeModal: () => scope.stop(), keep }))!
    return { ...work, kill: () => scope.stop() }
  }

  const post = open()
  Object.assign(post.copy, changes)
  await startVersionCheck()
  // One full poll interval: nothing is looked up before it has passed.
  await vi.advanceTimersByTimeAsync(300_000)
  expect(confirm.mock.calls.map(([, text]) => text)).toEqual([`appconfig.notification.body.browser.${body}`])
  expect(await isAskedAgain).toBe(false)
  // Ends the scope without `close`, as a reload would, so that the kept text is still there for
  // the next form.
  post.kill()
  const again = open()
  expect(again.copy).toEqual(left)
  again.close()
})

test('an installed app is asked to update by its own version, not by that of the build in it', async () => {
  vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  Object.assign(Config, { IsBuildTargetBrowser: false, AppVersion: '3.0.0' })
  // This alert is never answered; an answered one would open the store and come back at once.
  const alert = vi
    .spyOn(ZvPopupService, 'alert')
    .mockReturnValue(Object.assign(new Promise<true>(() => {}), { close() {} }))
  const required = { tenantKey: 'demo', primaryColor: '#0a6c74', secondaryColor: '#b4532a' }
  TenantConfigurationService.overwriteTenantProperties({ ...required, requiredMinimalVersion: '3.5.0' })
  const installed = later<{ version: string; build: string }>()
  vi.mocked(installedVersion).mockReturnValue(installed.promise)

  const started = startVersionCheck()
  installed.resolve({ version: '3.6.0', build: '1' })
  await started
  // 3.6.0 satisfies 3.5.0, while the build's 3.0.0 would have raised the alert.
  expect(alert).not.toHaveBeenCalled()
  TenantConfigurationService.overwriteTenantProperties({ ...required, requiredMinimalVersion: '3.7.0' })
  expect(alert).toHaveBeenCalledOnce()
})
