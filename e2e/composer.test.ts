// @vitest-environment node
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { messagesOf } from '../backend/chat/messages'
import { allFiles } from '../backend/document/files'
import { providePhone } from './deviceStandIns'
import { PHONE, rendered, useApp } from './support'

/**
 * Drives the chat's composer in browser pages and compares what the page shows with what the
 * backend holds, read through `app.tenant()`. A test opens its own page with `openGroup`, writes,
 * pastes or records there, and then looks at the last `.zv-message`. A message has an id with
 * `temp_id` in it until it has reached the server, so selectors that exclude that id wait for the
 * arrival. States that take time are polled or waited for; a bare `expect` stands where the state
 * was waited for just before, or where it must hold at once.
 */
const app = useApp()
const device = useApp('dist-test/device')

const field = (page: Page) => page.locator('.composer .ProseMirror')
const press = (page: Page, name: string) => page.locator('.composer').getByRole('button', { name }).click()
/**
 * Locators are looked up anew at each use, so this means whichever message is last at that moment,
 * not the one that was last when the test began.
 */
const lastMessage = (page: Page) => page.locator('.zv-message').last()
const files = (page: Page) => page.locator('.composer li')

const chat = (page: Page) => page.getByRole('log')
/**
 * Setting `scrollTop` fires the same scroll event whether code or a person moved the box. The
 * wheel event sent first makes it look like the reader's own doing, which matters where a test
 * then expects `seeEnd` to hold again.
 */
const readFurtherUp = (page: Page) =>
  chat(page).evaluate((box) => {
    box.dispatchEvent(new WheelEvent('wheel'))
    box.scrollTop -= 400
  })
/**
 * Polls the distance left below the visible part: with a scroll height of 2000, a client height of
 * 600 and a `scrollTop` of 1398 it is 2, which counts as the end. The slack of 3 is needed because
 * `scrollTop` can be a fraction while the two heights are rounded.
 */
const seeEnd = (page: Page) =>
  expect
    .poll(() => chat(page).evaluate((box) => box.scrollHeight - box.clientHeight - box.scrollTop))
    .toBeLessThanOrEqual(3)

const KITCHEN = 'g6'
/** Opens another chat, without a moment between. */
const switchTo = (page: Page, groupId: string) =>
  page.evaluate((id) => void (location.hash = `#/group/messages?groupId=${id}`), groupId)

/** Pastes files as the system's clipboard does. */
const paste = (page: Page, names: string[], size = 20) =>
  field(page).evaluate(
    async (element, [wanted, kilobytes]) => {
      // The files are made inside the page, since a `File` can't be handed over by `evaluate`;
      // names and size are plain data and can.
      const clipboardData = new DataTransfer()
      // A real image of 600 by 400, so that the page can decode and scale it. `toBlob` gives PNG
      // by default, and the pictures of one paste share this blob, differing in name alone.
      const picture = await new Promise<Blob>((resolve) =>
        Object.assign(document.createElement('canvas'), { width: 600, height: 400 }).toBlob((blob) => resolve(blob!)),
      )
      for (const name of wanted) {
        const isPicture = name.endsWith('.png')
        // Other files are zero bytes of the wanted length: the default of 20 gives 20 * 1024 =
        // 20480 bytes.
        const content = isPicture ? picture : new Uint8Array(kilobytes * 1024)
        // With an empty type, the ending of the name is all that tells what kind of document it
        // is.
        clipboardData.items.add(new File([content], name, { type: isPicture ? 'image/png' : '' }))
      }
      // It has to bubble to reach listeners further up, and to be cancelable so that a handler can
      // keep the browser's own pasting away.
      element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    },
    [names, size] as const,
  )

test('what is written stays with its chat: over a change, a reload at once, and until the sign-out', async () => {
  const page = await app.openGroup()
  await field(page).click()
  await page.keyboard.type('For the harbour')
  await switchTo(page, KITCHEN)
  // The empty field shows that the editor now belongs to the other chat. Typing earlier could put
  // the words into the draft of the first.
  await expect.poll(() => field(page).textContent()).toBe('')
  await field(page).click()
  await page.keyboard.type('For the others, last words')
  // Nothing is awaited between the last key and the reload, so a draft that is saved with a delay
  // and not when the page goes away would lose its last words here.
  await page.reload()
  await expect.poll(() => field(page).textContent()).toBe('For the others, last words')
  await page.getByRole('button', { name: 'Emojis' }).click()
  await page.locator('emoji-picker').waitFor()
  // The open emoji picker takes one step of the history: this first step back closes it and stays
  // in the chat, the second one below leads to the earlier chat.
  await page.goBack()
  await page.locator('emoji-picker').waitFor({ state: 'detached' })
  expect(await field(page).textContent()).toBe('For the others, last words')
  await page.goBack()
  await expect.poll(() => field(page).textContent()).toBe('For the harbour')
  for (const [name, text] of [
    ['Kitchen', 'For the others, last words'],
    ['Project Harbour', 'For the harbour'],
  ] as const) {
    await page.locator('#home-button').click()
    await page.locator('main li').getByText(name, { exact: true }).click()
    // There is no click into the field here: opening a chat from the list must itself put the
    // cursor there. The "!" then has to land behind the draft, as in "For the harbour!", so the
    // cursor must stand at its end.
    await expect.poll(() => field(page).evaluate((element) => element === document.activeElement)).toBe(true)
    await page.keyboard.type('!')
    await expect.poll(() => field(page).textContent()).toBe(`${text}!`)
  }

  await app.signOut(page, 'Half-written messages and comments')
  await app.signIn(page)
  await page.getByText('Project Harbour', { exact: true }).first().click()
  await field(page).waitFor()
  // An empty field is also what a page shows before it has restored a draft. Waiting for the
  // connection and for the rendering gives a leftover draft the time to appear.
  await page.locator('.connected').waitFor({ state: 'attached' })
  await rendered(page)
  expect(await field(page).textContent()).toBe('')
})

