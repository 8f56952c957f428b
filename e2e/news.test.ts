// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { PHONE, rendered, seeStored, useApp } from './support'

/**
 * Tests how posts of channels are listed, read, liked and ordered, on pages of one or two users.
 * Posts are found as articles with a heading, and as the start page shows posts too, tests that go
 * there and back wait until it is gone before they measure. New posts come from outside through
 * app.cause, and an "online" event then makes the open page ask for them. Positions are compared
 * only after the page has been rendered.
 */
const app = useApp()

const posts = (page: Page) => page.getByRole('article')
const post = (page: Page, heading: string | RegExp) =>
  posts(page).filter({ has: page.getByRole('heading', { name: heading }) })
/**
 * This reads what is there at the moment and does not wait, so callers wait for their posts first
 * or poll.
 */
const headings = (page: Page) => posts(page).getByRole('heading', { level: 2 }).allTextContents()

test('a like counts for everybody, and goes back when it is refused', async () => {
  const [tom, lea] = await Promise.all([app.openLink('/content/c1'), app.openLink('/content/c1', { as: 'lea' })])
  // The two users may read the post in different languages, so both headings are accepted.
  const storm = (page: Page) => post(page, /Storm warning|Sturmwarnung/)
  await storm(lea).getByText('9 Likes').waitFor()
  // Without the exact name, "Liked" and the button with the count could match as well.
  await storm(tom).getByRole('button', { name: 'Like', exact: true }).click()
  await storm(tom).getByText('10 Likes').waitFor()
  await lea.reload()
  // After a reload Lea's number comes from the server, which shows that the like did not only
  // change Tom's page.
  await storm(lea).getByText('10 Likes').waitFor()

  // Taking the like back is refused once. The count may drop to 9 for a moment, but has to return
  // to 10 with the message.
  await app.cause('fail', { match: 'reaction', status: 500, times: 1 })
  await storm(tom).getByRole('button', { name: 'Liked' }).click()
  await tom.getByText('Reaction not set').waitFor()
  await storm(tom).getByText('10 Likes').waitFor()
})

test.each([
  ['desktop', {}],
  ['phone', PHONE],
])(
  'scrolling to the end finds each post once (%s), and keeps its place; after a restart the first ones are there at once',
  async (_name, device) => {
    const page = await app.openLink('/content/c1', device)
    await posts(page).first().waitFor()
    const count = () => posts(page).count()
    await expect
      .poll(async () => {
        // Each round scrolls to the last post known so far, which makes the page load the next
        // ones, until 26 are there.
        await posts(page).last().scrollIntoViewIfNeeded()
        return count()
      })
      .toBe(26)
    expect(await page.getByText('{###').count()).toBe(0) // the mark of a picture
    const shown = await headings(page)
    // A set drops repeated headings, so a post listed twice would make it smaller than the list.
    expect(new Set(shown).size).toBe(shown.length)

    // Whoever looks at another screen finds the same post in the same place.
    await posts(page).nth(20).scrollIntoViewIfNeeded()
    await rendered(page)
    const top = () =>
      posts(page)
        .nth(20)
        .evaluate((each) => Math.round(each.getBoundingClientRect().top))
    const before = await top()
    await page.locator('#home-button').click()
    await page.waitForURL(/dashboard/)
    await page.getByRole('button', { name: 'Back', exact: true }).click()
    await page.waitForURL(/content/)
    await expect.poll(async () => Math.abs((await top()) - before)).toBeLessThan(2) // it can lie between two pixels

    // The heading must have reached the browser's store before the reload, because it can come
    // from nowhere else afterwards.
    await seeStored(page, 'contentMetaData', shown[0]!)
    // The handler neither answers nor passes anything on, so requests to the service hang. A post
    // that appears now was kept in the browser.
    await page.route('**/service/**', () => {})
    await page.reload()
    await post(page, shown[0]!).waitFor()
  },
)

