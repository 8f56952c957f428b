/*
 * Takes the storage modules through simulated page restarts and checks what is still there
 * afterwards. A test gets its modules from `restart`, writes through them, waits where the result
 * depends on finished writes, and restarts again; `comeBack` adds a sign-in to that. Between
 * restarts only local storage, session storage, `database.records` and `nativeRecords` carry data,
 * and `beforeEach` empties all four. While `database.broken` is set, the mocked database refuses
 * each operation, and tests switch it between or during starts.
 */
import { flushPromises } from '@vue/test-utils'
import { reactive } from 'vue'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'

/** Outlives the restarts of a test, as the browser's database does. */
const database = vi.hoisted(() => ({ records: new Map<string, any>(), broken: false }))

// Vitest hoists this call above the imports, so the factory can use `database` only because that
// comes from `vi.hoisted`.
vi.mock('./Database', () => {
  class Unavailable extends Error {}
  // The flag is read one microtask after the call, so a change made directly after a call still
  // decides its outcome. The operation runs only after that check: a refused write leaves
  // `records` as they were.
  const answer = async <T>(operation: () => T) => {
    await Promise.resolve()
    if (database.broken) throw new Unavailable('No IndexedDB available')
    return operation()
  }
  const { records } = database
  const Database = {
    get: (key: string) => answer(() => records.get(key)),
    getAll: (prefix: string) => answer(() => [...records.values()].filter(({ key }) => key.startsWith(prefix))),
    getKeys: (prefix: string) => answer(() => [...records.keys()].filter((key) => key.startsWith(prefix))),
    put: (record: { key: string }) => answer(() => void records.set(record.key, record)),
    remove: (key: string) => answer(() => void records.delete(key)),
    putIfAbsent: (record: { key: string }) =>
      answer(() => records.get(record.key) ?? (records.set(record.key, record), record)),
  }
  return { Database, Unavailable }
})

const nativeRecords = new Map<string, string>()
const nativeStore = {
  get: async (key: string) => nativeRecords.get(key) ?? null,
  set: async (key: string, value: string) => void nativeRecords.set(key, value),
  remove: async (key: string) => void nativeRecords.delete(key),
}

let stopPage = new AbortController()

/** A new page: all modules begin anew and the last page's listeners are gone. */
async function restart({ onDevice = false } = {}) {
  stopPage.abort()
  stopPage = new AbortController()
  // Only imports after this reset give new module instances, so they have to be dynamic and stay
  // below it. A static import would keep the state of an earlier page.
  vi.resetModules()
  const { upperLayers } = await import('../upperLayers')
  if (onDevice) upperLayers.nativeStore = nativeStore
  const showError = vi.spyOn(upperLayers, 'showError').mockReturnValue()
  const { zvStorage } = await import('./zvStorage')
  const { ZvNonvolatileStorage } = await import('./ZvNonvolatileStorage')
  const { appEvents } = await import('../events')
  await zvStorage.load()
  ZvNonvolatileStorage.start()
  return { zvStorage, ZvNonvolatileStorage, appEvents, showError }
}

/** Encryption runs outside of the page, and for as long as the machine needs. */
const encrypting = new Set<Promise<unknown>>()
// Runs once for all tests and isn't undone by `restoreAllMocks`, as these are no spies. The
// originals are bound because Web Crypto methods refuse to run without their own receiver.
for (const name of ['encrypt', 'decrypt', 'generateKey'] as const) {
  const work = crypto.subtle[name].bind(crypto.subtle) as (...values: unknown[]) => Promise<unknown>
  const tracked = (...values: unknown[]) => {
    const result = work(...values)
    const end = () => encrypting.delete(result)
    encrypting.add(result)
    // `end` handles both outcomes, so a failed operation leaves the set too and this branch causes
    // no unhandled rejection. The caller gets `result` itself and still sees the failure.
    result.then(end, end)
    return result
  }
  Object.assign(crypto.subtle, { [name]: tracked })
}
/** Waits for everything that is being written. */
async function settle() {
  // One round may not be enough: a finished `generateKey` can let waiting code start an `encrypt`
  // during the flush. The set then has one entry and the loop goes round again. With nothing under
  // way it still flushes once.
  do {
    await Promise.allSettled(encrypting)
    await flushPromises()
  } while (encrypting.size)
}
/** Encryption takes as long as the machine needs. */
const tokenStored = () =>
  vi.waitFor(() => {
    expect(localStorage.getItem('zv.auth_token')).not.toBeNull()
    expect(localStorage.getItem('zv.outdatedTokenCopies')).toBeNull()
  })
