// @vitest-environment node
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type BrowserContext, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { servePage } from '@/testing/servePage'
import { findChromium } from '../../../scripts/setup.mjs'

/** A page that starts the storage as the app does and counts its starts. */
const PAGE_SCRIPT = `
  import { appEvents } from '/app/shell/events'
  import { zvStorage } from '/app/shell/storage/zvStorage'
  import { ZvNonvolatileStorage } from '/app/shell/storage/ZvNonvolatileStorage'
  const begin = performance.now()
  await zvStorage.load()
  ZvNonvolatileStorage.start()
  const changes = []
  ZvNonvolatileStorage.onTokenChangedElsewhere((token) => changes.push(token ?? 'gone'))
  Object.assign(window, { zvStorage, ZvNonvolatileStorage, changes, loadTime: performance.now() - begin })
  sessionStorage.starts = Number(sessionStorage.starts ?? 0) + 1
  if (location.search === '?restore') appEvents.send('update-service:after-startup')
`

/**
 * Shared by all tests and assigned before the first one. It stays undefined if the server fails to
 * start, which is why the teardown asks with `?.` and doesn't cover the real error with one of its
 * own.
 */
let site: Awaited<ReturnType<typeof servePage>>
beforeAll(async () => {
  site = await servePage(PAGE_SCRIPT)
})
afterAll(() => site?.stop())

/**
 * Resolves only when the page script has loaded the storage and counted its start. The query
 * `?restore` makes that script send the event on which `restoreToken` runs. The host decides about
 * encryption: browsers treat plain http on localhost as secure, on other names they don't.
 */
async function open(context: BrowserContext, query = '', host = 'localhost') {
  const page = await context.newPage()
  await page.goto(`http://${host}/${query}`)
  await started(page)
  return page
}

/**
 * The count lies in session storage, so it survives reloads and begins anew in each tab. After a
 * reload a test has to ask for the next number: with the old one a page that is about to go could
 * pass for the new one.
 */
const started = (page: Page, starts = 1) =>
  page.waitForFunction((count) => 'zvStorage' in window && Number(sessionStorage.starts) >= count, starts)

/** Waits until the last writes of these keys are over. */
const stored = (page: Page, ...keys: string[]) =>
  page.evaluate(async (names) => {
    const { zvStorage } = window as unknown as { zvStorage: { saved(key: string): Promise<boolean> } }
    const areSaved = async () => (await Promise.all(names.map(zvStorage.saved))).every(Boolean)
    // Asks again with each frame, since an answer of false can still turn into true. One key that
    // is never stored lets the test run into its timeout.
    while (!(await areSaved())) await new Promise(requestAnimationFrame)
  }, keys)

/** The page's own copy of the storage. */
const run = <T>(page: Page, code: string) => page.evaluate<T>(code)

// Three of the four keys are in `LATE_CACHES`, which `loadTexts` leaves out; `linkMetaData` is a
// cache too, but comes with the start.
test('large caches come after the start, and nothing older takes the place of what was stored or removed meanwhile', async () => {
  const page = await open(await site.openProfile())
  const keys = ['cachedEventsMap', 'mapMetaData', 'linkMetaData', 'cachedArchivedEventsMap']
  await run(page, `${JSON.stringify(keys)}.forEach((key) => zvStorage.set(key, { of: 'last' }))`)
  await stored(page, ...keys)
  await page.reload()
  await started(page, 2)
  expect(await run(page, `Object.keys(zvStorage.p)`)).toEqual(['linkMetaData'])
  // One late cache is stored anew, one is removed and `cachedEventsMap` is left alone, so a single
  // `loadLate` has to deal with all three cases.
  await run(page, `zvStorage.set('mapMetaData', { of: 'this' }), zvStorage.set('cachedArchivedEventsMap')`)
  await run(page, `zvStorage.loadLate()`)
  const last = { of: 'last' }
  // Only the untouched late cache may come from the database. `toEqual` passes over keys whose
  // value is undefined, so it doesn't matter whether the removed one is missing or empty.
  expect(await run(page, `zvStorage.p`)).toEqual({
    linkMetaData: last,
    mapMetaData: { of: 'this' },
    cachedEventsMap: last,
  })

  // Who leaves before the late ones have come leaves nothing behind.
  await stored(page, 'mapMetaData')
  await page.reload()
  await started(page, 3)
  // At this moment the late caches lie in the database only and the map doesn't know them.
  // Forgetting must reach them all the same, or `loadLate` would bring them back.
  await run(page, `zvStorage.forgetCaches()`)
  await run(page, `zvStorage.loadLate()`)
  expect(await run(page, `zvStorage.p`)).toEqual({})
  // The page before knew in memory what had been removed. A fresh one has only what is stored to
  // go by, so this shows that the removal itself has lasted.
  await page.reload()
  await started(page, 4)
  await run(page, `zvStorage.loadLate()`)
  expect(await run(page, `zvStorage.p`)).toEqual({})
})

