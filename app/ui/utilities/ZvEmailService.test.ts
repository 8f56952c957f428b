/*
 * Checks the two judgements on mail addresses: whether the organisation's whitelist lets one in,
 * and whether a text has the form of an address at all. The organisation's settings are mocked, so
 * one test can switch between patterns.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { BASE_CONFIG } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ZvEmailService } from './ZvEmailService'

afterEach(() => {
  vi.restoreAllMocks()
  // Restoring mocks doesn't undo this setting, which lives in a shared object.
  delete BASE_CONFIG.settings.whitelistExemptMailDomain
})

test('the whitelist is that of the organisation in use', () => {
  const tenant = vi.spyOn(TenantConfigurationService, 'getTenantProperties')
  const log = vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  // Sets the organisation's pattern anew before asking, as if the user had changed organisation.
  const allows = (address: string, emailWhitelistRegex?: string) => {
    tenant.mockReturnValue({ emailWhitelistRegex })
    return ZvEmailService.isEmailAddressInWhitelist(address)
  }
  expect(allows('jo@other.example')).toBe(true)
  expect(allows('jo@other.example', '@school.example$')).toBe(false)
  expect(allows('Jo@School.example', '@school.example$')).toBe(true)
  // The address allowed a line above is refused now: the compiled pattern must not outlive its
  // text.
  expect(allows('jo@school.example', '@club.example$')).toBe(false)
  expect(allows('jo@school.example', '')).toBe(true)

  BASE_CONFIG.settings.whitelistExemptMailDomain = 'staff.example'
  expect(allows('jo@staff.example', '@club.example$')).toBe(true)
  // The exempt domain is compared together with its @, so a longer domain with the same ending
  // gains nothing.
  expect(allows('jo@notstaff.example', '@club.example$')).toBe(false)

  // A lone bracket can't be compiled: that is logged once, and the address is let in.
  expect(allows('jo@school.example', '(')).toBe(true)
  expect(log).toHaveBeenCalledTimes(1)
})

test('a text without end, pasted in place of an address, is judged in a moment', () => {
  const start = performance.now()
  expect(ZvEmailService.isValidEmailAddress(`jo@${'.'.repeat(100_000)}@`)).toBe(false)
  expect(performance.now() - start).toBeLessThan(1500) // with the square of the length it takes many seconds
  // Somewhere after the @ a dot needs a character on both sides, and that character may itself be
  // a dot.
  for (const address of ['jo@a.b', 'jo@.a.b', 'jo@a..b']) expect(ZvEmailService.isValidEmailAddress(address)).toBe(true)
  for (const address of ['jo@ab', 'jo@.ab', 'jo@ab.', 'jo@a.b@c'])
    expect(ZvEmailService.isValidEmailAddress(address)).toBe(false)
})

test.each(['jo@a.de;', 'jo@a.de,', 'jo@a.de.', '<jo@a.de>', 'mailto:jo@a.de', 'jo@a.de;mo@a.de'])(
  '%s, as it is copied from elsewhere, is no address that mail reaches',
  (text) => {
    expect(ZvEmailService.isValidEmailAddress(text)).toBe(false)
    expect(ZvEmailService.isValidEmailAddress("j.o'neil+büro_1@a-b.co.uk")).toBe(true)
  },
)
