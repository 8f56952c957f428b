import type { TenantProperties } from './TenantProperties'

/**
 * Whether people can have passwords of their own, or only their company's accounts. Where the way to these isn't set up,
 * nobody could sign in without a password.
 */
export const takesPasswords = ({
  appLoginEnabled,
  outboundAuthenticationLoginEnabled,
  outboundAuthenticationUrlAuthorize,
}: TenantProperties) =>
  Boolean(appLoginEnabled || !outboundAuthenticationLoginEnabled || !outboundAuthenticationUrlAuthorize)
