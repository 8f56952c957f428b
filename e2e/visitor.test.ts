// @vitest-environment node
import { expect, test } from 'vitest'
import { START, useApp } from './support'

const app = useApp()

test('a visitor reads a post, opens a link, plays the quiz to its result and signs in', async () => {
  const page = await app.open()
  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
  await page.getByRole('article', { name: 'Our roof has started to work' }).click()
  const post = page.getByRole('dialog')
  await post.getByRole('heading', { name: 'Our roof has started to work' }).waitFor()
  expect(await post.getByRole('button', { name: 'Comment' }).count()).toBe(0)
  await page.keyboard.press('Escape')
  await post.waitFor({ state: 'detached' })
  await page.getByRole('article', { name: 'Our roof has started to work' }).click()
  await post.getByRole('button', { name: 'News' }).click() // its channel
  await page.waitForURL(/public\/overview\/c1/)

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
  await page.goBack() // the quiz is one step
  await page.waitForURL(/externalcontent/)
  await app.signIn(page)
  await page.evaluate(() => void (location.hash = '/my-events')) // typed: an entry of its own in the browser's history
  await page.locator('.my-events').waitFor() // until then, the way there closes what is opened
  await app.signOut(page)

  const place = () => page.evaluate(() => history.state.position as number)
  const last = await place()
  await page.goBack() // nothing of the last user, and one step nearer to the way out
  await page.getByText('Not signed in').waitFor()
  await page.waitForURL(START)
  expect(await place()).toBe(last - 1)
  expect(await page.getByText('Project Harbour').count()).toBe(0)
})
