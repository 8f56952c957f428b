import { chromium, type Browser, type BrowserContextOptions, type Page, type Route } from 'playwright-core'
import { afterEach, beforeAll, beforeEach, expect } from 'vitest'
import { PASSWORD, startTestServer } from '../backend/testClient'
import { findChromium } from '../scripts/setup.mjs'
import { createPagePool } from './pagePool'
import { settingsFor } from '@/shell/settings'
import { rendered } from '@/testing/servePage'

export { PASSWORD, rendered }

/** Name, keys and addresses of the app, which can be a customer's. */
export const { settings } = settingsFor('tellimora', 'browser')

/** Where somebody is who isn't signed in. */
export const START = /#\/(switch|start|public\/start)/

/** The settings with which Chromium is a phone, for the app too. */
export const PHONE = {
  viewport: { width: 390, height: 844 },
  hasTouch: true,
  isMobile: true,
  userAgent:
    'Mozilla/5.0 (Linux; Android 16) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0.0.0 Mobile Safari/537.36',
}

/** A page lives for seconds: making its scripts faster would take longer than they run. */
const WITHOUT_OPTIMISING = '--js-flags=--no-maglev --no-turbofan'

/** The browser and the apps with their back ends serve all files that a process runs, and end with it. */
let browser: Promise<Browser> | undefined
const apps = new Map<string, ReturnType<typeof startApp>>()

interface Visit extends BrowserContextOptions {
  /** The demo user who is signed in. */
  as?: string
}

/**
 * The built app with a back end for the tests of a file, called where the file begins. Each test finds the data as at
 * the start; after it its pages close, and it fails when something went wrong in them unnoticed.
 */
export function useApp(folder = process.env.APP_FOLDER ?? 'dist', plain?: boolean) {
  const app = {} as Awaited<ReturnType<typeof startApp>>
  beforeAll(async () => {
    const name = `${folder} ${plain}`
    if (!apps.has(name)) apps.set(name, startApp(folder, plain))
    Object.assign(app, await apps.get(name))
  })
  beforeEach(() => app.cause('reset'))
  afterEach(async ({ task }) => {
    await app.closePages(task.result?.state !== 'fail')
    expect(app.faults.splice(0)).toEqual([])
  })
  return app
}

/** The same with a back end that knows no more than the page for whoever provides one. */
export const usePlainApp = () => useApp(undefined, true)