test('sign-in and sign-out survive the loss of local storage', async () => {
  const context = await site.openProfile()
  const page = await open(context)
  await run(page, `ZvNonvolatileStorage.setItem('auth_token', 'a.secret.c')`)
  // Two conditions in one: the sealed token is in local storage, and no layer is listed as
  // outdated any more, so the database has its copy too. Only then can the test wipe local storage
  // and expect the token back.
  await expect
    .poll(() => run(page, `localStorage['zv.auth_token'] && !localStorage['zv.outdatedTokenCopies']`))
    .toBe(true)
  await page.reload()
  await started(page, 2)
  expect(await run(page, `zvStorage.p.auth_token`)).toBe('a.secret.c')
  expect(await run(page, `JSON.stringify(localStorage)`)).not.toContain('secret')

  await run(page, `localStorage.clear()`)
  await page.goto('http://localhost/?restore')
  // The starts so far: 1 by `open`, 2 by the reload, 3 by the address with `?restore`, 4 by
  // `restoreToken` after it has found the token in the database.
  await started(page, 4) // the page has reloaded itself
  await page.waitForLoadState('networkidle') // and does so once only
  // Stored numbers are texts, so the sum is '4' followed by the token. A reload without end would
  // show a higher number; the fourth start finds the token in the map, where `restoreToken` stops.
  expect(await run(page, `sessionStorage.starts + zvStorage.p.auth_token`)).toBe('4a.secret.c')

  await run(page, `ZvNonvolatileStorage.removeItem('auth_token')`)
  // The list of outdated copies lies in local storage and goes with the next wipe. It has to be
  // empty before, as the sign that the database has deleted its token; a copy left there would
  // count again after the wipe.
  await expect.poll(() => run(page, `localStorage['zv.outdatedTokenCopies']`)).toBeUndefined()
  await run(page, `localStorage.clear()`)
  // The address still has `?restore`, so this start looks for a lost token as well and must find
  // none.
  await page.reload()
  await started(page, 5)
  expect(await run(page, `ZvNonvolatileStorage.getItemNonVolatile('auth_token')`)).toBeUndefined()
  await context.close()
})

test('a tab without a user starts anew when somebody signs in elsewhere with a token that it can not read', async () => {
  const context = await site.openProfile()
  const [page, other] = [await open(context), await open(context)]
  // The browser sends the `storage` event to the other tabs only, never to the one that writes. So
  // `other` gets a new value that it can't unseal while it has no token itself, which is the case
  // for `reloadWithoutSaving`.
  await run(page, `localStorage['zv.auth_token'] = 'sealed with a key that is gone'`)
  await started(other, 2)
  await context.close()
})

test('who reloads in the moment of the sign-in stays signed in', async () => {
  const context = await site.openProfile()
  const page = await open(context)
  // The token stays in `unsealed` for as long as this page lives, so only `keepUnsealed` can save
  // it. The reload brings the browser's own function back.
  await run(page, `crypto.subtle.encrypt = () => new Promise(() => {})`) // as slow as a device that has much to do
  await run(page, `ZvNonvolatileStorage.setItem('auth_token', 'a.secret.c'), location.reload()`)
  await started(page, 2)
  expect(await run(page, `zvStorage.p.auth_token`)).toBe('a.secret.c')
  await stored(page, 'auth_token')
  // The next start takes the token from session storage and seals it. After that the readable copy
  // must be gone there too, not only from local storage.
  expect(await run(page, `JSON.stringify([localStorage, sessionStorage])`)).not.toContain('secret')
  await context.close()
})