test('Enter sends on a computer and begins a line on a phone; no last word is lost', async () => {
  const page = await app.openGroup()
  await field(page).click()
  await page.keyboard.type('One')
  await page.keyboard.press('Shift+Enter')
  await page.keyboard.type('two')
  await page.keyboard.press('Enter')
  // Shift+Enter breaks the line inside the paragraph, hence exactly one line break between the
  // words. The start of the pattern allows other lines of the message above the text.
  await expect.poll(() => lastMessage(page).innerText()).toMatch(/(^|\n)One\ntwo/)
  await expect.poll(() => field(page).textContent()).toBe('')

  const small = await app.openGroup('g1', PHONE)
  await field(small).tap()
  await small.keyboard.type('Three')
  await small.keyboard.press('Enter')
  await small.keyboard.type('four')
  await press(small, 'Send')
  // Enter on the phone begins a new paragraph, and `innerText` may put more than one line break
  // between paragraphs, so the pattern takes one or more.
  await expect.poll(() => lastMessage(small).innerText()).toMatch(/^Three\n+four/)
  // The keyboard stays open for the next message.
  await expect.poll(() => field(small).evaluate((element) => element === document.activeElement)).toBe(true)
  // The first page is still open in the same chat and must receive what the phone has sent.
  await expect.poll(() => lastMessage(page).innerText()).toMatch(/Three\n+four/)

  // The keyboard of a browser makes the page lower: the messages get the room of the tabs.
  const tabs = small.locator('.group__tabs')
  await small.setViewportSize({ width: 390, height: 480 })
  await tabs.waitFor({ state: 'hidden' })
  // Turned with it, the phone shows the message and its button, and little else.
  await small.setViewportSize({ width: 740, height: 170 })
  // Playwright sends the source of this function to the page, so it may use nothing from the test
  // around it; `innerHeight` is the page's. At a height of 170, a box from 100 to 160 passes, one
  // that ends at 171 doesn't.
  const isInSight = (element: Element) => {
    const { top, bottom } = element.getBoundingClientRect()
    return top >= 0 && bottom <= innerHeight
  }
  await expect.poll(() => small.locator('.composer__box').evaluate(isInSight)).toBe(true)
  // Beside another app the keyboard covers a part of the page, whose bars then scroll away.
  await small.setViewportSize({ width: 390, height: 400 })
  // Two steps at the same width, 400 and then 280, so the page sees a height that shrinks while it
  // is already low, not a turned phone.
  await small.setViewportSize({ width: 390, height: 280 })
  await expect.poll(() => small.locator('.composer__box').evaluate(isInSight)).toBe(true)
  await small.setViewportSize(PHONE.viewport)
  await tabs.waitFor()

  // What a tool asks for stays on the screen.
  await press(small, 'Format text')
  await small.setViewportSize({ width: 740, height: 170 })
  await expect.poll(() => small.locator('.composer__box').evaluate(isInSight)).toBe(true)
  await small.setViewportSize(PHONE.viewport)
  await press(small, 'Link')
  // No text is marked, so the address itself has to appear in the field as the text of the link.
  await small.getByLabel('Link address').fill('https://example.org')
  await small.getByRole('button', { name: 'Apply' }).click()
  await field(small).getByText('https://example.org').waitFor()
})