test('owners order the posts of a handbook by key and by hand, and readers find that order', async () => {
  const [mara, tom] = await Promise.all([app.openLink('/content/c3', { as: 'mara' }), app.openLink('/content/c3')])
  // The fifth post has to be there on both pages, or the orders noted next would be incomplete.
  await posts(mara).nth(4).waitFor()
  await posts(tom).nth(4).waitFor()
  const [before, firstOfTom] = [await headings(mara), await headings(tom)]
  await mara.getByRole('button', { name: 'Beiträge sortieren' }).click()
  const dialog = mara.getByRole('dialog')
  const handle = (heading: string) => dialog.getByRole('button', { name: `Verschieben: ${heading}` })
  // Two steps down turn 0 1 2 3 4 into 1 2 0 3 4. Dragging the last one onto post 1 then gives 4 1
  // 2 0 3, the order expected below.
  await handle(before[0]!).press('ArrowDown')
  await handle(before[0]!).press('ArrowDown')
  await handle(before[4]!).dragTo(handle(before[1]!))
  const wanted = [4, 1, 2, 0, 3].map((place) => before[place])
  await expect.poll(() => dialog.locator('strong').allTextContents()).toEqual(wanted)
  await dialog.getByRole('button', { name: 'Speichern' }).click()
  await expect.poll(() => headings(mara)).toEqual(wanted)

  await tom.reload()
  // Tom's headings can be in another language, so the same places are applied to his own list from
  // before.
  await expect.poll(() => headings(tom)).toEqual([4, 1, 2, 0, 3].map((place) => firstOfTom[place]))
  await tom.getByRole('button', { name: 'Show posts' }).click()
  await expect.poll(() => tom.getByRole('dialog').getByRole('listitem').count()).toBe(5)
  // Readers get the same dialog with its five entries, but without handles to move them.
  expect(await tom.getByRole('dialog').locator('.zv-handle').count()).toBe(0)
})

