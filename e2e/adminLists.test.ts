// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { channelsOf } from '../backend/channel/channels'
import { usePlainApp } from './support'

/**
 * A test works from both ends: pages of this app act as a user, while app.tenant() gives the
 * backend's own data, which can be changed behind the back of a page.
 */
const app = usePlainApp()

/**
 * The last match is taken, as a name can stand on several buttons. Exactness counts for strings:
 * "Speichern" doesn't find "Änderungen speichern". A regular expression still matches a part.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click()

test('an editor shows the rights that hold when it opens, not those of the list', async () => {
  const page = await app.openLink('/app-admin/channels', { as: 'mara' })
  await page.getByRole('button', { name: 'Neuigkeiten', exact: true }).waitFor()
  // This has to come after the list was drawn, or the list would have the new right itself and the
  // test would prove nothing.
  channelsOf(app.tenant()).get('c1')!.authorRestriction.userIds = ['u3']

  await press(page, 'Neuigkeiten')
  const authors = page.locator('.zv-role').filter({ hasText: '(Autoren)' })
  await authors.scrollIntoViewIfNeeded()
  await authors.getByText('Brandt, Lea').waitFor()
  // Counting doesn't wait, so it is the name awaited above that shows the rights have been drawn.
  expect(await authors.getByText('Öztürk, Jonas').count()).toBe(0)

  await authors.getByText('Brandt, Lea').click()
  await press(page, 'Aus der Liste entfernen')
  await authors.locator('.zv-role__buttons :focus').waitFor() // not at the explanation, which lies over "Speichern" then
})

test('the order of channels and a new quick link reach the menu of a member', async () => {
  const page = await app.openLink('/app-admin/channels', { as: 'mara' })
  const rows = page.locator('.zv-admin-row')
  // Listens before the drag, because an answer that came earlier would be missed.
  const saved = page.waitForResponse('**/channel/order')
  await rows.nth(2).hover()
  await page.mouse.down()
  await rows.nth(1).hover()
  await rows.nth(0).hover()
  // The row moves while the button is still held. Letting go sooner could save another order.
  await page.locator('li:first-child .zv-admin-row', { hasText: 'Handbuch' }).waitFor()
  await page.mouse.up()
  await saved

  await press(page, 'Schnellzugriffe')
  await press(page, 'URL-Link hinzufügen')
  await page.getByLabel('Titel').fill('Gezeiten')
  await page.getByLabel('URL').fill('javascript:alert(1)')
  await press(page, 'Speichern')
  await page.getByText('Das ist keine gültige URL').waitFor()
  await page.getByLabel('URL').fill('demo.example/gezeiten')
  await press(page, /hinzufügen: Lesen/)
  await page.getByText(/^Alle in der Organisation/).click()
  await press(page, 'Hinzufügen (1)')
  await press(page, 'Speichern')
  await press(page, 'Änderungen speichern')
  await rows.filter({ hasText: 'Gezeiten' }).waitFor()

  const member = await app.openHome()
  const section = (name: string) => member.locator('#home-sidemenu-left section').filter({ hasText: name })
  await section('Channels').getByRole('button').first().click()
  // Indexes count from zero: the channel is expected in the second row of the section.
  await expect.poll(() => section('Channels').locator('.zv-row').nth(1).innerText()).toContain('Handbook')
  await section('Quick links').getByRole('button').first().click()
  await section('Quick links').getByText('Gezeiten').waitFor()
})

test('there is no eleventh profile field', async () => {
  const fields = app.tenant().properties.tenantConfigProfileFieldResponseList!
  // The copy is complete but for its own id, and is in place before the page loads.
  fields.push({ ...fields.at(-1)!, customFieldId: 10 })
  const page = await app.openLink('/app-admin/user-profile-fields', { as: 'mara' })
  await page.getByText('Mehr als zehn Profilfelder').waitFor()
  expect(await page.getByRole('button', { name: 'Profilfeld hinzufügen' }).isDisabled()).toBe(true)
})
