import { settingsFor } from '@/shell/settings'
import type { User } from '@/user/data/User'
import { fitsPattern } from '../frame/ownPattern'
import { mayUse } from '../frame/rights'
import type { Tenant } from '../frame/tenant'

/** People at this domain may come in everywhere, as the app's own form says. */
const exemptDomain = () => settingsFor(process.env.PROFILE || 'tellimora', 'browser').settings.whitelistExemptMailDomain

/** One address and nothing else: behind a blank or line break a second one could be the one that the list has. */
const isMailAddress = (text: string) => /^[^\s@]+@[^\s@]+$/.test(text)

/**
 * Whether people may come in with a mail address: one that the organisation's list has, or any that an administrator or
 * superior enters by hand.
 */
export function isAllowedAddress({ properties }: Tenant, address: string, enteredBy?: User) {
  const exempt = exemptDomain()
  if (!address) return true
  if (!isMailAddress(address)) return false
  if (!properties.emailWhitelistRegex || (enteredBy && mayUse(['SUPERIOR'], enteredBy))) return true
  if (exempt && address.toLowerCase().endsWith(`@${exempt.toLowerCase()}`)) return true
  return fitsPattern(address, properties.emailWhitelistRegex)
}
