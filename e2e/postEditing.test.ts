// @vitest-environment node
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Locator, Page, Route } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { postsOfChannel } from '../backend/channel/posts'
import { later } from '@/testing/later'
import { drag, knowNobody, PHONE, usePlainApp } from './support'

/**
 * Drives the post editor in a real browser and checks the outcome on two sides: in what the page
 * shows, and in the backend's tenant data, which the tests read and sometimes change directly. The
 * helpers build on each other: openChannel gives a signed-in page, newPost opens the editor and
 * waits for the focus, write types into it and publish confirms. That order matters, because write
 * sends keys to whatever has the focus. Clicks return before the app and the backend have settled,
 * so results that arrive later are polled.
 */
const app = usePlainApp()
// Buttons and popups are found by their English labels, so the language has to be set before a
// test opens its page.
beforeEach(() => void (app.tenant().users.get('u1')!.language = 'en'))

/**
 * Dialogs can lie on top of each other, such as the settings above the editor. The last one in the
 * document is taken as the one in front.
 */
const dialog = (page: Page) => page.getByRole('dialog').last()
/**
 * Without exact, Playwright matches parts of a name regardless of case, so "Save" would also find
 * "Save changes". The search is confined to the front dialog, which keeps buttons of the page
 * behind it out.
 */
const press = (page: Page, name: string) => dialog(page).getByRole('button', { name, exact: true }).click()
/**
 * Questions and error messages have the role alertdialog, which a search for "dialog" doesn't
 * find. The title may be a part of the full name, as "without its new picture" is further down.
 */
const popup = (page: Page, title: string) => page.getByRole('alertdialog', { name: title })
/**
 * Waits until no dialog is left, not just the front one. An open alertdialog isn't counted.
 */
const isClosed = (page: Page) => expect.poll(() => page.getByRole('dialog').count()).toBe(0)
const text = (page: Page) => dialog(page).locator('.ProseMirror:visible')
/**
 * Heading and text come back together, separated by line breaks. Trimming makes an empty editor
 * compare equal to ''.
 */
const words = async (page: Page) => (await text(page).innerText()).trim()
/**
 * Looks at the backend, not at the page. The result stays a list so that a test can notice a
 * second post of the same name; posts without an English version drop out.
 */
const postsNamed = (heading: string) =>
  postsOfChannel(app.tenant(), 'c1').filter(({ languages }) => languages.en?.heading === heading)

/**
 * Returns when the visible editor has the focus. Keys typed before that would go elsewhere and the
 * beginning of the heading would be lost.
 */
async function newPost(page: Page) {
  await page.getByRole('main').getByRole('button', { name: 'Make new post' }).click()
  await text(page).and(page.locator(':focus')).waitFor()
}
const openChannel = (as: string, channelId = 'c1', options = {}) =>
  app.openLink(`/content/${channelId}`, { as, ...options })

/** As people do who don't wait: the next step follows the last key at once. */
async function write(page: Page, heading: string, content: string) {
  // Heading and text share one editor: Enter ends the heading, and what follows becomes the first
  // paragraph.
  await page.keyboard.type(heading)
  await page.keyboard.press('Enter')
  await page.keyboard.type(content)
}

/**
 * Returns as soon as the question is answered, not when the post is out. Callers have to wait for
 * the closed dialog or poll the backend.
 */
async function publish(page: Page) {
  await press(page, 'Publish')
  await popup(page, 'Publish post?').getByRole('button', { name: 'Yes, publish' }).click()
}

/**
 * The opener brings up a further dialog, which then is the last one, so the file button is looked
 * for there and not in the editor.
 */
async function chooseFile(page: Page, opener: string, file: string) {
  await press(page, opener)
  const select = dialog(page).getByRole('button', { name: /^Select (Image )?file/i })
  // Listening has to start before the click; otherwise the chooser could open unnoticed and the
  // wait would run into its timeout.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), select.click()])
  await chooser.setFiles(file)
}

