// @vitest-environment node
import type { Page, Request } from 'playwright-core'
import { expect, test } from 'vitest'
import { postsOf } from '../backend/channel/posts'
import { startLine } from './line'
import { useApp } from './support'

const app = useApp()

const PHOTO = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
  'base64',
)

async function attach(page: Page, name: string) {
  await page.getByRole('button', { name: 'Attach files' }).click()
  const select = page.getByRole('button', { name: 'Select files' })
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), select.click()])
  await chooser.setFiles({ name, mimeType: 'image/png', buffer: PHOTO })
  await page.getByRole('button', { name: 'Done' }).click()
}

test('a photo goes anew when its connection has stopped in a tunnel', async () => {
  const line = await startLine(app.origin)
  const page = await app.open()
  await page.clock.install()
  await page.goto(line.origin)
  await app.signIn(page)
  await page.getByText('Project Harbour').first().click()
  await page.locator('.connected').waitFor({ state: 'attached' })
  const isUpload = (request: { url(): string }) => request.url().endsWith('/multipart')
  await Promise.all([page.waitForEvent('requestfinished', isUpload), attach(page, 'first.png')])

  line.enterTunnel()
  const stuck = page.waitForRequest(isUpload)
  await attach(page, 'second.png')
  await stuck
  line.leaveTunnel()
  await Promise.all([page.waitForEvent('requestfinished', isUpload), page.clock.runFor(25_000)])
  await page.locator('.composer__send.is-ready').click()
  await expect.poll(() => page.locator('.zv-message:not([id*=temp_id])').last().locator('img').count()).toBe(2)
  line.stop()
})

test('what is written in a tunnel holds nobody up, and is out once, seconds after the tunnel', async () => {
  const line = await startLine(app.origin)
  const page = await app.open()
  await page.clock.install()
  await page.goto(line.origin)
  await app.signIn(page)
  await page.goto(`${line.origin}/#/content/c1?articleId=c1a25`)
  const footer = page.locator('#footerBarArticleCommentTextarea')
  await footer.getByRole('button', { name: 'Comment', exact: true }).click()
  await footer.locator('.ProseMirror').click()
  await page.keyboard.type('From the train')
  const isSent = (request: Request) => request.method() === 'POST' && request.url().endsWith('/comment')

  line.enterTunnel()
  const stuck = page.waitForRequest(isSent)
  await page.keyboard.press('Enter')
  await stuck
  await page.locator('.zv-comment').filter({ hasText: 'From the train' }).waitFor()
  expect(await page.locator('.zv-notice--busy').count()).toBe(0)
  line.leaveTunnel()
  await page.evaluate(() => ['offline', 'online'].forEach((name) => window.dispatchEvent(new Event(name))))
  await page.clock.runFor(6000)
  const sent = () =>
    [...postsOf(app.tenant()).get('c1a25')!.comments.values()].filter(({ text }) => text.includes('From the train'))
  await expect.poll(() => sent().length).toBe(1)
  await expect.poll(() => page.locator('.unsent').count()).toBe(0)
  expect(sent()).toHaveLength(1)
  line.stop()
})
