/*
 * Tests how an organisation's record is applied, loaded and refreshed, and above all which answer
 * counts when several requests overlap. The data service is replaced by promises that each test
 * settles by hand, in whatever order it needs. The shared tenant record and the key in
 * `BASE_CONFIG` show the outcome, so both are reset before each test. The first group applies
 * records directly, the second goes through requests.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { BASE_CONFIG } from '@/shell/config'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { TenantConfigurationService as service } from './TenantConfigurationService'
import { TenantDataService } from './TenantDataService'
import type { TenantProperties } from './TenantProperties'
import { tenant } from './tenantRecord'
import { later } from '@/testing/later'

/**
 * `more` comes last so that a test can replace a default. The two colours are needed: a record
 * without them is refused.
 */
const record = (tenantKey: string, more: TenantProperties = {}): TenantProperties => ({
  tenantKey,
  tenantName: `name of ${tenantKey}`,
  primaryColor: '#0a6c74',
  secondaryColor: '#b4532a',
  ...more,
})
/**
 * A function, because the key changes in the course of a test.
 */
const keyInUse = () => BASE_CONFIG.settings.serverTenantKey

/** The server's answers, given by hand. */
let answers: ReturnType<typeof later<TenantProperties>>[]
/**
 * Stands in for the three requests alike, so `answers[0]` belongs to the first request of a test,
 * whichever kind it was.
 */
function ask() {
  const answer = later<TenantProperties>()
  answers.push(answer)
  return answer.promise
}

beforeEach(() => {
  // Must come first, as it would undo the spies set below.
  vi.restoreAllMocks()
  answers = []
  tenant.value = {}
  BASE_CONFIG.settings.serverTenantKey = 'build'
  vi.spyOn(TenantDataService, 'getTenantPropertiesFromServerViaTenantName').mockImplementation(ask)
  vi.spyOn(TenantDataService, 'getTenantPropertiesFromServerViaTenantKey').mockImplementation(ask)
  vi.spyOn(TenantDataService, 'saveTenantProperties').mockImplementation(ask)
  // Keeps the periodic refresh from starting; tests call `refreshTenantProperties` themselves.
  vi.spyOn(ZvUpdateService, 'onInterval').mockReturnValue(undefined)
  vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  // Only watched, not replaced: the record is really stored.
  vi.spyOn(ZvLocalSettings, 'setLastUsedTenantProperties')
  vi.spyOn(ZvLanguageService, 'activateFormallyLanguage').mockResolvedValue()
  vi.spyOn(ZvLanguageService, 'setLanguage').mockResolvedValue(true)
})

describe('applying a record', () => {
  it('takes key, name and address into use, and tells only of changes', () => {
    const heard = vi.fn<(record: TenantProperties) => void>()
    service.getAndNotifyTenantProperties('changes', heard)
    service.overwriteTenantProperties(record('a', { addressUserFormally: true }))
    // The same content in a new object: the form of address is applied again, but listeners and
    // storage hear nothing.
    service.overwriteTenantProperties(record('a', { addressUserFormally: true }))
    expect(keyInUse()).toBe('a')
    expect(BASE_CONFIG.settings.serverTenantName).toBe('name of a')
    expect(ZvLanguageService.activateFormallyLanguage).toHaveBeenCalledTimes(2)
    expect(heard).toHaveBeenCalledTimes(1)
    expect(ZvLocalSettings.setLastUsedTenantProperties).toHaveBeenCalledTimes(1)

    service.overwriteTenantProperties(record('b'))
    expect(heard).toHaveBeenLastCalledWith(service.getTenantProperties())
    expect(ZvLanguageService.setLanguage).toHaveBeenCalledTimes(1) // ends the formal address
  })

  it('keeps the key in use when a record has none', () => {
    // The colours are there, so the record is accepted although its key is missing.
    service.overwriteTenantProperties({ ...record('a'), tenantKey: undefined })
    expect(keyInUse()).toBe('build')
  })

  it.each([null, 'garbage', {}, { tenantKey: 'x' }, { ...record('x'), primaryColor: 7 }])(
    'survives a damaged stored record: %j',
    (damaged) => {
      // `never` lets values through that the type forbids but a storage could hold.
      service.overwriteTenantProperties(damaged as never)
      expect(service.getTenantProperties()).toEqual({})
      expect(ZvLocalSettings.setLastUsedTenantProperties).not.toHaveBeenCalled()
      // A damaged record is logged once and dropped without an exception, so the caller can go on.
      expect(zvRemoteLogger.error).toHaveBeenCalledTimes(1)
    },
  )

  it('goes on when a listener fails', () => {
    const second = vi.fn<() => void>()
    service.getAndNotifyTenantProperties('failing', () => {
      throw new Error('no')
    })
    service.getAndNotifyTenantProperties('second', second)
    // Neither the second listener nor the storing may depend on the first listener's success.
    service.overwriteTenantProperties(record('a'))
    expect(second).toHaveBeenCalled()
    expect(ZvLocalSettings.setLastUsedTenantProperties).toHaveBeenCalled()
  })
})

