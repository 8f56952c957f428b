/*
 * Opens a group's dialog in the phone size, presses Rebuild and logs what follows.
 */
import { open, shot, end } from './.look.mjs'
const page = await open('phone', 'tom')
await page.goto(`http://localhost:4215/#/group/messages?groupId=g6`); await page.locator('.group-header__name button').waitFor() 
await page.waitForTimeout(500)
await page.locator('.group-header__name button').click()
await page.getByText('Rebuild').waitFor()
await shot(page, 'member-phone')
// A first number above the second means that the content overflows sideways.
console.log(await page.locator('.zv-dialog__content').evaluate((e) => [e.scrollWidth, e.clientWidth]))
await page.getByText('Rebuild').click()
// Samples eight times, 300 ms apart, to catch notices that come and go.
for (let i = 0; i < 8; i++) { await page.waitForTimeout(300); console.log(await page.locator('.zv-dialog').count(), page.url(), await page.locator('.zv-notice, [role=status]').allInnerTexts()) }
await shot(page, 'rebuilt')
await end()
