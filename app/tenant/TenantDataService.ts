/*
 * Reads and writes an organisation's configuration, legal texts and profile fields over HTTP. Each
 * call builds its address with `url`, and `get` and `put` pass on only the body of the answer. The
 * field and legal text changes also carry the app and tenant key, read from the settings at the
 * moment of the call. Nothing is cached or logged here: a failed request rejects, and the caller
 * decides what follows.
 */
import { BASE_CONFIG, BaseUrl } from '@/shell/config'
import { http } from '@/shell/http/http'
import { sendOnce } from '@/shell/http/sendNew'
import type { Iso } from '@/shell/records'
import type { TenantProperties, UserProfileCustomField } from './TenantProperties'

/** A legal text as HTML, by language code. */
export type LegalTextByLanguage = Record<string, { value: string; lastModified: Iso }>

export interface PrivacyTexts {
  defaultPrivacy: LegalTextByLanguage
  /** What the organisation has added to the default text. */
  extraPrivacy: LegalTextByLanguage
}

/** The sign-in through the organisation's own directory. The secret is only sent, never given back. */
export interface CompanySignInSettings {
  appKey: string
  tenantKey: string
  cloud: 'global' | 'german'
  tenantId: string
  clientId: string
  clientSecret?: string
  mappingAdmin: string
  mappingSuperior: string
  languages: Record<string, { defaultLoginLabel: string; outboundLoginLabel: string }>
}

type HtmlByLanguage = Record<string, string>
type DateByLanguage = Record<string, Iso>
type Fields = UserProfileCustomField[]

const url = (path: string) => `${BaseUrl.tenant}config/${path}`
/**
 * A function instead of a constant, since the tenant key in the settings changes when another
 * organisation is chosen.
 */
const keys = () => ({ appKey: BASE_CONFIG.settings.serverAppKey, tenantKey: BASE_CONFIG.settings.serverTenantKey })

const get = async <T>(path: string) => (await http.get<T>(url(path))).data
const put = async <T>(path: string, body: unknown) => (await http.put<T>(url(path), body)).data

/**
 * Encoding keeps a value in one piece: a name like `A&B` goes out as `A%26B` and doesn't start a
 * second parameter.
 */
const search = (name: 'tenantKey' | 'tenantName', value: string) =>
  get<TenantProperties>(`app/search?appKey=${encodeURIComponent(keys().appKey)}&${name}=${encodeURIComponent(value)}`)

/**
 * The fields are taken out of the whole tenant record, and a record without the list counts as
 * having none.
 */
const loadFields = async () =>
  (await search('tenantKey', keys().tenantKey ?? '')).tenantConfigProfileFieldResponseList ?? []
/**
 * The keys are spread last, so they win over properties of the same name in the field.
 */
const updateField = (field: UserProfileCustomField) =>
  put<Fields>(`field/${field.customFieldId}`, { ...field, ...keys() })

/**
 * An empty key rejects before any request is sent. A refresh while no record is held ends here, as
 * it passes an empty string.
 */
async function getTenantPropertiesFromServerViaTenantKey(tenantKey: string) {
  if (!tenantKey) throw new Error(`TenantDataService: Tenant key is empty: ${tenantKey}`)
  return search('tenantKey', tenantKey)
}

/** The tenant service's calls. */
export const TenantDataService = {
  getTenantPropertiesFromServerViaTenantName: (tenantName: string) => search('tenantName', tenantName),
  getTenantPropertiesFromServerViaTenantKey,
  saveTenantProperties: (record: TenantProperties) => put<TenantProperties>('app', record),
  saveTenantOauth2Properties: (settings: CompanySignInSettings) => put('outbound/authentication', settings),

  getLegalNotice: async () => (await get<{ notices: LegalTextByLanguage }>('legal/notice/public')).notices,
  getLegalTerm: async () => (await get<{ terms: LegalTextByLanguage }>('legal/term/public')).terms,
  getLegalPrivacy: () => get<PrivacyTexts>('legal/privacy/public'),
  // With each goes what its editor has seen, as the date of each language.
  updateLegalNotice: (notices: HtmlByLanguage, lastModified: DateByLanguage) =>
    put('legal/notice', { notices, lastModified, ...keys() }),
  updateLegalTerm: (terms: HtmlByLanguage, lastModified: DateByLanguage) =>
    put('legal/term', { terms, lastModified, ...keys() }),
  // Sends only what the organisation has added; the default text that `getLegalPrivacy` also
  // returns stays out of it.
  updateLegalPrivacy: (extraPrivacies: HtmlByLanguage, lastModified: DateByLanguage) =>
    put('legal/privacy', { extraPrivacies, lastModified, ...keys() }),

  // Each change of the profile fields is answered with the whole new list.
  createUserProfileCustomField: (field: UserProfileCustomField) =>
    sendOnce(field, loadFields, async (made) =>
      made
        ? updateField({ ...field, customFieldId: made.customFieldId })
        : (await http.post<Fields>(url('field'), { ...field, ...keys() })).data,
    ),
  updateUserProfileCustomField: updateField,
  async deleteUserProfileCustomField({ customFieldId, createdAt }: UserProfileCustomField) {
    // The creation date tells apart two fields that had the same number one after the other. It is
    // encoded because a plus sign, as in an offset of `+01:00`, could be read as a space.
    const query = createdAt ? `?createdAt=${encodeURIComponent(createdAt)}` : ''
    // A first try can have deleted it, whose answer was lost.
    return (await http.delete<Fields | undefined>(url(`field/${customFieldId}${query}`))).data ?? loadFields()
  },
  reorderUserProfileCustomFields: (
    profileFieldOrders: Pick<UserProfileCustomField, 'customFieldId' | 'position' | 'lastModified'>[],
  ) => put<Fields>('field/order', { ...keys(), profileFieldOrders }),
}
