// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { messagesOf } from '../backend/chat/messages'
import { knowNobody, useApp } from './support'

const app = useApp()
/**
 * The id of a second group. Going there shows that each group has a draft of its own.
 */
const KITCHEN = 'g6'

const field = (page: Page) => page.locator('.composer .ProseMirror')
const files = (page: Page) => page.locator('.composer li')
/**
 * The composer is an editable element without a value, so its text is read. It is polled because
 * drafts come in after the page does, and '' stands for an empty composer.
 */
const seeDraft = (page: Page, words: string) => expect.poll(() => field(page).textContent()).toBe(words)
const count = (page: Page, words: string) => page.locator('.zv-message').filter({ hasText: words }).count()
/**
 * Counts in the messages that the server holds for g1, whatever a tab shows. This tells a message
 * that was sent twice from one that is only drawn twice.
 */
const onServer = (words: string) =>
  messagesOf(app.tenant(), 'g1').filter(({ content }) => content.includes(words)).length

/**
 * The click comes first, since the keyboard types into whatever has the focus. Words are added to
 * a draft that is already there.
 */
async function write(page: Page, words: string) {
  await field(page).click()
  await page.keyboard.type(words)
}

/** Several files need no details. */
const paste = (page: Page, names: string[]) =>
  field(page).evaluate((element, wanted) => {
    // Built inside the page, because File objects can't be handed over from the test; only their
    // names are. The event bubbles and can be cancelled, like a real paste.
    const clipboardData = new DataTransfer()
    for (const name of wanted) clipboardData.items.add(new File(['Words'], name))
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, names)

async function attach(page: Page, names: string[]) {
  await paste(page, names)
  // Expects a composer without files: the number has to equal that of the names given here.
  await expect.poll(() => files(page).count()).toBe(names.length)
  await page.locator('.composer__send.is-ready').waitFor()
}

/** The server knows nobody any more, as after a restart. The app hears of it with the next message, or what else it asks. */
async function endSession(page: Page, ask = () => page.keyboard.press('Enter'), calls = '**/service/**') {
  // Answers the matching calls in place of the server. It has to stand before ask() runs, and is
  // taken away at the end so that the next sign-in reaches the real server.
  await page.route(calls, knowNobody)
  await ask()
  const reason = page.getByRole('alertdialog', { name: 'Please sign in again' })
  await reason.getByRole('button').click()
  await reason.waitFor({ state: 'detached' })
  await page.unroute(calls)
}

/** The app asks the server for news. */
const comeBack = () => ['offline', 'online'].forEach((name) => window.dispatchEvent(new Event(name)))

test('after a session that ended by itself the same user goes on, also when somebody else was here, who finds no word', async () => {
  // The tests find buttons by their English names, so the language is set before anybody signs in.
  app.tenant().users.get('u1')!.language = 'en'
  const page = await app.openGroup('g1')
  await write(page, 'For the harbour')
  await attach(page, ['plan.pdf', 'list.pdf'])
  await page.evaluate((id) => void (location.hash = `#/group/messages?groupId=${id}`), KITCHEN)
  // Waits until the composer of the other group is there, or the next words would be typed into
  // the draft of g1.
  await seeDraft(page, '')
  await write(page, 'Too late')
  await endSession(page)
  await app.signIn(page)
  await page.waitForURL(/group\/messages.*groupId=g6/)
  await expect.poll(() => count(page, 'Too late')).toBe(1)
  await page.goto(`${app.origin}/#/group/messages?groupId=g1`)
  await seeDraft(page, 'For the harbour')
  await expect.poll(() => files(page).count()).toBe(2)

  // Lets the app ask for news instead of pressing Enter, which would send the draft that has to be
  // kept.
  await endSession(page, () => page.evaluate(comeBack))
  await app.signIn(page, 'mara')
  // Another user begins at the dashboard and isn't taken to the group that was open when the
  // session ended.
  await page.waitForURL(/dashboard/)
  const openHarbour = async () => {
    await page.goto(`${app.origin}/#/group/messages?groupId=g1`)
    await page.locator('.connected').waitFor({ state: 'attached' })
  }
  await openHarbour()
  await seeDraft(page, '')
  await write(page, 'Only for Mara')
  const stored = () => page.evaluate(() => JSON.stringify(localStorage))
  // Both users' drafts lie in the storage side by side, in an order that isn't fixed, so the
  // pattern allows either.
  await expect.poll(stored).toMatch(/harbour.*Only for Mara|Only for Mara.*harbour/)
  await app.signOut(page, 'Half-written messages and comments')

  await app.signIn(page)
  await openHarbour()
  await seeDraft(page, 'For the harbour')
  await expect.poll(() => files(page).count()).toBe(2)
  await app.signOut(page, 'Half-written messages and comments')
  // Mara's sign-out left the words of the first user, as the draft above shows. After this second
  // one neither's are left.
  await expect.poll(stored).not.toMatch(/harbour|Mara/)
})

test('whoever was put out of a group while nobody was signed in gets back what was written there', async () => {
  const page = await app.openGroup('g1')
  await write(page, 'For the harbour')
  await page.evaluate((id) => void (location.hash = `#/group/messages?groupId=${id}`), KITCHEN)
  await seeDraft(page, '')
  await write(page, 'Too late')
  await endSession(page)
  // Another user removes the writer from g1. The page was last in g6, so the draft in question
  // belongs to a group that isn't on the screen.
  await app.cause('act', { userId: 'u1', action: 'call', method: 'DELETE', path: 'group/v1/g1/member/u4' })
  await app.signIn(page)
  const popup = page.getByRole('alertdialog', { name: 'This message can no longer be sent' })
  await popup.getByText('For the harbour').waitFor()
})

test('a message that is sent after its session has ended, but before the chat has gone, stays a draft', async () => {
  const page = await app.openGroup('g1')
  await write(page, 'Good morning')
  // In that moment: a little later the chat can have gone.
  await page.evaluate(() => {
    const { removeItem } = Storage.prototype
    // Presses Enter within the very call that removes the token, before the page can draw anything
    // anew. The real removal goes first, so the composer gets the key when the token is already
    // gone. It is a function and no arrow, because it needs the storage as its own this.
    Storage.prototype.removeItem = function (name) {
      removeItem.call(this, name)
      const key = new KeyboardEvent('keydown', { key: 'Enter', keyCode: 13, bubbles: true, cancelable: true })
      if (name === 'zv.auth_token') document.querySelector('.composer .ProseMirror')?.dispatchEvent(key)
    }
  })
  // Only the server forgets the session here. The page learns of it from the request that comeBack
  // brings about.
  await app.cause('token', { userId: 'u4', action: 'expire' })
  await page.evaluate(comeBack)
  await page.getByRole('alertdialog', { name: 'Please sign in again' }).getByRole('button').click()
  await app.signIn(page)
  await page.waitForURL(/group\/messages.*groupId=g1/)
  await seeDraft(page, 'Good morning')
})

test('a comment and a like that wait for a line follow their writer when the session ends meanwhile', async () => {
  const page = await app.openLink('/content/c1?articleId=c1a26')
  const post = page.getByRole('dialog')
  const likes = post.getByRole('button', { name: /^\d+ likes$/ })
  // The number to start from: 9 now and 10 at the end means that the like has arrived, and only
  // once.
  await likes.getByText('9').waitFor()
  await post.getByRole('button', { name: 'Comment', exact: true }).click()
  await field(page).click()
  await page.context().setOffline(true)
  await post.getByRole('button', { name: 'Like', exact: true }).click()
  await write(page, 'On my way')
  await page.keyboard.press('Enter')
  await post.getByText('Waiting to be sent').waitFor()
  await app.cause('token', { userId: 'u4', action: 'expire' })
  // Leaves the app while there is still no line, so this page can't send anything itself. What
  // waits has to come through in the browser's storage.
  await page.goto('about:blank')
  await page.context().setOffline(false)

  await page.goto(`${app.origin}/#/dashboard`)
  await page.getByRole('alertdialog', { name: 'Please sign in again' }).getByRole('button').click()
  await app.signIn(page)
  await page.getByRole('heading', { name: 'Start', exact: true }).waitFor()
  await page.goto(`${app.origin}/#/content/c1?articleId=c1a26`)
  await likes.getByText('10').waitFor()
  await post.getByText('On my way').waitFor()
  await expect.poll(() => post.getByText('Waiting to be sent').count()).toBe(0)
})

test('who signs out of an error finds the words again', async () => {
  const page = await app.openGroup('g1')
  await write(page, 'For the harbour')
  // Just one request fails, and just once: enough for the error with its way to sign out, while
  // the app works again afterwards.
  await app.cause('fail', { match: 'GET /service/flow/v1/form/f11', status: 500, times: 1 })
  await page.goto(`${app.origin}/#/external/form?formId=f11`)
  await page.getByRole('alertdialog').getByRole('button', { name: 'Sign out' }).click()
  await app.signIn(page)
  await page.goto(`${app.origin}/#/group/messages?groupId=g1`)
  await seeDraft(page, 'For the harbour')
})

test('an event that is being written outlives a session that ends by itself', async () => {
  app.tenant().users.get('u3')!.language = 'en'
  const newEvent = async (page: Page) => {
    // An event of the group shows that the list has come. The button and the entry of the menu it
    // opens share one name, so the second is looked for inside the menu.
    await page.getByRole('button', { name: 'Team evening', exact: true }).waitFor()
    await page.getByRole('button', { name: 'New event', exact: true }).click()
    await page.locator('.q-menu').getByRole('button', { name: 'New event', exact: true }).click()
    return page.getByRole('textbox', { name: 'Event title' })
  }
  const page = await app.openLink('/group/events?groupId=g1', { as: 'lea' })
  await (await newEvent(page)).fill('Harbour walk')
  // A box beside the text, to see that the draft keeps more than what is typed.
  await page.getByRole('checkbox', { name: 'All day event' }).click()
  // Only the saving itself tells, so that nothing else ends the session before.
  await endSession(
    page,
    () => page.getByRole('button', { name: 'Save draft' }).click(),
    '**/service/event/v1/group/g1{,/final}',
  )
  await app.signIn(page, 'lea')
  await page.goto(`${app.origin}/#/group/events?groupId=g1`)
  const title = await newEvent(page)
  // Polled, as the field can be there before the draft is filled in. Once the title has come back,
  // the box is read without waiting.
  await expect.poll(() => title.inputValue()).toBe('Harbour walk')
  expect(await page.getByRole('checkbox', { name: 'All day event' }).isChecked()).toBe(true)
})

test('files on their way and an important message begun outlive a session that ends by itself', async () => {
  const page = await app.openGroup('g1')
  await write(page, 'With three files')
  // A phone takes seconds to make a large photo smaller.
  await page.evaluate(() => {
    // Keeps the photo in preparation until the test sends "prepared", then gives the app an empty
    // picture of 9 by 9 pixels in its place. So the session ends while the photo isn't ready.
    const make = window.createImageBitmap
    const isReady = new Promise((resolve) => addEventListener('prepared', resolve))
    window.createImageBitmap = () => isReady.then(() => make(new ImageData(9, 9)))
  })
  await paste(page, ['photo.png'])
  // Only the upload itself tells, so that nothing else ends the session before it has begun.
  await endSession(page, () => paste(page, ['plan.pdf', 'list.pdf']), '**/multipart')
  await app.signIn(page)
  await seeDraft(page, 'With three files')
  // The photo and the two documents, though the photo is still being prepared and the upload of
  // the documents was refused.
  await expect.poll(() => files(page).count()).toBe(3)
  // Sent before the photo is ready: the message has to wait for it and then leave by itself.
  await page.keyboard.press('Enter')
  await page.evaluate(() => window.dispatchEvent(new Event('prepared')))
  // A message has temp_id in its id until the server has given it one, so this waits for a message
  // that has really arrived.
  await page.locator('.zv-message:not([id*=temp_id])', { hasText: 'With three files' }).waitFor()

  const openImportant = () => page.getByRole('button', { name: 'Message w/ read receipt' }).click()
  const content = page.getByLabel('Message content')
  await openImportant()
  await content.fill('Gate 2 is closed')
  await endSession(page, () => page.evaluate(comeBack))
  await app.signIn(page)
  await openImportant()
  await expect.poll(() => content.inputValue()).toBe('Gate 2 is closed')
})

test('a message that a firewall refuses signs its writer out once, not after every sign-in', async () => {
  const page = await app.openGroup('g1')
  // Stays for the whole test, so each attempt is refused. The first and the second lead to a new
  // sign-in; after that the message is marked as not sent.
  await page.route('**/message/v1/group/g1', (route) => route.fulfill({ status: 403 }))
  const seeReason = () => page.getByRole('alertdialog', { name: 'Please sign in again' }).getByRole('button').click()
  await write(page, 'drop table')
  await page.keyboard.press('Enter')
  await seeReason()
  await app.signIn(page)
  await seeReason() // it has gone out again: the session could have ended for another reason
  await app.signIn(page)
  await page.locator('.zv-message', { hasText: 'drop table' }).getByText('Message not sent').waitFor()
})

test('two tabs hold one draft, and what one has sent is gone from both', async () => {
  const first = await app.openGroup('g1')
  // A page of the same context shares storage and session with the first, as a second tab does.
  const second = await first.context().newPage()
  await second.goto(first.url())
  await field(second).waitFor()
  await write(first, 'Begun here')
  await seeDraft(second, 'Begun here')
  await second.keyboard.type(', ended there') // the cursor is behind the words of the other tab
  await seeDraft(first, 'Begun here, ended there')
  await second.keyboard.press('Enter')
  await seeDraft(first, '')
  // Enter in the emptied composer must send nothing, so the count stays at 1.
  await field(first).press('Enter')
  await expect.poll(() => count(first, 'Begun here')).toBe(1)
  await write(first, 'Next')
  await first.reload()
  await seeDraft(first, 'Next')
  await seeDraft(second, 'Next')
  expect(await count(second, 'Begun here')).toBe(1)
})

test('a draft that two tabs send in the same moment arrives once', async () => {
  const first = await app.openGroup('g1')
  const second = await first.context().newPage()
  await second.goto(first.url())
  await second.locator('.connected').waitFor({ state: 'attached' })
  await write(first, 'Only once')
  await seeDraft(second, 'Only once')
  // From now on the second tab hears nothing in time.
  await second.evaluate(() =>
    addEventListener('storage', (event) => event.stopImmediatePropagation(), { capture: true }),
  )
  // Both tabs send before either can learn from the storage event that the other has begun.
  // Clearing the draft in the other tab is therefore not enough to keep the message single.
  await Promise.all([field(first).press('Enter'), field(second).press('Enter')])
  for (const page of [first, second]) {
    await seeDraft(page, '')
    await page.locator('.zv-message:not([id*=temp_id])', { hasText: 'Only once' }).waitFor()
    expect(await count(page, 'Only once')).toBe(1)
  }
  await field(first).press('End')
  await first.keyboard.type('Only once') // on purpose
  await first.keyboard.press('Enter')
  // One from the two tabs together and one typed again: the same words sent on purpose are no
  // duplicate.
  await expect.poll(() => onServer('Only once')).toBe(2)
  await expect.poll(() => count(second, 'Only once')).toBe(2)
})

test('a message that one tab is sending fails in no other, and leaves from there once the tab is closed', async () => {
  const first = await app.openGroup('g1')
  // Holds only for the first tab. A request from the second would reach the server, which is how
  // the message leaves later.
  await first.route('**/group/g1', () => {}) // never answered
  await write(first, 'On its way')
  await first.keyboard.press('Enter')
  await expect.poll(() => count(first, 'On its way')).toBe(1)

  const second = await first.context().newPage()
  await second.goto(first.url())
  await second.locator('.connected').waitFor({ state: 'attached' })
  // Gives a wrong failure or a second sending time to show, since the two checks below don't wait.
  await second.waitForTimeout(1000)
  expect(await second.getByText('Message not sent').count()).toBe(0)
  expect(onServer('On its way')).toBe(0)
  // Closing the tab ends its open request, and the second tab has to send the message in its
  // place.
  await first.close()
  await expect.poll(() => onServer('On its way')).toBe(1)
  await expect.poll(() => count(second, 'On its way')).toBe(1)
})

test('a message that could not be sent shows in each tab, and leaves once when the server is back', async () => {
  const page = await app.openGroup('g1')
  const browser = page.context()
  const [home, second] = [await browser.newPage(), await browser.newPage()]
  await home.goto(`${app.origin}/#/dashboard`)
  await home.locator('[data-ready=home] li').first().waitFor()
  const calls = '**/message/v1/group/g1'
  // Set on the context, so that the calls of all three tabs fail, whichever of them tries to send.
  await browser.route(calls, (route) => route.abort())
  await write(page, 'The crane is damaged')
  await page.keyboard.press('Enter')
  const message = (tab: Page) => tab.locator('.zv-message', { hasText: 'The crane is damaged' })
  await message(page).getByRole('button', { name: 'Waiting to be sent' }).waitFor()
  await page.reload() // the start page takes the message over
  await second.goto(page.url())
  for (const tab of [page, second]) await message(tab).getByRole('button', { name: 'Waiting to be sent' }).waitFor()

  await browser.unroute(calls)
  // The calls work again before the connection drops, so a tab that connects anew and tries again
  // gets through.
  await app.cause('socket', { action: 'drop' })
  for (const tab of [page, second]) {
    // and() asks for one element that is both this message and has an id from the server.
    await message(tab).and(tab.locator(':not([id*=temp_id])')).waitFor()
    expect(await message(tab).count()).toBe(1)
  }
  expect(onServer('The crane is damaged')).toBe(1)
})

test('each tab asks whether to send what has waited for hours, and one answer is enough', async () => {
  const first = await app.openGroup('g1')
  const second = await first.context().newPage()
  await second.goto(first.url())
  await second.locator('.connected').waitFor({ state: 'attached' })
  await first.context().setOffline(true)
  await write(first, 'I am at the door')
  await first.keyboard.press('Enter')
  const tabs = [first, second]
  for (const tab of tabs) await tab.getByRole('button', { name: 'Waiting to be sent' }).waitFor()
  // Moves the page's clock on by three hours, 10,800,000 ms, and lets it run from there. The
  // server's clock follows by 180 minutes, both before the line is back, so that the message is
  // already old when it could leave.
  const later = () => {
    const now = Date.now
    Date.now = () => now() + 3 * 3600_000
  }
  for (const tab of tabs) await tab.evaluate(later)
  await app.cause('clock', { minutes: 3 * 60 })
  await first.context().setOffline(false)
  const question = (tab: Page) => tab.getByRole('alertdialog', { name: 'Still send this?' })
  for (const tab of tabs) await question(tab).getByText('I am at the door').waitFor()
  await question(second).getByRole('button', { name: 'Send', exact: true }).click()
  await question(first).waitFor({ state: 'detached' })
  const message = (tab: Page) => tab.locator('.zv-message:not([id*=temp_id])', { hasText: 'I am at the door' })
  // Waits for exactly one in each tab: the answer given in the second must not let the first send
  // it too.
  for (const tab of tabs) await expect.poll(() => message(tab).count()).toBe(1)
})
