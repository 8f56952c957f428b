// @vitest-environment node
import type { Page, Request } from 'playwright-core'
import { expect, test } from 'vitest'
import { postsOf } from '../backend/channel/posts'
import { messagesOf } from '../backend/chat/messages'
import { formsOf } from '../backend/form/forms'
import { startLine } from './line'
import { useApp } from './support'

const app = useApp()

const PHOTO = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
  'base64',
)

/**
 * Returns once "Done" is clicked, whether or not the upload has got through, so a caller that
 * needs the upload waits for its request itself.
 */
async function attach(page: Page, name: string) {
  await page.getByRole('button', { name: 'Attach files' }).click()
  const select = page.getByRole('button', { name: 'Select files' })
  // Waiting starts before the click, as an event that fires earlier would be missed.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), select.click()])
  await chooser.setFiles({ name, mimeType: 'image/png', buffer: PHOTO })
  await page.getByRole('button', { name: 'Done' }).click()
}

test('a photo goes anew when its connection has stopped in a tunnel', async () => {
  const line = await startLine(app.origin)
  const page = await app.open()
  // Installed before the app loads, so that its timers run on this clock and runFor can bring
  // their time forward.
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
  // Makes sure that the second upload began inside the tunnel; leaving earlier would let it go out
  // on a working line.
  await stuck
  line.leaveTunnel()
  // Connections caught by the tunnel stay silent, so the stuck request cannot finish. Within 25
  // seconds of page time the app has to give it up and upload again.
  await Promise.all([page.waitForEvent('requestfinished', isUpload), page.clock.runFor(25_000)])
  await page.locator('.composer__send.is-ready').click()
  // Messages whose id still contains temp_id do not count; the last of the others must hold both
  // photos.
  await expect.poll(() => page.locator('.zv-message:not([id*=temp_id])').last().locator('img').count()).toBe(2)
  line.stop()
})

/**
 * Both helpers read the backend's own data afresh at each call, so a poll sees what has arrived
 * since.
 */
const posts = () => [...postsOf(app.tenant()).get('c1a25')!.comments.values()].map(({ text }) => text)
const messages = () => messagesOf(app.tenant(), 'g1').map(({ content }) => content)

test.each([
  { place: '/content/c1?articleId=c1a25', field: '#footerBarArticleCommentTextarea', call: '/comment', said: posts },
  { place: '/group/messages?groupId=g1', field: '.composer', call: '/group/g1', said: messages },
])('$call: what is written in a tunnel holds nobody up, and is out once, seconds after the tunnel', async (written) => {
  const line = await startLine(app.origin)
  const page = await app.open()
  await page.clock.install()
  await page.goto(line.origin)
  await app.signIn(page)
  await page.goto(`${line.origin}/#${written.place}`)
  const field = page.locator(written.field)
  // An editor can be hidden behind a "Comment" button at first; whichever of the two shows up is
  // clicked, then the editor itself.
  const openField = field.getByRole('button', { name: 'Comment', exact: true })
  await openField.or(field.locator('.ProseMirror')).first().click()
  await field.locator('.ProseMirror').click()
  await page.keyboard.type('From the train')
  const isSent = (request: Request) => request.method() === 'POST' && request.url().endsWith(written.call)

  line.enterTunnel()
  const stuck = page.waitForRequest(isSent)
  await page.keyboard.press('Enter')
  await stuck
  await page.locator('.zv-comment, .zv-message').filter({ hasText: 'From the train' }).waitFor()
  expect(await page.locator('.zv-notice--busy').count()).toBe(0)
  line.leaveTunnel()
  await page.clock.runFor(9000)
  const sent = () => written.said().filter((text) => text.includes('From the train'))
  await expect.poll(() => sent().length).toBe(1)
  await expect.poll(() => page.locator('.unsent, .zv-message[id*=temp_id]').count()).toBe(0)
  // Counted again once the page has nothing unsent left: a retry that was stored twice would give
  // 2 here.
  expect(sent()).toHaveLength(1)
  line.stop()
})

test('a form that is sent in a tunnel waits with its file, and goes out after the app was ended', async () => {
  const line = await startLine(app.origin)
  const page = await app.open()
  await page.goto(line.origin)
  await app.signIn(page)
  await page.goto(`${line.origin}/#/instance/t3/list`)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const question = (title: string) =>
    page.locator('.zv-question').filter({ has: page.getByRole('heading', { name: title }) })
  await press('Send new form')
  await question('Your name').getByRole('textbox').fill('Tom')
  await question('Your message').getByRole('textbox').fill('From the train')
  await question('Files').getByRole('button').click()
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press('Select files')])
  await chooser.setFiles('README.md')
  await page.getByRole('button', { name: 'Next', exact: true }).waitFor() // its title can be changed

  line.enterTunnel()
  await press('Next')
  await press('Send form')
  await page.locator('.zv-row').filter({ hasText: 'Waiting to be sent' }).waitFor()
  line.leaveTunnel()
  // The order matters: the line works again before the old connections are cut. One that is opened
  // while the tunnel lasts is accepted but joined to nothing, and would stay silent for good.
  line.disconnect()
  page.on('dialog', (warning) => void warning.accept()) // its file is on its way
  await page.reload()
  // A form counts as sent when the last entry of its history leads to CONFIRM; one without history
  // does not.
  const sent = () =>
    [...formsOf(app.tenant()).forms.values()].filter(({ histories }) => histories.at(-1)?.to === 'CONFIRM')
  const answers = () =>
    sent().map(({ items }) => ['t3text', 't3file'].map((id) => items.find((item) => item.id === id)!))
  // Other confirmed forms may be in the list; one pair of this text and exactly one file value is
  // enough.
  await expect
    .poll(answers)
    .toContainEqual([
      expect.objectContaining({ value: 'From the train' }),
      expect.objectContaining({ values: [expect.any(String)] }),
    ])
  line.stop()
})