test('a link to a post of a channel that is closed to the user says so and leads home', async () => {
  // The post belongs to c1 by its id, while the link names c99. The user gets a message and then
  // lands on the start page.
  const page = await app.openLink('/content/c99?articleId=c1a20')
  await page.getByText('You have no access to this post').waitFor()
  await page.waitForURL(/#\/dashboard/)
})

test('a post opens by a tap and by a link on the screen; "back" closes it, and it stays closed', async () => {
  const page = await app.openLink('/content/c1')
  await posts(page).first().waitFor()
  const heading = page.getByRole('dialog').getByRole('heading', { name: 'Storm warning' })
  // Both ways open the same post: a press on its heading in the list, and a change of the hash as
  // a link would make it.
  const ways = [
    () => post(page, 'Storm warning').getByRole('heading').click(),
    () => page.evaluate(() => void (location.hash = '#/content/c1?articleId=c1a26')),
  ]
  // The second round starts from the list the first one returned to, so an address or dialog left
  // behind would show.
  for (const open of ways) {
    await open()
    await heading.waitFor()
    await expect.poll(() => page.url()).toContain('articleId=c1a26')
    await page.goBack()
    await heading.waitFor({ state: 'detached' })
    await expect.poll(() => page.url()).not.toContain('articleId')
    await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  }
})

test('whoever comes back to the list of all news after a new post still reaches its end', async () => {
  const page = await app.openLink('/my-articles')
  await posts(page).first().waitFor()
  // The list from before the new post has to be stored first, so that the reload starts with it
  // and meets a server whose list has grown by one at the top.
  await seeStored(page, 'newestArticleWrappers', 'c1a17')
  await app.cause('act', { action: 'post', userId: 'u3', channelId: 'c1', heading: 'Fire drill', content: 'At ten.' })
  await page.reload()
  await post(page, 'Fire drill').waitFor()
  // This post stands at the far end, so reaching it shows that the list did not stop early after
  // the shift.
  const welcome = post(page, 'Welcome to this channel')
  await expect
    .poll(async () => {
      await posts(page).last().scrollIntoViewIfNeeded()
      return welcome.count()
    })
    .toBe(1)
})

test('on the start page of a phone, the newest post comes into sight', async () => {
  await app.cause('clock', { minutes: 10 * 24 * 60 }) // no post is highlighted any more, which would stay first
  const page = await app.openHome(PHONE)
  await posts(page).first().waitFor()
  await app.cause('act', { action: 'post', userId: 'u3', channelId: 'c1', heading: 'Fire drill', content: 'At ten.' })
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await post(page, 'Fire drill').waitFor()
  await rendered(page)
  // A post that has been moved out to the left has a negative x, so a value above 0 means the
  // start page turned to the new one.
  expect((await post(page, 'Fire drill').boundingBox())!.x).toBeGreaterThan(0)
})

test.each([
  ['a channel', /^\s*News/],
  ['all news', 'My news at a glance'],
])(
  'whoever comes back to %s for a new post begins at the top, else where the last visit has ended',
  async (_list, name) => {
    const page = await app.openHome()
    // One locator serves both cases: the entry of a channel and the button for all news. The
    // pattern is tied to the beginning, so "My news at a glance" does not match it.
    const way = page.locator('[data-ready=home] li, .dashboard__posts button', { hasText: name })
    const home = () => page.locator('#header-logo:visible, .home-logo:visible').first().click()
    const list = page.locator('.scrollArea:visible', { has: page.locator('article') })
    const top = () => list.evaluate((box) => box.scrollTop)
    async function visit() {
      await way.click()
      // The start page has articles of its own, and without this wait one of them could pass for
      // the first post of the list.
      await page.locator('[data-ready=home]').waitFor({ state: 'detached' })
      await posts(page).first().waitFor()
      await rendered(page)
    }
    await visit()
    await list.evaluate((box) => (box.scrollTop = 600))
    await rendered(page)
    await home()
    await visit()
    // The place was 600, and anything over 500 will do, which leaves room for small changes in the
    // layout.
    expect(await top()).toBeGreaterThan(500)
    await home()
    await app.cause('act', { action: 'post', userId: 'u3', channelId: 'c1', heading: 'Fire drill', content: 'At ten.' })
    await page.evaluate(() => window.dispatchEvent(new Event('online')))
    // The badge at the channel and the post on the start page show that the news has arrived
    // before the next visit begins.
    await page
      .locator('[data-ready=home] li', { hasText: /^\s*News/ })
      .locator('.q-badge')
      .waitFor()
    await post(page, 'Fire drill').waitFor()
    await visit()
    expect(await top()).toBe(0)
  },
)

test('a new post counts as seen when it has come, and is marked while its reader is there', async () => {
  const page = await app.openHome()
  const entry = page.locator('[data-ready=home] li', { hasText: /^\s*News/ })
  const home = () => page.locator('#header-logo:visible, .home-logo:visible').first().click()
  await entry.click()
  await posts(page).first().waitFor()
  await expect.poll(() => entry.locator('.q-badge').count()).toBe(0)
  await home()
  // The answer with the new post is held back, which leaves time to enter the channel and leave it
  // again before the post is there.
  const answer = await app.hold('GET /service/content/v1/channel/c1/article/published')
  await app.cause('act', { action: 'post', userId: 'u3', channelId: 'c1', heading: 'Fire drill', content: 'At ten.' })
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  // Without this the visit could begin before the page has asked at all.
  await answer.asked()
  await entry.click()
  await page.waitForURL(/content/)
  await home()
  // The visit took place before the post came, so it must still count as unread.
  await expect.poll(() => entry.locator('.q-badge').textContent()).toBe('1')
  await entry.click()
  await page.waitForURL(/content/)
  // The new post comes above what somebody reads, which stays where it is.
  await page.locator('[data-ready=home]').waitFor({ state: 'detached' })
  // A handle stays with this one element. The locator nth(2) would point to another post as soon
  // as a new one is put in above.
  const read = (await posts(page).nth(2).elementHandle())!
  const top = () =>
    read.evaluate((each) => {
      // The distance is taken from the top of the scrolling box, so a box that moves on the screen
      // does not spoil it: a card at 150 in a box at 50 gives 100.
      const [card, list] = [each, each.closest('.scrollArea')!].map((part) => part.getBoundingClientRect().top)
      return card! - list!
    })
  await read.evaluate((each) => each.scrollIntoView())
  await rendered(page)
  const before = await top()
  // Only now does the post arrive, with its reader in the channel. It gets its mark, and the post
  // being read may move by less than 2 pixels.
  await answer.release()
  await post(page, 'Fire drill').getByText('new', { exact: true }).waitFor()
  await rendered(page)
  expect(Math.abs((await top()) - before)).toBeLessThan(2)
  await home()
  // This time the post was there during the visit, so the badge has to be gone.
  await expect.poll(() => entry.locator('.q-badge').count()).toBe(0)
})
