import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { dialled } from './dialled'

/** Addresses of other kinds could run as a script in the app's own name. */
const OPENABLE = new Set(['http:', 'https:', 'mailto:', 'tel:', 'sms:', 'geo:'])
const STORES = new Set(['itms-apps:', 'itms-appss:', 'itms-services:', 'market:'])

export function isOpenable(url: string) {
  if (!URL.canParse(url)) return false
  const { protocol } = new URL(url)
  if (OPENABLE.has(protocol)) return true
  // A store's own kind of address can install apps: only the organisation's own ones count.
  const { iosStoreURL, androidStoreURL } = TenantConfigurationService.getTenantProperties()
  return STORES.has(protocol) && [iosStoreURL, androidStoreURL].includes(url)
}

/** Half an emoji, which texts end with that were cut somewhere, can't be encoded. */
const wellFormed = (text: string) => text.replace(/\p{Surrogate}/gu, '\uFFFD')
const encodeText = (text: string) => encodeURIComponent(wellFormed(text))

/** Encodes what an address may not hold as it is, and leaves alone what is encoded already. */
export const normaliseUrl = (url: string) =>
  wellFormed(url)
    .split(/(%[\da-f]{2}|[[\]])/i)
    .map((part, index) => (index % 2 ? part : encodeURI(part)))
    .join('')

/** The link that hands a mail to the mail app. Everything is plain text with real line breaks. */
export function mailtoLink(recipient = '', subject = '', body = '') {
  const values = Object.entries({ subject, body })
    .filter(([, value]) => value)
    .map(([name, value]) => `${name}=${encodeText(value.replace(/\r\n?|\n/g, '\r\n'))}`)
  const address = encodeURI(wellFormed(recipient)).replace(/[?&#]/g, encodeURIComponent)
  return `mailto:${address}${values.length ? '?' : ''}${values.join('&')}`
}

export const phoneLink = (number: string) => `tel:${encodeURI(wellFormed(dialled(number))).replaceAll('#', '%23')}`

export const generateGoogleMapsUrl = (query: string) =>
  `https://www.google.com/maps/search/?api=1&query=${encodeText(query)}`

export const generateGoogleMapsUrlWithLatLng = (lat: number | string, lng: number | string) =>
  `http://www.google.com/maps/place/${lat},${lng}`
