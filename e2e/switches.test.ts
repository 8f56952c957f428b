// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { TenantProperties } from '@/tenant/TenantProperties'
import { useApp } from './support'

/**
 * Checks that the app hides and refuses what an organisation has switched off. There are two ways
 * to switch: `tell` rewrites the settings on their way to one page while the back end goes on as
 * before, and `app.tenant().properties` changes the back end itself behind an open page. The app
 * reads what `tell` sends when it loads, so a reload follows each call.
 */
const app = useApp()

/** The app learns of these settings; its back end goes on as before, as that of a customer may do. */
const tell = (page: Page, settings: Partial<TenantProperties>) =>
  page.route('**/tenant/v1/config/app/search*', async (route) => {
    const response = await route.fetch()
    // The given settings are spread last and win, and the others stay as the server sent them:
    // `groupEnabled: true` becomes false with `off`, while a name that `off` lacks keeps its
    // value.
    await route.fulfill({ response, json: { ...(await response.json()), ...settings } })
  })

const off = {
  groupEnabled: false,
  rapidGroupEnabled: false,
  formEnabled: false,
  campaignEnabled: false,
  surveyEnabled: false,
  calendarEnabled: false,
  mapEnabled: false,
  documentDispatchEnabled: false,
}

test('what is switched off is gone from the start page and the menu, and its addresses lead to the start page', async () => {
  const page = await app.openHome()
  // Seen once while everything is on, so that its absence after the reload means something.
  await page.getByText('Events to answer').waitFor()
  await tell(page, off)
  await page.reload()
  const menu = page.locator('#home-sidemenu-left')
  // The first line of a section's text is its heading. The order counts too, and a further section
  // would fail the comparison.
  await expect
    .poll(async () => (await menu.locator('section').allInnerTexts()).map((text) => text.split('\n')[0]))
    .toEqual(['Favorites', 'Channels', 'Documents', 'Quick links & apps'])
  await expect.poll(() => page.locator('[data-ready=home] li').count()).toBe(4) // the channels
  expect(await page.getByText('Events to answer').count()).toBe(0)

  for (const address of [
    'group/messages?groupId=g1',
    'my-events',
    'instance/t4/list',
    'calendar/k1',
    'map/m1',
    'dispatch-definition/dd1',
  ]) {
    // Each round starts from a page that is still allowed, so that reaching the dashboard is the
    // work of the address under test and not the place where the round before ended.
    await page.goto(`${app.origin}/#/my-documents`)
    await page.waitForURL(/my-documents/)
    await page.goto(`${app.origin}/#/${address}`)
    await page.waitForURL(/#\/dashboard/)
  }
  await page.getByText('No access to this entry').first().waitFor()
})

test.each(['managed-groups', 'form-templates/survey', 'calendars'])(
  'its page %s of the console leads to the start page, too',
  async (name) => {
    const page = await app.openHome({ as: 'mara' })
    await tell(page, off)
    await page.goto(`${app.origin}/#/app-admin/${name}`)
    // Going to another hash doesn't load the document again, so without this the app would keep
    // the settings from before `tell`.
    await page.reload()
    await page.waitForURL(/#\/dashboard/)
  },
)

test('whoever has a chat open leaves it when the organisation goes on with groups alone', async () => {
  const page = await app.openGroup('r3')
  await tell(page, { rapidGroupEnabled: false })
  await page.reload()
  // The settings come before or after the chat.
  await page
    .getByText(/No access to this entry|Group not found/)
    .first()
    .waitFor()
  await page.waitForURL(/#\/dashboard/)
})

test('whoever writes in a chat that was just switched off is told, and finds the message when it is on again', async () => {
  const page = await app.openGroup('r3')
  // These are the back end's own settings, so changing them later takes effect there at once,
  // while the open page still believes that chats are on. The reset before the next test undoes
  // it.
  const { properties } = app.tenant()
  await page.getByRole('textbox', { name: 'Send a message' }).fill('Is anybody there?')
  // Switched off between typing and sending: the page learns of it from the refused message.
  properties.rapidGroupEnabled = false
  await page.keyboard.press('Enter')
  await page.getByText('You no longer have access to M Lindt & L Brandt').waitFor()
  const menu = page.locator('#home-sidemenu-left')
  await menu.getByText('Chats', { exact: true }).waitFor({ state: 'detached' })

  properties.rapidGroupEnabled = true
  await page.reload()
  await menu.getByText('Chats', { exact: true }).waitFor() // else the address leads to the start page
  await page.goto(`${app.origin}/#/group/messages?groupId=r3`)
  await page.getByText('Is anybody there?').waitFor()
  await page.getByText('Message not sent').first().waitFor()
})

test('without an address of the support nobody is offered to write to it', async () => {
  const page = await app.open()
  await page.getByRole('button', { name: 'Send inquiry' }).first().waitFor()
  await tell(page, { supportEmail: '' })
  await page.reload()
  // Shows that the ways to get in touch are drawn again. On a page that is still empty, the count
  // of zero below would pass at once.
  await page.getByRole('button', { name: 'Call us' }).waitFor()
  await expect.poll(() => page.getByRole('button', { name: /Send inquiry|Request invitation/ }).count()).toBe(0)
})
