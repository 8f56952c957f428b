import type { TenantProperties } from './TenantProperties'

/** Whether people can sign in with an account that they have at the organisation: without an address the way there leads nowhere. */
export const hasCompanyAccounts = ({
  outboundAuthenticationLoginEnabled,
  outboundAuthenticationUrlAuthorize,
}: TenantProperties) => Boolean(outboundAuthenticationLoginEnabled && outboundAuthenticationUrlAuthorize)