const closePage = async () => {
  window.dispatchEvent(new Event('pagehide'))
  await settle()
}

const reload = vi.fn<() => void>()

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  database.records.clear()
  database.broken = false
  nativeRecords.clear()
  reload.mockClear()
  vi.spyOn(location, 'reload').mockImplementation(reload)
  for (const target of [window, document]) {
    // Bound before the spy replaces it, or the mock would call itself. Only name and listener are
    // passed on, so options of the caller, such as `once`, have no effect here.
    const add = target.addEventListener.bind(target)
    vi.spyOn(target, 'addEventListener').mockImplementation((name: any, listener: any) =>
      add(name, listener, { signal: stopPage.signal }),
    )
  }
})
afterEach(async () => {
  await settle() // writes of this test must not reach the next
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('what is stored is there after a restart, each key by itself', async () => {
  const { zvStorage } = await restart()
  const messages: Record<string, string[]> = { g1: ['Hello'] }
  zvStorage.set('lastActiveChannelId', 'c1')
  zvStorage.set('cachedMessagesMap', reactive(messages))
  zvStorage.set('navigationHistory', [1])
  zvStorage.set('navigationHistory', undefined)
  // The storage keeps the plain object behind the Vue proxy, so later changes to `messages` itself
  // are changes to the stored value.
  expect(zvStorage.p.cachedMessagesMap).toBe(messages)
  expect(localStorage.getItem('zv.lastActiveChannelId')).toBe('"c1"')
  await vi.waitFor(() => expect(database.records.get('map/cachedMessagesMap')?.value).toBe('{"g1":["Hello"]}'))

  messages.g2 = ['Unannounced']
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.waitFor(() => expect(database.records.get('map/cachedMessagesMap')?.value).toContain('Unannounced'))
  messages.g3 = ['In the last moment']
  zvStorage.changed('cachedMessagesMap')
  await closePage()
  const next = (await restart()).zvStorage
  expect({ ...next.p }).toEqual({
    lastActiveChannelId: 'c1',
    cachedMessagesMap: { ...messages },
  })
  expect(localStorage.getItem('zv.cachedMessagesMap')).toBeNull()
})

test('a value that contains itself keeps its last state and holds up no other', async () => {
  const { zvStorage } = await restart()
  const history: unknown[] = [1]
  const users: Record<string, unknown> = { u1: 'Ada' }
  // Stored while it is still plain; the next line makes it circular, which JSON can't express. So
  // the history comes back as `[1]`, the users, circular since their first `set`, not at all, and
  // the metadata set after them as usual.
  zvStorage.set('navigationHistory', history)
  history.push(history)
  users.self = users
  zvStorage.set('userWrapperMap', users)
  zvStorage.changed('navigationHistory')
  zvStorage.set('eventsMetaData', { page: 2 })
  await closePage()
  expect({ ...(await restart()).zvStorage.p }).toEqual({ navigationHistory: [1], eventsMetaData: { page: 2 } })
})

test('a slow write never undoes a newer one', async () => {
  const { zvStorage } = await restart()
  const users: Record<string, unknown> = {}
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 10)) // a pause after each entry
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  for (let i = 0; i < 5; i++) users[`u${i}`] = i
  zvStorage.set('userWrapperMap', users)
  await vi.advanceTimersByTimeAsync(1002)
  zvStorage.set('userWrapperMap', undefined) // in the middle of the writing
  // Gives the interrupted write time to finish. If its result were kept, the key would be back
  // after the restart. `in` also catches a key that is present with the value undefined.
  await vi.advanceTimersByTimeAsync(5000)
  vi.useRealTimers()
  expect('userWrapperMap' in (await restart()).zvStorage.p).toBe(false)
})

test('without a database local storage has everything, and its state holds when the database is back', async () => {
  const first = await restart()
  first.zvStorage.set('cachedMessagesMap', { of: 'Ada' })
  first.zvStorage.set('eventsMetaData', { of: 'Ada' })
  await closePage()

  // Ada's records stay in the database, now outdated: the removal and Ben's value can only be kept
  // in local storage. When the database answers again, neither of Ada's values may come back.
  database.broken = true
  const second = await restart()
  second.zvStorage.set('cachedMessagesMap', undefined)
  second.zvStorage.set('eventsMetaData', { of: 'Ben' })
  await closePage()
  expect((await restart()).zvStorage.p.eventsMetaData).toEqual({ of: 'Ben' })

  database.broken = false
  expect({ ...(await restart()).zvStorage.p }).toEqual({ eventsMetaData: { of: 'Ben' } })
  await settle()
  expect([...database.records.values()]).toEqual([{ key: 'map/eventsMetaData', value: '{"of":"Ben"}' }])
  expect(localStorage.length).toBe(0)
})

