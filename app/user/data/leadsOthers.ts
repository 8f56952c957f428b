import { UserService } from '@/shell/session/UserService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'

export type Right = 'editUserProfileSuperiorEnabled' | 'deactivateUserSuperiorEnabled' | 'deleteUserSuperiorEnabled'

/**
 * Whether the user may still lead others: somebody can have taken the role away meanwhile, or the organisation a right that
 * superiors need for it.
 */
export async function leadsOthers(right?: Right) {
  const isSuperior = UserService.hasRoleSuperior()
  if (UserService.hasRoleAdmin() || !isSuperior || !right) return UserService.hasRoleAdmin() || isSuperior
  await TenantConfigurationService.refreshTenantProperties()
  return Boolean(TenantConfigurationService.getTenantProperties()[right])
}
