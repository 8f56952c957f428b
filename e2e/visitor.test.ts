// @vitest-environment node
import type { Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { postsOf } from '../backend/channel/posts'
import { rendered, START, useApp } from './support'

const app = useApp()

test('a visitor reads a post, opens a link, plays the quiz to its result and signs in', async () => {
  const page = await app.open()
  // Takes the first button of that exact name, because Playwright refuses to click a locator that
  // matches several.
  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
  await page.getByRole('article', { name: 'Our roof has started to work' }).click()
  const post = page.getByRole('dialog')
  await post.getByRole('heading', { name: 'Our roof has started to work' }).waitFor()
  // count() doesn't wait. A zero tells something only because the heading of the post has been
  // awaited before.
  expect(await post.getByRole('button', { name: 'Comment' }).count()).toBe(0)
  expect(await page.title()).toContain('Our roof has started to work') // for a bookmark
  await page.keyboard.press('Escape')
  await post.waitFor({ state: 'detached' })
  expect(await page.title()).toMatch(/^Start/)
  await page.getByRole('article', { name: 'Our roof has started to work' }).click()
  await post.getByRole('button', { name: 'News' }).click() // its channel
  await page.waitForURL(/public\/overview\/c1/)
  const cards = page.getByRole('main').getByRole('article')
  // One button that visitors do get has to be there first, else the count below would be zero
  // simply because no card has come yet.
  await cards.getByRole('button', { name: 'Share' }).first().waitFor()
  expect(await cards.getByText(/^(Like|Comment|PUBLIC)$/).count()).toBe(0) // for members

  await press('Send inquiry')
  await page.getByLabel('Your message').fill('Half a question')
  await page.keyboard.press('Escape')
  await press('Discard changes')
  await page.getByRole('dialog').first().waitFor({ state: 'detached' })

  await press('Quick links & apps')
  await press('Help with the app')
  await page.waitForURL(/public\/externalcontent\/l1/)
  expect(await page.getByRole('button', { name: 'Menu of the day' }).count()).toBe(0) // for members

  await press('Port quiz')
  await press('Play')
  for (const answer of ['Bow', 'The crane operator', '20 feet']) await press(answer)
  await page.getByText('2 of 3 correct').waitFor()
  // After Play and three answers, a single step back has to leave the quiz for the page of the
  // link.
  await page.goBack() // the quiz is one step
  await page.waitForURL(/externalcontent/)
  await app.signIn(page)
  await page.evaluate(() => void (location.hash = '/my-events')) // typed: an entry of its own in the browser's history
  await page.locator('.my-events').waitFor() // until then, the way there closes what is opened
  await app.signOut(page)

  // The number of the current entry in the browser's history. It falls by one with a step back and
  // would rise with an entry that the app adds.
  const place = () => page.evaluate(() => history.state.position as number)
  const last = await place()
  await page.goBack() // nothing of the last user, and one step nearer to the way out
  await page.getByText('Not signed in').waitFor()
  await page.waitForURL(START)
  // If signing out ended at place 7, this has to be 6. An app that went to the start by adding an
  // entry would be back at 7, and visitors could never step out of it.
  expect(await place()).toBe(last - 1)
  expect(await page.getByText('Project Harbour').count()).toBe(0)
})

test('the way to sign in comes with its texts, and what is opened before all others are there waits for them', async () => {
  const page = await app.open()
  const others: Route[] = []
  // Holds the English texts back: a route that is neither continued nor answered leaves its
  // request open until the loop below lets it go.
  await page.route('**/assets/en-*.js', (route) => void others.push(route))
  const keys: string[] = []
  await page.exposeFunction('noteKey', (key: string) => void keys.push(key))
  await page.addInitScript(() => {
    const look = () => {
      // Finds the key of a text that is shown in place of the text itself. It takes at least three
      // parts, so "login.password.title" matches, but "example.com" doesn't.
      const key = /\b[a-z]\w*(\.[a-z]\w*){2,}/.exec(document.body?.textContent ?? '')
      if (key) (window as never as { noteKey(key: string): void }).noteKey(key[0])
    }
    // Watches the document rather than its body, which doesn't exist yet when this script runs.
    // Init scripts only work from the next load on, hence the reload.
    new MutationObserver(look).observe(document, { subtree: true, childList: true, characterData: true })
  })
  await page.reload()
  await app.showWaysIn(page)
  await page.getByRole('button', { name: 'Use your own password' }).click()
  await page.locator('.choices').getByRole('button', { name: 'Sign in' }).click()
  // Begins to listen before the click, or a quick answer could be missed. finished() waits for the
  // whole file, not just for its headers.
  const code = page.waitForResponse(/ForgotpasswordStart-.*js/).then((answer) => answer.finished())
  await page.getByRole('button', { name: 'Forgot password?' }).click()
  await code
  await rendered(page)
  // Without a request held back, the page would have had nothing to wait for, and the empty list
  // of keys would prove nothing.
  expect(others.length).toBeGreaterThan(0)
  for (const route of others) await route.continue()
  await page.getByRole('button', { name: 'Get me a new password' }).waitFor()
  expect(keys).toEqual([])
})

test("at the first visit the organisation's settings are asked for once, before the app has started", async () => {
  const page = await app.open()
  await page.getByRole('article').first().waitFor()
  const asked = await page.evaluate(() =>
    performance
      .getEntriesByType('resource')
      .sort((a, b) => a.startTime - b.startTime)
      .flatMap(({ name }) => /config\/app\/search|\/visitor-.*js/.exec(name) ?? []),
  )
  // The list has to match as a whole: a second request for the settings, or one that began after
  // the visitor script, fails here.
  expect(asked).toEqual(['config/app/search', expect.stringContaining('visitor')])
})

test('a post that is changed while visitors look at it keeps its files', async () => {
  const page = await app.open('#/public/overview/c1')
  const card = page.getByRole('article').filter({ has: page.locator('.zv-documents') })
  await card.first().waitFor()
  // Changes the posts that the server holds, in each of their languages, so the new heading shows
  // whichever one the page uses.
  for (const { languages } of postsOf(app.tenant()).values())
    for (const texts of Object.values(languages)) texts.heading = 'Changed'
  await page.clock.setFixedTime(Date.now() + 61_000)
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  // The locator only takes cards with documents. One that got its new heading but lost its files
  // would no longer match, and this wait would fail.
  await card.getByRole('heading', { name: 'Changed' }).first().waitFor()
})
