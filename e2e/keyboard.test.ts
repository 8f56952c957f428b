// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { PHONE, useApp } from './support'

/**
 * The app is used by keyboard here: chats, dialogs, menus, lists and forms. Most tests ask where
 * the focus is after something has opened, closed, vanished or arrived late. Two helpers carry
 * much of this: `focused` gives the name of the focused element if its ring can be seen, and
 * `reach` presses a key until that name fits. Since focus often moves a little after the key, its
 * place is mostly polled rather than read once.
 */
const app = useApp()

/** The name of what has the keyboard; nothing when its ring can't be seen. */
const focused = (page: Page) =>
  page.evaluate(() => {
    const element = document.activeElement!
    const { outlineStyle, outlineWidth } = getComputedStyle(element)
    // An editable field passes without an outline. Elsewhere the outline needs both a style and a
    // width above 0.
    const isSeen = (outlineStyle !== 'none' && parseFloat(outlineWidth) > 0) || element.matches('[contenteditable]')
    // An `aria-label` goes before the text, and the title serves where the trimmed text is empty.
    // Out of sight gives an empty string, which the patterns used here don't match.
    return isSeen ? (element.ariaLabel ?? (element.textContent.trim() || (element as HTMLElement).title)) : ''
  })

/**
 * Presses first and looks afterwards, so an element that has the focus already isn't found where
 * it stands. `most` keeps the way short: with 4, the name must come up at the fourth press at the
 * latest, and additional stops make the test fail.
 */
async function reach(page: Page, key: string, name: RegExp, most: number) {
  for (let step = 0; step < most; step++) {
    await page.keyboard.press(key)
    if (name.test(await focused(page))) return
  }
  throw new Error(`${name} can't be seen after ${most} × ${key}`)
}

test('a chat by keyboard alone: write, send, look at a photo, open the menu of a message, and go on writing', async () => {
  const page = await app.openHome()
  await reach(page, 'Tab', /^Groups/, 10)
  await page.keyboard.press('Enter')
  await reach(page, 'Tab', /^Project Harbour/, 20)
  await page.keyboard.press('Enter')
  // Nothing is pressed to get here: opening the chat puts the keyboard into its editor.
  await expect.poll(() => focused(page)).toBe('Send a message: Project Harbour')
  await page.locator('.connected').waitFor({ state: 'attached' })
  await page.keyboard.type('From the keys')
  await page.keyboard.press('Enter')
  await page.locator('.zv-message').last().getByText('From the keys').waitFor()
  await page.getByRole('button', { name: 'Newest messages' }).waitFor({ state: 'detached' }) // it would be one stop more

  // The pattern ends with the name, so a longer label such as that of a button with further text
  // doesn't count.
  await reach(page, 'Shift+Tab', /^Project Harbour$/, 4)
  const hasPhoto = () => page.evaluate(() => Boolean(document.activeElement!.querySelector('.tile__picture')))
  await expect
    .poll(async () => {
      // Each round of the poll goes one step up before it looks, until the focused element
      // contains a picture.
      await page.keyboard.press('ArrowUp')
      return hasPhoto()
    })
    .toBe(true)
  await reach(page, 'Tab', /^Image: .+/, 3)
  await page.keyboard.press('Enter')
  await page.locator('.pswp--open').waitFor()
  await page.keyboard.press('Escape')
  await page.locator('.pswp').waitFor({ state: 'detached' })
  // Closing the picture gives the keyboard back to the button that opened it.
  await expect.poll(() => focused(page)).toMatch(/^Image: /)

  await reach(page, 'Tab', /^Menu: /, 4)
  await page.keyboard.press('Enter')
  await expect.poll(() => focused(page)).toBe('Quote')
  // The menu is a ring: backwards from its first entry comes the last, and forwards from there the
  // first again. The keyboard can't slip out to the page.
  await page.keyboard.press('Shift+Tab')
  expect(await focused(page)).toBe('Cancel')
  await page.keyboard.press('Tab')
  expect(await focused(page)).toBe('Quote')
  await page.keyboard.press('Escape')
  await expect.poll(() => focused(page)).toMatch(/^Menu: /)
  await reach(page, 'Tab', /^Send a message: Project Harbour$/, 4)

  await reach(page, 'Tab', /^Message w/, 3)
  await page.keyboard.press('Enter')
  await page.getByRole('dialog').locator('input:focus').waitFor()
  await page.keyboard.press('Escape')
  await page.locator('.composer :focus').waitFor() // although the tool was hidden meanwhile
})

