import { AppSystemService } from '@/tenant/AppSystemService'
import { isInUse } from '@/tenant/inUse'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'

/** Whether the organisation lets the signed-in user create groups. Templates follow its changes. */
export function mayCreateGroups() {
  const { createGroupProtection } = TenantConfigurationService.getTenantProperties()
  return isInUse('groups') && AppSystemService.isProtectedButAllowedForCurrentUser(createGroupProtection)
}
