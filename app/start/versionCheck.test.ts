import { afterEach, expect, test, vi } from 'vitest'
import { installedVersion } from '@/device/shell'
import { Config } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { later } from '@/testing/later'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { startVersionCheck } from './versionCheck'

vi.mock('@/device/shell')
const build = { ...Config }
afterEach(() => void Object.assign(Config, build))

test('an installed app is asked to update by its own version, not by that of the build in it', async () => {
  vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  Object.assign(Config, { IsBuildTargetBrowser: false, AppVersion: '3.0.0' })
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
  expect(alert).not.toHaveBeenCalled()
  TenantConfigurationService.overwriteTenantProperties({ ...required, requiredMinimalVersion: '3.7.0' })
  expect(alert).toHaveBeenCalledOnce()
})