/** Local storage that ends at a number of characters. */
function limitLocalStorage(size: number) {
  const storage = localStorage
  function setItem(key: string, value: string) {
    // An overwritten value frees its own room. With a size of 10 and 4 characters under other
    // keys, 6 characters fit and 7 throw. The key names aren't counted.
    const others = Object.keys(storage).filter((name) => name !== key)
    const used = others.reduce((sum, name) => sum + storage.getItem(name)!.length, 0)
    if (used + value.length > size) throw new DOMException('full', 'QuotaExceededError')
    storage.setItem(key, value)
  }
  const get = (_: Storage, name: string) => (name === 'setItem' ? setItem : Reflect.get(storage, name))
  vi.stubGlobal('localStorage', new Proxy(storage, { get }))
}

test('full local storage: the largest cache makes room, what the user wrote stays', async () => {
  database.broken = true
  limitLocalStorage(1000)
  const { zvStorage, showError } = await restart()
  zvStorage.set('newMessage', 'd'.repeat(200))
  zvStorage.set('cachedMessagesMap', 'm'.repeat(500))
  zvStorage.set('eventsMetaData', 'e'.repeat(100))
  await closePage()
  // With their JSON quotes the values would take 602, 502 and 102 characters, 1206 where 1000 are
  // allowed. Without the messages it is 704, so dropping the largest cache is enough and the
  // smaller one stays.
  zvStorage.set('newMessage', 'd'.repeat(600))
  expect(showError).not.toHaveBeenCalled()
  expect(Object.keys((await restart()).zvStorage.p).sort()).toEqual(['eventsMetaData', 'newMessage'])
})

test('full local storage: the database takes over, and who writes is told only when that fails too', async () => {
  limitLocalStorage(10)
  const { zvStorage, showError } = await restart()
  zvStorage.set('newMessage', 'a long draft')
  expect(await zvStorage.saved('newMessage')).toBe(true)
  expect((await restart()).zvStorage.p.newMessage).toBe('a long draft')
  expect(showError).not.toHaveBeenCalled()

  database.broken = true
  const next = await restart()
  localStorage.setItem('zv.eventsMetaData', '1') // less than what notes its removal
  limitLocalStorage(0)
  // Both writes below fail and `saved` gives false for both, but only the lost draft calls for a
  // message, as nobody has typed the cache version.
  next.zvStorage.set('currentCacheVersion', '12.0.0 of a visitor')
  expect(await next.zvStorage.saved('currentCacheVersion')).toBe(false)
  expect(next.showError).not.toHaveBeenCalled()
  next.zvStorage.set('newMessage/g1', 'another long draft')
  expect(await next.zvStorage.saved('newMessage/g1')).toBe(false)
  expect(next.showError).toHaveBeenCalledOnce()
})

const texts = (storage: Storage) => Object.keys(storage).map((key) => storage.getItem(key))
const lastingTexts = () => JSON.stringify([texts(localStorage), [...database.records.values()]])

test('the token is stored unreadably and survives the loss of local storage with one reload', async () => {
  const first = await restart()
  first.ZvNonvolatileStorage.setItem('auth_token', 'head.secret-ü.tail')
  first.zvStorage.set('switchTenantTokens', [{ token: 'head.secret-ü.tail' }])
  await tokenStored()
  expect(await first.zvStorage.saved('switchTenantTokens')).toBe(true)
  expect(lastingTexts()).not.toContain('secret-')
  expect(sessionStorage.length).toBe(0)
  const second = await restart()
  expect(second.ZvNonvolatileStorage.getItem('auth_token')).toBe('head.secret-ü.tail')
  expect(second.zvStorage.p.switchTenantTokens).toEqual([{ token: 'head.secret-ü.tail' }])

  localStorage.clear()
  // The numbers are totals, not calls per round. In the first round the token is missing from
  // local storage and one reload follows the startup event. The second must not cause another, or
  // the page would reload again and again.
  for (const reloads of [1, 1]) {
    const { zvStorage, appEvents } = await restart()
    expect(zvStorage.p.auth_token).toBe(localStorage.length ? 'head.secret-ü.tail' : undefined)
    appEvents.send('update-service:after-startup')
    await settle()
    await vi.waitFor(() => expect(reload).toHaveBeenCalledTimes(reloads))
  }
})

