/*
 * Checks in which order stored data is cleared and what the user is told, by letting mocks write
 * into one shared log. beforeEach empties the log, loads the modules anew and fills the caches
 * with mocks whose promises a test can replace before it calls the service. The tests then compare
 * the log with the expected sequence, so a step that moves, vanishes or runs twice shows up.
 */
import { beforeEach, expect, it, vi } from 'vitest'

/**
 * vi.mock calls are moved above the imports, so whatever their factories use must be hoisted as
 * well.
 */
const log = vi.hoisted(() => [] as string[])
const told = vi.hoisted(() => (name: string) => (text?: string) => void log.push(text ? `${name} ${text}` : name))
const user = vi.hoisted(() => ({ signedIn: true }))

vi.mock('@/shell/session/UserService', () => ({ UserService: { signedIn: () => user.signedIn } }))
vi.mock('@/shell/languages/texts', () => ({ t: (key: string) => key.replace(/.*notification\./, '') }))
vi.mock('@/navigation/NavigationService', () => ({ NavigationService: { navigateToHome: told('home') } }))
vi.mock('@/ui/modal/NotificationFactory', () => ({
  NotificationFactory: {
    showWithSpinner: told('spinner'),
    success: told('success'),
    error: told('error'),
    hide: () => undefined,
  },
}))

let service: (typeof import('./CacheService'))['CacheService']
let caches: (typeof import('@/shell/caches'))['caches']
let config: (typeof import('@/shell/config'))['Config']
let sendStartup: () => void
let activeGroupWrapper: { group: { id: string } } | undefined
let usersCleared: Promise<unknown>
let groupsLoaded: Promise<unknown>

const content = (name: string) => ({
  // Calls told without the group wrapper, which would otherwise end up in the log as text.
  clearCacheForGroup: () => told(`${name} of group`)(),
  clearCacheForAllGroups: told(name),
})

beforeEach(async () => {
  // The service keeps a waiting clean-up in a module variable; a fresh module stops it from
  // reaching the next test. The modules are therefore imported dynamically below.
  vi.resetModules()
  log.length = 0
  activeGroupWrapper = { group: { id: 'g' } }
  usersCleared = groupsLoaded = Promise.resolve()
  config = (await import('@/shell/config')).Config
  config.startupCompleted = true
  const { rootEvents } = await import('@/shell/events')
  sendStartup = () => rootEvents.send('zv-startup-completed')
  const { zvRemoteLogger } = await import('@/shell/remoteLogger')
  vi.spyOn(zvRemoteLogger, 'error').mockImplementation(told('log'))
  const { ZvUpdateService } = await import('@/shell/update/ZvUpdateService')
  ZvUpdateService.start()

  service = (await import('./CacheService')).CacheService
  caches = (await import('@/shell/caches')).caches
  caches.MessagesCacheService = { ...content('messages'), closeGroupConnection: told('socket') }
  caches.ZvFileCacheService = {
    // Both rejections must leave the clean-up running, since files are cleared under allSettled.
    clearCompleteCache: () => Promise.reject(new Error('disk')),
    clearGroupCacheForImages: () => Promise.reject(new Error('disk')),
    clearGroupCacheForDocuments: async () => told('files of group')(),
  }
  // Read at the time of the call, so a test can still put a failing promise in its place.
  caches.UserCacheService = { clearCache: () => usersCleared }
  caches.EventCacheService = content('events')
  caches.ZvDocumentCacheService = content('documents')
  caches.FormCacheService = { clearCache: told('forms') }
  caches.GroupCacheService = {
    getGroupsMetaData: () => ({ activeGroupWrapper }),
    // Forgets the active group at once: "groups g" can only appear in the log if the id was read
    // before leaving.
    setActiveGroup: (id) => {
      activeGroupWrapper = undefined
      told('activate')(id ?? 'none')
    },
    refreshGroupWrappers: (id) => {
      told('groups')(id)
      return groupsLoaded
    },
  }
})

it('clears in order and comes back to the active group', async () => {
  await expect(service.clearCache()).resolves.toBe('success')
  expect(log).toEqual([
    'spinner clear_cache_progress',
    'socket',
    'events',
    'activate none',
    'messages',
    'groups g',
    'forms',
    'documents',
    'success clear_cache_success',
  ])
})

it('waits for the end of start-up; a second request ends with the first', async () => {
  config.startupCompleted = false
  activeGroupWrapper = undefined
  const both = [service.clearCache(), service.clearCache()]
  // The hub turns the second callback away, so that request's own promise would never settle; it
  // gets the promise of the first instead.
  expect(log).toEqual([
    'spinner clear_cache_progress',
    'spinner clear_cache_progress',
    "log ZvUpdateService: 'cache' already in afterStartupCallbackMap",
  ])
  sendStartup()
  await expect(Promise.all(both)).resolves.toEqual(['success', 'success'])
  expect(log.filter((entry) => entry === 'messages')).toHaveLength(1)
  // Without an active group the user is sent home before the groups load, and the reload carries
  // no id.
  expect(log.indexOf('home')).toBeLessThan(log.indexOf('groups'))
})

// The faults are made inside functions, so that they arise in the test, after beforeEach has set
// the defaults.
it.each([
  ['the users', () => (usersCleared = Promise.reject({ status: 500 })), ['log CacheService: Error clearing cache']],
  [
    'the groups',
    () => (groupsLoaded = Promise.reject({ status: 500 })),
    ['home', 'log CacheService: Error refreshing groups'],
  ],
  [
    'a cache',
    () => {
      // Throws synchronously, before the first change of the failure text, hence "Unexpected
      // error".
      const clearCacheForAllGroups = () => {
        throw new Error('fault')
      }
      caches.EventCacheService = { ...content('events'), clearCacheForAllGroups }
    },
    ['log CacheService: Unexpected error clearing cache'],
  ],
])('tells the user and the caller when %s can not be cleared', async (_name, breakIt, expected) => {
  breakIt()
  await expect(service.clearCache()).rejects.toBeTruthy()
  // Takes the expected entries plus the closing notice: for the groups the last three, with "home"
  // before the report.
  expect(log.slice(-expected.length - 1)).toEqual([...expected, 'error body.clear_cache_error'])
})

it('clears one group and makes it active again', async () => {
  service.clearCacheForGroup({ group: { id: 'x' } })
  // clearCacheForGroup returns nothing to await, so the log is polled for its last entry.
  await vi.waitFor(() => expect(log.at(-1)).toBe('success body.clear_cache_success'))
  // Leaves out the first and last notices. The group is activated before the list has loaded, its
  // documents are cleared after.
  expect(log.slice(1, -1)).toEqual([
    'files of group',
    'messages of group',
    'events of group',
    'groups',
    'activate x',
    'documents of group',
  ])
})