test('a dialog takes the keyboard although a tooltip is on its way; a menu whose button has gone closes with Escape', async () => {
  const page = await app.openHome()
  // Hovering sets the tooltip going, and the click follows before it has settled.
  await page.locator('#header-my-space-button').hover()
  await page.locator('#header-my-space-button').click()
  await expect.poll(() => page.getByRole('dialog').evaluate((box) => box.contains(document.activeElement))).toBe(true)
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  await page.getByRole('button', { name: /^Notifications/ }).click()
  const readAll = page.getByRole('button', { name: 'Mark all as read' })
  await readAll.click()
  // The pressed button takes the focus with it when it goes. Escape must still find the menu.
  await readAll.waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  await page.locator('#home-sidemenu-right').waitFor({ state: 'hidden' })

  // The editor of a chat that arrives late leaves the keyboard to whoever writes in a dialog by now.
  let arrive = () => {}
  // The promise stays open until `arrive` is called, and the editor's script waits for it. The
  // reload below makes the page ask for that script anew.
  const arrives = new Promise<void>((resolve) => (arrive = resolve))
  await page.context().route(/EditorSurface.*js$/, (route) => arrives.then(() => route.continue()))
  await page.reload()
  await page
    .locator('main li')
    .getByRole('button', { name: /^Project Harbour/ })
    .click()
  await page.getByRole('button', { name: 'Start chat' }).click()
  const name = page.getByRole('dialog').getByRole('textbox', { name: 'Name' })
  // Half of the name is typed before the editor arrives and half after. The second half goes to
  // whatever has the focus, so an editor that grabbed it would leave "Bai" in the field.
  await name.pressSequentially('Bai')
  arrive()
  await page.locator('main [contenteditable=true]').waitFor()
  await page.keyboard.type('er')
  expect(await name.inputValue()).toBe('Baier')
  await page.keyboard.press('Escape')
  // With the dialog closed, the editor that held back before does get the keyboard.
  await expect.poll(() => focused(page)).toBe('Send a message: Project Harbour')
})

test('on a tablet with keys Escape closes a menu before it asks what is to become of the text', async () => {
  // The viewport comes after `PHONE` and replaces its size, while the other settings of the phone
  // stay.
  const page = await app.openHome({ ...PHONE, viewport: { width: 820, height: 1180 } })
  await page.getByRole('button', { name: 'Make new post' }).tap()
  await page.getByRole('dialog').locator('[contenteditable=true]').pressSequentially('Minutes')
  await page.getByRole('button', { name: 'Text colour' }).tap()
  const removal = page.getByRole('button', { name: 'Remove colour' })
  await removal.waitFor()
  await page.keyboard.press('Escape')
  await removal.waitFor({ state: 'detached' })
  // The first Escape is used up by the colour menu. Only the second one, below, may bring the
  // question about the text.
  expect(await page.getByText('Discard changes').count()).toBe(0)
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Discard changes' }).waitFor()
})

