import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { NavigationService } from '@/navigation/NavigationService'
import { BASE_CONFIG } from '@/shell/config'
import type { FailedResponse } from '@/shell/http/FailedResponse'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'

/** Shows the last organisation at once and asks the server for its present record after start-up. */
export async function startTenantRecord() {
  const { settings, features } = BASE_CONFIG
  // A build for one organisation keeps it, whatever was stored.
  if (features.tenantKeyRequired) settings.serverTenantKey = (await ZvLocalSettings.getLastUsedTenantKey()) ?? ''
  const stored = await ZvLocalSettings.getLastUsedTenantProperties()
  if (!stored) return void refresh()

  const { serverAppKey: appKey, serverTenantKey: tenantKey } = settings
  const record = features.tenantKeyRequired ? stored : { ...stored, appKey, tenantKey }
  TenantConfigurationService.overwriteTenantProperties(record)
  ZvUpdateService.afterStartup('update-tenant-properties', refresh)
}

async function refresh() {
  const { serverTenantKey } = BASE_CONFIG.settings
  if (!serverTenantKey) return void NavigationService.navigate('start')
  try {
    await TenantConfigurationService.getTenantPropertiesFromServerViaTenantKey(serverTenantKey, false)
  } catch (error) {
    // The holder has logged the others; the record in use stays.
    if (ServerErrorService.notFound(error as FailedResponse)) void NavigationService.navigate('start')
  }
}
