/*
 * Checks which organisation startTenantRecord ends up with when several sources compete: the
 * stored record, the key of the session, a repeated request and a visitor's search. The server
 * calls are mocked, and fake timers let the waits between attempts pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { BASE_CONFIG } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { TenantDataService } from '@/tenant/TenantDataService'
import { later } from '@/testing/later'
import { startTenantRecord } from './tenantRecord'

const record = (tenantKey: string) => ({ tenantKey, primaryColor: '#0a6c74', secondaryColor: '#b4532a' })

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a visitor gets the organisation that was looked for, also when the last one is asked for again meanwhile', async () => {
  vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  vi.spyOn(ZvLocalSettings, 'getLastUsedTenantProperties').mockResolvedValue(record('last'))
  // Runs the refresh immediately instead of after start-up, so the first request falls within
  // startTenantRecord.
  vi.spyOn(ZvUpdateService, 'afterStartup').mockImplementation((_, refresh) => void refresh())
  // A 500 is no "not found", so refresh plans another attempt after SOON, 2000 ms, instead of
  // going to the start page.
  const byKey = vi
    .spyOn(TenantDataService, 'getTenantPropertiesFromServerViaTenantKey')
    .mockRejectedValueOnce({ status: 500 })
    .mockResolvedValue(record('last'))
  const search = later<object>()
  vi.spyOn(TenantDataService, 'getTenantPropertiesFromServerViaTenantName').mockReturnValue(search.promise)

  await startTenantRecord()
  await vi.advanceTimersByTimeAsync(0) // it has failed
  const found = TenantConfigurationService.getTenantPropertiesFromServerViaTenantName('looked for')
  // Passes the 2000 ms while the search is still open. The second attempt succeeds and plans no
  // third, so the count stays at two.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(byKey).toHaveBeenCalledTimes(2)
  // The search answers last, after the repeated request has brought 'last', and has to win all the
  // same.
  search.resolve(record('wanted'))
  await found
  expect(BASE_CONFIG.settings.serverTenantKey).toBe('wanted')
})

test('a session goes on in its own organisation, also when another tab has looked at another one', async () => {
  BASE_CONFIG.features.tenantKeyRequired = true
  vi.spyOn(UserService, 'signedIn').mockReturnValue(true)
  // The session's own key, which startTenantRecord prefers to the last used one. The stored record
  // belongs to 'other', so it isn't shown and the server is asked directly.
  zvStorage.set('writtenIn', 'own')
  vi.spyOn(ZvLocalSettings, 'getLastUsedTenantKey').mockResolvedValue('other')
  vi.spyOn(ZvLocalSettings, 'getLastUsedTenantProperties').mockResolvedValue(record('other'))
  const ask = vi.spyOn(TenantDataService, 'getTenantPropertiesFromServerViaTenantKey')
  // The reset clears the calls of the test before. A promise that never settles keeps refresh at
  // its request, so no retry follows.
  ask.mockReset().mockReturnValue(new Promise(() => {}))
  await startTenantRecord()
  expect([BASE_CONFIG.settings.serverTenantKey, ask.mock.lastCall]).toEqual(['own', ['own']])
})
