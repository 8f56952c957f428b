import { AppSystemService } from '@/tenant/AppSystemService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'

/** Whether the organisation lets the signed-in user invite new people. Templates follow its changes. */
export const mayInvite = () =>
  AppSystemService.isProtectedButAllowedForCurrentUser(
    TenantConfigurationService.getTenantProperties().inviteNotRegisteredUsersProtection,
  )
