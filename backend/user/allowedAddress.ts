import { settingsFor } from '@/shell/settings'
import type { User } from '@/user/data/User'
import { fitsPattern } from '../frame/ownPattern'
import { isHere, mayUse } from '../frame/rights'
import type { Tenant } from '../frame/tenant'

/** People at this domain may come in everywhere, as the app's own form says. */
const exemptDomain = () => settingsFor(process.env.PROFILE || 'tellimora', 'browser').settings.whitelistExemptMailDomain

/** One address and nothing else: behind a blank or line break a second one could be the one that the list has. */
const isMailAddress = (text: string) => /^[^\s@]+@[^\s@]+$/.test(text)

/** Whether the list doesn't count for the people whom this user brings in. */
export const takesAnyAddressFrom = (user?: User) => Boolean(user && isHere(user) && mayUse(['SUPERIOR'], user))

/**
 * Whether people may come in with a mail address: one that the organisation's list has, or any when an administrator or
 * superior enters it by hand, or has invited them.
 */
export function isAllowedAddress({ properties }: Tenant, address: string, vouchedBy?: User) {
  const exempt = exemptDomain()
  if (!address) return true
  if (!isMailAddress(address)) return false
  if (!properties.emailWhitelistRegex || takesAnyAddressFrom(vouchedBy)) return true
  if (exempt && address.toLowerCase().endsWith(`@${exempt.toLowerCase()}`)) return true
  return fitsPattern(address, properties.emailWhitelistRegex)
}
