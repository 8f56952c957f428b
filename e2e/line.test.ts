// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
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
