import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { NavigationService } from '@/navigation/NavigationService'
import { BASE_CONFIG } from '@/shell/config'
import type { FailedResponse } from '@/shell/http/FailedResponse'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { writtenWords } from '@/shell/session/writtenWords'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { PopupPromise } from '@/ui/modal/popups'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'

/** Shows the last organisation at once and asks the server for its present record after start-up. */
export async function startTenantRecord() {
  window.addEventListener('online', () => retry && void refresh())
  const { settings, features } = BASE_CONFIG
  // In another tab somebody can have looked at another organisation since.
  const ofSession = UserService.signedIn() ? writtenWords.place() : undefined
  // A build for one organisation shows it to whoever isn't signed in, whatever was stored.
  if (features.tenantKeyRequired)
    settings.serverTenantKey = ofSession ?? (await ZvLocalSettings.getLastUsedTenantKey()) ?? ''
  const stored = await ZvLocalSettings.getLastUsedTenantProperties()
  if (!stored || (ofSession && stored.tenantKey !== ofSession)) return void refresh()

  const { serverAppKey: appKey, serverTenantKey: tenantKey } = settings
  const record = features.tenantKeyRequired ? stored : { ...stored, appKey, tenantKey }
  TenantConfigurationService.overwriteTenantProperties(record)
  ZvUpdateService.afterStartup('update-tenant-properties', refresh)
}

/** Waits after failures, in milliseconds: each is twice the last one, up to the usual interval. */
const SOON = 2000
const USUAL = 900_000

let wait = SOON
let retry: ReturnType<typeof setTimeout> | undefined
let message: PopupPromise<true> | undefined

async function refresh() {
  clearTimeout(retry)
  retry = undefined
  const { serverTenantKey } = BASE_CONFIG.settings
  if (!serverTenantKey) return void NavigationService.navigate('start')
  const { getTenantProperties, refreshTenantProperties, getTenantPropertiesFromServerViaTenantKey } =
    TenantConfigurationService
  try {
    // A refresh gives way to a visitor who is looking for another organisation.
    if (getTenantProperties().tenantKey === serverTenantKey) await refreshTenantProperties()
    else await getTenantPropertiesFromServerViaTenantKey(serverTenantKey)
    wait = SOON
    message?.close()
  } catch (error) {
    // The holder has logged the others; the record in use stays.
    if (ServerErrorService.notFound(error as FailedResponse)) return void NavigationService.navigate('start')
    retry = setTimeout(refresh, wait)
    wait = Math.min(wait * 2, USUAL)
    tellWhatIsMissing()
  }
}

/** Without any record the app has no groups, no chats and no company sign-in. Said once, until the record is there. */
function tellWhatIsMissing() {
  if (message || TenantConfigurationService.getTenantProperties().tenantKey) return
  message = ZvPopupService.alert(
    t('appconfig.notification.title.tenant_record_missing'),
    t('appconfig.notification.body.tenant_record_missing'),
  )
}