test('a page that closes still stores what has just changed, and what nobody has told about unless the server has it too', async () => {
  const context = await site.openProfile()
  const page = await open(context)
  await run(page, `zvStorage.set('cachedMessagesMap', {}), zvStorage.set('navigationHistory', [])`)
  await stored(page, 'cachedMessagesMap', 'navigationHistory')
  // All in one script with the reload, so no timer can run between the changes and the end of the
  // page. The cache is reported by `changed`; the history is altered in silence, and the page has
  // to notice that by itself when it is left.
  await run(
    page,
    `zvStorage.p.cachedMessagesMap.g1 = 'x'.repeat(3e6), zvStorage.changed('cachedMessagesMap'), zvStorage.p.navigationHistory.push('last'), location.reload()`,
  )
  await started(page, 2)
  expect(await run(page, `[zvStorage.p.cachedMessagesMap.g1.length, zvStorage.p.navigationHistory]`)).toEqual([
    3e6,
    ['last'],
  ])
  await context.close()
})

test('a tab that another one has left behind starts without the caches of before', async () => {
  const context = await site.openProfile()
  const page = await open(context)
  await run(page, `zvStorage.set('linkMetaData', ['old']), zvStorage.set('newMessage/g1', 'draft')`)
  // The cache has to be stored first, otherwise its absence after the reload would prove nothing.
  await stored(page, 'linkMetaData')
  await run(page, `zvStorage.reloadWithoutSaving()`)
  await started(page, 2)
  expect(await run(page, `({ ...zvStorage.p })`)).toEqual({ 'newMessage/g1': 'draft' })
  await context.close()
})

/** What has reached the database, as one text. */
const IN_DATABASE = `new Promise((done) => {
  const request = indexedDB.open('zv-db')
  request.onsuccess = () => {
    const all = request.result.transaction('items').objectStore('items').getAll()
    all.onsuccess = () => (request.result.close(), done(JSON.stringify(all.result)))
  }
})`

test('what a user has written or sent is as it was after the whole browser was killed', async () => {
  // The profile needs a folder of its own, which outlives the browser: three browsers open it one
  // after the other.
  const folder = await mkdtemp(join(tmpdir(), 'profile-'))
  const openBrowser = async () => {
    const context = await chromium.launchPersistentContext(folder, { executablePath: findChromium() })
    await site.serve(context)
    return { context, page: await open(context) }
  }
  const first = await openBrowser()
  await run(first.page, `zvStorage.set('newMessage/g1', 'first'), zvStorage.set('unsentMessages/g1/1', 'sent since')`)
  await first.context.close()

  const second = await openBrowser()
  // One text is replaced and one removed shortly before the kill. Neither 'first' nor 'sent since'
  // may come back in the third browser.
  await run(second.page, `zvStorage.set('newMessage/g1', 'second'), zvStorage.set('unsentMessages/g1/1', undefined)`)
  await run(second.page, `zvStorage.set('unsentMessages/g1/2', 'waiting')`)
  await expect.poll(() => run(second.page, IN_DATABASE)).toContain('waiting')
  await kill(second.context)

  const third = await openBrowser()
  expect(await run(third.page, `({ ...zvStorage.p })`)).toEqual({
    'newMessage/g1': 'second',
    'unsentMessages/g1/2': 'waiting',
  })
  await third.context.close()
  await rm(folder, { recursive: true })
})

