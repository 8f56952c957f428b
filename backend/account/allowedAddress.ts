import { settingsFor } from '@/shell/settings'
import type { TenantProperties } from '@/tenant/TenantProperties'

/** People at this domain may register everywhere, as the app's own form says. */
const exemptDomain = () => settingsFor(process.env.PROFILE || 'tellimora', 'browser').settings.whitelistExemptMailDomain

/** Whether the organisation lets somebody with this address register. */
export function isAllowedAddress({ emailWhitelistRegex: allowed }: TenantProperties, address: string) {
  const exempt = exemptDomain()
  if (!allowed || (exempt && address.toLowerCase().endsWith(`@${exempt.toLowerCase()}`))) return true
  return new RegExp(allowed, 'i').test(address)
}
