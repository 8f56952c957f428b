// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { raiseBadge } from '../backend/notification/badges'
import { useApp } from './support'

/**
 * Tests the side menus of the start page in a browser: sections, favourites, hidden chats, tabs
 * and notifications. The helpers look inside the left menu of the page variable, which a test has
 * to set before it uses them. Changes from elsewhere come in through app.cause or directly through
 * the tenant, and the page must then show them. Users keep their own language here, which is why
 * Mara's labels are German.
 */
const app = useApp()
let page: Page

const menu = () => page.locator('#home-sidemenu-left')
/**
 * A section is found by any text inside it, not by its heading alone, so a name that also stands
 * in another open section would match both.
 */
const section = (name: string) => menu().locator('section').filter({ hasText: name })
/**
 * The first button of a section is its heading, and a press on it opens the section.
 */
const openSection = (name: string) => section(name).getByRole('button').first().click()
const entry = (name: string) => menu().getByRole('button', { name, exact: true })

test('from the menu into a group, and a favourite that stays after a reload', async () => {
  page = await app.openHome()
  await openSection('Groups')
  const room = () =>
    menu()
      .getByText('Kitchen')
      .evaluate((name) => name.clientWidth)
  // The width is measured before the pointer comes and again under it: a button that took room
  // from the name would make the second number smaller.
  const before = await room()
  await menu().locator('.zv-row', { hasText: 'Kitchen' }).hover()
  expect(await room()).toBe(before) // long names keep their lines
  await entry('Menu: Kitchen').click()
  await page.getByRole('button', { name: 'Mark as favorite' }).click()
  await openSection('Favorites')
  // Waiting fails if two rows match, so the row under "Groups" must be gone when "Favorites" is
  // open.
  await menu().locator('.zv-row', { hasText: 'Kitchen' }).waitFor()

  await page.reload()
  // No section is opened after the reload, so the menu has to remember that "Favorites" was open
  // as well as what is in it.
  await menu().locator('.zv-row', { hasText: 'Kitchen' }).getByRole('button').first().click()
  await page.waitForURL(/group\/messages.*groupId=g6/)
  await expect.poll(() => menu().locator('[aria-current=page]').innerText()).toContain('Kitchen')
})

test('the middle button and Ctrl open a chat, a channel, a post and a page of the console in tabs of their own', async () => {
  page = await app.openHome({ as: 'mara' })
  const here = page.url()
  const open = async (name: string, options: { button: 'middle' } | { modifiers: ['Control'] }) => {
    // Listening begins before the click, since the new tab could otherwise open unnoticed. The
    // returned promise yields the new page, whose address the callers then wait for.
    const opening = page.context().waitForEvent('page')
    await page.getByRole('button', { name }).first().click(options)
    return opening
  }
  await (await open('Kitchen', { button: 'middle' })).waitForURL(/group\/messages.*groupId=g6/)
  await (await open('Neuigkeiten', { modifiers: ['Control'] })).waitForURL(/content\/c1/)
  await (await open('Sturmwarnung', { button: 'middle' })).waitForURL(/content\/c1.*articleId/)
  await (await open('Verwaltung', { modifiers: ['Control'] })).waitForURL(/app-admin\/dashboard/)

  // The four clicks must have left the first tab where it was.
  expect(page.url()).toBe(here)
})

test('whoever is back after a while finds what they have changed on another device', async () => {
  page = await app.openHome()
  // The section is open before the change, so the new row has to appear in a list that is already
  // on the screen.
  await openSection('Favorites')
  const favorite = { method: 'PUT', path: 'group/v1/g6/member/favorite', body: { favorite: true } }
  // u4 is the user of this page, so the request stands for the same person on a second device.
  await app.cause('act', { action: 'call', userId: 'u4', ...favorite })
  // The clock of the page jumps ahead by 600,000 ms, ten minutes, so that the return to the window
  // counts as one after a while.
  await page.clock.setFixedTime(Date.now() + 600_000)
  await page.evaluate(() => ['blur', 'focus'].forEach((name) => window.dispatchEvent(new Event(name))))
  await menu().locator('.zv-row', { hasText: 'Kitchen' }).waitFor()
})