// The second host has no `crypto.subtle`: the token then stays in session storage, and there is no
// key to throw away. The clean-up has to work in both cases.
test.each([
  ['localhost', 'with'],
  ['plain.example', 'without'],
])('after the sign-out nothing of its user stands in the files of the browser: %s, %s encryption', async (host) => {
  const folder = await mkdtemp(join(tmpdir(), 'profile-'))
  const filesWith = async (word: string) => {
    const names = await readdir(folder, { recursive: true, withFileTypes: true })
    // The browser tidies up meanwhile.
    const paths = names.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name))
    // Latin-1 turns each byte into one character, so a plain word can be found in binary files as
    // well. A file that vanishes between listing and reading counts as empty.
    const contents = await Promise.all(paths.map((path) => readFile(path, 'latin1').catch(() => '')))
    return paths.filter((_, index) => contents[index]!.includes(word))
  }
  const context = await chromium.launchPersistentContext(folder, { executablePath: findChromium() })
  await site.serve(context)
  const page = await open(context, '', host)
  await run(page, `ZvNonvolatileStorage.setItem('auth_token', 'a.b.c'), zvStorage.set('linkMetaData', ['Colleague'])`)
  await run(page, `ZvNonvolatileStorage.setItemOnlyNonVolatile('user-directory-cache', 'Colleagues')`)
  await run(page, `ZvNonvolatileStorage.setItem('appTheme', 'DARK')`)
  await expect.poll(() => run(page, IN_DATABASE)).toMatch(/(?=.*"Colleagues").*\[.*Colleague/)
  // Makes sure that the search finds the word while it is there; else the empty result after the
  // clean-up would mean nothing. 'Colleague' is part of 'Colleagues' too, so one search covers
  // both records.
  expect(await filesWith('Colleague')).not.toEqual([])

  // Must come before the clean-up, which does nothing while one of the `SECRETS` is in the map.
  await run(page, `ZvNonvolatileStorage.removeItem('auth_token'), zvStorage.forgetCaches()`)
  await run(page, `ZvNonvolatileStorage.setItemOnlyNonVolatile('user-directory-cache', undefined)`)
  // A clean-up that takes too long on a busy machine is followed by another one, as at the next start screen.
  const traces = () => run(page, `ZvNonvolatileStorage.cleanUp()`).then(() => filesWith('Colleague'))
  await expect.poll(traces).toEqual([])
  // The theme doesn't belong to the user's traces and has to outlast the clean-up.
  expect(await run(page, IN_DATABASE)).toContain('DARK')

  await run(page, `ZvNonvolatileStorage.setItem('auth_token', 'd.e.f')`)
  await stored(page, 'auth_token')
  await page.reload()
  await started(page, 2)
  expect(await run(page, `zvStorage.p.auth_token`)).toBe('d.e.f')
  await context.close()
  await rm(folder, { recursive: true })
})

test('a clean-up that another tab holds up takes nothing of the next session, and brings back what it has taken out', async () => {
  const context = await site.openProfile()
  const [page, busy] = [await open(context), await open(context)]
  await run(
    page,
    `ZvNonvolatileStorage.setItem('auth_token', 'a.b.c'), ZvNonvolatileStorage.setItem('appTheme', 'DARK')`,
  )
  await expect.poll(() => run(page, IN_DATABASE)).toMatch(/(?=.*"auth_token").*DARK/)
  await run(page, `ZvNonvolatileStorage.removeItem('auth_token')`)
  // An open connection that doesn't react to `versionchange` holds up a deletion or upgrade of its
  // database. `void` keeps the connection itself from being the result, which `evaluate` would try
  // to hand over to the test.
  await run(
    busy,
    `new Promise((done) => (indexedDB.open('zv-db').onsuccess = ({ target }) => done(void (window.held = target.result))))`,
  )
  // `run` waits for the promise of `cleanUp`, so the test gets past this line only if the clean-up
  // ends while the other tab still holds the database.
  await run(page, `ZvNonvolatileStorage.cleanUp()`)

  await run(page, `ZvNonvolatileStorage.setItem('auth_token', 'd.e.f')`)
  await stored(page, 'auth_token')
  await run(busy, `held.close()`)
  // While the key can't be had, the token is kept for this tab only. `store` tries again after 5
  // seconds and then after 10 more, about 15 in all, which the 20 seconds leave room for.
  await expect.poll(() => run(page, `localStorage['zv.auth_token']`), { timeout: 20_000 }).toBeTruthy()
  // The exact list also shows that no second database is left behind.
  await expect
    .poll(() => run(page, `indexedDB.databases().then((all) => all.map(({ name }) => name))`))
    .toEqual(['zv-db'])
  expect(await run(page, IN_DATABASE)).toContain('DARK')
  await page.reload()
  await started(page, 2)
  expect(await run(page, `zvStorage.p.auth_token`)).toBe('d.e.f')
  await context.close()
})