describe('loading', () => {
  it('sends the request with the new key when asked to', async () => {
    const loading = service.getTenantPropertiesFromServerViaTenantKey('b', true)
    // Checked before the answer arrives: with `true`, the key changes as soon as the call is made.
    expect(keyInUse()).toBe('b')
    answers[0]!.resolve(record('b'))
    // `toBe` asks for the very object that the service holds, not for an equal copy.
    expect(await loading).toBe(service.getTenantProperties())
    expect(ZvUpdateService.onInterval).toHaveBeenCalledWith(
      'tenant-configuration-service',
      expect.any(Function),
      900_000,
    )
  })

  it.each([
    [404, 0],
    [521, 0],
    [500, 1],
  ])('status %i writes %i log lines', async (status, lines) => {
    const loading = service.getTenantPropertiesFromServerViaTenantKey('b')
    // The caller gets the server's error unchanged in each case; only the logging depends on the
    // status.
    answers[0]!.reject({ status })
    await expect(loading).rejects.toEqual({ status })
    expect(zvRemoteLogger.error).toHaveBeenCalledTimes(lines)
    // Without `true` as second argument, a failed request leaves the old key in use.
    expect(keyInUse()).toBe('build')
  })

  it('refuses a record without colours', async () => {
    const loading = service.getTenantPropertiesFromServerViaTenantName('b')
    answers[0]!.resolve({ tenantKey: 'b' })
    // Unlike `overwriteTenantProperties`, which only logs, loading rejects, so that whoever chose
    // the organisation learns of it.
    await expect(loading).rejects.toThrow('TenantConfigurationService: Error handling tenant properties')
    expect(service.getTenantProperties()).toEqual({})
  })

  it('lets the newest choice win, whichever answer comes last', async () => {
    const first = service.getTenantPropertiesFromServerViaTenantName('a')
    const second = service.getTenantPropertiesFromServerViaTenantName('b')
    answers[1]!.resolve(record('b'))
    // The older request is answered last and must not replace `b`; it resolves to `undefined`
    // rather than failing.
    answers[0]!.resolve(record('a'))
    expect([await first, (await second)?.tenantKey, keyInUse()]).toEqual([undefined, 'b', 'b'])

    const third = service.getTenantPropertiesFromServerViaTenantName('a')
    // Applying a record directly counts as a newer choice too, so the answer still under way is
    // dropped.
    service.overwriteTenantProperties(record('c'))
    answers[2]!.resolve(record('a'))
    expect([await third, keyInUse()]).toEqual([undefined, 'c'])
  })

  it.each<[string, () => unknown, string]>([
    ['another organisation was chosen', () => service.getTenantPropertiesFromServerViaTenantName('b'), 'b'],
    ['the record was saved', () => service.saveTenantProperties(record('a')), 'a'],
  ])('drops a slow refresh when %s', async (_, act, key) => {
    service.overwriteTenantProperties(record('a'))
    // The three requests are, in order, a refresh before the action, the action itself and a
    // refresh during it.
    const before = service.refreshTenantProperties()
    void act()
    const during = service.refreshTenantProperties()
    answers[1]!.resolve(record(key, { title: 'new' }))
    // The action's own promise isn't kept, so the test waits for the title it brings.
    await vi.waitFor(() => expect(service.getTenantProperties().title).toBe('new'))
    answers[0]!.resolve(record('a', { title: 'old' }))
    // The refresh begun during the action fails, yet resolves to `undefined`: an outdated error
    // isn't passed on either.
    answers[2]!.reject({ status: 404 })
    expect([await before, await during]).toEqual([undefined, undefined])
    // The late title `old` must not have overwritten the result of the action.
    expect(service.getTenantProperties()).toMatchObject({ tenantKey: key, title: 'new' })
  })

  it('does not lose a choice to a refresh that started later', async () => {
    service.overwriteTenantProperties(record('a'))
    const choice = service.getTenantPropertiesFromServerViaTenantName('b')
    const refresh = service.refreshTenantProperties()
    // The refresh still concerns `a` and ends first; the choice of `b` has to stay valid and win
    // once it is answered.
    answers[1]!.resolve(record('a', { title: 'refreshed' }))
    await refresh
    answers[0]!.resolve(record('b'))
    await choice
    expect(service.getTenantProperties().tenantKey).toBe('b')
  })
})
