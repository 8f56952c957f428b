import { chromium } from 'playwright-core'
const origin = 'http://127.0.0.1:4213'
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' })
let state
export const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }
export async function open(link, as = 'tom', options = {}) {
  if (!state) {
    const c = await browser.newContext({ locale: 'en' })
    const p = await c.newPage()
    await p.goto(origin)
    await p.waitForURL(/#\/(switch|start)/)
    state = await c.storageState()
    await c.close()
  }
  const c = await browser.newContext({
    viewport: { width: 1440, height: 900 },
    locale: 'en',
    storageState: state,
    ...options,
  })
  c.setDefaultTimeout(8000)
  c.on('weberror', (e) => console.log('ERR', e.error().stack))
  const p = await c.newPage()
  p.on('console', (m) => {
    if (/error|warn/.test(m.type())) console.log(m.type(), m.text().slice(0, 300))
  })
  await p.goto(origin + '/version.json')
  const r = await fetch(origin + '/service/authentication/v1/login', {
    method: 'POST',
    headers: { 'X-TENANT-KEY': 'tellimora', 'Content-Type': 'application/json' },
    body: JSON.stringify({ username: as + '@demo.example', password: 'Sunny-Harbour-7', rememberMe: true }),
  })
  await p.evaluate((t) => sessionStorage.setItem('zv.auth_token', t), JSON.stringify(r.headers.get('X-AUTH-TOKEN')))
  await p.goto(origin + '/#' + link)
  await p.waitForTimeout(1500)
  return p
}
export const shot = (p, n) => p.screenshot({ path: `/tmp/picker-look/${n}.png` })
export const close = () => browser.close()