test('whoever has picked an emoji writes on, and can pick another', async () => {
  const page = await app.openGroup()
  await field(page).click()
  await page.keyboard.type('I come')
  await page.getByRole('button', { name: 'Emojis' }).click()
  // The picker stays open between the two picks, so the same locator serves both.
  const emoji = page.locator('emoji-picker').getByRole('menuitem').first()
  const text = await emoji.textContent()
  await emoji.click()
  await expect.poll(() => field(page).textContent()).toBe(`I come${text}`)
  // Typed without a click into the field: the words arrive only if picking an emoji has given the
  // cursor back, behind the emoji.
  await page.keyboard.type(' too')
  await emoji.click()
  await expect.poll(() => field(page).textContent()).toBe(`I come${text} too${text}`)
  await page.keyboard.press('Enter')
  await page.locator('emoji-picker').waitFor({ state: 'detached' })
  await page.locator('.zv-message, [id^=message_id_]').getByText(`I come${text} too${text}`).waitFor()

  // Joins the names of the browser's databases into one string, so that a part of a name is enough
  // for the check.
  const stores = () => page.evaluate(async () => (await indexedDB.databases()).map(({ name }) => name).join())
  expect(await stores()).toContain('emoji') // with the latest ones, and their skin colour
  await app.signOut(page)
  // Deleting a database takes a moment and waits for open connections, so its absence is polled
  // for.
  await expect.poll(stores).not.toContain('emoji')
})

test('on a phone neither news nor emojis cover what is being written', async () => {
  const page = await app.openGroup('g1', PHONE)
  await field(page).tap()
  // Four paragraphs make the composer grow upwards, so a fixed distance from the bottom of the
  // screen wouldn't be enough for the toasts.
  for (const line of ['One', 'Two', 'Three', 'Four']) {
    await page.keyboard.type(line)
    await page.keyboard.press('Enter')
  }
  const bottom = (part: string) => page.locator(part).evaluate((element) => element.getBoundingClientRect().bottom)
  const top = () => page.locator('.composer').evaluate((element) => element.getBoundingClientRect().top)
  // The lower edge of the toasts must lie above the upper edge of the composer: 520 against 540
  // passes. Both are measured anew in each round, since either can still move.
  await expect.poll(async () => (await bottom('.zv-toasts--bottom')) < (await top())).toBe(true)
  await press(page, 'Emojis')
  // Measured before its emojis are there, the picker might not have its final height yet.
  await page.locator('emoji-picker').getByRole('menuitem').first().waitFor()
  await expect.poll(async () => (await bottom('emoji-picker')) < (await top())).toBe(true)
})

test('whoever scrolls while writing on a phone goes on where the cursor was', async () => {
  const page = await app.openGroup('g1', PHONE)
  await field(page).tap()
  await page.keyboard.type('We meet')
  const { x, y } = (await lastMessage(page).boundingBox())!
  // Playwright's own touchscreen can tap but not drag, so the finger is moved through the DevTools
  // protocol, which works in Chromium alone.
  const finger = await page.context().newCDPSession(page)
  // The protocol wants an empty list of points when the finger is lifted. The moves are counted
  // from the start: with `y` at 500 the finger goes from 510 to 530, 570 and 610, which scrolls
  // towards older messages.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', down = 0) =>
    finger.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: type === 'touchEnd' ? [] : [{ x: x + 80, y: y + 10 + down }],
    })
  await touch('touchStart')
  for (const down of [20, 60, 100]) await touch('touchMove', down)
  await touch('touchEnd')
  // No new tap comes before these keys. They continue the sentence only if scrolling has left the
  // focus and the cursor where they were.
  await page.keyboard.type(' at nine')
  expect(await field(page).textContent()).toBe('We meet at nine')
})

test('whoever is writing can mark text of a message to copy it', async () => {
  const page = await app.openGroup()
  await field(page).click()
  await page.keyboard.type('The number is ')
  const box = (await lastMessage(page).locator('.zv-message__text p').last().boundingBox())!
  // One pixel inside the left edge and at half the height, so that the press hits the text itself
  // and the drag can begin there.
  await page.mouse.move(box.x + 1, box.y + box.height / 2)
  await page.mouse.down()
  await rendered(page) // the editor has noticed that it lost the focus
  // Several steps make it a drag with moves in between, during which an editor that takes its
  // focus back would destroy the selection.
  await page.mouse.move(box.x + box.width - 1, box.y + box.height / 2, { steps: 4 })
  await page.mouse.up()
  await rendered(page)
  expect(await page.evaluate(() => getSelection()!.toString())).not.toBe('')
})

test('what is written into the window of a helper in the browser goes there, not into the chat or dialog', async () => {
  const page = await app.openGroup('g1', { as: 'mara' })
  const ask = async (text: string) => {
    // In a shadow root the page's `document.activeElement` is the `writing-helper` element and not
    // the input inside. Code that looks for an input there to decide whether somebody is writing
    // elsewhere would miss it.
    await page.evaluate(() => {
      const helper = document.createElement('writing-helper')
      helper.attachShadow({ mode: 'open' }).innerHTML =
        '<input style="position: fixed; z-index: 9999; inset: 0 auto auto 0">'
      document.body.append(helper)
    })
    // Playwright's CSS selectors look into open shadow roots, so the input can be found like any
    // other.
    const question = page.locator('writing-helper input')
    await question.click()
    await rendered(page) // whoever wants the keyboard back has taken it
    await page.keyboard.type(text)
    expect(await question.inputValue()).toBe(text)
    // Removed again, so that the next call finds a single helper and nothing lies over the page.
    await page.evaluate(() => document.querySelector('writing-helper')!.remove())
  }
  await field(page).click()
  await page.keyboard.type('Hello')
  await ask('Make this polite')
  expect(await field(page).textContent()).toBe('Hello')

  await page.goto(`${app.origin}/#/content/c1`)
  await page.locator('main').getByRole('button', { name: 'Beitrag schreiben' }).click()
  // A dialog has its own reasons to hold the focus, so the same is asked of it as of the chat.
  await page.getByRole('dialog').locator('.ProseMirror').click()
  await ask('Find a title')
})

