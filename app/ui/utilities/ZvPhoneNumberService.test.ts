/*
 * Checks how a typed phone number is read, depending on the device's language, its clock's time
 * zone and the organisation's support phone. The service keeps its plans and the countries it
 * derived in module state, so most tests get an instance of their own from `serviceIn`, which sets
 * language and clock before it lets the plans load. The test of the loading itself uses the
 * statically imported instance, which nothing else here makes load.
 */
import { beforeAll, describe, expect, test, vi } from 'vitest'
import { computed } from 'vue'
import * as numbers from './ZvPhoneNumberService'

/** A service that starts on a device or browser with this language, far from all offices. */
async function serviceIn(languageTag: string, timeZone = 'UTC') {
  // Language and time zone are read once per instance. Without the reset a later call would get
  // the instance, and so the countries, of an earlier one.
  vi.resetModules()
  // Has to be read before the next line, which makes this very call return the changed options.
  const options = Intl.DateTimeFormat().resolvedOptions()
  vi.spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions').mockReturnValue({ ...options, timeZone })
  vi.spyOn(navigator, 'language', 'get').mockReturnValue(languageTag)
  const service = await import('./ZvPhoneNumberService')
  // Here the service reads both mocks, so they must stand by now. Afterwards its synchronous
  // methods can judge numbers too.
  await service.ready()
  return service
}

test('what is on screen corrects itself when the numbering plans have loaded', async () => {
  // The first reading finds no plans and starts the loading. It has touched the ref that holds
  // them, so the computed value is worked out again once they are set.
  const shown = computed(() => [
    numbers.getFormattedPhoneNumber('+4915123456789'),
    numbers.isValidMobilePhoneNumber('+4915123456789'),
  ])
  // Without plans the formatter falls back to the typed text, and the check answers false.
  expect(shown.value).toEqual(['+4915123456789', false])
  await numbers.ready()
  expect(shown.value).toEqual(['+49 1512 3456789', true])
})

// "de" names no region and is taken as Germany. "zh-Hans-CN" has its region behind the script.
// "419" is a region but no supported country, and "sv" names none; the clock in UTC adds no
// country either, so the last two rows stay as typed.
test.each([
  ['de-AT', '+436641234567'],
  ['de', '+496641234567'],
  ['zh-Hans-CN', '+8613812345678'],
  ['es-419', '0664 1234567'],
  ['sv', '0664 1234567'],
])('a browser in %s reads a number without prefix as %s', async (languageTag, expected) => {
  const service = await serviceIn(languageTag)
  const typed = languageTag.endsWith('CN') ? '138 1234 5678' : '0664 1234567'
  expect(await service.getFormattedPhoneNumberE164(typed)).toBe(expected)
})

test('a leading 00 stands for the plus, also where people dial another prefix', async () => {
  const service = await serviceIn('en-US')
  expect(await service.getFormattedPhoneNumberE164('0049 171 3920001')).toBe('+491713920001')
})

// A mobile number in one of the likely countries wins over a landline in an earlier one: "0175
// 3456789" is valid in Britain, but mobile only in Germany. "(202) 555-0143" counts as mobile
// because American numbers don't tell the two apart. "0171 392" is valid in neither country and
// comes back untouched.
test.each([
  ['en-US', '01713920001', '+49 171 3920001'],
  ['en-GB', '0175 3456789', '+49 175 3456789'], // with this prefix a landline in Slough
  ['en-US', '(202) 555-0143', '+1 202 555 0143'],
  ['de-AT', '0664 1234567', '+43 664 1234567'],
  ['en-US', '0171 392', '0171 392'], // not "+1 0171392"
])('in an organisation in Germany a phone in %s reads %s as %s', async (languageTag, typed, formatted) => {
  const service = await serviceIn(languageTag)
  // Imported after the reset, so that it is the same record that the fresh service reads. A static
  // import at the top would belong to another instance.
  const { tenant } = await import('@/tenant/tenantRecord')
  tenant.value = { supportPhone: '+49 40 5550100' }
  expect(service.getFormattedPhoneNumber(typed)).toBe(formatted)
  // Works because each valid row is typed differently from its formatted result; a row typed in
  // the final format would wrongly expect false.
  expect(service.isValidMobilePhoneNumber(typed)).toBe(formatted !== typed)
})

// When no likely country has a mobile number, only the clock's country is asked for a landline. So
// "052 366 37 13" becomes Swiss although the language says Germany, and the shorter "052 366 37"
// stays as typed. Germany still counts for mobile numbers, as "0171 3920001" shows, and a typed
// "+49" overrules the clock. Italian landlines keep their leading zero behind +39.
test.each([
  ['de-DE', 'Europe/Zurich', '052 366 37 13', '+41523663713'], // in Germany a landline, too
  ['de-DE', 'Europe/Zurich', '052 366 37', '052 366 37'],
  ['de-DE', 'Europe/Zurich', '+49 5236 63713', '+49523663713'],
  ['de-DE', 'Europe/Zurich', '0171 3920001', '+491713920001'],
  ['de', 'Europe/Vienna', '0512 533010', '+43512533010'],
  ['de-DE', 'Europe/Rome', '0471 700003', '+390471700003'], // in Germany a landline in Bremerhaven
  ['de-DE', 'Europe/Rome', '339 5551235', '+393395551235'],
  ['de-DE', 'Europe/Luxembourg', '27 12 34 56', '+35227123456'],
  ['en-US', 'Europe/Berlin', '040 5550100', '+49405550100'],
])('a browser in %s with the clock of %s reads %s as %s', async (languageTag, timeZone, typed, expected) => {
  const service = await serviceIn(languageTag, timeZone)
  expect(await service.getFormattedPhoneNumberE164(typed)).toBe(expected)
})

test('a Polish phone in Germany reads the own number as it is dialled there, also before the organisation has one', async () => {
  const service = await serviceIn('pl-PL', 'Europe/Berlin')
  expect(await service.getFormattedPhoneNumberE164('0171 3920001')).toBe('+491713920001')
})

describe('with numbers of Germany', () => {
  let service: typeof numbers
  beforeAll(async () => void (service = await serviceIn('de-DE')))

  // Two kinds of failure differ in the second column. What may be a number but isn't valid, like
  // the twenty digits, comes back as typed. What can't be one gives undefined: fewer than five
  // characters, a letter from a to z in front, or an "@" anywhere.
  test.each([
    ['01512 3456789', '+49 1512 3456789', true, true],
    ['+49 30 901820', '+49 30 901820', false, true],
    ['＋４９ １５１２ ３４５６７８９', '+49 1512 3456789', true, true],
    ['+1 202 555 0143', '+1 202 555 0143', true, true],
    ['0048 (0)503 111 222', '+48 503 111 222', true, true],
    ['12345678901234567890', '12345678901234567890', false, false],
    ['1234', undefined, false, false],
    ['jo@example.com', undefined, false, false],
    ['0151@example.com', undefined, false, false],
    ['n01512345678', undefined, false, false],
    [undefined, undefined, false, false],
  ])('%s', (typed, formatted, isMobile, isValid) => {
    expect(service.getFormattedPhoneNumber(typed)).toBe(formatted)
    expect(service.isValidMobilePhoneNumber(typed)).toBe(isMobile)
    expect(service.isValidMobileOrFixedLinePhoneNumber(typed)).toBe(isValid)
  })
})
