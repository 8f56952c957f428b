// @vitest-environment node
import { describe, expect, test } from 'vitest'
import { PHONE, START, useApp, wayOutLoaded, settings } from './support'

const app = useApp()
const multi = useApp('dist-test/multi')
const device = useApp('dist-test/device')

test('a sign-in lasts over a reload and the loss of local storage, a sign-out as well', async () => {
  const page = await app.open()
  await page.waitForURL(START)
  await app.signIn(page)
  await page.reload()
  await app.seeUser(page, 'Keller, Tom')

  // The cleared storage counts only once the document loads anew, which an address without a
  // fragment brings about. The app must then find the session somewhere else.
  await page.evaluate(() => localStorage.clear())
  await page.goto(`${app.origin}/`)
  await page.waitForURL(/dashboard/)

  await app.signOut(page)
  await page.evaluate(() => localStorage.clear())
  await page.goto(`${app.origin}/`)
  await page.waitForURL(START)
  await page.goto(`${app.origin}/#/dashboard`)
  await page.getByText('Please sign in first.').waitFor()
  // The notice can be there before the address has changed back, so the address is polled rather
  // than read once.
  await expect.poll(() => page.url()).toMatch(START)
})

test('typed addresses lead where the user may go', async () => {
  const page = await app.openHome()
  // The pattern below wants "#/" right before "dashboard", so the typed "#/app-admin/dashboard"
  // doesn't match it. Only being led elsewhere ends the wait.
  await page.goto(`${app.origin}/#/app-admin/dashboard`)
  await page.waitForURL(/#\/dashboard/)
  await page.goto(`${app.origin}/#/group/events?groupId=g1`)
  await page.getByRole('button', { name: 'Subscribe to events' }).click()
  await page.getByRole('dialog').waitFor()
  // Only the part after the # changes, so the browser keeps the document. The dialog goes only if
  // the app itself closes it.
  await page.goto(`${app.origin}/#/my-documents?tenantKey=${settings.serverTenantKey}`)
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  await page.goto(`${app.origin}/#/public/form/t3`)
  await page.waitForURL(/#\/instance\/t3\/list/)

  await page.goto(`${app.origin}/#/no/such/place`)
  await page.getByText('URL not found').waitFor()
  await page.waitForURL(/#\/dashboard/)
  await page.goto(`${app.origin}/#/my-documents?tenantKey=${settings.serverTenantKey}`)
  await page.waitForURL(/my-documents/)
})

describe('failures of the back end', () => {
  test.each([
    [401, START, undefined],
    [521, /#\/dashboard/, 'Necessary work on the system'],
  ])('%i, whatever asked for it', async (status, url, notice) => {
    const page = await app.openHome()
    await app.seeUser(page, 'Keller, Tom')
    // Set up after the user has been seen, so that the first load can't use up the single failure.
    // The reload asks for the same user again and gets it.
    await app.cause('fail', { status, times: 1, match: 'GET /service/user/v1/u4' })
    await page.reload()
    if (notice) await page.getByText(notice).first().waitFor()
    await page.waitForURL(url)
  })

  test('503, when the user waits for the answer', async () => {
    const page = await app.openHome()
    await page.getByRole('button', { name: 'Notifications' }).click()
    await app.cause('fail', { status: 503, times: 1, match: 'PUT /service/badge/v1/user/reset' })
    await page.getByText('Mark all as read').click()
    await page.getByText('System malfunction').waitFor()
  })
})

test('code that did not arrive: a reload leads where the user wanted to go', async () => {
  const page = await app.openHome()
  const code = '**/assets/chat-*.js'
  // The route must stand before the reload: a document that already has the module would not ask
  // for it again.
  await page.context().route(code, (route) => route.abort())
  await page.reload() // the home screen fetches the code of groups ahead
  await page.getByText('Project Harbour').first().click()
  const reload = page.getByRole('button', { name: 'Reload app' })
  await reload.waitFor()
  await page.context().unroute(code)
  await reload.click()
  // The click on the group had failed before the reload, so its g1 in the address shows that the
  // wanted place outlived the reload.
  await page.waitForURL(/group\/messages.*groupId=g1/)
  await page.getByText('Öztürk, Jonas').first().waitFor()

  // A picture isn't of the wrong kind when only the code that crops it is missing.
  await page.context().route('**/assets/ImageCrop-*.js', (route) => route.abort())
  await page.getByRole('button', { name: 'Attach files' }).click()
  const select = page.getByRole('button', { name: 'Select files' })
  // The wait for the file chooser starts together with the click. Started after it, it could miss
  // the event.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), select.click()])
  await chooser.setFiles('backend/document/demo/files/quay.jpg')
  await reload.waitFor()
  app.faults.length = 0 // the failed navigation
})

test('without a connection a missing part can be tried again, and signing out works', async () => {
  // No other test asks for such a page: one that has served before can have the missing part in its cache.
  const page = await app.openHome({ acceptDownloads: false })
  // Browsers keep 250 resource entries by default and drop the later ones. As an init script this
  // runs before the reloaded page asks for anything, so the record has room from the start.
  await page.addInitScript(() => performance.setResourceTimingBufferSize(2000))
  await page.reload()
  // Must come before the connection is cut: what hasn't been loaded by then can't be fetched for
  // signing out.
  await wayOutLoaded(page)
  await page.context().setOffline(true)
  await app.seeUser(page, 'Keller, Tom')
  await page.locator('[id^=header-my-space-button]:visible').click()
  await page.getByRole('button', { name: 'Settings & notifications' }).click()
  const missing = page.getByText('Part of the app is missing')
  // Both messages have the same text, so the id tells them apart. The first must leave the page
  // before the wait for the second means anything.
  const firstId = await missing.getAttribute('id')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Try again' }).click()
  await page.locator(`#${firstId}`).waitFor({ state: 'detached' })
  await missing.waitFor() // again, over the app that is still there
  await page.getByRole('button', { name: 'Close' }).last().click()
  await page.getByText('Sign out', { exact: true }).click()
  await page.waitForURL(START)
  await app.showWaysIn(page)
  await page.getByRole('button', { name: 'Use your own password' }).waitFor()
})

test('an app for many organisations first asks for the own one, and keeps it when its stored record is damaged', async () => {
  const page = await multi.open('#/legal/privacy')
  await page.waitForURL(/#\/start/)
  await page.getByRole('textbox').fill('tellimora')
  await page.getByRole('button', { name: 'Next' }).click()
  await page.waitForURL(/#\/switch/)
  await multi.signIn(page)
  await page.goto(`${multi.origin}/version.json`) // without the app, which would write the record again
  await page.evaluate(async () => {
    localStorage.setItem('zv.lastUsedTenantProperties', '{"tenantKey":')
    // Opened without a version, the database comes as the app has left it. The app must have run
    // before, or there would be no "items" store to write to.
    const request = indexedDB.open('zv-db')
    await new Promise((done) => (request.onsuccess = done))
    const transaction = request.result.transaction('items', 'readwrite')
    transaction.objectStore('items').put({ key: 'lastUsedTenantProperties', value: 'damaged' })
    // Leaving the page before the transaction is complete could lose the write, and the stored
    // record would still be whole.
    await new Promise((done) => (transaction.oncomplete = done))
  })
  await page.goto(multi.origin)
  await multi.seeUser(page, 'Keller, Tom')
})

test('the device build runs in a browser too', async () => {
  const page = await device.openHome()
  expect(await page.locator('body').getAttribute('class')).toContain('zv-platform-device')
})

test('the text is as large as the system’s own on an iPhone', async () => {
  const page = await app.open('', PHONE)
  await page.addInitScript(() => {
    // Only iPhones know this font, which is that of the page here.
    const { supports } = CSS
    // Answers yes to a condition such as "font: -apple-system-body" and passes others on to the
    // browser's own function, which is taken out before it is replaced.
    CSS.supports = (...rule: [string]) => rule[0].includes('-apple-system-body') || supports(...rule)
    const sheet = new CSSStyleSheet()
    sheet.replaceSync('body { font-size: 34px !important }')
    document.adoptedStyleSheets.push(sheet)
  })
  // Init scripts run only in documents that load after they were added, so the page that is
  // already open needs a reload.
  await page.reload()
  await page.locator('html.zv-large-text').waitFor()
})

test('before the app has loaded, the page has the colour of the last visit', async () => {
  const page = await app.openHome({ colorScheme: 'dark' })
  const background = () => page.evaluate(() => getComputedStyle(document.documentElement).backgroundColor)
  await page.locator('body.dark').waitFor({ state: 'attached' })
  const dark = await background()
  // The colour must be stored before the page is left, or the next visit would have nothing to go
  // by.
  await expect.poll(() => page.evaluate(() => localStorage.getItem('firstPaint'))).toContain('dark')
  // The app is gone before the colour scheme changes. Still running, it could notice the light
  // scheme and store that instead.
  await page.goto('about:blank')
  await page.emulateMedia({ colorScheme: 'light' })
  await page.route('**/assets/*.js', () => {}) // never comes
  // With scripts that never arrive the load event doesn't come either, so the navigation waits
  // only for the document to begin.
  await page.goto(app.origin, { waitUntil: 'commit' })
  await page.locator('#splash').waitFor()
  // The system asks for light by now and no script of the app has arrived, so a dark background
  // can come only from the last visit.
  expect(await background()).toBe(dark)
})

test('a browser that is too old says so in its language, and the oldest that will do runs the app', async () => {
  const page = await app.open('', { locale: 'de-DE' })
  const tooOld = await page.addInitScript(() => Reflect.deleteProperty(Intl, 'Segmenter'))
  await page.goto(app.origin, { waitUntil: 'commit' })
  await page.getByRole('heading', { name: 'Bitte aktualisieren' }).waitFor()
  // Without this the next load would lack the Segmenter too and end at the same notice.
  await tooOld.dispose()

  // Unlike the Segmenter, these two may be missing: the app has to start and show its ways in
  // without them.
  await page.addInitScript(() => {
    Reflect.deleteProperty(URL, 'canParse')
    Reflect.deleteProperty(Element.prototype, 'checkVisibility')
  })
  await page.goto(app.origin)
  await page.waitForURL(START)
  await page.getByRole('button', { name: 'Anmelden' }).first().waitFor()
})