test('a word that an input method still composes is sent once and doesn’t come back', async () => {
  const page = await app.openGroup('g1', PHONE)
  await field(page).tap()
  const keyboard = await page.context().newCDPSession(page)
  // The three characters are still being composed, with the cursor at position 3, their end. The
  // input method hasn't confirmed them when the button is pressed.
  await keyboard.send('Input.imeSetComposition', { text: 'にほん', selectionStart: 3, selectionEnd: 3 })
  await press(page, 'Send')
  await expect.poll(() => lastMessage(page).locator('.zv-message__text').innerText()).toMatch(/^にほん/)
  // If the composition were still alive after sending, its characters would come back with this
  // text and the field would hold more than "next".
  await page.keyboard.insertText('next')
  await expect.poll(() => field(page).textContent()).toBe('next')
})

test('a chat that opens while somebody sends gets nothing of it', async () => {
  const page = await app.openGroup()
  await field(page).click()
  await page.keyboard.type('Only for the harbour')
  // The press and the change of chat happen in one call within the page, so no answer from the
  // server can come between them. Sending must hold on to the chat it began in, not to the one
  // that is open when it finishes.
  await page.evaluate((id) => {
    document.querySelector<HTMLElement>('.composer__send')!.click()
    location.hash = `#/group/messages?groupId=${id}`
  }, KITCHEN)
  await page.getByRole('heading', { name: 'Kitchen' }).waitFor()
  await page.locator('.connected').waitFor({ state: 'attached' })
  // The two checks below expect nothing to be there, which would also be true of a chat not yet
  // drawn.
  await rendered(page)
  expect(await page.locator('.zv-message', { hasText: 'Only for the harbour' }).count()).toBe(0)
  expect(await field(page).textContent()).toBe('')
  // Back in the first chat the words must be a message and no longer a draft.
  await switchTo(page, 'g1')
  await page.getByRole('heading', { name: 'Project Harbour' }).waitFor()
  await page.getByText('Only for the harbour').waitFor()
  expect(await field(page).textContent()).toBe('')
  await expect.poll(() => messagesOf(app.tenant(), 'g1').at(-1)!.content).toContain('Only for the harbour')
})

test('what is written after the press of "Send" is the next message, however busy the device is', async () => {
  const page = await app.openGroup()
  await field(page).click()
  await page.keyboard.type('Look at the crane')
  await page.evaluate(() =>
    addEventListener('click', () => {
      // The line reaches the test although the page is about to be busy, and so tells it when to
      // begin typing.
      console.log('pressed')
      for (const end = performance.now() + 300; performance.now() < end;); // the keys are there before any timer
    }),
  )
  // Listening starts before the press, otherwise the line could be missed.
  const pressed = page.waitForEvent('console', (line) => line.text() === 'pressed')
  const { x, y } = (await page.locator('.composer__send').boundingBox())!
  await page.mouse.move(x + 9, y + 9)
  // Releasing the button may not be answered until the page has handled the click, which takes 300
  // ms here. Awaiting it before typing would bring the keys too late, so they are sent as soon as
  // the line arrives and queue up behind the click.
  await Promise.all([page.mouse.down(), page.mouse.up(), pressed.then(() => page.keyboard.type('Call me'))])
  // Sending must take the text as it was at the press and empty the field before the waiting keys
  // arrive; emptied later, it would swallow "Call me".
  await expect.poll(() => field(page).textContent()).toBe('Call me')
  await lastMessage(page).getByText('Look at the crane', { exact: true }).waitFor()
})

test('what is sent while its photo gets ready goes out with it, also after a reload, and the next words after it', async () => {
  const page = await app.openGroup()
  const sent = () => messagesOf(app.tenant(), 'g1').slice(-2)
  await field(page).click()
  // A promise that never settles stops the photo on its way, so both messages are certain to be
  // written before it is ready. The replacement lives in this document, and the reload below
  // brings the real function back.
  await page.evaluate(() => void (window.createImageBitmap = () => new Promise(() => {}))) // never prepared
  await paste(page, ['crane.png'])
  for (const words of ['Look at the crane', 'Call me']) {
    await page.keyboard.type(words)
    await page.keyboard.press('Enter')
    await lastMessage(page).getByText(words, { exact: true }).waitFor()
  }
  await page.locator('.zv-message', { hasText: 'crane' }).getByText('uploading 0 %').waitFor()
  await switchTo(page, KITCHEN)
  await page.getByRole('heading', { name: 'Kitchen' }).waitFor()
  await page.reload()
  // The second message has no file to wait for and could overtake the first. The order on the
  // server shows that it has waited.
  await expect.poll(() => sent().map(({ content }) => content)).toEqual(['<p>Look at the crane</p>', '<p>Call me</p>'])
  expect(sent()[0]!.imageEmbeddedGalleryIds).toHaveLength(1)
})

