import type { RouteLocationNormalized, RouteLocationRaw } from 'vue-router'
import { CacheService } from '@/account/cache/CacheService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { BASE_CONFIG } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'

const CLEAR_CACHES_DELAY = 100

/**
 * A link can name an organisation ("tenantKey", or "t"). It switches to that one only for somebody signed out, on a
 * link from outside or in a build without an organisation in use; any other link is brought back to the one in use.
 */
export function tenantKeyRule(to: RouteLocationNormalized): RouteLocationRaw | false | undefined {
  const linked = to.query.tenantKey ?? to.query.t
  const inUse = BASE_CONFIG.settings.serverTenantKey
  if (typeof linked !== 'string' || !linked || linked === inUse) return undefined

  if (UserService.signedIn()) {
    void UserService.signOut()
    if (inUse) load(inUse)
    return false
  }
  if (!inUse || to.path.startsWith('/external/')) {
    load(linked)
    return undefined
  }
  load(inUse)
  setTimeout(() => void CacheService.clearCache(), CLEAR_CACHES_DELAY)
  return { path: to.path, query: { ...to.query, tenantKey: inUse }, hash: to.hash, replace: true }
}

function load(tenantKey: string) {
  TenantConfigurationService.getTenantPropertiesFromServerViaTenantKey(tenantKey, true).catch((error: unknown) =>
    zvRemoteLogger.error(`AppConfig, tenantKeyRule: Error loading tenant ${tenantKey}`, error),
  )
}
