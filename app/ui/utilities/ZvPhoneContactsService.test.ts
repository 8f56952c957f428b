/*
 * Checks how the organisation's support contact is saved to the phone, and which message the user
 * gets. The device's address book and the popups are spies, so nothing real is opened or stored.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { contacts } from '@/device/contacts'
import { BASE_CONFIG, Config } from '@/shell/config'
import { NotificationFactory } from '../modal/NotificationFactory'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ZvPhoneContactsService } from './ZvPhoneContactsService'

const success = vi.spyOn(NotificationFactory, 'success').mockReturnValue()
const error = vi.spyOn(NotificationFactory, 'error').mockResolvedValue()
const unexpectedError = vi.spyOn(NotificationFactory, 'unexpectedError').mockReturnValue(undefined)
/**
 * Has no answer of its own yet: a test that expects saving sets whether it succeeds.
 */
const save = vi.spyOn(contacts, 'save')

beforeEach(() => {
  // Clears the counted calls but keeps the answers set above, which are given only once for the
  // whole file.
  vi.clearAllMocks()
  // Saving happens outside browsers only, so the tests play the app; the flag is put back after
  // each one.
  Config.IsBuildTargetBrowser = false
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue({
    title: 'School',
    supportPhone: '+49 30 1',
  })
})
afterEach(() => void (Config.IsBuildTargetBrowser = true))

test('the support contact carries what the organisation has', async () => {
  save.mockResolvedValue()
  await ZvPhoneContactsService.saveContact()
  // The mocked organisation has no support mail, so that field stays undefined.
  expect(save).toHaveBeenCalledWith({
    familyName: 'School',
    note: expect.stringMatching(/^\[School - .+ \d{4} .+\]$/),
    workEmail: undefined,
    workPhone: '+49 30 1',
    webAddress: `https://${BASE_CONFIG.settings.webappHostname}`,
  })
  expect(success).toHaveBeenCalledTimes(1)
})

// The last column counts the popups: plain errors first, unexpected ones second. A refused
// permission gets the plain one.
test.each([
  ['no permission', { code: 'PERMISSION_DENIED' }, [1, 0]],
  ['anything else', new Error('full'), [0, 1]],
])('a failure is never told as success: %s', async (_name, reason, popups) => {
  save.mockRejectedValue(reason)
  await ZvPhoneContactsService.saveContact()
  expect([error.mock.calls.length, unexpectedError.mock.calls.length]).toEqual(popups)
  expect(success).not.toHaveBeenCalled()
})

test('a browser has no address book', async () => {
  // Overrides what `beforeEach` has just set.
  Config.IsBuildTargetBrowser = true
  await ZvPhoneContactsService.saveContact()
  expect(save).not.toHaveBeenCalled()
})
