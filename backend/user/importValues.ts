import { getCountries, isValidPhoneNumber, parsePhoneNumberFromString, type CountryCode } from 'libphonenumber-js'
import { parsePhoneNumberFromString as parseExactly } from 'libphonenumber-js/max'
import { parsePhoneNumberFromString as parseMobile } from 'libphonenumber-js/mobile'
import { knownZone } from '@/ui/date-choice/zoneClock'
import { dialled } from '@/ui/open-url/dialled'
import { withProtocol } from '@/ui/open-url/withProtocol'
import type { User } from '@/user/data/User'
import { withoutZeros } from '@/user/data/UserImport'
import type { Tenant } from '../frame/tenant'
import { nameFrom } from '../frame/call'
import { usualZone } from '../frame/wallClock'
import { isAllowedAddress } from './allowedAddress'
import { fieldsOf } from './profile'
import { placeFrom } from './userSearch'
import { plainPhone, slotOf } from './users'
import type { Reason, Sent } from './whoIs'

/** Older and newer platforms tell a region's time zones in different ways. */
type Region = Intl.Locale & { timeZones?: string[]; getTimeZones?: () => string[] }

let countries: Map<string, CountryCode | undefined> | undefined

/** The country whose clocks show a time zone. To list them takes a while. */
function countryOf(zone: string) {
  countries ??= new Map(
    getCountries().flatMap((country) => {
      const region: Region = new Intl.Locale(`und-${country}`)
      return (region.getTimeZones?.() ?? region.timeZones ?? []).map((each) => [each, country] as const)
    }),
  )
  if (!countries.has(zone)) countries.set(zone, countries.get(knownZone(zone) ?? '')) // browsers have several names for one
  return countries.get(zone)
}

/** The country whose numbers stand without its code: that of the organisation's own number, or else of most people's clocks. */
const homeOf = (tenant: Tenant) =>
  parsePhoneNumberFromString(tenant.properties.supportPhone ?? '')?.country ?? countryOf(usualZone(tenant)) ?? 'DE'

/** A number with a plus where it has its country's code. */
const withPlus = (text: string) => plainPhone(dialled(text)).replace(/^00/, '+')

/**
 * The number with which somebody signs in and gets codes: the app sends "+49171…" for "0171 …". Without a plus it is a mobile number
 * of the organisation's country or of Germany, or else has lost the plus: the "0532 …" of a colleague in Turkey would be a
 * stranger's in Germany.
 */
export function signInPhone(tenant: Tenant, text: string) {
  const plain = withPlus(text.replace(/[.,]0$/, '')) // programs that take it for an amount write "1713920093.0"
  if (plain.startsWith('+')) return parsePhoneNumberFromString(plain)?.number ?? text
  const readings = [parseMobile(plain, homeOf(tenant)), parseMobile(plain, 'DE'), parseMobile(`+${plain}`)]
  return readings.find((phone) => phone?.isValid())?.number ?? text
}

/** Whether a number takes no codes, and is often that of a whole office or family. */
export const isLandline = (tenant: Tenant, text = '') => parseExactly(text, homeOf(tenant))?.getType() === 'FIXED_LINE'

/** The phone number in a text, to which spreadsheets have left neither plus nor 0. One with a remark or extension stays as it is. */
function phoneIn(text: string, home: CountryCode) {
  const plain = /^[+\d\s()/.-]+$/.test(text) ? withPlus(text) : ''
  const hasLostPlus = !/^(\+|0|1[567])/.test(plain) && isValidPhoneNumber(`+${plain}`)
  const written = [hasLostPlus ? `+${plain}` : plain, plain.replace(/^(?=[1-9])/, '0')] // as Italian landlines need it
  return written.map((each) => parsePhoneNumberFromString(each, home)).find((phone) => phone?.isValid())?.number ?? text
}

/**
 * Numbers and web addresses as the profile's form stores them: the search finds no others, and a tap opens no others. What
 * the user has already stays as it is.
 */
export function asInProfiles(tenant: Tenant, user: User, sent: Sent) {
  const values = { ...sent }
  for (const { customFieldId, type, refId } of fieldsOf(tenant)) {
    const slot = slotOf(customFieldId)
    const value = sent[slot]
    if (!value || value === user[slot]) continue
    // Spreadsheets drop zeros.
    if (refId && user[slot]?.endsWith(value) && withoutZeros(user[slot]) === withoutZeros(value))
      values[slot] = user[slot]
    if (type === 'tel') values[slot] = phoneIn(value, homeOf(tenant))
    if (type === 'url') values[slot] = withProtocol(value)
    // An export has only the text of a place.
    if (type === 'longitude-latitude' && nameFrom(placeFrom(user[slot])?.displayName) === value)
      values[slot] = user[slot]!
  }
  return values
}

/** The sign-in takes no longer address. */
const LONGEST = 64

/** Only a whole number signs in. A spreadsheet that is saved as text makes "4,91716E+11" of one. */
export const phoneMistakeIn = ({ mobilePhoneNumber: about }: Sent): Reason | undefined =>
  about && !/^\+\d{5,15}$/.test(plainPhone(about)) ? { value: 'no_phone_number', about } : undefined

/**
 * Finds an address that may not come in, or a value that would be nobody's: written, it would bring the next row with the
 * same to the wrong person.
 */
export function mistakeIn(tenant: Tenant, sent: Sent, user?: User): Reason | undefined {
  const { username, language } = sent
  if (username && !/^[^\s@]+@[^\s@][^\s@.]*\.[^\s@]+$/.test(username)) return { value: 'no_email', about: username }
  const isNew = username?.toLowerCase() !== user?.username?.toLowerCase()
  if (username && isNew && username.length > LONGEST) return { value: 'address_too_long', about: username }
  if (username && isNew && !isAllowedAddress(tenant, username)) return { value: 'address_not_allowed', about: username }
  if (language && !/^[a-z]{2}$/i.test(language)) return { value: 'unknown_language', about: language }
  return phoneMistakeIn(sent)
}
