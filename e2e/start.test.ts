// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { PHONE, rendered, seeStored, useApp } from './support'

/**
 * Drives the start page in a real Chromium, against a back end that `useApp` resets before each
 * test. `app` is filled in a `beforeAll` hook, so its methods work inside tests but not at the top
 * of the file. A test opens the page as a signed-in user, changes one condition (the width, the
 * medium, the user, another browser, a failing server) and then checks the tasks and news through
 * the two locators below.
 */
const app = useApp()
const WIDE = { viewport: { width: 1440, height: 900 } }

/**
 * Anchored at the start alone, because the button's text also carries the number of tasks. The
 * name goes into the pattern unescaped.
 */
const todo = (page: Page, name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) })
const news = (page: Page) => page.getByRole('region', { name: 'My news' }).getByRole('article')

test('the start page tells what is new and what to do; a group opens from it, and "back" returns', async () => {
  const page = await app.openHome(WIDE)
  await todo(page, 'Events to answer').click()
  const count = await todo(page, 'Events to answer').innerText()
  await expect.poll(() => page.locator('.zv-event').count()).toBe(Number(/\d+/.exec(count)![0]))

  await expect.poll(() => news(page).count()).toBe(5)
  const edges = await news(page).evaluateAll((cards) => cards.map((card) => card.getBoundingClientRect().top))
  // Cards in a row share one exact top, so rows of 1 + 2 + 2 cards leave three values; a pair that
  // is slightly out of line would make four.
  expect(new Set(edges).size).toBe(3) // the first one leads, and the others stand in pairs

  // Listening starts when the five posts are there, so what is recorded comes from the resizing:
  // the fifth post has to return without a new search.
  const asked: string[] = []
  // The posts' likes and views come a moment later, and don't count.
  page.on('request', (request) => /article(?!\/info)/.test(request.url()) && asked.push(request.url()))
  await page.setViewportSize({ width: 390, height: 844 })
  await expect.poll(() => news(page).count()).toBe(4)
  await page.setViewportSize(WIDE.viewport)
  await expect.poll(() => news(page).count()).toBe(5)
  expect(asked).toEqual([])

  // Paper is narrower, and has the same posts: nobody could swipe to the others.
  await page.emulateMedia({ media: 'print' })
  await page.setViewportSize({ width: 700, height: 990 })
  // Five is also the count before the resize, so a poll would pass on the old state. Hence one
  // reading after `rendered`.
  await rendered(page)
  expect(await news(page).count()).toBe(5)
  await page.emulateMedia({ media: 'screen' })
  await page.setViewportSize(WIDE.viewport)

  await page.getByLabel('Search chats, groups and channels').fill('KITCH')
  await page.locator('[data-ready=home] li').getByText('Kitchen').click()
  await page.waitForURL(/groupId=/)
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await page.waitForURL(/dashboard/)
  await todo(page, 'Events to answer').waitFor()
})

test('on a phone the newest chat is in sight, above the buttons, and the tasks open in place', async () => {
  const page = await app.openHome(PHONE)
  await news(page).first().waitFor()
  const topOf = async (name: string) => (await page.locator(name).first().boundingBox())!.y
  // With the bar at y = 700, the third entry has to begin above 628.
  expect(await topOf('[data-ready=home] li:nth-child(3)')).toBeLessThan((await topOf('#dashboard-action-bar')) - 72)
  expect(await todo(page, 'Events to answer').isVisible()).toBe(false)
  await todo(page, 'To do').tap()
  await todo(page, 'Events to answer').tap()
  await page.locator('.zv-event').first().waitFor()
})

test('nothing moves under the pointer of whoever signs in next', async () => {
  const page = await app.openHome(WIDE)
  await app.signOut(page)
  // Otherwise the loop below could measure the list of the user who has just left.
  await page.locator('.dashboard').waitFor({ state: 'detached' })
  await app.cause('delay', { match: 'GET /service/', ms: 200 })
  // Not awaited yet: the loop has to run in the page while the sign-in goes on. A reload in
  // between would end it with an error.
  const tops = page.evaluate(async () => {
    const seen = new Set<number>()
    for (let hasTasks = false; !hasTasks || !seen.size;) {
      await new Promise(requestAnimationFrame)
      hasTasks = Boolean(document.querySelector('.dashboard__todos button'))
      const chat = document.querySelector('.dashboard__recent li')
      // Entries that are still transparent or hidden don't count. A chat first seen at 300 and
      // pushed to 420 by the tasks gives two values, and the test fails.
      if (chat?.checkVisibility({ opacityProperty: true, visibilityProperty: true }))
        seen.add(chat.getBoundingClientRect().top)
    }
    return seen.size
  })
  await app.signIn(page, 'lea')
  expect(await tops).toBe(1)
})

test('what is done elsewhere leaves, and a server that fails takes nothing away', async () => {
  const [page, other] = await Promise.all([app.openHome(WIDE), app.openHome(WIDE)])
  const documents = (each: Page) => todo(each, 'Important documents to open')
  await documents(page).waitFor()
  await documents(other).click()
  await other.getByText('Safety rules for the quay').click()
  await documents(other).waitFor({ state: 'detached' })
  // The page refreshes when its window gets the focus back, which these two events imitate.
  const comeBack = () => page.evaluate(() => ['blur', 'focus'].forEach((name) => dispatchEvent(new Event(name))))
  await comeBack()
  await documents(page).waitFor({ state: 'detached' })

  await expect.poll(() => news(page).count()).toBe(5)
  // The record is written when the browser is idle. A reload before that could find no posts to
  // show while the search fails.
  await seeStored(page, 'newestArticleWrappers', 'quay')
  await page.route('**/article/search', (route) => route.fulfill({ status: 500 }))
  await page.reload()
  await page.getByText('Posts could not be refreshed!').waitFor()
  expect(await news(page).count()).toBe(5)
  await page.unroute('**/article/search')
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByText('Posts could not be refreshed!').waitFor({ state: 'detached' })
  expect(await news(page).count()).toBe(5)
})
