/**
 * Checks and formats phone numbers. The synchronous operations are for templates and computed values: until the numbering
 * plans are there nothing counts as a number, then the values correct themselves. Code that judges a number only once,
 * as when a form is sent, awaits `ready()` or `settled()` first.
 */
import type { CountryCode, PhoneNumber } from 'libphonenumber-js/max'
import { shallowRef } from 'vue'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { useTenant } from '@/tenant/tenantRecord'
import { dialled } from '../open-url/dialled'
import { plainSigns } from './plainSigns'

type Library = typeof import('libphonenumber-js/max')

/** The numbering plans of all countries are large: they load when the first number is looked at. */
const plans = shallowRef<{ library: Library; region?: CountryCode; place?: CountryCode }>()
let loading: Promise<void> | undefined

async function load() {
  const library = await import('libphonenumber-js/max')
  const region = regionOf(navigator.language)
  const place = clocks[Intl.DateTimeFormat().resolvedOptions().timeZone.replace('Europe/', '')]
  plans.value = { library, region: region && library.isSupportedCountry(region) ? region : undefined, place }
}

/** The country whose numbers are typed without a prefix. */
function regionOf(languageTag: string) {
  try {
    const { language, region } = new Intl.Locale(languageTag)
    return region ?? (language === 'de' ? 'DE' : undefined)
  } catch {
    return 'DE'
  }
}

/** What a device's clock tells of where it is, whatever language it speaks. */
const clocks: Record<string, CountryCode> = { Berlin: 'DE', Vienna: 'AT', Zurich: 'CH', Rome: 'IT', Luxembourg: 'LU' }

/** Settles when numbers can be judged. Starts the loading; after a failure the next call tries again. */
export function ready() {
  loading ??= load().catch((error) => {
    loading = undefined
    throw error
  })
  return loading
}

/** As `ready` for forms in which there may be no number: waits only if one was looked at. Never fails. */
export const settled = async () => loading?.catch(() => undefined)

/** One field can take an e-mail address or a phone number: this tells what may be a number. */
const isCandidate = (text: string | undefined): text is string =>
  text !== undefined && text.length >= 5 && !/^[a-z]/i.test(text) && !text.includes('@')

/** Most countries dial 00 before a country's code: people from there type it wherever they are. */
const withPlus = (text: string) => dialled(plainSigns(text)).replace(/^\s*00/, '+')

const isMobile = (number: PhoneNumber) => ['MOBILE', 'FIXED_LINE_OR_MOBILE'].includes(number.getType() ?? '')

/**
 * Without a prefix a mobile number is one of the country that the device's language names, or of the organisation's, which its
 * own phone number tells, or of the one that the clock tells: many phones in Germany speak English. A landline is of the
 * clock's country, if it tells one: browsers in Zurich say "de-DE". A number that is valid nowhere stays as typed.
 */
function parse(text: string): PhoneNumber | undefined {
  if (!plans.value) {
    ready().catch((error) => zvRemoteLogger.error('ZvPhoneNumberService: Error loading the numbering plans', error))
    return undefined
  }
  const { library, region, place } = plans.value
  const read = (typed = '', country?: CountryCode) => library.parsePhoneNumberFromString(withPlus(typed), country)
  const likely = [region, read(useTenant().value.supportPhone)?.country, place]
  const validIn = (among: typeof likely) => among.map((each) => read(text, each)).filter((number) => number?.isValid())
  // "0175 3456789" is a mobile number in Germany, and a landline in Britain.
  return validIn(likely).find((number) => isMobile(number!)) ?? validIn(place ? [place] : likely)[0] ?? read(text)
}

/** For display: "+49 1512 3456789"; the text itself when it is no number, nothing for an e-mail address or a name. */
export function getFormattedPhoneNumber(text: string | undefined) {
  return isCandidate(text) ? (parse(text)?.formatInternational() ?? text) : undefined
}

/** For the server: "+4915123456789". Waits for the numbering plans, so that no raw text is stored. */
export async function getFormattedPhoneNumberE164(text: string | undefined) {
  if (!isCandidate(text)) return undefined
  await ready()
  return parse(text)?.number ?? text
}

export const isValidMobileOrFixedLinePhoneNumber = (text: string | undefined) =>
  isCandidate(text) && (parse(text)?.isValid() ?? false)

export function isValidMobilePhoneNumber(text: string | undefined) {
  if (!isCandidate(text)) return false
  const number = parse(text)
  return Boolean(number?.isValid() && isMobile(number))
}