test('Back returns to where the keyboard was, Enter on an answer chooses it, and a row that is deleted hands the keyboard on', async () => {
  const page = await app.openHome()
  await page
    .locator('main')
    .getByRole('button', { name: /^Project Harbour/ })
    .focus()
  await page.keyboard.press('Enter')
  await expect.poll(() => focused(page)).toBe('Send a message: Project Harbour')
  await page.goBack()
  await expect.poll(() => focused(page)).toMatch(/^Project Harbour/)
  await page.locator('main li').getByRole('button', { name: /^News/ }).press('Enter')
  // The label is read directly, since `focused` gives nothing for an element without a visible
  // ring.
  await expect.poll(() => page.evaluate(() => document.activeElement!.ariaLabel)).toBe('News') // the screen as a whole
  // Some posts must be there first, or PageDown would have nothing to scroll.
  await page.locator('main article').nth(2).waitFor()
  await page.keyboard.press('PageDown')
  // The feed scrolls in an area of its own, so its position is read there and not from the window.
  await expect.poll(() => page.locator('main .scrollArea').evaluate((feed) => feed.scrollTop)).toBeGreaterThan(0)
  const post = page.locator('main article').first().getByRole('heading').first().getByRole('button')
  await post.press('Enter')
  await page.getByRole('dialog').getByRole('button', { name: 'Comment', exact: true }).press('Enter')
  await expect.poll(() => focused(page)).toBe('Write comment…')
  await page.keyboard.press('Escape') // the field goes before the dialog
  // Compares the element itself, because a name could also fit another post.
  await expect.poll(() => post.evaluate((card) => card === document.activeElement)).toBe(true)
  await page.goBack()
  await expect.poll(() => focused(page)).toMatch(/^News/)

  const events = await app.openLink('/my-events')
  await events.getByRole('button', { name: 'Site visit at quay 4' }).click()
  await events.getByRole('group', { name: 'Are you going?' }).getByRole('button', { name: 'No' }).press('Enter')
  await expect.poll(() => focused(events)).toBe('Change') // beside the answer, not "Close"
  await events.keyboard.press('Enter')
  // This Enter merely selects the answer. The next one confirms it, after which "Change" is back.
  await events.getByRole('radio', { name: 'Yes' }).press('Enter')
  expect(await events.getByRole('radio', { name: 'Yes' }).isChecked()).toBe(true)
  await events.keyboard.press('Enter')
  await expect.poll(() => focused(events)).toBe('Change')

  await page.getByRole('button', { name: /^Forms to process/ }).press('Enter')
  await page.getByRole('button', { name: /^Holiday request/ }).press('Enter')
  await page.getByRole('button', { name: 'Reject', exact: true }).press('Enter')
  await page.getByRole('alertdialog').waitFor()
  await page.keyboard.press('Escape')
  // Leaving the question with Escape returns to the button that raised it, with nothing rejected.
  await expect.poll(() => focused(page)).toBe('Reject')

  app.tenant().users.get('u1')!.language = 'en'
  const links = await app.openLink('/app-admin/links', { as: 'mara' })
  const rows = links.locator('main li')
  // The list must have loaded before it is counted, or the comparison below starts from too small
  // a number.
  await rows.last().waitFor()
  const before = await rows.count()
  await rows.last().locator('button').first().press('Enter')
  await links.getByRole('button', { name: 'Delete link' }).press('Enter')
  await links
    .getByRole('alertdialog')
    .getByRole('button', { name: /delete/i })
    .press('Enter')
  await expect.poll(() => rows.count()).toBe(before - 1)
  // The row above takes over: of five rows the fifth is deleted, and the keyboard must be in the
  // fourth, which is now the last.
  await expect.poll(() => rows.last().evaluate((row) => row.contains(document.activeElement))).toBe(true)

  await links.goto(`${app.origin}/#/app-admin/user-administration`)
  await links.getByRole('button', { name: /^Baier, Dario/ }).press('Enter')
  await links.getByRole('button', { name: 'Deactivate user' }).press('Enter')
  await links.getByRole('button', { name: 'Yes, deactivate' }).press('Enter')
  await expect.poll(() => focused(links)).toBe('Activate user') // not "Delete user", which stands beside it

  await links.goto(`${app.origin}/#/instance/t1/list`)
  const download = links.waitForEvent('download')
  // Waits until the button can be used, as a disabled one wouldn't react to Enter.
  await links.getByRole('button', { name: 'Export all as Excel', disabled: false }).press('Enter')
  await download
  await expect.poll(() => focused(links)).toBe('Export all as Excel') // disabled meanwhile
})