test('a sign-out holds although the database could not delete the token', async () => {
  const first = await restart()
  first.ZvNonvolatileStorage.setItem('auth_token', 'a.b.c')
  await tokenStored()
  database.broken = true
  await first.ZvNonvolatileStorage.removeItem('auth_token')
  await settle()
  database.broken = false
  expect(database.records.has('auth_token')).toBe(true)

  const second = await restart()
  expect(await second.ZvNonvolatileStorage.getItemNonVolatile('auth_token')).toBeUndefined()
  await settle()
  expect(database.records.has('auth_token')).toBe(false)

  // What is remembered of the sign-out must not hit a later token: with local storage empty, the
  // database has to give back `d.e.f`.
  second.ZvNonvolatileStorage.setItem('auth_token', 'd.e.f')
  await tokenStored()
  localStorage.clear()
  expect(await (await restart()).ZvNonvolatileStorage.getItemNonVolatile('auth_token')).toBe('d.e.f')
})

test('without encryption the token lasts as long as the tab', async () => {
  vi.stubGlobal('crypto', {})
  const { ZvNonvolatileStorage } = await restart()
  ZvNonvolatileStorage.setItem('auth_token', 'a.secret.c')
  await settle()
  expect(lastingTexts()).not.toContain('secret')
  expect((await restart()).zvStorage.p.auth_token).toBe('a.secret.c')
  sessionStorage.clear()
  expect((await restart()).zvStorage.p.auth_token).toBeUndefined()
})

test('who signs in while the database is slow stays signed in when the browser ends', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  try {
    const { ZvNonvolatileStorage } = await restart()
    database.broken = true
    ZvNonvolatileStorage.setItem('auth_token', 'a.secret.c')
    await settle()
    // With the database failing, the token is kept only for the tab. Within the five seconds after
    // its return the token must get its lasting place, and the tab's copy must go.
    expect(sessionStorage.length).toBe(1)
    database.broken = false
    await vi.advanceTimersByTimeAsync(5000)
  } finally {
    vi.useRealTimers()
  }
  await vi.waitFor(() => expect(localStorage.getItem('zv.auth_token')).not.toBeNull())
  expect(sessionStorage.length).toBe(0)
  expect((await restart()).zvStorage.p.auth_token).toBe('a.secret.c')
})

test('values are read layer by layer', async () => {
  const first = await restart({ onDevice: true })
  first.ZvNonvolatileStorage.setItem('hideUserGuidance', false)
  first.ZvNonvolatileStorage.setItem('screenLockDuration', 60)
  first.ZvNonvolatileStorage.setItemOnlyNonVolatile('user-directory-cache', '[1,2]')
  expect(first.ZvNonvolatileStorage.getItem('hideUserGuidance')).toBeUndefined()
  await settle()

  localStorage.clear()
  // The first round has the database and the native store, the second the native store alone,
  // which was never given `hideUserGuidance`. The `false` of the first round also shows that a
  // stored false isn't taken for a missing value.
  for (const hideUserGuidance of [false, undefined]) {
    const { ZvNonvolatileStorage, zvStorage } = await restart({ onDevice: true })
    expect(await ZvNonvolatileStorage.getItemNonVolatile('hideUserGuidance')).toBe(hideUserGuidance)
    expect(await ZvNonvolatileStorage.getItemNonVolatile('screenLockDuration')).toBe(60)
    expect(await ZvNonvolatileStorage.getItemNonVolatile('user-directory-cache')).toBe('[1,2]')
    expect(zvStorage.p.screenLockDuration).toBe(60)
    expect('user-directory-cache' in zvStorage.p).toBe(false)
    localStorage.clear()
    database.broken = true // the native store is left
  }
})

test('a removal on a device fails with the native store', async () => {
  const { ZvNonvolatileStorage } = await restart({ onDevice: true })
  ZvNonvolatileStorage.setItem('pushToken', 'x')
  await settle()
  // Fails once, after the value has been written. The caller must learn of it, or would take a
  // value that is still on the device for removed.
  vi.spyOn(nativeStore, 'remove').mockRejectedValueOnce(new Error('locked'))
  await expect(ZvNonvolatileStorage.removeItem('pushToken')).rejects.toThrow('locked')
})

