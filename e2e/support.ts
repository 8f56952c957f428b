import { chromium, type Browser, type Page } from 'playwright-core'
import { PASSWORD, startTestServer } from '../backend/testClient'
import { findChromium } from '../scripts/setup.mjs'

export { PASSWORD }

/** The built app with a back end of its own, and people who use it, each in a browser profile of their own. */
export async function startApp(folder = process.env.APP_FOLDER ?? 'dist') {
  const server = await startTestServer({ folder, testSwitches: true })
  const browser: Browser = await chromium.launch({ executablePath: findChromium() })
  const faults: string[] = []

  async function open(path = '', options: Parameters<Browser['newContext']>[0] = {}) {
    const context = await browser.newContext({ viewport: { width: 1280, height: 800 }, locale: 'en', ...options })
    context.setDefaultTimeout(20_000) // before the test's own time is over: the report names the step
    const page = await context.newPage()
    page.on('pageerror', (error) => faults.push(String(error.stack)))
    await page.goto(`${server.origin}/${path}`)
    return page
  }

  /** Signs in as people do, and waits for the home screen. */
  async function signIn(page: Page, name = 'tom@demo.example', password = PASSWORD) {
    await page.getByRole('button', { name: 'Use your own password' }).click()
    await page.getByRole('button', { name: 'Log in' }).click()
    const field = page.locator('input[name=username]')
    await field.fill(name)
    await page.locator('input[name=password]').fill(password)
    await page.locator('input[name=password]').press('Enter')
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
    await page.waitForTimeout(500) // the app takes a second press that follows at once for a slip
  }

  async function signOut(page: Page) {
    await (await openMySpace(page)).getByText(/^(Sign Out|Abmelden)$/).click()
    await page.waitForURL(/#\/(switch|start)/)
  }

  return {
    ...server,
    open,
    signIn,
    seeUser,
    signOut,
    /** What went wrong inside the pages without anybody noticing. */
    faults,
    /** Causes a failure or a delay, as the back end's test switches offer it. */
    cause: (what: 'fail' | 'delay' | 'socket' | 'token' | 'act', body: object) =>
      server.ask(`/test/${what}`, { method: 'POST', body }),
    async stop() {
      await browser.close()
      await server.stop()
    },
  }
}
