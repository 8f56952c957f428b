// @vitest-environment node
import type { Page, WebSocketRoute } from 'playwright-core'
import { expect, test } from 'vitest'
import { providePhone, SYSTEMS } from './deviceStandIns'
import { useApp } from './support'

const app = useApp('dist-test/device')

const MINUTE = 60_000
/** In milliseconds: the broker's beats are looked for about as often. */
const STEP = 5000

/** A phone that lies there, and time that passes as fast as it can. */
async function openIdle(page: Page) {
  const phone = await providePhone(page)
  const lines = new Set<WebSocketRoute>()
  let isQuiet = false
  await page.routeWebSocket(/\/chat/, (near) => {
    // Also in the demo something changes by itself now and then, of which the server tells.
    near.connectToServer().onMessage((message) => (isQuiet && /^changes:/m.test(String(message))) || near.send(message))
    lines.add(near)
    near.onClose(() => void lines.delete(near))
  })
  await page.clock.install()
  await page.reload()
  await page.locator('.connected, [data-ready=home]').waitFor({ state: 'attached' })
  const { passes } = countCalls(page, () => lines.forEach((line) => line.send('\n')))
  await passes(MINUTE) // what loads ahead
  isQuiet = true
  await passes(MINUTE) // what the last changes lead to
  return { page, ...phone, lines, passes }
}

function countCalls(page: Page, beat: () => void) {
  let count = 0
  const underWay = new Set<object>()
  page.on('request', (request) => {
    if (request.url().includes('/service/')) count++
    underWay.add(request) // code, too, which asks for more
  })
  page.on('requestfinished', (request) => void underWay.delete(request))
  page.on('requestfailed', (request) => void underWay.delete(request))
  return {
    /** Gives how often the app has asked the server meanwhile. */
    async passes(ms: number) {
      const before = count
      for (let step = 0; step < ms / STEP; step++) {
        beat()
        await page.clock.runFor(STEP)
        await expect.poll(() => underWay.size, { interval: 5 }).toBe(0)
      }
      return count - before
    },
  }
}

test.each(['Android', 'iOS'] as const)(
  '%s: the radio rests in a quiet chat, behind other apps, and where the line refuses',
  async (system) => {
    const { page, passes, lines, leave, comeBack } = await openIdle(await app.openGroup('g1', SYSTEMS[system]))
    expect(await passes(20 * MINUTE)).toBeLessThan(20)

    await leave()
    await passes(MINUTE / 4)
    expect(lines.size).toBe(0)
    expect(await passes(20 * MINUTE)).toBe(0)

    await comeBack()
    await expect.poll(() => lines.size).toBe(1)
    expect(await passes(MINUTE)).toBeGreaterThan(0)
    await page.route('**/service/**', (route) => route.abort())
    await page.routeWebSocket(/\/chat/, (near) => near.close())
    for (const line of lines) await line.close()
    // What was asked for on coming back fails first, and is asked for a few times more.
    expect(await passes(20 * MINUTE)).toBeLessThan(120)
  },
)

test('the radio rests at the start page, too', async () => {
  const { passes } = await openIdle(await app.openHome(SYSTEMS.Android))
  expect(await passes(20 * MINUTE)).toBeLessThan(20)
})