// Goes the whole way of a post: two languages, a picture in the text, a gallery file, a title
// picture, a failed and a successful publication, and finally two readers with different
// languages.
test('a post in two languages with pictures and a PDF is published once, and each reads it in the own language', async () => {
  const page = await openChannel('mara')
  await newPost(page)
  await write(page, 'Three shifts', 'The early shift begins at 5:45.')
  await press(page, 'Add another language')
  // The added language begins with an editor of its own, so the focus has to be waited for again
  // before typing.
  await text(page).and(page.locator(':focus')).waitFor()
  await write(page, 'Drei Schichten', 'Die Frühschicht beginnt um 5:45 Uhr.')
  await press(page, 'English')
  // Switching back must bring the English words unchanged, with nothing of the German ones among
  // them.
  await expect.poll(() => words(page)).toMatch(/^Three shifts\s+The early shift begins at 5:45\.$/)

  // A picture in the text stays with its language, though it arrives when the other one is open.
  const upload = await app.hold('/channel/c1/article/user')
  // The upload is held back at the server, which leaves time to switch to German while the picture
  // is still on its way.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press(page, 'Insert image')])
  await chooser.setFiles('backend/document/demo/files/quay.jpg')
  await upload.asked()
  await press(page, 'German')
  // As long as an upload is pending, the post can't be published. Releasing the upload before this
  // check would leave nothing to observe.
  await expect.poll(() => dialog(page).getByRole('button', { name: 'Publish', exact: true }).isDisabled()).toBe(true)
  await upload.release()
  // German is still the open language, so the PDF belongs to its gallery; the length of that
  // gallery is checked at the end.
  await chooseFile(page, 'Add documents/photos/videos', 'backend/document/demo/files/safety-rules.pdf')
  await press(page, 'Next')
  await dialog(page).getByText('safety-rules').waitFor()

  await press(page, 'Advanced settings')
  await chooseFile(page, 'Add image', 'backend/document/demo/files/quay.jpg')
  await press(page, 'Done')
  await press(page, 'Preview')
  await dialog(page).getByRole('heading', { name: 'Three shifts' }).waitFor()
  await page.keyboard.press('Escape')

  // The text is saved, its picture isn't: nothing comes out, and the next try makes no second post.
  await app.cause('fail', { match: 'POST /service/image', status: 500, times: 1 })
  await press(page, 'Publish')
  await popup(page, 'Publish post?').getByRole('button', { name: 'Yes, publish' }).click()
  // Two messages follow one another: the first names the file that failed, the second says in what
  // state the post is. Both have to be closed before the editor can be used again.
  await page.getByRole('alertdialog').filter({ hasText: 'quay.jpg' }).getByRole('button').click()
  await popup(page, 'without its new picture').getByRole('button', { name: 'Close' }).click()
  // Comparing with [false] checks two things at once: exactly one post was saved, and it isn't
  // published.
  expect(postsNamed('Three shifts').map(({ published }) => published)).toEqual([false])
  // The failure was set for one request, so this second try gets through with the same picture.
  await press(page, 'Publish')
  await popup(page, 'Publish post?').getByRole('button', { name: 'Yes, publish' }).click()
  await isClosed(page)

  // Anything in others would be a duplicate made by the repeated attempt.
  const [post, ...others] = postsNamed('Three shifts')
  expect(others).toEqual([])
  expect(post).toMatchObject({ published: true, lastModifiedImage: expect.any(String) })
  // The English text must go on after its paragraph with the inserted picture's {###- mark. The
  // exact comparison for German leaves no room for one, which proves that the late upload found
  // its own language.
  expect(post!.languages.en!.contentText).toMatch(/^<p>The early shift begins at 5:45\.<\/p>.*{###-/)
  expect(post!.languages.de!.contentText).toBe('<p>Die Frühschicht beginnt um 5:45 Uhr.</p>')
  expect(post!.languagesDocumentGalleryIds.de).toHaveLength(1)

  const [english, german] = await Promise.all([openChannel('tom'), openChannel('jonas')])
  await english.getByRole('heading', { name: 'Three shifts' }).waitFor()
  await german.getByRole('heading', { name: 'Drei Schichten' }).waitFor()
})

// Checks the layout on a small screen, where the channel's name has to be readable in the editor
// itself.
test('on a phone the editor names the channel, and a picture stands right under the words', async () => {
  const page = await openChannel('mara', 'c1', PHONE)
  await newPost(page)
  await dialog(page).getByRole('heading', { name: 'News', exact: true }).waitFor()
  await write(page, 'New bikes', 'Twelve of them.')
  // On the phone this button opens the file chooser directly, without the dialog in between that
  // chooseFile expects.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press(page, 'Add documents/photos/videos')])
  await chooser.setFiles('backend/document/demo/files/quay.jpg')
  const picture = dialog(page).locator('.post-files img')
  // While the picture is being replaced it has no box. NaN makes the comparison below false, so
  // polling goes on instead of failing on null.
  const top = async (of: Locator) => (await of.boundingBox())?.y ?? NaN // it is drawn anew when it is uploaded
  // Measures from the top of the words to the top of the picture. With the words at 300 and the
  // picture at 360 the distance is 60, which passes; at 420 it is 120, which doesn't.
  const distance = async () => (await top(picture)) - (await top(text(page).getByText('Twelve of them.')))
  await expect.poll(distance).toBeLessThan(100)
  await press(page, 'Publish')
  await popup(page, 'Publish post?').getByText('It will appear in “News”.').waitFor()
})

test('on a phone a finger pushes the tools to the side and back, and picks an emoji', async () => {
  const page = await openChannel('mara', 'c1', PHONE)
  await newPost(page)
  const tools = dialog(page).getByRole('toolbar', { name: 'Formatting tools' })
  const left = () => tools.evaluate((bar) => bar.scrollLeft)
  const { y } = (await tools.boundingBox())!
  // The finger starts 25 pixels below the upper edge of the toolbar, so it lands on the tools, and
  // moves sideways only. The scroll position is handed along as the reading that drag gives back.
  const push = (from: number, by: number) => drag(page, [from, y + 25], [by, 0], left)
  // A finger moving left scrolls the bar to the right, so scrollLeft grows from 0.
  await push(350, -300)
  await expect.poll(left).toBeGreaterThan(200)
  const farthest = await push(50, 200)
  // Compared with the reading of the push before: if the bar had got to 280, it must now stand
  // below 180.
  await expect.poll(left).toBeLessThan(farthest - 100)
  for (let time = 0; time < 4; time++) await push(50, 300) // once more than needed: the editor stays
  expect(await left()).toBe(0)
  // tap needs a browser context with touch, which the phone options provide.
  await tools.getByRole('button', { name: 'Emojis' }).tap()
  await page.locator('emoji-picker').getByRole('menuitem', { name: '😀' }).first().tap()
  await expect.poll(() => words(page)).toBe('😀')
})

// Follows one draft through a killed page, an ended session and the address of another post, until
// it is discarded on purpose.
test('a post begun is there again after the browser was killed and after the session ended; cancelling drops it', async () => {
  let page = await openChannel('mara')
  await newPost(page)
  await write(page, 'Half a thought', 'To be continued')
  // The draft is written some time after the last key. Closing the page earlier would test a draft
  // that was not stored yet. The whole storage is searched, so the test needn't know the key.
  await page.waitForFunction(() => JSON.stringify(localStorage).includes('To be continued'))
  const killed = page
  // The new page belongs to the same context and therefore shares localStorage with the old one. A
  // new context would start without the draft.
  page = await page.context().newPage()
  await killed.close() // without a word to the page
  await page.goto(`${app.origin}/#/content/c1`)
  await newPost(page)
  await expect.poll(() => words(page)).toMatch(/^Half a thought\s+To be continued$/)

  await page.keyboard.type(' soon')
  await page.route('**/service/**', knowNobody)
  // Nothing on the page is asking the server at this moment. The two events prompt the app to do
  // so, and the answers from knowNobody then lead to the question to sign in.
  await page.evaluate(() => ['offline', 'online'].forEach((name) => window.dispatchEvent(new Event(name))))
  await popup(page, 'Please sign in again').getByRole('button').click()
  // Has to come before signing in, which would otherwise get the same refusing answers.
  await page.unroute('**/service/**')
  await app.signIn(page, 'mara')
  await page.goto(`${app.origin}/#/content/c1`)
  await newPost(page)
  await expect.poll(() => words(page)).toContain('To be continued soon')

  // The address of a post asks before it closes the editor, as every other one does.
  await page.goto(`${app.origin}/#/content/c1?articleId=c1a25`)
  await dialog(page)
    .getByRole('heading', { name: /Margarethe/ })
    .waitFor()
  await press(page, 'Close')
  await page.locator('.ProseMirror').getByText('To be continued soon').waitFor()
  await page.getByRole('button', { name: 'Discard changes' }).click()
  await isClosed(page)
  await newPost(page)
  // An empty editor shows that discarding has removed the stored draft too, not just closed the
  // dialog.
  await expect.poll(() => words(page)).toBe('')
  // With nothing written, Escape closes the editor without a question.
  await page.keyboard.press('Escape')
  await isClosed(page)
})

// The dangerous moment is between the server's work and its answer: the app can't know whether the
// post came out, so it sends again and the server must not publish twice.
test('a post whose publication was cut off by the end of the browser comes out once', async () => {
  let page = await openChannel('mara')
  const comesOut = () => postsNamed('Only once').map(({ published }) => published)
  // route.fetch passes the request on to the server, but the route is never fulfilled. The post is
  // published while the page goes on waiting.
  await page.route('**/publish', async (route) => void (await route.fetch())) // the page never hears of it
  await newPost(page)
  await write(page, 'Only once', 'Whatever happens')
  await publish(page)
  await expect.poll(comesOut).toEqual([true])
  const killed = page
  page = await page.context().newPage()
  // Set up before the page is opened, so the early request can't be missed. The interception above
  // belongs to the old page; here the answer gets through.
  const isSentAgain = page.waitForResponse('**/publish')
  await killed.close()
  await page.goto(`${app.origin}/#/content/c1`)
  await isSentAgain
  await newPost(page)
  // Once the repeated request is answered, nothing may be left as a draft that could be sent a
  // third time.
  expect(await words(page)).toBe('')
  expect(comesOut()).toEqual([true])
})

test('a post waits for its date, keeps it when the text changes, and is then read in both languages', async () => {
  const page = await openChannel('mara')
  await newPost(page)
  await write(page, 'Open day', 'Bring your families.')
  await press(page, 'Add another language')
  await text(page).and(page.locator(':focus')).waitFor()
  await write(page, 'Offener Tag', 'Bringt alle mit.')
  await press(page, 'Advanced settings')
  // The label names the present state. Pressing it gives the post a date, after which the editor
  // offers "Schedule" in place of "Publish".
  await press(page, 'Timing: immediately')
  await press(page, 'Done')
  await press(page, 'Schedule')
  await popup(page, 'Schedule post?').getByRole('button', { name: 'Schedule' }).click()
  await isClosed(page)

  const card = page.locator('.zv-post').filter({ hasText: 'Open day' })
  await card.getByText('scheduled: ').waitFor()
  await card.getByRole('heading').click()
  await press(page, 'Edit')
  await press(page, 'German')
  await text(page).click()
  // The click puts the cursor somewhere in the text; Control+End moves it behind the last word,
  // where the addition is expected.
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' Bis bald!')
  // press would fail if two buttons had this name, so the last one is picked explicitly.
  await dialog(page).getByRole('button', { name: 'Save', exact: true }).last().click()
  await expect
    .poll(() => postsNamed('Open day')[0]!.languages.de!.contentText)
    .toBe('<p>Bringt alle mit. Bis bald!</p>')
  // The one-element list also rules out a second post made by the edit. The date survives, and the
  // post is still unpublished.
  expect(postsNamed('Open day')).toMatchObject([{ published: false, scheduledEnabled: true }])

  // 24 * 60 is 1440 minutes, so the clock moves on by one day and the scheduled moment passes
  // without waiting for it.
  await app.cause('clock', { minutes: 24 * 60 })
  const [english, german] = await Promise.all([openChannel('tom'), openChannel('jonas')])
  await english.getByText('Bring your families.').waitFor()
  await german.getByText('Bringt alle mit. Bis bald!').waitFor()
})

test('a post that was left open is edited as a colleague has saved it meanwhile', async () => {
  const page = await app.openLink('/content/c1?articleId=c1a25', { as: 'mara' })
  await dialog(page)
    .getByRole('heading', { name: /Margarethe/ })
    .waitFor()
  // The stored post is changed behind the page's back, as another person's save would do. The
  // dialog still shows the old text, so "Edit" has to fetch the present one.
  const post = postsOfChannel(app.tenant(), 'c1').find(({ id }) => id === 'c1a25')!
  post.languages.de!.contentText = '<p>Corrected by Anna</p>'
  await press(page, 'Edit')
  await expect.poll(() => words(page)).toContain('Corrected by Anna')
})

test('in an open channel everybody posts with a few words, and an administrator gives it another kind and name', async () => {
  const [page, admin] = await Promise.all([openChannel('tom', 'c2'), openChannel('mara', 'c2')])
  await newPost(page)
  // The < has to come through as a plain character and must not be taken for markup; the finished
  // post is compared with the same words.
  await page.keyboard.type('Who has a bicycle < 50 €?')
  // Only pictures can stand in the text itself. A folder that is dropped there brings its files.
  const folder = mkdtempSync(join(tmpdir(), 'safety-'))
  // The browser is given a path, so the folder has to exist on disk with a file in it until the
  // upload is through.
  writeFileSync(join(folder, 'helmets.pdf'), '%PDF-1.4')
  // The paragraph's own box is used, so that the drop lands in the text and not on the frame
  // around it.
  const { x, y } = (await text(page).locator('p').boundingBox())!
  const mouse = await page.context().newCDPSession(page)
  const data = { items: [], files: [folder], dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await mouse.send('Input.dispatchDragEvent', { type, x: x + 5, y: y + 5, data })
  await press(page, 'Next')
  await press(page, 'Post')
  await isClosed(page)
  await page.getByText('Who has a bicycle < 50 €?').waitFor()
  await page.getByText('helmets').waitFor()
  // Removed after "helmets" has appeared in the post, when the file is no longer needed.
  rmSync(folder, { recursive: true })

  await admin.getByRole('main').getByRole('button', { name: 'Pinboard' }).click()
  await press(admin, 'English')
  // An empty name must be refused with a message, and the dialog stays open for the correction.
  await dialog(admin).getByLabel('Channel name').fill('')
  await press(admin, 'Save')
  await dialog(admin).getByText('A channel without a name?').waitFor()
  await dialog(admin).getByLabel('Channel name').fill('Marketplace')
  await dialog(admin)
    .getByRole('radio', { name: /^News channel/ })
    .check()
  await press(admin, 'Save')
  // Saving the other kind of channel asks once more, whereas the refused attempt above didn't get
  // this far.
  await popup(admin, 'Save changes?').getByRole('button', { name: 'Save changes' }).click()
  await isClosed(admin)
  await admin.getByRole('main').getByRole('button', { name: 'Marketplace' }).waitFor()
})

test('on an iPad the editor opens with its heading in sight, also when it is there before its dialog stands', async () => {
  const userAgent = 'Mozilla/5.0 (iPad; CPU OS 17_0 like Mac OS X) AppleWebKit/605.1.15 Mobile/15E148 Safari/604.1'
  // The later entries win over those of PHONE: touch and the like stay, while browser name and
  // window size become those of a tablet.
  const page = await openChannel('mara', 'c1', { ...PHONE, userAgent, viewport: { width: 820, height: 600 } })
  // The first opening serves to load the editor's code. The second is then fast enough to have the
  // editor ready before the dialog.
  await newPost(page)
  await press(page, 'Close')
  await isClosed(page)
  // The editor is loaded now. On these devices a dialog clicks its own frame as soon as it stands.
  const whenItStands = await page.evaluateHandle(() => ({
    scrolled: new Promise((resolve) =>
      document.addEventListener(
        'click',
        ({ target }) => {
          const frame = target as HTMLElement
          // Listening in the capture phase sees the click before the frame's own handlers do. The
          // scroll position is read at that very moment, and a promise settles once, so later
          // clicks don't change it.
          if (frame.matches('.q-dialog__inner')) resolve(frame.querySelector('.zv-dialog__content')!.scrollTop)
        },
        { capture: true },
      ),
    ),
  }))
  await newPost(page)
  // The promise is wrapped in an object because evaluateHandle would otherwise wait for it, and
  // newPost could not run. A position of 0 means the heading is in sight.
  expect(await whenItStands.evaluate(({ scrolled }) => scrolled)).toBe(0)
})

test('a post follows by itself on a slow line, and says so when the server refuses it', async () => {
  const page = await openChannel('mara')
  const card = (heading: string) => page.locator('.zv-post').filter({ hasText: heading })
  // Publishes while the request that saves the post is stopped on its way, and hands that request
  // to the caller, who decides how it ends.
  async function publishSlowly(heading: string) {
    await newPost(page)
    await write(page, heading, 'The slipway is free.')
    // The route handler does nothing but hand over the intercepted request, which then hangs until
    // continue or fulfill. With times: 1 a later attempt reaches the server undisturbed.
    const asked = later<Route>()
    await page.route('**/channel/c1/article', asked.resolve, { times: 1 })
    await publish(page)
    // The editor closes although the server hasn't answered; the card in the channel takes over
    // and tells how things stand.
    await isClosed(page)
    await card(heading).getByText('Waiting to be sent').waitFor()
    return asked.promise
  }
  await (await publishSlowly('Low tide')).continue()
  await expect.poll(() => postsNamed('Low tide').map(({ published }) => published)).toEqual([true])
  await expect.poll(() => card('Low tide').getByText('Waiting to be sent').count()).toBe(0)

  // Here the answer is made up and the server doesn't see the request, so no post of this name
  // exists there yet.
  await (await publishSlowly('High tide')).fulfill({ status: 500 })
  await card('High tide').getByText('Not saved').waitFor()
  // The refused card leads back into the editor with its words still there, from where it can be
  // published again.
  await card('High tide').getByRole('heading').click()
  await expect.poll(() => words(page)).toContain('The slipway is free.')
  await publish(page)
  await isClosed(page)
  expect(postsNamed('High tide').map(({ published }) => published)).toEqual([true])
  // The saved post has to take the place of the waiting card; two cards would mean that both are
  // shown.
  expect(await card('High tide').count()).toBe(1)
})