/** Starts the app anew, in which somebody then signs in, and gives what is found in a chat. */
async function comeBack(tenantKey: string, userId: string) {
  const { zvStorage } = await restart()
  const { BASE_CONFIG } = await import('../config')
  const { writtenWords } = await import('../session/writtenWords')
  BASE_CONFIG.settings.serverTenantKey = tenantKey
  writtenWords.forgetOld()
  writtenWords.belongTo(userId)
  // Read without waiting: the words must be in place as soon as `belongTo` returns.
  return { zvStorage, found: zvStorage.p['newMessage/g1'] }
}

test.each([
  [
    'where their owners have written them',
    {},
    ['harbour/mara', 'harbour/lea: of Lea', 'yard/tom: of Tom', 'harbour/lea: of Lea'],
  ],
  ['damaged owner', { writtenBy: {} }, ['harbour/mara: of Lea', 'yard/tom: of Tom', 'harbour/mara: of Lea']],
  ['no owner', { writtenBy: undefined }, ['harbour/mara: of Lea', 'harbour/lea', 'harbour/mara: of Lea']],
])('words that an older version has stored are found again: %s', async (_what, other, visits) => {
  // Tom's words are JSON text within the JSON of `writtenElsewhere`, so they are encoded twice.
  // The text for `dock` is cut off and can't be parsed; it must not keep the others from being
  // found.
  const ofTom = JSON.stringify({ writtenBy: 'tom', writtenIn: 'yard', 'newMessage/g1': 'of Tom' })
  const writtenElsewhere = { yard: ofTom, dock: '{"newMessage/g1":"of' }
  const old = { writtenBy: 'lea', writtenIn: 'harbour', writtenElsewhere, 'newMessage/g1': 'of Lea', ...other }
  for (const [key, value] of Object.entries(old))
    if (value) localStorage.setItem(`zv.${key}`, `${JSON.stringify(value)}\n1`)
  // The visits share one storage, in order. With Lea known as the owner, Mara finds nothing and
  // leaves the words alone. Without a readable owner Mara, the first at `harbour`, gets them, and
  // in the last row Lea then finds none.
  for (const visit of visits) {
    const [place = '', words] = visit.split(': ')
    const [tenantKey = '', userId = ''] = place.split('/')
    expect((await comeBack(tenantKey, userId)).found).toBe(words)
  }
})

test.each([
  ['the database alone has room', false],
  ['there is no room at all', true],
])(
  'words of an older version are found again when %s, and when another tab takes them over too',
  async (_, isBroken) => {
    const words = 'Written by Lea with an older version'
    localStorage.setItem('zv.newMessage/g1', `"${words}"\n1`)
    localStorage.setItem('zv.writtenBy', '"lea"\n1')
    database.broken = isBroken
    // The limit is exactly what is already used, so not one more character fits unless something
    // else goes first.
    limitLocalStorage(texts(localStorage).join('').length)
    for (const _start of ['first', 'second']) {
      const { found, zvStorage } = await comeBack('harbour', 'lea')
      expect(found).toBe(words)
      await settle()
      // Browsers send this event only to other tabs, so it is dispatched by hand. It tells that
      // another tab has just removed the old entry, which must not remove the words taken over
      // here.
      const newValue = `null\n${Date.now()}`
      window.dispatchEvent(new StorageEvent('storage', { key: 'zv.newMessage/g1', newValue }))
      expect(zvStorage.p['newMessage/g1']).toBe(words)
    }
  },
)

test('words and files wait a month for their owner, and for as long as that one is signed in', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const wait = (days: number) => vi.setSystemTime(Date.now() + days * 24 * 3600_000)
  const write = async (userId: string) => {
    const { zvStorage } = await comeBack('harbour', userId)
    zvStorage.set('newMessage/g1', `of ${userId}`)
    // The owner ends in a slash, so Tom's key becomes `file/written/harbour/tom/1`.
    const key = `file/${zvStorage.owner()}1`
    database.records.set(key, { key })
    await settle()
  }
  await write('lea')
  await write('tom')
  wait(29)
  // This visit on day 29 renews Tom's month. On day 31 Lea's words and file are too old and go,
  // while Tom was here two days before.
  expect((await comeBack('harbour', 'tom')).found).toBe('of tom')
  wait(2)
  expect((await comeBack('harbour', 'lea')).found).toBeUndefined()
  await settle()
  expect([...database.records.keys()].filter((key) => key.startsWith('file/'))).toEqual(['file/written/harbour/tom/1'])
  expect((await comeBack('harbour', 'tom')).found).toBe('of tom')
})
