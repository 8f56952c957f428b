/*
 * Photographs a group's dialog on desktop and phone, two pictures for each size: as it opens, and
 * scrolled to its last role.
 */
import { open, shot, end } from './.look.mjs'
for (const size of ['desktop', 'phone']) {
// Each size gets its own context and so signs in again.
const page = await open(size, 'mara')
await page.goto(`http://localhost:4215/#/group/messages?groupId=g4`); await page.locator('.group-header__name button').waitFor() 
await page.waitForTimeout(500)
await page.locator('.group-header__name button').click()
await page.waitForTimeout(500)
await shot(page, 'admin1-' + size)
await page.locator('.zv-role').last().scrollIntoViewIfNeeded()
await shot(page, 'admin2-' + size)
if (0) {
await page.keyboard.press('Escape'); await page.waitForTimeout(600)
  await page.locator('.zv-menu').getByRole('button', { name: 'Gruppen' }).click()
  await page.getByText('Neue Gruppe').first().click()
await page.getByLabel('Gruppenname').fill('M')
await shot(page, 'admin3')
await page.locator('.zv-dialog [type=submit]').click()
await shot(page, 'admin4')
}}
await end()
