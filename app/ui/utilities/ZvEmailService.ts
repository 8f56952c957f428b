import { BASE_CONFIG, REGEXP_EMAIL } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'

let whitelist: { text: string; pattern?: RegExp } = { text: '' }

/** The pattern of the organisation in use; it is compiled again only when it has changed. */
function whitelistPattern() {
  const text = TenantConfigurationService.getTenantProperties().emailWhitelistRegex ?? ''
  if (text !== whitelist.text) whitelist = { text, pattern: compile(text) }
  return whitelist.pattern
}

function compile(text: string) {
  if (!text) return undefined
  try {
    return new RegExp(text, 'i')
  } catch (error) {
    // The server judges addresses too; a slip in the pattern must not shut everybody out here.
    zvRemoteLogger.error(`ZvEmailService: The e-mail whitelist '${text}' is not a pattern`, error)
    return undefined
  }
}

const isValidEmailAddress = (text: string) => REGEXP_EMAIL.test(text)

function isEmailAddressInWhitelist(address: string) {
  const pattern = whitelistPattern()
  if (!pattern) return true
  const exempt = BASE_CONFIG.settings.whitelistExemptMailDomain
  return Boolean(exempt && address.toLowerCase().endsWith(`@${exempt.toLowerCase()}`)) || pattern.test(address)
}

export const ZvEmailService = { isValidEmailAddress, isEmailAddressInWhitelist }