/** Ends all processes of a browser at once, as a crash or an empty battery does. */
async function kill(context: BrowserContext) {
  const session = await context.browser()!.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  // Listens before the kill, since the event could otherwise pass unnoticed and the wait would
  // never end.
  const closed = new Promise((resolve) => context.on('close', resolve))
  // No process can catch SIGKILL, so nothing that is still in memory gets written on the way out.
  for (const { id } of processInfo) process.kill(id, 'SIGKILL')
  await closed
}

test('other tabs hear of a new token and of a sign-out, not of a wipe', async () => {
  const context = await site.openProfile()
  const [first, second] = [await open(context), await open(context)]
  await run(first, `ZvNonvolatileStorage.setItem('auth_token', 'a.b.c')`)
  // The handler's token followed by the map's: 'a.b.c' twice without a gap. So the handler was
  // called once, and the new token was already in use.
  await expect.poll(() => run(second, `changes.join() + zvStorage.p.auth_token`)).toBe('a.b.ca.b.c')
  await run(first, `localStorage.clear()`)
  await run(first, `ZvNonvolatileStorage.setItem('auth_token', 'd.e.f')`)
  // The wipe reaches the second tab as an event without a key. Had it been taken for a sign-out,
  // 'gone' would stand between the two tokens.
  await expect.poll(() => run(second, `changes.join()`)).toBe('a.b.c,d.e.f')
  await run(first, `ZvNonvolatileStorage.removeItem('auth_token')`)
  await expect.poll(() => run(second, `changes.join()`)).toBe('a.b.c,d.e.f,gone')
  await context.close()
})

// Each case takes one store away, and the other has to do. The request that never answers swallows
// its listeners, so neither success nor failure is ever reported and only a time limit can end the
// wait.
test.concurrent.each([
  ['no database', `Object.defineProperty(window, 'indexedDB', { value: undefined })`],
  ['a forbidden one', `IDBFactory.prototype.open = () => { throw new DOMException('no', 'SecurityError') }`],
  [
    'one that never answers',
    `IDBFactory.prototype.open = () => Object.create(IDBOpenDBRequest.prototype, { addEventListener: { value() {} } })`,
  ],
  ['no local storage', `Object.defineProperty(window, 'localStorage', { get() { throw new Error('forbidden') } })`],
])('the app works on with %s', async (_, breakIt) => {
  const context = await site.openProfile()
  // Runs before the page's own scripts in every new document, so the store is still broken after
  // the reload.
  await context.addInitScript(breakIt)
  const page = await open(context)
  expect(await run<number>(page, `loadTime`)).toBeLessThan(6000)
  await run(
    page,
    `ZvNonvolatileStorage.setItem('auth_token', 'a.b.c'), zvStorage.set('newMessage', 'draft'), zvStorage.set('linkMetaData', [1])`,
  )
  // Each key goes another way. Without a database the token falls back to session storage and the
  // cache to local storage; without local storage the draft, whose key lacks the slash of the
  // written ones, moves to the database.
  await stored(page, 'auth_token', 'newMessage', 'linkMetaData')
  await page.reload()
  await started(page, 2)
  // Compares these three only, as the map also holds records of its own, such as the mark that
  // `setItem` leaves for the clean-up.
  expect(await run(page, `({ ...zvStorage.p })`)).toMatchObject({
    auth_token: 'a.b.c',
    newMessage: 'draft',
    linkMetaData: [1],
  })
  await context.close()
})

test('an address without encryption keeps the sign-in for the tab', async () => {
  const context = await site.openProfile()
  const page = await open(context, '', 'plain.example')
  expect(await run(page, `isSecureContext`)).toBe(false)
  await run(page, `ZvNonvolatileStorage.setItem('auth_token', 'a.b.c')`)
  await stored(page, 'auth_token')
  await page.reload()
  await started(page, 2)
  // A key missing from local storage reads as undefined, which the joined text spells out: the
  // token is in the map and has not been written there, not even sealed.
  expect(await run(page, `zvStorage.p.auth_token + '|' + localStorage['zv.auth_token']`)).toBe('a.b.c|undefined')
  // A new tab of the same profile shares local storage and the database but has a session storage
  // of its own, so the sign-in must not show up here.
  const other = await open(context, '', 'plain.example')
  expect(await run(other, `zvStorage.p.auth_token`)).toBeUndefined()
  await context.close()
})
