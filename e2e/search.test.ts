// @vitest-environment node
import { expect, test } from 'vitest'
import { useApp } from './support'

const app = useApp()

test('a member searches a word, reads on around a message that has it, and goes on into the chat; a found post leads to its channel', async () => {
  const page = await app.openHome()
  await page.getByRole('button', { name: 'Search', exact: true }).click()
  const search = page.getByRole('dialog', { name: 'Search the app' })
  await search.getByLabel('Search').fill('spundwand')
  await search.getByLabel('Search').press('Enter')
  await search.getByRole('tab', { name: /^Messages \d/ }).waitFor()
  await search.getByRole('button', { name: /drei Dinge/ }).click()

  const around = page.getByRole('dialog', { name: 'Project Harbour' })
  const messages = around.getByRole('article')
  await around.locator('#show-messages-scroll-to').getByText('drei Dinge').waitFor()
  const before = await messages.count()
  await around.getByRole('button', { name: 'Newer messages' }).click()
  await expect.poll(() => messages.count()).toBe(before + 5)

  await around.getByRole('button', { name: 'Jump to group' }).click()
  await page.waitForURL(/group\/messages.*groupId=g1/)
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)

  await page.getByRole('button', { name: 'Search', exact: true }).click()
  await search.getByLabel('Search').fill('quay')
  await search.getByLabel('Search').press('Enter')
  await search.getByRole('button', { name: 'News' }).first().click()
  await page.waitForURL(/content\/c1/)
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
})
