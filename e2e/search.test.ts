// @vitest-environment node
import { expect, test } from 'vitest'
import { addMessages } from '../backend/chat/messages'
import { useApp } from './support'

/**
 * Follows one person from the search to a message, into its chat and back, and then from a found
 * post to its channel. The chat is first filled with newer lines, so the hit lies far above what a
 * chat loads by itself. The steps build on each other: the way back only works because the search
 * stays in the page's history below the chat.
 */
const app = useApp()

/** Fills a chat with so many new lines that what was written before isn't loaded when it opens. */
function write(groupId: string, count: number) {
  // The times lie one millisecond apart and all in the past: of 200 lines the first gets now -
  // 200, the last now - 1. The ids are counted from 0 in each call, so a second call for the same
  // chat would repeat them.
  const lines = Array.from({ length: count }, (_, n) => ({
    id: `line${n}`,
    userId: 'u1',
    content: `Line ${n}`,
    messageType: 'TEXT' as const,
    systemMessage: false,
    creationDate: Date.now() - count + n,
  }))
  addMessages(app.tenant(), groupId, lines)
}

test('a member searches words, reads on around a message that has them, goes on into the chat and back to the hits; a found post leads to its channel', async () => {
  write('g1', 200)
  const page = await app.openHome()
  await page.getByRole('button', { name: 'Search', exact: true }).click()
  const search = page.getByRole('dialog', { name: 'Search the app' })
  // The message has "Dinge" with a capital, so case must not matter, and both words have to be
  // found without being typed as a phrase.
  await search.getByLabel('Search').fill('dinge Spundwand')
  await search.getByLabel('Search').press('Enter')
  await search.getByRole('tab', { name: /^Messages \d/ }).waitFor()
  const hit = search.getByRole('button', { name: /drei Dinge/ })
  await hit.click()

  const around = page.getByRole('dialog', { name: 'Project Harbour' })
  const messages = around.getByRole('article')
  await around.locator('#show-messages-scroll-to').getByText('drei Dinge').waitFor()
  // Counted before the press, because the next check is about the difference: one press adds five
  // messages.
  const before = await messages.count()
  await around.getByRole('button', { name: 'Newer messages' }).click()
  await expect.poll(() => messages.count()).toBe(before + 5)

  await around.getByRole('button', { name: 'Jump to group' }).click()
  await page.waitForURL(/group\/messages.*groupId=g1/)
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  const shown = page.getByRole('log').getByText('drei Dinge')
  // To be in the document isn't enough. A top edge below 100 pixels means that the chat has
  // scrolled so far that the line is not hidden above.
  await expect.poll(() => shown.evaluate((element) => element.getBoundingClientRect().top)).toBeGreaterThan(100)
  await page.goBack()
  // The way back must restore the hits and also put the focus on the one that was opened, so the
  // keyboard can go on from there.
  await expect.poll(() => hit.evaluate((element) => element === document.activeElement)).toBe(true)
  await page.keyboard.press('Escape')
  await page.waitForURL(/dashboard/)
  await search.waitFor({ state: 'detached' })

  await page.getByRole('button', { name: 'Search', exact: true }).click()
  await search.getByLabel('Search').fill('quay')
  await search.getByLabel('Search').press('Enter')
  await search.getByRole('button', { name: 'News' }).first().click()
  // A post has no dialog around it: the search closes and the channel itself opens.
  await page.waitForURL(/content\/c1/)
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
})
