// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { PHONE, useApp } from './support'

const app = useApp()

const people = (page: Page) => page.locator('.zv-person')
/**
 * `name` without `exact` matches a part of the label in either case, so several buttons may fit;
 * `first` takes the earliest in the document, where a click would otherwise fail for want of a
 * single match.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name }).first().click()

test('a colleague is found by a few letters, and others by what their profiles say', async () => {
  app.tenant().properties.inviteNotRegisteredUsersProtection = []
  const page = await app.openHome()
  await press(page, 'User directory')
  // More than five people stand here before the search, so the one hit for "ozt" shows that the
  // list was filtered. The plain letters have to find "Özt", without the umlaut.
  await expect.poll(() => people(page).count()).toBeGreaterThan(5)
  await page.getByLabel('Search users').fill('ozt')
  await expect.poll(() => people(page).allInnerTexts()).toEqual([expect.stringContaining('Öztürk, Jonas')])

  await press(page, 'Advanced')
  const desk = page.getByLabel('Desk')
  await desk.waitFor()
  const radius = page.getByLabel('Address: km')
  // `fill` would empty the field by itself. A click and real keys show that the number standing
  // there gives way to what is typed.
  await radius.click()
  await page.keyboard.type('30')
  expect(await radius.inputValue()).toBe('30') // not 5030
  const choose = async (filter: string, option: string) => {
    await page.getByRole('combobox', { name: filter }).press('Enter')
    await page.getByRole('option', { name: option }).click()
  }
  await choose('Site', 'Berlin')
  // The field was seen above, so its going means that the choice of a site has changed the form;
  // the next filter is chosen after that.
  await desk.waitFor({ state: 'detached' })
  await choose('Onboarding status', 'Registered')
  await press(page, 'Search users')
  // The list of the last search goes when the answer is there.
  await expect.poll(() => people(page).filter({ hasNotText: 'Registered' }).count()).toBe(0)
  // An empty list has no unregistered people either. Once somebody is there, the count is taken
  // again and says something about the answer.
  await people(page).first().waitFor()
  expect(await people(page).filter({ hasNotText: 'Registered' }).count()).toBe(0)

  await page.locator('form').getByRole('button', { name: 'Back' }).click()
  await expect.poll(() => people(page).count()).toBe(1) // the text is still there

  await press(page, 'Start')
  await page.waitForURL(/dashboard/)
  await press(page, 'User directory')
  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute('aria-label'))).toBe('Search users')
  await page.keyboard.type('weis') // in its place
  // "weis" has to find "Weiß". Had the keys gone behind the old text, "oztweis" would find nobody.
  await expect.poll(() => people(page).allInnerTexts()).toEqual([expect.stringContaining('Weiß, Nina')])
})

test('superiors find no more people than members do, and read why', async () => {
  app.tenant().properties.userNotSearchable = true
  app.tenant().users.get('u4')!.superior = true
  const page = await app.openLink('/userdirectory')
  await page.getByText('You only see users who').waitFor()
})

test('on a phone people follow the groups that the filter of the start page finds', async () => {
  const page = await app.openHome(PHONE)
  await page.getByLabel('Search chats, groups and channels').fill('ozt')
  await people(page).getByText('Öztürk, Jonas').waitFor()
})

test('a directory that is for others stays closed, also to those who type its address', async () => {
  app.tenant().properties.showUserDirectoryProtection = ['ADMIN']
  const page = await app.openLink('/userdirectory')
  await page.waitForURL(/dashboard/)
  await page.getByLabel('Search chats, groups and channels').fill('ozt')
  // `count` doesn't wait, so the two zeros below mean something only after the search has
  // answered.
  await page.getByText('No results found').waitFor()
  expect(await page.getByRole('button', { name: 'User directory' }).count()).toBe(0)
  expect(await people(page).count()).toBe(0)
})

test('on a phone the button for inviting makes way for whoever scrolls down or types', async () => {
  app.tenant().properties.inviteNotRegisteredUsersProtection = []
  const page = await app.openLink('/userdirectory', { ...PHONE, viewport: { width: 390, height: 500 } })
  const button = page.getByRole('button', { name: 'Add user', exact: true })
  await button.waitFor()
  // Gives `poll` a function that scrolls again at each try: with 10, the box is 10, 20, 30 pixels
  // further down, until the button is seen to be gone.
  const isShownAfterScrolling = (by: number) => async () => {
    await page.locator('.scrollArea:has(.directory)').evaluate((box, top) => box.scrollBy({ top }), by)
    return button.isVisible()
  }
  await expect.poll(isShownAfterScrolling(10), { interval: 50 }).toBe(false)
  await expect.poll(isShownAfterScrolling(-50), { interval: 50 }).toBe(true)

  // A browser on a desktop has no keyboard on screen, so the page gets its events by hand.
  await page.evaluate(() => dispatchEvent(new Event('keyboardWillShow')))
  await button.waitFor({ state: 'hidden' })
  await page.evaluate(() => dispatchEvent(new Event('keyboardWillHide')))
  await button.waitFor()
})