test('several pasted files travel with progress, can be cancelled, and go with the message', async () => {
  const page = await app.openGroup()
  await field(page).click()
  const plan = await app.hold('POST /service/document')
  await paste(page, ['photo.png', 'plan.pdf', 'too much.pdf'])
  expect(await files(page).count()).toBe(3)
  await files(page)
    .filter({ hasText: /uploading|process/ })
    .first()
    .waitFor()
  await press(page, 'Remove too much.pdf')
  await expect.poll(() => files(page).count()).toBe(2)
  await plan.asked()
  // From here until the reload no picture can be prepared, so "large.png" goes into the reload
  // unfinished, beside the two files that are left.
  await page.evaluate(() => void (window.createImageBitmap = () => new Promise(() => {}))) // never prepared
  await paste(page, ['large.png'])
  await page.reload()
  // "photo.png", "plan.pdf" and "large.png"; the removed file must not come back.
  await expect.poll(() => files(page).count()).toBe(3)
  await paste(page, ['crane.png', 'list.pdf', 'wrong.pdf'])
  await expect.poll(() => files(page).count()).toBe(6)
  const wrong = () => allFiles(app.tenant()).find(({ filename }) => filename === 'wrong.pdf')
  // While the server doesn't know the file the value is `undefined`, which isn't `false`. So this
  // waits for the upload, and the removal below concerns a file that has already arrived.
  await expect.poll(() => wrong()?.markedAsTrash).toBe(false)
  await press(page, 'Remove wrong.pdf')
  await expect.poll(() => wrong()!.markedAsTrash).toBe(true) // else the group finds it among its documents
  await page.locator('.composer__send.is-ready').click()
  await lastMessage(page).getByText('list').waitFor()
  await lastMessage(page).getByText('plan').waitFor()
  // The pictures are "photo.png", "large.png" and "crane.png"; the documents are looked for by
  // name above.
  await expect.poll(() => lastMessage(page).locator('img').count()).toBe(3)
  const arrived = page.locator('.zv-message:not([id*=temp_id])').last()
  await arrived.locator('img[src^="blob:"]').first().waitFor() // not loaded back from the server
  await expect.poll(() => files(page).count()).toBe(0)
})

test('who has deleted a picked file before there was a line learns it: a private window keeps no copy', async () => {
  const page = await app.openGroup()
  // The file has to exist on the disk, so that it can be deleted after it was picked.
  const folder = mkdtempSync(join(tmpdir(), 'tellimora-'))
  writeFileSync(join(folder, 'plan.pdf'), '%PDF plan')
  await press(page, 'Attach files')
  const select = page.getByRole('button', { name: 'Select files' })
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), select.click()])
  // Offline before the file is chosen, so no byte of it can have been uploaded when it disappears.
  await page.context().setOffline(true)
  await chooser.setFiles(join(folder, 'plan.pdf'))
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await field(page).click()
  await page.keyboard.type('Here it is')
  await page.keyboard.press('Enter')
  await lastMessage(page).getByRole('button', { name: 'Waiting to be sent' }).waitFor()
  // The order matters: with the connection back first, the upload could still read the file.
  rmSync(folder, { recursive: true })
  await page.context().setOffline(false)
  await page.getByRole('alertdialog').getByText('plan.pdf').waitFor()
  await page.getByRole('alertdialog').getByRole('button').click()
  await lastMessage(page).getByText('Touch to retry').click()
  await page.getByText('The file is no longer on this device').waitFor()
})

test('a quoted message goes with the answer', async () => {
  const page = await app.openGroup()
  const answered = page.locator('.zv-message', { hasText: 'Glückwunsch an alle!' }).first()
  await answered.hover()
  await answered.getByRole('button', { name: 'Menu' }).click()
  await page.getByText('Quote', { exact: true }).click()
  await page.locator('.composer').getByText('Glückwunsch an alle!').waitFor()
  // Choosing from the menu moves the focus away, and the next keys go to whatever has it, so the
  // editor must have it back first.
  await expect.poll(() => page.evaluate(() => document.activeElement?.className)).toContain('ProseMirror')
  await page.keyboard.type('Thanks')
  await page.keyboard.press('Enter')
  await lastMessage(page).locator('.zv-quote').waitFor()
  await expect.poll(() => page.locator('.composer .zv-quote').count()).toBe(0)
})

