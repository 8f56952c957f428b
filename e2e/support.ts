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

  return {
    ...server,
    open,
    signIn,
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
