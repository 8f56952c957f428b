// @vitest-environment node
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { inflateSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { channelsOf } from '../backend/channel/channels'
import { commentsFrom, postsOf } from '../backend/channel/posts'
import { PHONE, rendered, useApp } from './support'

/**
 * Drives the app in browser pages while reading and changing the server's data directly through
 * `app.tenant()`, so a test can compare what a page shows with what is stored. The small helpers
 * take the page and build their locators anew on each call, which lets them survive reloads and
 * dialogs that close and open again. Failures are staged in two places: `app.cause('fail', …)`
 * lets the server refuse, while `page.route` loses or replaces an answer on its way. Either has to
 * be in place before the action that is to meet it. Results that arrive late are polled, and plain
 * `expect` stands where the state must already hold.
 */
const app = useApp()
/**
 * The value after `articleId=` is also the key of the post in `postsOf(app.tenant())`: c1a25 is
 * the one with Margarethe in its heading, c1a20 the one about the harbour festival.
 */
const SHIP = '/content/c1?articleId=c1a25'
const FESTIVAL = '/content/c1?articleId=c1a20'

/**
 * The filter is needed because other things have the role of a dialog too, such as the one named
 * "Edit comment".
 */
const post = (page: Page) => page.getByRole('dialog').filter({ has: page.locator('.zv-article') })
const footer = (page: Page) => page.locator('#footerBarArticleCommentTextarea')
/**
 * Exists only while the comment box is open, which is why `write` counts it first.
 */
const field = (page: Page) => footer(page).locator('.ProseMirror')
/**
 * `hasText` finds a part of the text in any case of letters, so the words have to be unique among
 * the comments drawn; with two matches a click or `waitFor` fails.
 */
const comment = (page: Page, words: string) => post(page).locator('.zv-comment').filter({ hasText: words })
const heading = (page: Page, name: RegExp) => post(page).getByRole('heading', { name }).waitFor()
const gone = (page: Page) => post(page).waitFor({ state: 'detached' })
/**
 * Reduces the address to the app's own route: `…/#/content/c1?tenantKey=ab&articleId=c1a25`
 * becomes `/content/c1?articleId=c1a25`. If the key was the sole parameter, the `?` left at the
 * end goes as well. Without a `#` in the address this throws.
 */
const address = (page: Page) =>
  page
    .url()
    .split('#')[1]!
    .replace(/tenantKey=\w+&?/, '')
    .replace(/\?$/, '')
/** The app asks anew for what it has missed. */
const comeBack = (page: Page) =>
  page.evaluate(() => ['offline', 'online'].forEach((name) => window.dispatchEvent(new Event(name))))

/**
 * Leaves the words unsent: the caller presses Enter or "Send". Text that is already in the field
 * stays, and empty words merely open the field and give it the focus.
 */
async function write(page: Page, words: string) {
  // `count()` doesn't wait, so this tells whether the field is there at this moment. An open field
  // must skip the click, as the button may not be there any more.
  if (!(await field(page).count())) await footer(page).getByRole('button', { name: 'Comment', exact: true }).click()
  await field(page).click()
  await page.keyboard.type(words)
}
/**
 * The action is looked for in the whole page and not in the comment, so it works wherever the menu
 * is drawn.
 */
async function choose(page: Page, words: string, action: string) {
  await comment(page, words).hover()
  await comment(page, words).getByRole('button', { name: /^Menu/ }).click()
  await page.getByRole('button', { name: action }).click()
}

test('a link opens its post in a fresh tab; closing cleans the address, and links lead from post to post', async () => {
  const page = await app.openLink(SHIP)
  await heading(page, /Margarethe/)
  await expect.poll(() => address(page)).toBe(SHIP)
  // The other new posts lie below it: they count as seen from now on.
  await page.locator('.zv-post').first().waitFor({ state: 'attached' })
  // The wait starts before the key is pressed and is awaited after it: a request that goes out at
  // once would otherwise be missed.
  const othersAreSeen = page.waitForRequest(/c1\/type\/ARTICLE_PUBLISHED/)
  await page.keyboard.press('Escape')
  await othersAreSeen
  await gone(page)
  await expect.poll(() => address(page)).toBe('/content/c1')

  // The card opens the post in two ways, by its number of comments and by its heading, so both are
  // tried, with a close in between.
  const card = page.locator('.zv-post').filter({ hasText: 'Margarethe' })
  await card.getByText(/\d comments/).click()
  await heading(page, /Margarethe/)
  await page.keyboard.press('Escape')
  await gone(page)
  await card.locator('h2').click()
  await heading(page, /Margarethe/)
  await expect.poll(() => address(page)).toBe(SHIP)
  // The comment consists of the address of another post in the same app. Its visible text
  // therefore contains `articleId`, by which the next step finds it.
  await write(page, `${app.origin}/#${FESTIVAL} `)
  await page.keyboard.press('Enter')
  await comment(page, 'articleId').getByRole('link').click()
  await heading(page, /harbour festival/)
  // The linked post has to take the place of the first one; a second dialog on top of it would
  // make this 2.
  await expect.poll(() => post(page).count()).toBe(1)
  await expect.poll(() => address(page)).toBe(FESTIVAL)

  // A picture over the post has the keyboard for itself.
  await post(page).getByRole('button', { name: 'Image' }).first().click()
  // Focus counts as being in the picture viewer when the focused element or one of its ancestors
  // is `.pswp`. Tab must not carry it out to the post behind.
  const hasKeyboard = () => page.evaluate(() => Boolean(document.activeElement!.closest('.pswp')))
  await expect.poll(hasKeyboard).toBe(true)
  await page.keyboard.press('Tab')
  expect(await hasKeyboard()).toBe(true)
  await page.keyboard.press('Escape')
  await page.locator('.pswp').waitFor({ state: 'detached' })
  // Escape may close the picture but not the post below: had it done so, the address would have
  // lost the article and the reload would show no heading.
  await page.reload()
  await heading(page, /harbour festival/)
  await page.getByRole('button', { name: 'Close', exact: true }).click()
  await gone(page)
  await expect.poll(() => address(page)).toBe('/content/c1')

  // Only the part after `#` differs, so the browser doesn't load the page again: the running app
  // has to notice the new address by itself.
  await page.goto(`${app.origin}/#/content/c1?articleId=none`)
  await page.getByText('The post is not available').waitFor()
  await expect.poll(() => address(page)).toBe('/content/c1')
})

test('the address of a post from "My news" opens it again, as far scrolled as it was, and "back" closes it', async () => {
  const page = await app.openLink('/my-articles')
  await page
    .getByRole('main')
    .getByText(/Margarethe/)
    .first()
    .click()
  await heading(page, /Margarethe/)
  expect(address(page)).toBe(SHIP)
  // Going back leads to the list and not out of the app, so opening the post must have added an
  // entry to the history.
  await page.goBack()
  await gone(page)
  expect(address(page)).toBe('/my-articles')

  await page
    .getByRole('main')
    .getByText(/Margarethe/)
    .first()
    .click()
  await heading(page, /Margarethe/)
  const text = post(page).locator('.zv-dialog__content')
  // A page under test doesn't really go into the background. `hidden` is therefore shadowed by a
  // property on the document itself, and the event is sent by hand. The scroll position has to be
  // set before, as this is the moment at which the app can still keep it; the reload removes the
  // property again.
  await text.evaluate((box) => {
    box.scrollTop = 150
    Object.defineProperty(document, 'hidden', { value: true })
    document.dispatchEvent(new Event('visibilitychange'))
  })
  await page.reload() // the phone has ended the page behind another app
  await heading(page, /Margarethe/)
  await expect.poll(() => text.evaluate(({ scrollTop }) => scrollTop)).toBe(150)
})

test('what somebody reads in a post stays in sight when the phone is turned', async () => {
  // Twenty paragraphs of twenty sentences with 31 characters each, so 620 characters a paragraph.
  // That leaves enough text after the tenth one for it to be scrolled to the very top.
  const content = `<p>${'They load and unload at night. '.repeat(20)}</p>`.repeat(20)
  await app.cause('act', { action: 'post', userId: 'u3', channelId: 'c1', heading: 'Night shift', content })
  const page = await app.openLink('/content/c1', PHONE)
  await page.getByRole('heading', { name: 'Night shift' }).click()
  const text = post(page).locator('.zv-dialog__content')
  const read = post(page).getByText('They load').nth(9)
  await post(page).getByRole('heading', { name: 'Night shift' }).click({ trial: true }) // the dialog has come to rest
  await read.evaluate((paragraph) => paragraph.scrollIntoView())
  await rendered(page)
  // The distance from the top edge of the scrolling box to the paragraph, rounded because boxes
  // can lie on fractions of a pixel. 0 means that the paragraph begins exactly at the edge.
  const below = async () => Math.round((await read.boundingBox())!.y - (await text.boundingBox())!.y)
  expect(await below()).toBe(0)
  // At the new width the lines break elsewhere and the paragraphs above change their height. With
  // an unchanged `scrollTop` another paragraph would be at the edge, so the app has to correct it.
  await page.setViewportSize({ width: 844, height: 390 })
  await expect.poll(below).toBe(0)
})

test('what got no answer and is sent again is there once', async () => {
  const page = await app.openLink(SHIP)
  let lost = 0
  // `fetch` lets the request reach the server and `abort` then hides the answer, so the comment is
  // stored while the page believes that it failed. This happens to the first two posts; a third
  // one passes, and so do requests that just read.
  await page.route('**/c1a25/comment', async (route) => {
    if (route.request().method() === 'GET' || lost === 2) return route.continue()
    lost++
    await route.fetch()
    await route.abort()
  })
  await write(page, 'Once') // a request just after the route begins can slip past it
  await page.keyboard.press('Enter')
  await comment(page, 'Once').getByRole('button', { name: 'Menu: Keller, Tom' }).waitFor()
  expect(lost).toBe(2)
  const stored = postsOf(app.tenant()).get('c1a25')!.comments
  // The server has received the same comment at least three times by now, twice with a lost answer
  // and once with one. One stored entry shows that it recognises the repetition.
  expect([...stored.values()].filter(({ text }) => text.includes('Once'))).toHaveLength(1)
})

test('two people like and comment on a post, and each may change what is theirs', async () => {
  const [tom, lea] = await Promise.all([app.openLink(SHIP), app.openLink(SHIP, { as: 'lea' })])
  await heading(lea, /Margarethe/)
  await write(tom, 'Is there a poster of it?')
  await tom.keyboard.press('Enter')
  await comment(tom, 'poster').waitFor()
  // Waits for `attached` and not for visibility, since a status message may be there for screen
  // readers alone.
  await post(tom).getByRole('status').getByText('Sent').waitFor({ state: 'attached' })
  await expect.poll(() => field(tom).textContent()).toBe('')

  await footer(lea).getByRole('button', { name: 'Kommentieren' }).click() // shows the last comments
  // Makes Lea's page fetch what Tom has written since it was opened.
  await comeBack(lea)
  const seen = comment(lea, 'poster')
  await seen.getByText(/^(new|neu)$/).waitFor()
  await seen.getByRole('button', { name: 'Like', exact: true }).click()
  await seen.getByRole('button', { name: /^1 / }).waitFor()

  await choose(tom, 'poster', 'Edit comment')
  const editor = tom.getByRole('dialog', { name: 'Edit comment' })
  const save = editor.getByRole('button', { name: 'Save' })
  await editor.locator('.ProseMirror').click()
  // Nothing has been changed yet, so there is nothing to save.
  expect(await save.isDisabled()).toBe(true)
  // The click has put the caret somewhere into the text; without this the added words could land
  // in the middle of a word.
  await tom.keyboard.press('Control+End')
  await tom.keyboard.type(' For the canteen')
  await save.click()
  await comment(tom, 'For the canteen').getByText('(edited)').waitFor()
  // Lea's like must survive the edit and also have reached Tom's page.
  await comment(tom, 'For the canteen').getByRole('button', { name: '1 Like' }).waitFor()

  await choose(tom, 'For the canteen', 'Delete comment')
  await tom.getByRole('button', { name: 'Yes, delete' }).click()
  await comment(tom, 'For the canteen').waitFor({ state: 'detached' })
})

test('a like that is refused goes back; a comment that is refused is there to be changed, and one that ends the session goes out after it', async () => {
  const page = await app.openLink(SHIP)
  const liked = footer(page).getByRole('button', { name: /^Liked?$/ })
  // Whether the post is liked at the start isn't assumed: the label is noted, and the refusal has
  // to bring back this very one.
  const before = await liked.textContent()
  await app.cause('fail', { status: 500, times: 1, match: 'reaction' })
  await liked.click()
  await page.getByRole('alertdialog').getByRole('button').click()
  await expect.poll(() => liked.textContent()).toBe(before)

  await write(page, 'Half a thought')
  await app.cause('fail', { status: 500, times: 1, match: 'POST /service/content' })
  await page.keyboard.press('Enter')
  await page.getByRole('alertdialog').getByRole('button').click()
  await expect.poll(() => field(page).textContent()).toBe('Half a thought')

  // These requests are answered within the browser and don't reach the server. What the poll after
  // the sign-in finds can thus come only from a new sending.
  await page.route('**/comment', (route) => route.fulfill({ status: 401 })) // others could end the session before the press
  await footer(page).getByRole('button', { name: 'Send' }).click()
  const reason = page.getByRole('alertdialog', { name: 'Please sign in again' })
  await reason.getByRole('button').click()
  await page.locator('main:focus').waitFor() // the field has gone with its screen
  // Has to come before the sign-in: with the route still there, the comment that goes out after it
  // would end the session again.
  await page.unroute('**/comment')
  await app.signIn(page)
  const texts = () => [...postsOf(app.tenant()).get('c1a25')!.comments.values()].map(({ text }) => text)
  await expect.poll(texts).toContain('<p>Half a thought</p>')
  await write(page, 'Half a thought more')

  // Who loses the channel is led home, and can still copy the words. Of one with public posts these would stay.
  for (const each of postsOf(app.tenant()).values()) each.publicEnabled = false
  // Empty lists let nobody read the channel. The change is made in the server's data behind the
  // page's back, so the page learns of it from the answer to its next request.
  channelsOf(app.tenant()).get('c1')!.readerRestriction = { userIds: [], userGroupIds: [] }
  await page.keyboard.press('Enter')
  await page.waitForURL(/#\/dashboard/)
  await page.getByRole('alertdialog').getByRole('button').click()
  await expect.poll(() => field(page).textContent()).toBe('Half a thought more')
  await post(page).getByRole('button', { name: 'Close' }).click()
  await gone(page)
})

test('markup in a comment neither runs nor gets into its menu', async () => {
  // Two traps of different kinds: the picture can't be loaded and would run its handler unasked,
  // the bold word would do so on the click below. Either would turn the title into "1".
  const text = '<p>5 &lt; 6<img src="x" onerror="document.title = 1"><b onclick="document.title = 1">bold</b></p>'
  // Goes to the server without passing through the editor, which could have altered the markup.
  await app.cause('act', { userId: 'u3', action: 'comment', channelId: 'c1', articleId: 'c1a25', content: text })
  const page = await app.openLink(SHIP)
  await footer(page).getByRole('button', { name: 'Comment', exact: true }).click()
  await comment(page, '5 < 6').getByText('bold').click()
  await comment(page, '5 < 6').hover()
  await comment(page, '5 < 6').getByRole('button', { name: /^Menu/ }).click()
  // The menu shows the comment as plain text: `&lt;` has become `<`, and the tags are gone without
  // leaving a space, hence "6bold".
  await page.locator('.zv-sheet__title').getByText('5 < 6bold', { exact: true }).waitFor()
  expect(await page.title()).not.toBe('1')
})

test('of 300 comments only those in sight are drawn, from either end, and all of them for paper', async () => {
  const found = postsOf(app.tenant()).get('c1a20')!
  const [first] = found.comments.values()
  // Copies of one stored comment. Each is a millisecond later than the one before, which makes
  // Remark 299 the newest, and each has its own set of likes, as a spread alone would let them
  // share one.
  const remarks = Array.from({ length: 300 }, (_, index) => ({
    ...first!,
    commentId: `many${index}`,
    text: `<p>Remark ${index}</p>`,
    createdAt: new Date(Date.parse(first!.createdAt) + index).toISOString(),
    likes: new Set<string>(),
  }))
  // Replaces the comments that were there, so the total is exactly 300, the number expected for
  // paper.
  found.comments = commentsFrom(remarks)
  const page = await app.openLink(FESTIVAL, PHONE)
  await heading(page, /harbour festival/)
  const drawn = post(page).locator('.zv-comment')
  await post(page).getByRole('heading', { name: 'Comments' }).waitFor()
  expect(await drawn.count()).toBeLessThan(30)
  await footer(page).getByRole('button', { name: 'Comment', exact: true }).tap()
  await comment(page, 'Remark 299').waitFor()
  await expect
    .poll(() => comment(page, 'Remark 299').evaluate((element) => element.getBoundingClientRect().top))
    .toBeLessThan(844)
  // The limit is higher than before, as the list has now been seen from both ends, but far below
  // 300: the jump must not draw what lies between.
  expect(await drawn.count()).toBeLessThan(60)
  // No print dialog is opened; the event alone has to make the app draw the rest.
  await page.evaluate(() => dispatchEvent(new Event('beforeprint')))
  await expect.poll(() => drawn.count()).toBe(300)
})

test('on A4 a week with its times is whole, with its last day and no time over two lines', async () => {
  const languages = Object.values(postsOf(app.tenant()).get('c1a20')!.languages)
  const cells = [
    '16:00',
    'Monday',
    'Tuesday',
    'Wednesday',
    'Thursday',
    'Friday',
    'Saturday trip of everybody',
    'Sunday',
  ]
  const plan = `<figure class="table"><table><tr>${cells.map((cell) => `<td>${cell}</td>`).join('')}</tr></table></figure>`
  // Put into all languages of the post, so it doesn't matter in which one the page shows it.
  for (const language of languages) language.contentText = plan
  const page = await app.openLink(FESTIVAL)
  const table = post(page).locator('table')
  await table.waitFor()
  // As wide as the paper with the margins of Firefox, which are the widest.
  await page.setViewportSize({ width: 698, height: 1000 })
  await page.emulateMedia({ media: 'print' })
  // Comes after the width and the print styles, so that whatever measures on this event finds the
  // layout of the paper.
  await page.evaluate(() => dispatchEvent(new Event('beforeprint')))
  // How many pixels of the table are cut off: one of 720 in a parent of 698 would give 22. One
  // pixel is allowed for, as both values are rounded.
  const hidden = () => table.evaluate((whole) => whole.scrollWidth - whole.parentElement!.clientWidth)
  await expect.poll(hidden).toBeLessThanOrEqual(1)
  // A range over text returns a rectangle for each line it covers, so a time broken into "16:" and
  // "00" would give 2.
  const lines = (cell: Element) => {
    const range = document.createRange()
    range.selectNodeContents(cell)
    return range.getClientRects().length
  }
  expect(await table.locator('td').first().evaluate(lines)).toBe(1)
  await page.evaluate(() => dispatchEvent(new Event('afterprint')))
  await page.emulateMedia({ media: null })
})

/** Whether words of this color, in parts of one, are painted on paper: words that are cut off aren't. */
async function isPrinted(page: Page, color: RegExp) {
  // In latin1 each byte is exactly one character, so the compressed data survives being searched
  // as a string and turned back into a buffer.
  const paper = (await page.pdf({ format: 'A4' })).toString('latin1')
  const parts = Array.from(paper.matchAll(/FlateDecode[^>]*>>\s*stream\r?\n([^]*?)endstream/g), (match) => match[1]!)
  // Streams are unpacked one by one until the first hit.
  return parts.some((part) => color.test(inflateSync(Buffer.from(part, 'latin1')).toString('latin1')))
}

test('a list that is longer than a page is whole on paper, in its post as well as in the channel', async () => {
  const rows = '<tr><td>Berth</td></tr>'.repeat(60)
  // A color that marks these words in the PDF: 51, 102 and 204 divided by 255 are .2, .4 and .8,
  // which is what the pattern `.2 .4 .8 rg` looks for.
  const end = '<p><span style="color: rgb(51, 102, 204)">End</span></p>'
  for (const language of Object.values(postsOf(app.tenant()).get('c1a25')!.languages))
    Object.assign(language, {
      teaserText: '',
      contentText: `<figure class="table"><table>${rows}</table></figure>${end}`,
    })
  const page = await app.openLink(SHIP)
  await post(page).getByText('End', { exact: true }).waitFor()
  expect(await isPrinted(page, /\.2 \.4 \.8 rg/)).toBe(true)
  await page.keyboard.press('Escape')
  await gone(page)
  // The same words once more, now from the list of the channel, as the post has been closed.
  expect(await isPrinted(page, /\.2 \.4 \.8 rg/)).toBe(true)
})

/**
 * The field must be open already. The names are handed over as an argument because the function
 * runs in the page, where variables of the test don't exist; the files are made there for the same
 * reason.
 */
const pasteFiles = (page: Page, names: string[]) =>
  field(page).evaluate((element, wanted) => {
    const clipboardData = new DataTransfer()
    for (const name of wanted) clipboardData.items.add(new File(['Words'], name))
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, names)

test('whoever pastes from Word learns which pictures have stayed behind, and a lone one comes along', async () => {
  const page = await app.openLink(SHIP)
  await write(page, '')
  // Word's markup points to pictures in a folder on the writer's computer, which a web page can't
  // load. The picture itself can come along only as a file in the clipboard.
  const folder = 'file:///C:/Temp/msohtmlclip1/01'
  // With a file name, a picture drawn from an empty canvas is added under that name; without one
  // there is only the markup. `dropped` sends the same data as a drop instead of a paste.
  const pasteFromWord = (text: string, html: string, file?: string, dropped?: string) =>
    field(page).evaluate(
      async (element, [plain, markup, name, isDropped]) => {
        const picture = await new Promise<Blob | null>((done) => document.createElement('canvas').toBlob(done))
        const clipboardData = new DataTransfer()
        clipboardData.setData('text/html', markup!)
        clipboardData.setData('text/plain', plain!)
        if (name) clipboardData.items.add(new File([picture!], name, { type: 'image/png' }))
        // Serves both kinds of event: a paste takes `clipboardData`, a drop takes `dataTransfer`,
        // and each ignores the other.
        const event = { clipboardData, dataTransfer: clipboardData, bubbles: true, cancelable: true }
        element.dispatchEvent(isDropped ? new DragEvent('drop', event) : new ClipboardEvent('paste', event))
      },
      [text, html, file, dropped],
    )
  const lone = `<p class=MsoNormal><img src="${folder}/clip_image003.png"></p>`
  await pasteFromWord('', lone, 'image.png')
  await page.locator('.composer li').waitFor()
  await pasteFromWord('', lone, 'image.png', 'dropped')
  await page.locator('.composer li').nth(1).waitFor()
  const pictures = `<img src="${folder}/clip_image001.png" alt="The quay at night"><img src="${folder}/clip_image002.jpg">`
  // Two pictures and no file, so both are lost. They are named by their `alt` text or, where there
  // is none, by the last part of their path.
  await pasteFromWord('Look:', `<p class=MsoNormal>Look:</p>${pictures}`)
  const names = page.locator('.zv-popup__names li')
  await expect.poll(() => names.allTextContents()).toEqual(['The quay at night', 'clip_image002.jpg'])
  await page.getByRole('button', { name: 'Close', exact: true }).last().click()
  await expect.poll(() => field(page).textContent()).toBe('Look:')
})

test('a comment goes out when its files are there, before the next one, though its writer has gone on', async () => {
  const page = await app.openLink(SHIP)
  // The last two comments in stored order, each as its text and its number of files, so one
  // comparison covers order, content and completeness.
  const texts = () =>
    [...postsOf(app.tenant()).get('c1a25')!.comments.values()]
      .slice(-2)
      .map(({ text, documentEmbeddedGalleryIds: files }) => `${text} ${files.length}`)
  await write(page, 'With the plan')
  // Has to be set before the files are pasted, or the upload could be through already.
  const onItsWay = await app.hold('POST /service/document')
  await pasteFiles(page, ['plan.pdf', 'list.pdf'])
  await page.keyboard.press('Enter')
  await page.keyboard.type('And thanks')
  await page.keyboard.press('Enter')
  await comment(page, 'And thanks').waitFor()
  await comment(page, 'With the plan').getByText('list', { exact: true }).waitFor()
  await expect.poll(() => field(page).textContent()).toBe('')
  await onItsWay.asked()
  // The post is closed while the upload is still held back, so the sending must not depend on the
  // dialog being there.
  await post(page).getByRole('button', { name: 'Close' }).click()
  await gone(page)
  await onItsWay.release()
  await expect.poll(texts).toEqual(['<p>With the plan</p> 2', '<p>And thanks</p> 0'])
})

test('a comment goes out before the next one though the answer to its file was lost', async () => {
  const page = await app.openLink(SHIP)
  await write(page, 'With the plan')
  // Meets one upload only: the server gets the file, but its answer is lost. The other file and
  // any repetition pass unhindered.
  await page.route('**/multipart', async (route) => void (await route.fetch(), await route.abort()), { times: 1 })
  await pasteFiles(page, ['plan.pdf', 'list.pdf'])
  await page.keyboard.press('Enter')
  await page.keyboard.type('And thanks')
  await page.keyboard.press('Enter')
  const texts = () => [...postsOf(app.tenant()).get('c1a25')!.comments.values()].slice(-2).map(({ text }) => text)
  await expect.poll(texts).toEqual(['<p>With the plan</p>', '<p>And thanks</p>'])
  expect(await post(page).getByText('Comment not sent').count()).toBe(0)
})

test('a comment with files that ends its session goes out after the next sign-in', async () => {
  const page = await app.openLink(SHIP)
  await write(page, 'With the plan')
  let endSession = () => {}
  // The function given to a promise runs at once, so `endSession` is the real one before anybody
  // can call it. Until then the uploads hang, which leaves time to send the comment they belong
  // to.
  const isSent = new Promise<void>((resolve) => (endSession = resolve)) // the files are on their way before
  await page.route('**/multipart', (route) => isSent.then(() => route.fulfill({ status: 401 })))
  await pasteFiles(page, ['plan.pdf', 'list.pdf'])
  await page.keyboard.press('Enter')
  await comment(page, 'With the plan').waitFor()
  endSession()
  await page.getByRole('alertdialog', { name: 'Please sign in again' }).getByRole('button').click()
  await page.unroute('**/multipart')
  await app.signIn(page)
  const sent = () =>
    [...postsOf(app.tenant()).get('c1a25')!.comments.values()].filter(({ text }) => text.includes('With the plan'))
  // One number for each stored comment: `[2]` means a single comment with both files, while one
  // sent twice would give two numbers.
  await expect.poll(() => sent().map(({ documentEmbeddedGalleryIds: files }) => files.length)).toEqual([2])
})

test('a like and a comment with files that are made without a line go out when there is one, also after a reload', async () => {
  const page = await app.openLink(SHIP)
  const isLiked = () => postsOf(app.tenant()).get('c1a25')!.likes.has('u4')
  // The like button toggles, so the test needs the state before to know which one to expect in the
  // end.
  const before = isLiked()
  await write(page, 'With the plan')
  await page.context().setOffline(true)
  await footer(page)
    .getByRole('button', { name: /^Liked?$/ })
    .click()
  await pasteFiles(page, ['plan.pdf', 'list.pdf'])
  await page.keyboard.press('Enter')
  await post(page).getByText('Waiting to be sent').waitFor()
  // Being offline isn't treated as a failure: what waits is marked in the post, and no message
  // interrupts the writer.
  expect(await page.getByRole('alertdialog').count()).toBe(0)
  await page.context().setOffline(false)
  // The files and the comment existed in this page only, so what hasn't gone out yet must have
  // been kept somewhere that outlives it.
  await page.reload()
  const sent = comment(page, 'With the plan').getByRole('button', { name: 'Menu: Keller, Tom' })
  const toEnd = (comments: Element) => comments.scrollIntoView(false) // each is drawn when somebody comes near
  // Scrolls anew on each try: comments drawn in the meantime make the list longer and move its end
  // away.
  await expect
    .poll(() =>
      post(page)
        .locator('.zv-comments')
        .evaluate(toEnd)
        .then(() => sent.count()),
    )
    .toBe(1)
  await comment(page, 'With the plan').getByText('plan', { exact: true }).waitFor()
  await comment(page, 'With the plan').getByText('list', { exact: true }).waitFor()
  expect(isLiked()).toBe(!before)
  expect(await comment(page, 'With the plan').count()).toBe(1)
})

test('what a broken line has kept back of a post comes with the line: the pictures in its text, and the comments', async () => {
  const page = await app.openHome()
  const parts = /gallery\/cd5|c1a24\/comment/
  await page.route(parts, (route) => route.abort())
  // Awaited further below, so that the picture has surely failed before its `src` is looked at.
  const lost = page.waitForEvent('requestfailed', (request) => request.url().includes('gallery/cd5'))
  await page.goto(`${app.origin}/#/content/c1?articleId=c1a24`)
  const failed = post(page).getByText('Comments could not be loaded!')
  const plan = post(page).locator('.zv-user-text img')
  await failed.waitFor()
  await lost
  expect(await plan.getAttribute('src')).toBeNull()
  // Must come before `comeBack`, as the new requests would otherwise be aborted as well.
  await page.unroute(parts)
  await comeBack(page)
  await comment(page, 'Fahrräder').waitFor()
  await failed.waitFor({ state: 'detached' })
  // A width above 0 means that the picture has been loaded and decoded; a `src` alone wouldn't
  // prove that.
  await expect.poll(() => plan.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0)
})

test('other hosts learn nothing from texts that are read; in a post, pictures of theirs show when somebody wants that', async () => {
  // Notes the path of each request that reaches the other host. Since every text has its own path,
  // an unexpected entry names the place it came from.
  const asked: string[] = []
  const host = createServer(({ url }, answer) => {
    asked.push(url!)
    answer.setHeader('Content-Type', 'image/svg+xml')
    answer.end(
      '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><rect width="300" height="200"/></svg>',
    )
  })
  // Port 0 lets the system choose a free one, which `address()` knows only once the server is
  // listening.
  await new Promise<void>((resolve) => host.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void host.close())
  const from = `http://127.0.0.1:${(host.address() as AddressInfo).port}`
  const text = (name: string) =>
    `<p>${name} picture</p><figure class="image"><img src="${from}/${name}" alt="The ${name} quay"></figure>`

  const ship = postsOf(app.tenant()).get('c1a25')!
  ship.lastModifiedImage = undefined
  // Lets the visitor, who isn't signed in, see the post too.
  ship.publicEnabled = true
  for (const texts of Object.values(ship.languages)) Object.assign(texts, { teaserText: '', contentText: text('post') })
  await app.cause('act', {
    userId: 'u3',
    action: 'comment',
    channelId: 'c1',
    articleId: 'c1a25',
    content: text('comment'),
  })
  await app.cause('act', { userId: 'u3', action: 'message', groupId: 'g1', content: text('chat') })

  const visitor = await app.open()
  await visitor.getByText('post picture').first().waitFor()
  const page = await app.openGroup()
  await page.getByRole('link', { name: 'The chat quay' }).waitFor()
  // Changes the route within the running app, without loading the page again.
  await page.evaluate(() => void (location.hash = '/dashboard'))
  await page.getByText('post picture').first().waitFor()
  await page.evaluate(() => void (location.hash = '/content/c1'))
  await page.getByRole('button', { name: 'Show picture' }).waitFor()
  await page.evaluate((link) => void (location.hash = link), SHIP)
  await footer(page).getByRole('button', { name: 'Comment', exact: true }).click() // the newest one comes into sight
  await comment(page, 'comment picture').getByRole('link', { name: 'The comment quay' }).waitFor()
  // By now the texts have been shown to the visitor, in the group, on the start page, in the
  // channel and in the post. The wait before each step matters, as an empty list proves nothing
  // about a text that isn't drawn yet.
  expect(asked).toEqual([])

  await post(page).getByRole('button', { name: 'The post quay Show picture' }).press('Enter')
  // The button goes when the picture comes, so the picture has to take over the focus, or somebody
  // at the keyboard would lose their place.
  await post(page).getByRole('img', { name: 'The post quay' }).and(page.locator(':focus')).waitFor()
  // Exactly one request: agreeing to the picture of the post doesn't fetch the one in the comment.
  expect(asked).toEqual(['/post'])
})

test('the start page says how old it is without a line, and what waits for one', async () => {
  const page = await app.openHome()
  await page.goto(`${app.origin}/#${SHIP}`)
  await write(page, 'Later')
  await page.context().setOffline(true)
  await page.keyboard.press('Enter')
  await post(page).getByText('Waiting to be sent').waitFor()
  await post(page).getByRole('button', { name: 'Close' }).click()
  await page.locator('#home-button').click()
  const note = page.getByRole('main')
  await note.getByText(/Offline, as of \d+:\d\d/).waitFor()
  await note.getByText('Sending: comments').waitFor()
  // Set while the page is still offline, so that the waiting comment meets the refusal as soon as
  // it goes out.
  await app.cause('fail', { status: 400, match: 'POST /service/content' })
  await page.context().setOffline(false)
  await note.getByRole('button', { name: 'Not sent: comments' }).click()
  await post(page).getByText('Comment not sent').click()
  // Looks through the whole page in any case of letters, so the mark at the comment and the note
  // "Not sent: comments" both have to be gone.
  await expect.poll(() => page.getByText(/not sent/i).count()).toBe(0)
})
