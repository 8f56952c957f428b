import { AppSystemService } from '@/tenant/AppSystemService'
import { isInUse } from '@/tenant/inUse'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'

/** Whether the organisation lets the signed-in user start chats. Templates follow its changes. */
export function mayStartChat() {
  const { createRapidGroupProtection } = TenantConfigurationService.getTenantProperties()
  return isInUse('rapidGroups') && AppSystemService.isProtectedButAllowedForCurrentUser(createRapidGroupProtection)
}
