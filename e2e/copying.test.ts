// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { useApp } from './support'

const app = useApp()
const VISIT = { as: 'mara', colorScheme: 'dark', permissions: ['clipboard-read', 'clipboard-write'] } as const

/** Marks everything that one looks at, and copies it. */
async function copyAll(page: Page) {
  await page.keyboard.press('ControlOrMeta+a')
  await page.keyboard.press('ControlOrMeta+c')
  return page.evaluate(async () => {
    const [item] = await navigator.clipboard.read()
    const read = async (type: string) => (await item!.getType(type)).text()
    return { text: await read('text/plain'), html: await read('text/html') }
  })
}

test('messages and posts are copied as text, with their writers, and without the looks of the page or what lies behind', async () => {
  const page = await app.openGroup('g1', { ...VISIT, permissions: [...VISIT.permissions] })
  await page.getByText('Die Presse war begeistert').click()
  await page.locator('[role=log]').focus()
  // The code for it comes with the first words that are marked.
  await expect.poll(async () => (await copyAll(page)).html).not.toMatch(/style=|<img|<svg/)
  const { text } = await copyAll(page)
  expect(text).toMatch(/Brandt, Lea\s+Tom, kannst du[^\n]+\s+vor [^\n]+\s+Lindt, Mara:\s+Die Presse war begeistert/)
  expect(text).not.toContain('Kalender') // the menu

  await page.goto(`${app.origin}/#/content/c1?articleId=c1a24`)
  const post = page.getByRole('dialog')
  await post.locator('table').click()
  const copied = await copyAll(page)
  expect(copied.html).toMatch(/<h2>[^<]+<\/h2>.*<img [^>]*src="data:.*<table border="1">/s)
  expect(copied.text).not.toContain('Kalender')
  expect(copied.html).not.toMatch(/background|rgb/)
})
