import { hasCompanyAccounts } from './hasCompanyAccounts'
import type { TenantProperties } from './TenantProperties'

/** Whether people can have passwords of their own, or only their company's accounts. */
export const takesPasswords = (tenant: TenantProperties) =>
  Boolean(tenant.appLoginEnabled || !hasCompanyAccounts(tenant))
