import { AppSystemService } from '@/tenant/AppSystemService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'

/** Whether the organisation lets the signed-in user create groups. Templates follow its changes. */
export function mayCreateGroups() {
  const { groupEnabled, createGroupProtection } = TenantConfigurationService.getTenantProperties()
  return Boolean(groupEnabled) && AppSystemService.isProtectedButAllowedForCurrentUser(createGroupProtection)
}
