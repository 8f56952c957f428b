/*
 * Translates the company sign-in between the organisation's record, where its fields have long
 * names, and the settings that are sent to the server. A form is made from the record, edited, and
 * turned into settings on saving.
 */
import { extend } from 'quasar'
import { BASE_CONFIG } from '@/shell/config'
import type { Dated } from '@/shell/records'
import type { CompanySignInSettings } from '@/tenant/TenantDataService'
import type { TenantProperties } from '@/tenant/TenantProperties'

/**
 * The two keys are missing because settingsOf adds them from the configuration. Languages may be
 * absent, as a record need not have any.
 */
export type SignInForm = Omit<CompanySignInSettings, 'appKey' | 'tenantKey' | 'languages'> &
  Partial<Pick<CompanySignInSettings, 'languages'>> &
  Dated

/** What administrators edit. The stored secret never comes back. */
export const signInFormOf = (record: TenantProperties): SignInForm => ({
  lastModified: record.lastModified,
  cloud: record.outboundAuthenticationCloud ?? 'global',
  tenantId: record.outboundAuthenticationTenantId ?? '',
  clientId: record.outboundAuthenticationClientId ?? '',
  mappingAdmin: record.outboundAuthenticationMappingAdmin ?? '',
  mappingSuperior: record.outboundAuthenticationMappingSuperior ?? '',
  languages: record.outboundAuthenticationLanguages && extend(true, {}, record.outboundAuthenticationLanguages),
})

/** A secret that was typed and taken back again leaves the stored one alone. */
export function settingsOf({ clientSecret, ...form }: SignInForm): CompanySignInSettings {
  const { serverAppKey: appKey, serverTenantKey: tenantKey } = BASE_CONFIG.settings
  // With an empty secret the key is left out altogether, so '' is never sent as a new secret.
  return { appKey, tenantKey, ...form, ...(clientSecret ? { clientSecret } : {}) } as CompanySignInSettings
}