test('menus take the keyboard after a change of screen has cut a tooltip short', async () => {
  // Set before the page opens, so that the app finds the right when it loads the group.
  app.tenant().groups.get('g1')!.ownerRestriction.userIds.push('u4') // who may create events
  const page = await app.openHome()
  await reach(page, 'Tab', /^Notifications/, 25)
  // Reaching the button by Tab and leaving the screen through a notice is what interrupts the
  // tooltip.
  await page.keyboard.press('Enter')
  const notice = page.locator('#home-sidemenu-right').getByRole('button', { name: /message in group Project Harbour/ })
  await notice.first().press('Enter')
  await expect.poll(() => focused(page)).toBe('Send a message: Project Harbour')
  await page.getByRole('link', { name: /Events$/ }).press('Enter')
  await page.locator('.zv-create-event > button').press('Enter')
  // The selector fits only a menu that has the focus inside it, so an open menu alone isn't
  // enough.
  await expect.poll(() => page.locator('.q-menu:focus-within').count()).toBe(1)
})

test('whoever takes back more than was written in a dialog or menu changes nothing behind it', async () => {
  const page = await app.openLink('/group/events?groupId=g1', { as: 'mara' })
  const takeBackAll = async () => {
    // Ten times is more than the letters typed into either inner field, "Raum 7" with six
    // characters and "x.example" with nine. What is left over must not reach the text behind.
    for (let time = 0; time < 10; time++) await page.keyboard.press('ControlOrMeta+z')
  }
  await page.getByRole('button', { name: 'Neuer Termin' }).click()
  await page.locator('.q-menu').getByRole('button', { name: 'Neuer Termin' }).click()
  const title = page.getByLabel('Titel des Termins')
  await title.pressSequentially('Sitzung')
  await page.getByRole('button', { name: 'Ort auswählen' }).click()
  const place = page.getByRole('textbox', { name: 'Ort hinzufügen' })
  await place.pressSequentially('Raum 7')
  await takeBackAll()
  // The inner field is emptied completely, while the title in the dialog behind it keeps its word.
  expect([await place.inputValue(), await title.inputValue()]).toEqual(['', 'Sitzung'])

  await page.goto(`${app.origin}/#/content/c1`)
  // The address above differs only in its hash, which leaves the document loaded. The reload
  // clears away the open dialogs.
  await page.reload()
  await page.locator('main').getByRole('button', { name: 'Beitrag schreiben' }).click()
  const text = page.getByRole('dialog').locator('.ProseMirror')
  await text.pressSequentially('Unterlagen')
  await page.getByRole('button', { name: 'Link', exact: true }).click()
  await page.locator('.q-menu input').pressSequentially('x.example')
  await takeBackAll()
  expect(await text.innerText()).toContain('Unterlagen')
})

test('the keyboard goes into a new frame of the app, and into a menu that opens without motion', async () => {
  const page = await app.open('', { reducedMotion: 'reduce' })
  await app.signIn(page, 'mara')
  // Finds the screen only while it has the focus, so reading its label proves both at once.
  const screen = page.locator('main:focus')
  await expect.poll(() => screen.getAttribute('aria-label')).toBe('Start')
  await page.getByRole('button', { name: /^Benachrichtigungen/ }).press('Enter')
  await page.locator('#home-sidemenu-right:focus').waitFor()
  await page.keyboard.press('Escape')
  await page.locator('#home-sidemenu-left').getByRole('button', { name: 'Verwaltung' }).press('Enter')
  // The administration brings a `main` of its own, which has to take the keyboard just as the
  // first one did.
  await expect.poll(() => screen.getAttribute('aria-label')).toBe('Dashboard der Verwaltung')
})

test('neither Tab nor what takes the keyboard by itself reaches the page behind a menu, not even before it is drawn', async () => {
  const page = await app.openHome()
  // Callbacks for the next frame are never run from here on. Whatever waited for one before moving
  // the focus or locking the page would fail below.
  await page.evaluate(() => (window.requestAnimationFrame = () => 0))
  await page.getByRole('button', { name: /^Notifications/ }).press('Enter')
  const menu = page.locator('#home-sidemenu-right:focus')
  await menu.waitFor()
  // Stands for code in the page that takes the focus by itself while the menu is open. The menu
  // must have it back at once, as the count isn't polled.
  await page.locator('#header-search').evaluate((button) => button.focus())
  expect(await menu.count()).toBe(1)
  await page.keyboard.press('Shift+Tab')
  expect(await page.evaluate(() => Boolean(document.activeElement!.closest('.home__page')))).toBe(false)
})

