// @vitest-environment node
import { expect, test } from 'vitest'
import { useApp } from './support'

const app = useApp()
/** Options of no other test: its pages begin here, and none of them has served so many that it ends. */
const OWN = { timezoneId: 'Asia/Tokyo' }

/** What a test finds in its page before the app has started. */
async function openBare() {
  const page = await app.open('version.json', OWN)
  const found = await page.evaluate(async () => ({
    stored: { ...localStorage, ...sessionStorage },
    databases: await indexedDB.databases(),
    cookie: document.cookie,
    mark: document.documentElement.title,
    places: history.length,
  }))
  return { page, found }
}

test('a page serves the next test as if it were new, or not at all', async () => {
  const first = await openBare()
  const home = await app.openHome(OWN) // another one: the first is still in use
  expect(home).not.toBe(first.page)
  await home.evaluate(() => (document.cookie = 'left=over'))
  await home.addInitScript(() => addEventListener('load', () => (document.documentElement.title = 'left over')))
  await home.route('**/version.json', (route) => route.abort())
  await first.page.setViewportSize({ width: 500, height: 500 })
  await app.closePages(true)
  expect(first.page.isClosed()).toBe(true)

  const next = await openBare()
  expect(next.page).toBe(home)
  expect(next.found).toEqual(first.found)
  await app.closePages(false)
  expect(home.isClosed()).toBe(true)
})
