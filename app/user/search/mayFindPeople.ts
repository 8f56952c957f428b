import { AppSystemService } from '@/tenant/AppSystemService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'

/** Whether the organisation has a directory, and opens it to whoever is signed in. Templates follow its changes. */
export function mayFindPeople() {
  const { userDirectoryEnabled, showUserDirectoryProtection } = TenantConfigurationService.getTenantProperties()
  return (
    Boolean(userDirectoryEnabled) && AppSystemService.isProtectedButAllowedForCurrentUser(showUserDirectoryProtection)
  )
}
