/*
 * Starts one Chromium that the screenshot scripts share, and hands them pages that are already
 * signed in. open gives its caller a fresh context in a named size, gets a token over HTTP and
 * returns once the dashboard is ready; shot writes a picture, and end closes the browser, so it
 * comes last.
 */
import { chromium } from 'playwright-core'
const out = '/tmp/groups-look/'
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' })
const sizes = { desktop: { viewport: { width: 1440, height: 900 } }, phone: { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }, small: { viewport: { width: 360, height: 640 }, hasTouch: true, isMobile: true } }
export async function open(size, name = 'lea', dark = false) {
  const context = await browser.newContext({ ...sizes[size], locale: 'en', colorScheme: dark ? 'dark' : 'light' })
  const page = await context.newPage()
  page.on('pageerror', (e) => console.log('ERR', e.stack))
  page.on('console', (m) => m.type() === 'error' && !m.text().includes('404') && console.log('console', m.text()))
  const r = await fetch('http://localhost:4215/service/authentication/v1/login', { method: 'POST', headers: { 'X-TENANT-KEY': 'tellimora', 'Content-Type': 'application/json' }, body: JSON.stringify({ username: name + '@demo.example', password: 'Sunny-Harbour-7', rememberMe: true }) })
  const token = r.headers.get('X-AUTH-TOKEN')
  await page.goto('http://localhost:4215/')
  await page.waitForURL(/#\/(switch|start)/)
  // sessionStorage belongs to an origin, so one of its pages must be loaded first; a JSON file
  // runs no script that could touch the token.
  await page.goto('http://localhost:4215/version.json')
  await page.evaluate((t) => sessionStorage.setItem('zv.auth_token', t), JSON.stringify(token))
  await page.goto('http://localhost:4215/#/dashboard')
  await page.locator('[data-ready=home]').waitFor()
  return page
}
export const shot = (page, name) => page.waitForTimeout(500).then(() => page.screenshot({ path: out + name + '.png' }))
export const end = () => browser.close()