test('nothing that Tab reaches lies under the bar of its list', async () => {
  const page = await app.openHome()
  // A low window makes the list scroll, so that rows can come to lie under its bar.
  await page.setViewportSize({ width: 720, height: 450 })
  await page.getByRole('button', { name: 'Menu', exact: true }).press('Enter')
  await page.getByRole('button', { name: /^Groups/ }).press('Enter')
  await page.getByRole('button', { name: 'Volunteers', exact: true }).focus()
  const isCovered = () =>
    page.evaluate(() => {
      // Looks at the point in the middle of the element, 2 pixels below its upper edge: with left
      // 20, width 200 and top 50 that is (120, 52). If something else lies there, the element is
      // covered. Outside the window there is no element at that point, which counts as covered,
      // too.
      const { left, top, width } = document.activeElement!.getBoundingClientRect()
      return !document.activeElement!.contains(document.elementFromPoint(left + width / 2, top + 2))
    })
  // Goes backwards, because then rows come into view from above, where the bar is. Each stop is
  // checked, including the last.
  while (!(await focused(page)).startsWith('Groups')) {
    await page.keyboard.press('Shift+Tab')
    expect(await isCovered()).toBe(false)
  }
})

test('at high zoom the news that Tab reaches begins above the buttons of the start page', async () => {
  // The size of a window of 1280 × 1024 at 400 percent: 1280 / 4 = 320 and 1024 / 4 = 256.
  const page = await app.openHome({ viewport: { width: 320, height: 256 } })
  const posts = ['Seven new faces', 'Storm warning']
  // Both posts must be there before the first Tab, or it would go past them.
  for (const news of posts) await page.getByRole('button', { name: news }).waitFor()
  await page.getByRole('button', { name: /^To do/ }).focus()
  for (const news of posts) {
    await page.keyboard.press('Tab')
    const [name, room] = await page.evaluate(() => {
      const { offsetHeight } = document.querySelector<HTMLElement>('#dashboard-action-bar')!
      // The height left between the upper edge of the post and the bar at the bottom: 256 high, a
      // bar of 60 and a top of 150 leave 46. The post may reach under the bar, but more than 24
      // pixels of it must show above.
      const element = document.activeElement!
      return [element.textContent, innerHeight - offsetHeight - element.getBoundingClientRect().top]
    })
    expect(name).toContain(news)
    expect(room).toBeGreaterThan(24)
  }
})

test('a typed password can be looked at', async () => {
  const page = await app.open()
  await app.showWaysIn(page)
  await page.getByRole('button', { name: 'Use your own password' }).click()
  await page.locator('.choices').getByRole('button', { name: 'Sign in' }).click()
  const password = page.locator('input[name=password]')
  // Filling also focuses the field, so the way by Tab to the button starts here.
  await password.fill('With weak eyes')
  await reach(page, 'Tab', /^Show password$/, 2)
  await page.keyboard.press('Enter')
  await expect.poll(() => password.getAttribute('type')).toBe('text')
})

test('a page stays where it is read when Tab has only brought its reader back from another one', async () => {
  const page = await app.openHome()
  await page.setViewportSize({ width: 1280, height: 450 })
  await page.locator('main button:visible').first().focus()
  const top = () => page.evaluate(() => document.activeElement!.getBoundingClientRect().top)
  // The wheel scrolls what lies under the mouse, so the mouse has to be over the page first.
  await page.mouse.move(800, 300)
  await page.mouse.wheel(0, 900)
  // A negative top means that the focused button has been scrolled out above the window.
  await expect.poll(top).toBeLessThan(0)
  // The key is released without having been pressed here, as happens when its press went to
  // another window. The page must not take this for a step and scroll back to the focused button.
  await page.keyboard.up('Tab')
  expect(await top()).toBeLessThan(0)
})
