/*
 * Runs tenantKeyRule, startRule and forgetOutdatedCaches with the account and tenant services
 * replaced by spies, and checks where they lead and what they load or clear. The spies are made
 * once and shared: their calls are cleared before each test, but the answers set on them stay. A
 * test therefore sets the sign-in and the organisation in use that it depends on. Time is faked as
 * well, because the rule empties caches with a delay.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { START_LOCATION, type RouteLocationNormalized } from 'vue-router'
import { CacheService } from '@/account/cache/CacheService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { onAppLink } from '@/device/appLinks'
import { DeeplinkService } from '@/entrance/DeeplinkService'
import { BASE_CONFIG } from '@/shell/config'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { zvStorage } from '@/shell/storage/zvStorage'
import { forgetOutdatedCaches, startRule } from './startRule'
import { tenantKeyRule } from './tenantKeyRule'

vi.mock('@/device/appLinks')
vi.mock('@/shell/update/zvPlatformReady')

const clearCache = vi.spyOn(CacheService, 'clearCache').mockResolvedValue('success')
const signOut = vi.spyOn(UserService, 'signOut').mockResolvedValue()
const signedIn = vi.spyOn(UserService, 'signedIn')
// Follows the mocked signedIn(), so that one answer rules both ways of asking.
vi.spyOn(UserService, 'signedInNonVolatile').mockImplementation(() => Promise.resolve(UserService.signedIn()))
const loadTenant = vi
  .spyOn(TenantConfigurationService, 'getTenantPropertiesFromServerViaTenantKey')
  .mockResolvedValue(undefined)

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
})
afterEach(() => {
  vi.useRealTimers()
  BASE_CONFIG.features.tenantKeyRequired = false
})

test.each([
  ['an ordinary link', 'own', false, '/dashboard', { loads: 'own', clears: 1, signsOut: 0 }],
  ['a link from outside', 'own', false, '/external/invitation', { loads: 'other', clears: 0, signsOut: 0 }],
  ['a short link of a text message', 'own', false, '/c', { loads: 'other', clears: 0, signsOut: 0 }],
  ['no organisation in use', '', false, '/dashboard', { loads: 'other', clears: 0, signsOut: 0 }],
  ['an app for many', 'own', true, '/content/c1', { loads: 'other', clears: 0, signsOut: 0 }],
])('the key of another organisation: %s', (_, inUse, isForMany, path, expected) => {
  BASE_CONFIG.settings.serverTenantKey = inUse
  BASE_CONFIG.features.tenantKeyRequired = isForMany
  signedIn.mockReturnValue(false)
  const address = { path, query: { t: 'other', code: '1' }, hash: '' } as unknown as RouteLocationNormalized

  // Not awaited: an ordinary link gives its address at once, the others a promise. The request is
  // out either way, since switchTo calls load before it first waits.
  const next = tenantKeyRule(address, START_LOCATION)
  expect(loadTenant).toHaveBeenCalledExactlyOnceWith(expected.loads, true)
  expect(signOut).toHaveBeenCalledTimes(expected.signsOut)
  // The caches are emptied 100 ms after the link was brought back: nothing at 99, the call at 100.
  vi.advanceTimersByTime(99)
  expect(clearCache).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(clearCache).toHaveBeenCalledTimes(expected.clears)
  if (!expected.clears) return
  // The address that it is brought back to passes.
  expect(tenantKeyRule(next as RouteLocationNormalized, START_LOCATION)).toBeUndefined()
  // "t" still says "other" in this query. The address passes the second time because tenantKey is
  // read first and now equals the key in use; otherwise the rule would redirect without end.
  expect(next).toMatchObject({ path, query: { tenantKey: 'own', code: '1' } })
})

test('a link that the device opens in an app for many leads to the organisation that it names', async () => {
  BASE_CONFIG.settings.serverTenantKey = 'own'
  BASE_CONFIG.features.tenantKeyRequired = true
  signedIn.mockReturnValue(false)
  router.addRoute({ path: '/:place*', component: {} })
  // Leaves START_LOCATION before the rule is installed, so that the link counts as opened through
  // DeeplinkService.isOpening() and not as the start of the app.
  await router.replace('/start')
  const stop = router.beforeEach(tenantKeyRule)
  await DeeplinkService.init()
  // The module is mocked, so the handler that init() has registered is taken from the recorded
  // call and called as the device would.
  const [follow] = vi.mocked(onAppLink).mock.lastCall!
  follow('tellimora://content/c1?articleId=a1&tenantKey=other')
  // waitFor moves the faked clock on by itself while it polls.
  await vi.waitFor(() => expect(router.currentRoute.value.fullPath).toBe('/content/c1?articleId=a1&tenantKey=other'))
  expect(loadTenant).toHaveBeenCalledExactlyOnceWith('other', true)

  // The same kind of address from inside the app is no longer being opened, so it is brought back
  // to "own".
  await router.push('/content/c1?articleId=a2&tenantKey=third')
  expect(router.currentRoute.value.query.tenantKey).toBe('own')
  stop()
})

test("another organisation's link signs nobody out by itself", async () => {
  BASE_CONFIG.settings.serverTenantKey = 'own'
  signedIn.mockReturnValue(true)
  const link = { path: '/external/invitation', query: { t: 'other' } } as unknown as RouteLocationNormalized
  const from = { path: '/my-events', query: {}, matched: [{}] } as unknown as RouteLocationNormalized
  expect(await tenantKeyRule(link, from)).toMatchObject({ path: '/my-events' })
  // The offer to switch waits for the router's next afterEach. No navigation happens here, so
  // nothing may have been asked or loaded.
  expect([signOut.mock.calls, loadTenant.mock.calls]).toEqual([[], []])
})

test.each([404, 503, 0])(
  'a link whose organisation fails to load with %i is not followed at another one',
  async (status) => {
    BASE_CONFIG.settings.serverTenantKey = 'own'
    signedIn.mockReturnValue(false)
    // Fails just the first load, that of "other"; the reload of "own" that follows succeeds again.
    loadTenant.mockRejectedValueOnce({ status })
    const link = { path: '/external/invitation', query: { t: 'other' } } as unknown as RouteLocationNormalized
    const from = { path: '/switch', query: {}, matched: [{}] } as unknown as RouteLocationNormalized
    expect(await tenantKeyRule(link, from)).toMatchObject({ path: '/switch' })
  },
)

test.each([
  ['of an older layout', '2.9', true, 1],
  ['lost with local storage', undefined, true, 1],
  ['of this layout', '3.0', true, 0],
  ['of nobody', '2.9', false, 0],
])('a start with caches %s', async (_, version, isSignedIn, clears) => {
  zvStorage.set('currentCacheVersion', version)
  zvStorage.set('currentBrowserCacheVersion', '1.0')
  signedIn.mockReturnValue(isSignedIn)
  // The second start finds the versions that the first has stored, so the count stays at one.
  for (let start = 0; start < 2; start++) {
    expect(await startRule()).toMatchObject({ name: isSignedIn ? 'home.main.dashboard' : 'public.main.start' })
  }
  expect(clearCache).toHaveBeenCalledTimes(clears)
})

test('a page that comes back to its address after an update forgets what the older one has stored, once', () => {
  zvStorage.set('currentCacheVersion', '2.9')
  const store = () => zvStorage.set('cachedMessagesMap', { g1: {} })
  store()
  forgetOutdatedCaches()
  expect(zvStorage.p).not.toHaveProperty('cachedMessagesMap')
  store()
  forgetOutdatedCaches()
  // The second call meets version 3.0 and leaves the new messages alone.
  expect(zvStorage.p).toMatchObject({ cachedMessagesMap: { g1: {} }, currentCacheVersion: '3.0' })
})