/** As when a browser makes room. */
const loseFiles = () =>
  new Promise((lost) => {
    // Runs inside the page. Without a version, `open` takes the database as it is, so no upgrade
    // is set off.
    indexedDB.open('zv-db').onsuccess = ({ target }) => {
      const transaction = (target as IDBOpenDBRequest).result.transaction('items', 'readwrite')
      // The range covers the keys that begin with "file/": "file/7" goes, "draft/7" would stay.
      // Messages under other keys thus survive while their files are gone.
      transaction.objectStore('items').delete(IDBKeyRange.bound('file/', 'file/\uffff'))
      // Resolves when the transaction is complete, not when the deletion was merely accepted, so a
      // reload right after finds the files gone.
      transaction.oncomplete = lost
    }
  })

test('an important message becomes a PDF file of the chat, also when it is written without a line and its tab closed', async () => {
  const page = await app.openGroup()
  // A second tab of the same context shares its storage, and can therefore take over what the
  // first one leaves behind.
  const other = await page.context().newPage()
  await other.goto(`${app.origin}/#/group/messages?groupId=g1`)
  await other.locator('.connected').waitFor({ state: 'attached' })
  // Waited for before the dialog opens, as the request may start at once. The font must have
  // arrived completely before the connection is cut below, since it couldn't be loaded afterwards.
  const font = page.waitForResponse(/Roboto-Medium.*ttf/)
  await press(page, 'Message w/ read receipt')
  const dialog = page.getByRole('dialog')
  const send = dialog.getByRole('button', { name: 'Send' })
  await dialog.getByLabel('Message subject').fill('Gate 2/3 is closed')
  // A subject without content isn't enough to send.
  expect(await send.isDisabled()).toBe(true)
  await dialog.getByLabel('Message content').fill('Use gate 4 until Friday.')
  await (await font).finished()
  await page.context().setOffline(true)
  // Scrolled up on purpose: `seeEnd` below then proves that sending has brought the chat down to
  // the new message.
  await readFurtherUp(page)
  await send.click()
  await dialog.waitFor({ state: 'detached' })
  expect(await page.locator('button:focus').count()).toBe(0) // nothing had the keyboard before
  await lastMessage(page).getByText('Gate 2/3 is closed').waitFor()
  await seeEnd(page)
  await lastMessage(page).getByRole('button', { name: 'Waiting to be sent' }).waitFor()
  // The message was still waiting. From now on only the other tab can send it.
  await page.close()
  await lastMessage(other).getByText('Gate 2/3 is closed').waitFor()
  await other.context().setOffline(false)
  // Waits until the last message no longer carries a temporary id, that is, until the other tab
  // has got it to the server.
  await lastMessage(other).and(other.locator(':not([id*=temp_id])')).waitFor()
  expect(messagesOf(app.tenant(), 'g1').at(-1)).toMatchObject({ messageType: 'DOCUMENT' })
})

test('an important message that is only a picture has a name in the chat', async () => {
  const page = await app.openGroup()
  await press(page, 'Message w/ read receipt')
  const dialog = page.getByRole('dialog', { name: 'Message w/ read receipt' })
  await dialog.getByRole('button', { name: 'Add image' }).click()
  const select = page.getByRole('button', { name: 'Select image file' })
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), select.click()])
  await chooser.setFiles('docs/start.png')
  await page.getByRole('button', { name: 'Done' }).click()
  await dialog.getByRole('button', { name: 'Send' }).click()
  // Neither a subject nor a text was filled in, so the chat has to find a name of its own for the
  // message.
  await lastMessage(page).getByText('Image', { exact: true }).waitFor()
})

test('a file that the server refuses goes with a tap, also after a reload, and can only be deleted when the browser has lost it', async () => {
  const page = await app.openGroup()
  const send = async (subject: string) => {
    // The failure is ordered again for each message, right before it is written; the tap on "Touch
    // to retry" then gets through.
    await app.cause('fail', { match: '/cm/', status: 500 })
    await press(page, 'Message w/ read receipt')
    const dialog = page.getByRole('dialog')
    await dialog.getByLabel('Message subject').fill(subject)
    await dialog.getByLabel('Message content').fill('See the plan.')
    await dialog.getByRole('button', { name: 'Send' }).click()
    await dialog.waitFor({ state: 'detached' })
  }
  const message = (subject: string) => page.locator('.zv-message', { hasText: subject })
  const retry = (subject: string) => message(subject).getByText('Touch to retry')

  await send('Crane one')
  await retry('Crane one').click()
  await page.locator('.zv-message:not([id*=temp_id])', { hasText: 'Crane one' }).waitFor()
  // The message that has arrived must take the place of the failed one, not stand beside it.
  expect(await message('Crane one').count()).toBe(1)

  await send('Crane two')
  await retry('Crane two').waitFor()
  await page.reload()
  await retry('Crane two').click()
  await page.locator('.zv-message:not([id*=temp_id])', { hasText: 'Crane two' }).waitFor()

  await send('Crane three')
  await retry('Crane three').waitFor()
  // The open page may still hold the file in memory, so the stored copy is deleted first and the
  // page then reloaded. What is left is a message whose file can't be found.
  await page.evaluate(loseFiles)
  await page.reload()
  await retry('Crane three').click()
  await page.getByText('The file is no longer on this device').waitFor()
  await page.getByRole('button', { name: 'Yes, delete' }).click()
  await message('Crane three').waitFor({ state: 'detached' })
})

