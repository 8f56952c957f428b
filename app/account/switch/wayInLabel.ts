import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { TenantProperties } from '@/tenant/TenantProperties'

/** The button for the own or the company's account, in the organisation's words if it has any. */
export function wayInLabel(
  { outboundAuthenticationLanguages: labels }: TenantProperties,
  label: 'defaultLoginLabel' | 'outboundLoginLabel',
) {
  const { getLanguage, getFallbackLanguage } = ZvLanguageService
  return (
    labels?.[getLanguage()]?.[label] ||
    labels?.[getFallbackLanguage()]?.[label] ||
    t(`active-directory.default.${label}`)
  )
}