async function startApp(folder: string, plain?: boolean) {
  browser ??= chromium.launch({ executablePath: findChromium(), args: [WITHOUT_OPTIMISING] })
  const [launched, server] = await Promise.all([browser, startTestServer({ folder, testSwitches: true, plain })])
  const faults: string[] = []

  /** A browser of its own with an empty page, which may have served other tests. */
  const pool = createPagePool(server.origin, async (options) => {
    const context = await launched.newContext({ viewport: { width: 1280, height: 800 }, locale: 'en', ...options })
    await context.addInitScript(pressAsPeopleDo)
    await context.addInitScript(holdDecorationsStill)
    context.setDefaultTimeout(30_000) // before the test's own time is over: the report names the step
    context.on('weberror', (error) => faults.push(String(error.error().stack)))
    return context.newPage()
  })

  /** A browser of its own at an address of the app, with nobody signed in. */
  async function open(path = '', options?: BrowserContextOptions) {
    const page = await pool.lend(options)
    await page.goto(`${server.origin}/${path}`)
    return page
  }

  /** What the app has stored after its first start: it takes a signed-in user without that for one of an old version. */
  async function visitFirst() {
    const page = await open()
    await page.waitForURL(START)
    const stored = await page.evaluate(() => ({ ...localStorage }))
    await page.context().close()
    return stored
  }
  let visited: ReturnType<typeof visitFirst> | undefined

  /** A browser of its own in which somebody is signed in already and follows a link, such as "/my-events". */
  async function openLink(link: string, { as = 'tom', ...options }: Visit = {}) {
    const stored = await (visited ??= visitFirst())
    const page = await pool.lend(options)
    // The app takes a token of this tab over into its own storage.
    const token = JSON.stringify(await server.signIn(as))
    const filling = await page.addInitScript(
      ([items, text]) => {
        Object.assign(localStorage, items)
        sessionStorage.setItem('zv.auth_token', text)
      },
      [stored, token] as const,
    )
    await page.goto(`${server.origin}/#${link}`)
    await filling.dispose()
    await page.waitForFunction(() => localStorage.getItem('zv.auth_token'))
    return page
  }

  /** The home screen of somebody who is signed in, with the groups. */
  async function openHome(visit?: Visit) {
    const page = await openLink('/dashboard', visit)
    await page.locator('[data-ready=home] li').first().waitFor()
    return page
  }

  /** As `openHome`, with the chat of a group open and live. */
  async function openGroup(groupId = 'g1', visit?: Visit) {
    const page = await openLink(`/group/messages?groupId=${groupId}`, visit)
    await page.locator('.connected').waitFor({ state: 'attached' })
    return page
  }

  /** From the visitors' start page to the ways into the app, which other builds show at once. */
  async function showWaysIn(page: Page) {
    const signInButton = page.locator('#public-navbar').getByRole('button', { name: /^(Sign in|Anmelden)$/ })
    const ways = page.getByRole('button', { name: /^Use your (own password|company account)$/ })
    await signInButton.or(ways).first().waitFor()
    if (!(await ways.count())) await signInButton.click()
  }

  /** Signs in as people do, and waits for the home screen, or the group, channel or form in which the last session has ended. */
  async function signIn(page: Page, name = 'tom') {
    await showWaysIn(page)
    await page.getByRole('button', { name: 'Use your own password' }).click()
    await page.locator('.choices').getByRole('button', { name: 'Sign in' }).click()
    await page.locator('input[name=username]').fill(`${name}@demo.example`)
    await page.locator('input[name=password]').fill(PASSWORD)
    await page.locator('input[name=password]').press('Enter')
    await page.waitForURL(/#\/(dashboard|group|content|instance)/)
  }

  /** The same with the account that Iris Fontaine has at the company. */
  async function signInAtCompany(page: Page) {
    await showWaysIn(page)
    await page.getByRole('button', { name: 'Use your company account' }).click()
    await page.getByLabel('Password').fill(PASSWORD)
    await page.getByRole('button', { name: /Iris Fontaine/ }).click()
    await page.waitForURL(/dashboard/)
  }

  const openMySpace = async (page: Page) => {
    await page.locator('[id^=header-my-space-button]:visible').click()
    return page.getByRole('dialog')
  }

  /** Waits for the name of whoever is signed in. */
  async function seeUser(page: Page, name: string) {
    const mySpace = await openMySpace(page)
    await mySpace.getByRole('heading', { name }).waitFor()
    await page.keyboard.press('Escape')
    await mySpace.waitFor({ state: 'detached' })
  }

  /** `losses`: what its user is told of, and leaves behind. */
  async function signOut(page: Page, losses?: string) {
    await (await openMySpace(page)).getByText(/^(Sign out|Abmelden)$/).click()
    const question = page.getByRole('alertdialog')
    if (losses) await question.getByText(losses).waitFor()
    if (losses) await question.getByRole('button', { name: /^(Sign out|Abmelden)$/ }).click()
    await page.waitForURL(START)
  }

  return {
    ...server,
    open,
    openLink,
    openHome,
    openGroup,
    showWaysIn,
    signIn,
    signInAtCompany,
    seeUser,
    signOut,
    /** What went wrong inside the pages without anybody noticing. */
    faults,
    closePages: pool.takeBack,
  }
}

/** For a server that has forgotten who is signed in: visitors get their answers as before. */
export const knowNobody = (route: Route) =>
  route.request().headers()['x-auth-token'] ? route.fulfill({ status: 401 }) : route.continue()

/** Waits for the code with which people leave and come back without a connection; it follows the first screen. */
export const wayOutLoaded = (page: Page) =>
  page.waitForFunction(
    () =>
      ['MySpace', 'visitor'].every((part) =>
        performance.getEntriesByType('resource').some(({ name }) => RegExp(`/${part}-.{8}\\.js$`).test(name)),
      ) && [...document.querySelectorAll<HTMLLinkElement>('link[rel=stylesheet]')].every(({ sheet }) => sheet),
  )

/**
 * The app takes a second press of a button that follows at once for a slip. People wait longer, journeys don't: for that
 * guard, which listens on the document, half a second lies between all presses but the two of a double click.
 */
function pressAsPeopleDo() {
  const now = performance.now.bind(performance)
  let presses = 0
  performance.now = () => now() + (window.event?.currentTarget === document ? presses * 500 : 0)
  const count = (event: Event) => void (presses += Number(!(event instanceof MouseEvent) || event.detail < 2))
  for (const name of ['mousedown', 'keydown']) window.addEventListener(name, count, { capture: true })
}

/** What moves until a screen has loaded, or to be noticed: the busier the machine, the more often it would be drawn. */
function holdDecorationsStill() {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync('.q-skeleton::after, .bell-animation { animation: none !important }')
  document.adoptedStyleSheets.push(sheet)
}

/**
 * Drags a finger over the screen of a phone, so many pixels to the right and down. Its touch stops what still rolls on:
 * the result is how far the page is `scrolled` then.
 */
export async function drag(
  page: Page,
  [x, y]: [number, number],
  [right, down]: [number, number],
  scrolled = () => Promise.resolve(0),
) {
  const finger = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove', way: number) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x: x + right * way, y: y + down * way }] })
  await touch('touchStart', 0)
  const before = await scrolled()
  for (let step = 1; step <= 20; step++) await touch('touchMove', step / 20)
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  return before
}

/** Waits until the browser has stored a text in one of the app's large records, which it writes when it is idle. */
export const seeStored = (page: Page, key: string, text: string) =>
  expect.poll(() => storedText(page, `map/${key}`)).toContain(text)

/** What the app has in its database under a key; "undefined" when there is nothing. */
export const storedText = (page: Page, key: string) =>
  page.evaluate(async (name) => {
    const done = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => request.addEventListener('success', () => resolve(request.result)))
    const database = await done(indexedDB.open('zv-db'))
    const record = await done(database.transaction('items').objectStore('items').get(name))
    database.close()
    return String(record?.value)
  }, key)