test('where only owners write, everybody else is told so', async () => {
  const page = await app.openGroup('g2')
  // Where writing isn't allowed, the composer shows a disabled `textarea` in place of the editor,
  // so `field` would find nothing here.
  const message = page.locator('.composer textarea')
  await message.waitFor()
  expect(await message.getAttribute('placeholder')).toBe('Chat deactivated')
  expect(await message.isDisabled()).toBe(true)
  expect(await page.locator('.composer button').count()).toBe(0)
  await page.locator('.zv-message__options').last().click()
  // Shows that the menu is open; without this wait, a missing "Quote" would prove nothing.
  await page.getByRole('button', { name: 'Copy text' }).waitFor()
  expect(await page.getByRole('button', { name: 'Quote' }).count()).toBe(0)
  await page.keyboard.press('Escape')
  for (const [tab, title] of [
    ['Images', 'Image gallery is still empty'],
    ['Documents', 'No documents shared yet'],
  ]) {
    await page.locator('.group__tab', { hasText: tab }).click()
    await page.getByRole('heading', { name: title }).waitFor()
    expect(await page.getByText(/the first (image|document)/).count()).toBe(0)
  }

  // The settings can change under somebody's hands.
  await page.evaluate(() => (location.hash = '#/group/messages?groupId=g1'))
  await page.locator('.composer .ProseMirror').fill('I bring the cake')
  const { name, options } = app.tenant().groups.get('g1')!
  // The other options are copied along, so that the request changes nothing but who may write.
  const body = { name, options: { ...options, messageCreateByOwnerOnly: true } }
  await app.cause('act', { userId: 'u1', action: 'call', method: 'PUT', path: 'group/v1/g1', body })
  // The button is pressed whether or not the page has heard of the change; a refusal must be told
  // either way.
  await page.locator('.composer__send:enabled').click()
  await page.getByRole('alertdialog').getByText('This is no longer possible').waitFor()
  // After the refusal the composer itself must have changed to its disabled form, while the words
  // stay in the chat as a message that wasn't sent.
  expect(await message.isDisabled()).toBe(true)
  await page.locator('.zv-message', { hasText: 'I bring the cake' }).getByText('Message not sent').waitFor()

  await page.getByRole('alertdialog').getByRole('button').click()
  // Takes the user of this page out of the group. The unsent message would vanish with the chat,
  // so its text has to be offered in a popup.
  await app.cause('act', { userId: 'u1', action: 'call', method: 'DELETE', path: 'group/v1/g1/member/u4' })
  const popup = page.getByRole('alertdialog', { name: 'This message can no longer be sent' })
  await popup.getByText('I bring the cake').waitFor()
  await popup.getByRole('button', { name: 'Close' }).click()
  await popup.waitFor({ state: 'detached' })
  await app.signOut(page) // nothing more would be lost
})

test('whoever is put out of a group gets back what they were writing there', async () => {
  const page = await app.openGroup('g1')
  await field(page).fill('I bring the cake')
  await app.cause('act', { userId: 'u1', action: 'call', method: 'DELETE', path: 'group/v1/g1/member/u4' })
  const popup = page.getByRole('alertdialog', { name: 'This message can no longer be sent' })
  await popup.getByText('I bring the cake').waitFor()
  await page.reload() // nobody has seen it yet
  await popup.getByText('I bring the cake').waitFor()
  // Copying the text also settles the matter: the popup closes, and the sign-out below has nothing
  // left to ask about.
  await popup.getByRole('button', { name: 'Copy text' }).click()
  await popup.waitFor({ state: 'detached' })
  await app.signOut(page) // nothing more would be lost
})

test('a message with read receipt stays with whoever is put out of the group before it is sent', async () => {
  const page = await app.openGroup('g1')
  await press(page, 'Message w/ read receipt')
  const dialog = page.getByRole('dialog', { name: 'Message w/ read receipt' })
  const content = dialog.getByLabel('Message content')
  await dialog.getByLabel('Message subject').fill('Cake')
  await content.fill('I bring it')
  await app.cause('act', { userId: 'u1', action: 'call', method: 'DELETE', path: 'group/v1/g1/member/u4' })
  // Losing the group would close the dialog, which asks first because something is written in it.
  // "Cancel" keeps it open, with the text still inside.
  await page.getByRole('dialog', { name: 'Discard changes?' }).getByRole('button', { name: 'Cancel' }).click()
  await dialog.getByRole('button', { name: 'Send' }).click()
  await page.getByRole('alertdialog', { name: 'This is no longer possible' }).getByRole('button').click()
  // Sending was refused, and the dialog must not have emptied its fields on the attempt.
  expect(await content.inputValue()).toBe('I bring it')
})

