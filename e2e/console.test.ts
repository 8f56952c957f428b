// @vitest-environment node
import { expect, test } from 'vitest'
import { useApp } from './support'

const app = useApp()
/**
 * Only the last test uses this second app.
 */
const device = useApp('dist-test/device')

test('an administrator goes into the console, through its menu, back out and in again', async () => {
  const page = await app.openHome({ as: 'mara' })
  await page.getByRole('button', { name: 'Verwaltung' }).click()
  await page.waitForURL(/app-admin\/dashboard/)
  const menu = page.locator('#app-home-sidemenu-left')
  // A function rather than a value, so that each poll reads the marked entry anew.
  const current = () => menu.locator('[aria-current=page]').innerText()
  await menu.getByRole('button', { name: 'Umfragen' }).click()
  await page.waitForURL(/form-templates\/survey/)
  await expect.poll(current).toBe('Umfragen')

  await page.goBack()
  await page.waitForURL(/app-admin\/dashboard/)
  await expect.poll(current).toBe('Dashboard')
  await page.goBack()
  await page.waitForURL(/#\/dashboard/)
  // `exact` is needed because names are otherwise matched by any part and regardless of case, and
  // "vor" is part of many German words.
  await page.getByRole('button', { name: 'Vor', exact: true }).click()
  await page.waitForURL(/app-admin\/dashboard/)
  await menu.getByRole('button', { name: 'Verwaltung verlassen' }).click()
  await page.waitForURL(/#\/dashboard/)

  await page.goto(`${app.origin}/#/app-admin/document-dispatch`)
  await page.getByRole('button', { name: 'Dokumentenversand-Typ hinzufügen' }).click()
  await page.getByLabel('Name des Typs').fill('Reisekosten')
  // Only the part after `#` changes, so the document isn't loaded again and the app can ask about
  // the unsaved type.
  await page.goto(`${app.origin}/#/dashboard`)
  await page.getByRole('button', { name: 'Änderungen verwerfen' }).click()
  await page.getByRole('dialog').first().waitFor({ state: 'detached' })
})

test('whoever loses the role leaves the console, at a refused call as at a reload', async () => {
  // This is the user's record in the tenant itself. Switching `admin` takes the role away while
  // the page is open, without the page being told.
  const lea = app.tenant().users.get('u3')!
  lea.admin = true
  const page = await app.openLink('/app-admin/channels', { as: 'lea' })
  const menu = page.locator('#app-home-sidemenu-left')
  await menu.getByRole('button', { name: 'Karten' }).waitFor()
  // The menu has been seen by now, so the console was really open. The new hash keeps the running
  // app, which must learn of the loss from a call; the second half reloads and so covers the start
  // of the app.
  lea.admin = false
  // Any call may have told the app already, and then the menu has gone.
  await page.evaluate(() => void (location.hash = '#/app-admin/maps'))
  await page.waitForURL(/#\/dashboard/)

  // The role has to be back before the second page opens, or it would never reach the console.
  lea.admin = true
  const second = await app.openLink('/app-admin/channels', { as: 'lea' })
  await second.locator('#app-home-sidemenu-left').getByRole('button', { name: 'Karten' }).waitFor()
  lea.admin = false
  await second.reload()
  await second.waitForURL(/#\/dashboard/)
})

test('what is being written when the role is lost can still be copied; then the way leads home', async () => {
  const lea = app.tenant().users.get('u3')!
  lea.admin = true
  const page = await app.openLink('/app-admin/configuration', { as: 'lea' })
  const name = page.getByRole('textbox').first()
  await name.fill('Hafen')
  lea.admin = false
  // Any call may have told the app already, and then the explanation lies over the button.
  await page.getByRole('button', { name: 'Speichern' }).dispatchEvent('click')
  // Closing the explanation must not leave the page yet: the text is still in its field, and only
  // the cancel button leads home.
  await page.getByRole('alertdialog').getByRole('button').click()
  expect(await name.inputValue()).toBe('Hafen')
  await page.getByRole('button', { name: 'Abbrechen' }).click()
  await page.waitForURL(/#\/dashboard/)
})

test('the installed app sends members home as browsers do', async () => {
  // Opened without `as: 'mara'`, so the console's address must end at the dashboard.
  const page = await device.openLink('/app-admin/user-administration')
  await page.waitForURL(/#\/dashboard/)
})