test('favourites stand in the order of the sections; the directory closes the open one', async () => {
  page = await app.openHome()
  const names: string[] = []
  for (const name of ['Channels', 'Groups']) {
    await openSection(name)
    const dots = section(name)
      .getByRole('button', { name: /^Menu: / })
      .last()
    // The label is kept to recognise the entry among the favourites later, for example "Menu:
    // Kitchen".
    names.push((await dots.getAttribute('aria-label'))!)
    await section(name).locator('.zv-row').last().hover()
    await dots.click()
    await page.getByRole('button', { name: 'Mark as favorite' }).click()
  }
  await openSection('Favorites')
  const favorites = () =>
    section('Favorites')
      .getByRole('button', { name: /^Menu: / })
      .evaluateAll((all) => all.map(({ ariaLabel }) => ariaLabel!))
  // Other favourites may be there too, so only the two marked here are compared, the channel
  // before the group.
  await expect.poll(async () => (await favorites()).filter((name) => names.includes(name))).toEqual(names)

  await entry('User directory').click()
  // Reading the labels gives an empty list when no button matches, so this passes once the section
  // has closed.
  await expect.poll(favorites).toEqual([])
})

test('on a phone the menu closes when something was chosen; a hidden chat comes back with its next message', async () => {
  page = await app.openHome({ viewport: { width: 390, height: 844 } })
  const chat = menu().locator('.zv-row', { hasText: 'Lindt, Mara' })
  await page.locator('#header-burger-button').click()
  await openSection('Chats')
  await chat.hover()
  await entry('Menu: Lindt, Mara').click()
  // Set up before the press, so that the answer cannot be missed.
  const hidden = page.waitForResponse('**/r1/hide')
  await page.getByRole('button', { name: 'Hide chat' }).click()
  await chat.waitFor({ state: 'detached' })
  await hidden // a message before that would be hidden with the chat
  await page.evaluate(() => (location.hash = '#/my-events'))
  // The event of the hidden chat is still listed: hiding takes the chat out of the menu and
  // nothing else.
  await page.getByText('In Chat Lindt, Mara').waitFor()
  await page.getByRole('button', { name: 'Lunch' }).click()
  await page.getByRole('dialog').getByText('Lunch').waitFor()
  await page.keyboard.press('Escape') // it would stay open over the reload
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await app.cause('act', { action: 'message', userId: 'u1', groupId: 'r1', content: 'Are you there?' })
  await page.reload()
  await page.locator('#header-burger-button').click()
  // The chat is back in its section, which is still open after the reload.
  await chat.getByRole('button').first().click()
  await page.waitForURL(/groupId=r1/)
  // Asking whether something is visible does not wait, and the menu takes a moment to close, so
  // the question is repeated.
  await expect.poll(() => menu().isVisible()).toBe(false)

  // The browser's way back closes first the sheet, then the menu.
  await page.locator('#header-burger-button').click()
  await chat.hover()
  await entry('Menu: Lindt, Mara').click()
  await page.getByRole('button', { name: 'Hide chat' }).waitFor()
  // The open sheet and the open menu each take one step back. After both steps the address still
  // holds r1, so neither of them has left the chat.
  await page.goBack()
  await page.getByRole('button', { name: 'Hide chat' }).waitFor({ state: 'detached' })
  expect(await menu().isVisible()).toBe(true)
  await page.goBack()
  await expect.poll(() => menu().isVisible()).toBe(false)
  expect(page.url()).toContain('groupId=r1')
})

test('notifications lead to their cause and can all be marked as read', async () => {
  page = await app.openHome()
  const bell = page.locator('#header-notification-center-button')
  const list = page.locator('#home-sidemenu-right')
  await bell.click()
  await list.getByText('new', { exact: true }).first().waitFor()
  await list.getByRole('button', { name: /Öztürk, Jonas wrote a message in group Project Harbour/ }).click()
  await page.waitForURL(/groupId=g1/)
  await expect.poll(() => list.isVisible()).toBe(false)

  await bell.click()
  await list.getByRole('button', { name: 'Mark all as read' }).click()
  // The button goes away when nothing is left to mark.
  await list.getByRole('button', { name: 'Mark all as read' }).waitFor({ state: 'detached' })
  await list.getByRole('button', { name: 'Show unread only' }).click()
  await list.getByText('All notifications have been read').waitFor()
  await expect.poll(() => bell.innerText()).toBe('Notifications') // without a number

  // What has come since the last look is there at once.
  await page.keyboard.press('Escape')
  await expect.poll(() => list.isVisible()).toBe(false)
  // The badge is put into the tenant for u4 while the list is closed. Opening the list has to be
  // enough to show it.
  raiseBadge(app.tenant(), ['u4'], { topType: 'group', topId: 'g1', by: 'u3', key: 'galleryDocumentNew', id: 'gd2' })
  await bell.click()
  await list.getByRole('button', { name: /Project Harbour/ }).waitFor()
})