test('on a device people record a message, and the keyboard covers nothing', async () => {
  const page = await device.openGroup('g1', PHONE)
  const phone = await providePhone(page)
  await page.reload()
  await page.locator('.connected').waitFor({ state: 'attached' })
  // Replaced after the reload, which would have undone it. The page gets a steady tone for a
  // microphone, so the recorder has real sound to work on without any device.
  await page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = async () => {
      const sound = new AudioContext()
      const [tone, output] = [sound.createOscillator(), sound.createMediaStreamDestination()]
      tone.connect(output)
      tone.start()
      const [microphone] = output.stream.getTracks()
      Object.assign(window, {
        // Sends the event alone; the tone goes on, so the page has to react to the event and not
        // to silence.
        ring: () => microphone!.dispatchEvent(new Event('mute')),
        // `stop()` ends the track but fires no `ended` event on it, so the page must notice the
        // loss in another way than in the case above.
        loseHeadset: () => microphone!.stop(),
      })
      return output.stream
    }
  })
  const record = page.locator('.composer').getByRole('button', { name: 'Voice message' })
  // Waits for a time from 0:01 to 0:09. At 0:00 there might not be any sound to send yet.
  const hasRecorded = () =>
    page
      .locator('.recorder')
      .getByText(/^0:0[1-9]$/)
      .waitFor()
  await record.click()
  await hasRecorded()
  await phone.leave() // a call came in between
  await phone.comeBack()
  // Another tab of the group and back: the recording must outlive the composer that showed it.
  await page.getByRole('link', { name: 'Members' }).click()
  await page.waitForURL(/members/)
  await page.getByRole('link', { name: 'Chat' }).click()
  await readFurtherUp(page)
  await press(page, 'Send')
  await lastMessage(page).locator('audio').waitFor({ state: 'attached' })
  await seeEnd(page)
  // The duration is `NaN` until the browser has read the sound's metadata, and `NaN` is not
  // greater than 0, so the poll goes on until there is a real length.
  await expect
    .poll(() =>
      lastMessage(page)
        .locator('audio')
        .evaluate((audio: HTMLMediaElement) => audio.duration),
    )
    .toBeGreaterThan(0)
  await record.click()
  await hasRecorded()
  await press(page, 'Stop recording')
  await press(page, 'Delete recording')
  await record.click()
  await hasRecorded()
  await phone.leave() // nobody speaks to an app that isn't there
  // "Stop recording" wasn't pressed: leaving the app must have ended the recording by itself,
  // since its delete button is already there.
  await press(page, 'Delete recording')
  await phone.comeBack()
  // Strings given to `evaluate` run as expressions in the page, so these call the two functions
  // put on `window` above. Either one must end the recording without losing the way to delete it.
  for (const silence of ['ring()', 'loseHeadset()']) {
    await record.click()
    await hasRecorded()
    await page.evaluate(silence)
    await press(page, 'Delete recording')
  }
  await record.click()
  await hasRecorded()
  await switchTo(page, KITCHEN)
  await page.getByRole('heading', { name: 'Kitchen' }).waitFor()
  await record.waitFor() // what was said waits in its own chat
  // The recording has to come back from storage. The replaced microphone is gone after this, so
  // nothing more is recorded below.
  await page.reload()
  await switchTo(page, 'g1')
  await press(page, 'Delete recording')

  await field(page).tap()
  // Plays the part of the device's keyboard with an event on `window` that carries the height in
  // pixels; hiding it sends 0.
  const tell = (name: string, keyboardHeight = 0) =>
    page.evaluate(
      ([type, height]) => void window.dispatchEvent(Object.assign(new Event(type), { keyboardHeight: height })),
      [name, keyboardHeight] as const,
    )
  // Rounded, since the edges can lie between pixels and are compared for equality: a resting place
  // of 830 becomes 530 with a keyboard of 300.
  const place = () => page.locator('.composer__box').evaluate((box) => Math.round(box.getBoundingClientRect().bottom))
  const resting = await place()
  await tell('keyboardWillShow', 300)
  await expect.poll(place).toBe(resting - 300)
  // Without the focus on the text the keyboard would close.
  await field(page).evaluate((text: HTMLElement) =>
    text.addEventListener('blur', () => (text.title = 'left'), { once: true }),
  )
  await page.keyboard.type('On my way')
  await page.locator('.composer__send').tap()
  await lastMessage(page).getByText('On my way').waitFor()
  // The listener above sets the title at the first loss of focus, even a short one that is made
  // good at once. No title means that the focus never left the text while sending.
  expect(await field(page).getAttribute('title')).toBeNull()
  await page.locator('.composer').getByRole('button', { name: 'Message w/ read receipt' }).click()
  await expect.poll(place).toBe(resting) // the dialog has the keyboard now
  await page.getByRole('dialog').waitFor()
  await page.keyboard.press('Escape')
  // No new event announces the keyboard here. Its height must have been remembered while the
  // dialog was open and be used again once the text has the focus back.
  await expect.poll(place).toBe(resting - 300)
  await tell('keyboardWillHide')
  await expect.poll(place).toBe(resting)
})
