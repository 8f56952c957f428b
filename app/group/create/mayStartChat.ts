import { AppSystemService } from '@/tenant/AppSystemService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'

/** Whether the organisation lets the signed-in user start chats. Templates follow its changes. */
export function mayStartChat() {
  const { rapidGroupEnabled, createRapidGroupProtection } = TenantConfigurationService.getTenantProperties()
  return Boolean(rapidGroupEnabled) && AppSystemService.isProtectedButAllowedForCurrentUser(createRapidGroupProtection)
}
