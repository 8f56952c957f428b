// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { postsOfChannel } from '../backend/channel/posts'
import { useApp } from './support'

const app = useApp()
/**
 * The dark scheme gives the page colours that would show up in a careless copy, and reading the
 * clipboard needs the permissions. `as const` makes the list readonly, which is why the tests pass
 * a fresh copy of it.
 */
const VISIT = { as: 'mara', colorScheme: 'dark', permissions: ['clipboard-read', 'clipboard-write'] } as const

/** Marks everything that one looks at, and copies it. */
async function copyAll(page: Page) {
  await page.keyboard.press('ControlOrMeta+a')
  return copy(page)
}

/**
 * Copies what is marked at the moment. `getType` rejects when a format is absent, so each copy
 * must offer both plain text and HTML.
 */
async function copy(page: Page) {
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
  // Each writer must stand before the words: Lea's name, her message on one line and its age,
  // perhaps the heading of the day, then Mara's name with a colon.
  expect(text).toMatch(
    /Brandt, Lea\s+Tom, kannst du[^\n]+\s+vor [^\n]+\s+(Heute\s+)?Lindt, Mara:\s+Die Presse war begeistert/,
  )
  expect(text).not.toContain('Kalender') // the menu
  // One empty line between paragraphs is fine, two in a row are not: "a\n\nb" passes and
  // "a\n\n\nb" fails.
  expect(text).not.toMatch(/\n\s*\n\s*\n/)

  // Three quick clicks mark a message up to where the next one begins.
  await page.evaluate(() => {
    // The selection ends at offset 0 of the next article, so it touches that element without
    // containing any of its words.
    const [message, next] = [...document.querySelectorAll('[role=log] .zv-user-text p')].slice(-2)
    getSelection()!.setBaseAndExtent(message!, 0, next!.closest('[role=article]')!, 0)
  })
  // Text must stand directly before the closing tags: `Hello</div></div>` passes, while an empty
  // element left over from the next message would fail.
  expect((await copy(page)).html).toMatch(/[^>](<\/div>)+$/)

  await page.goto(`${app.origin}/#/content/c1?articleId=c1a24`)
  const post = page.getByRole('dialog')
  await post.locator('table').click()
  const copied = await copyAll(page)
  // The image must carry its own data, so that it can be pasted where the app's addresses don't
  // work.
  expect(copied.html).toMatch(/<h2>[^<]+<\/h2>.*<img [^>]*src="data:.*<table border="1">/s)
  expect(copied.text).not.toContain('Kalender')
  expect(copied.html).not.toMatch(/background|rgb/)
})

test('lines and things to do stay what they are in copies, and a link among them opens when the mouse slips', async () => {
  const box = '<input type="checkbox" disabled checked>'
  const words = '<span class="todo-list__label__description">Ask <a href="#/my-events">when</a></span>'
  const post = postsOfChannel(app.tenant(), 'c1').find(({ id }) => id === 'c1a25')!
  // Every language gets the same text, so the test doesn't depend on the one that the visitor
  // reads.
  for (const language of Object.values(post.languages))
    language!.contentText = `<p>Before</p><ul class="todo-list"><li><label class="todo-list__label">${box}${words}</label></li></ul><p>Gate 2<br>&nbsp; Hall 3</p>`
  const page = await app.openLink('/content/c1?articleId=c1a25', { ...VISIT, permissions: [...VISIT.permissions] })
  const link = page.getByRole('dialog').getByRole('link', { name: 'when' })
  await page.getByRole('dialog').getByText('Before').click()
  await expect.poll(async () => (await copyAll(page)).html).toMatch(/^(?!.*background).*<input [^>]*checked.*Ask/s)
  // Marks the text of the post alone, so the lines can be compared without the rest of the dialog.
  await link.evaluate((element) => getSelection()!.selectAllChildren(element.closest('.zv-user-text')!))
  const copied = await copy(page)
  expect(copied.html).toMatch(/Gate 2<br>&nbsp; Hall 3/)
  expect(copied.text).toContain('Gate 2\n  Hall 3') // hard blanks would stop code that is copied

  const { x, y } = (await link.boundingBox())!
  // The button goes down at 8 pixels and up at 10, while the text is still marked. Such a small
  // slip must count as a click on the link, not as marking or dragging.
  await page.mouse.move(x + 8, y + 8)
  await page.mouse.down()
  await page.mouse.move(x + 10, y + 8)
  await page.mouse.up()
  await page.waitForURL(/my-events/)
})
