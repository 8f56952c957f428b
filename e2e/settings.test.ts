// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { PASSWORD, PHONE, useApp } from './support'

/**
 * Changes the settings of a signed-in person in a real browser and checks that the page, the
 * server and other windows agree on them. Failures, delays and lost connections are caused on
 * purpose, so each switch must end up showing what really holds. Most tests use the app of a
 * single organisation; the last one uses a second build, in which staff change between two.
 */
const app = useApp()
/**
 * This build asks for the organisation's ID before anybody can sign in.
 */
const multi = useApp('dist-test/multi')

/** Presses a button of the uppermost dialog. */
const press = (page: Page, name: string) =>
  page.getByRole('dialog').last().getByRole('button', { name, exact: true }).click()

/**
 * Needs a signed-in page in English. It waits for the settings by name because press takes the
 * uppermost dialog: pressed too early, the next button would be looked for in the menu.
 */
async function openSettings(page: Page) {
  await page.getByRole('button', { name: 'My Space' }).click()
  await press(page, 'Settings & notifications')
  await page.getByRole('dialog', { name: 'Account settings' }).waitFor()
}

test('notifications: a switch stays as the server has it, for everything and for one group', async () => {
  const page = await app.openHome()
  await openSettings(page)
  await press(page, 'Notifications')
  const chats = page.getByRole('switch', { name: 'Chats: Push' })
  // Gives "true" or "false" as text. The exact name matters: "Push" alone would also match "Chats:
  // Push".
  const isOn = (name: string) => page.getByRole('switch', { name, exact: true }).getAttribute('aria-checked')
  await expect.poll(() => isOn('Chats: Push')).toBe('true')
  // Turns the switch off. That this was stored shows only after the reload at the end, where it
  // must still be "false".
  await chats.click()
  await page.getByText('Saved!').waitFor()

  // The settings open again while a switch is still on its way to the server.
  await app.cause('delay', { ms: 1500, times: 1, match: '/notification/channelarticle/email' })
  // The answer takes 1.5 seconds, and meanwhile the settings are closed and opened again. They
  // must show the new state and not the one from before the press.
  await page.getByRole('switch', { name: 'Channels: Email' }).click()
  await press(page, 'Close')
  await press(page, 'Notifications')
  await expect.poll(() => isOn('Channels: Email')).toBe('true')

  // The switch moves at the press, but the server refuses: after the message it has to stand as
  // before. Below, the same is tried for a single group, with another status.
  await app.cause('fail', { status: 500, times: 1, match: '/notification/channelarticle/push' })
  await page.getByRole('switch', { name: 'Channels: Push' }).click()
  await page.getByText('notification settings could not be saved').waitFor()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click()
  await expect.poll(() => isOn('Channels: Push')).toBe('true')

  await press(page, 'Kitchen')
  await expect.poll(() => isOn('Email')).toBe('true')
  await app.cause('fail', { status: 400, times: 1, match: '/notification/group/g6/push' })
  await page.getByRole('switch', { name: 'Push', exact: true }).click()
  await page.getByText('your notification settings could not be saved').waitFor()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click()
  await expect.poll(() => isOn('Push')).toBe('false')

  await page.reload()
  await openSettings(page)
  // Changed while the page is already loaded. Opening the notifications must take the switch for
  // the daily report away without another reload.
  app.tenant().properties.dailyReportAppEnabled = false
  await press(page, 'Notifications')
  await expect.poll(() => isOn('Chats: Push')).toBe('false')
  await page.getByRole('switch', { name: /^Daily/ }).waitFor({ state: 'detached' })
})

test('language and look: at once on every open screen; the language is there in a second browser, the look is not', async () => {
  const page = await app.openHome()
  // A page of the same context, so it shares storage and session with the first one.
  const otherWindow = await page.context().newPage()
  await otherWindow.goto(`${app.origin}/#/dashboard`)
  await otherWindow.getByRole('heading', { name: 'Chats, groups and channels' }).waitFor()
  await page.bringToFront() // browsers slow down what lies behind
  await openSettings(page)
  await page.getByRole('button', { name: /^Language/ }).click()
  // Two ways to fail, a refusal and a lost connection, each with its own message. After both,
  // English must still be the chosen language.
  await app.cause('fail', { status: 500, times: 1, match: '/language' })
  await page.getByRole('radio', { name: 'German' }).click()
  await page.getByText('Language not changed').waitFor()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click()
  await page.context().setOffline(true)
  await page.getByRole('radio', { name: 'German' }).click()
  await page.getByText('There is no internet connection').waitFor()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click()
  await page.context().setOffline(false)
  await expect.poll(() => page.getByRole('radio', { name: 'English' }).getAttribute('aria-checked')).toBe('true')
  await page.getByRole('radio', { name: 'German' }).click()
  await page.getByText('Sprache geändert').waitFor()
  // Nothing is pressed in this window: the change has to reach it by itself.
  await otherWindow.getByRole('heading', { name: 'Chats, Gruppen und Kanäle' }).waitFor()
  await page.getByLabel('Sprache für Übersetzungen').selectOption('fr')
  await page.getByText('Gespeichert').waitFor()
  await press(page, 'Schließen')
  await page.getByRole('dialog', { name: 'Spracheinstellungen' }).waitFor({ state: 'detached' })

  await page.getByRole('button', { name: /^Darstellung/ }).click()
  await page.getByRole('dialog').last().getByText('Dunkel', { exact: true }).click()
  await press(page, 'Speichern')
  const isDark = () => page.locator('body.body--dark').count()
  await expect.poll(isDark).toBe(1)
  await page.reload()
  await page.getByRole('heading', { name: 'Chats, Gruppen und Kanäle' }).waitFor()
  await expect.poll(isDark).toBe(1)
  await app.signOut(page)
  // Signing out reaches the other window as well, and its button is English again.
  await otherWindow.getByRole('button', { name: 'Sign in' }).first().waitFor()

  // A new browser knows only what is kept for the person: the language has come along, the dark
  // look has stayed behind.
  const second = await app.openHome()
  await second.getByRole('heading', { name: 'Chats, Gruppen und Kanäle' }).waitFor()
  expect(await second.locator('body.body--dark').count()).toBe(0)
})

test('on phones the settings stay in sight above their questions, and take the keyboard back from a press there', async () => {
  const page = await app.openHome()
  await openSettings(page)
  await page.setViewportSize(PHONE.viewport)
  const settings = page.getByRole('dialog', { name: 'Account settings' })
  const language = settings.getByRole('button', { name: /^Language/ })
  await language.press('Enter')
  const question = page.getByRole('dialog', { name: 'Language settings' })
  // A trial click does all the checks of a click, among them that the element has stopped moving,
  // but does not press. The opacity is read only after the opening has ended.
  await question.locator('.zv-dialog').click({ trial: true }) // stands still
  expect(await settings.evaluate((dialog) => getComputedStyle(dialog).opacity)).toBe('1')
  // Lands above the question, where the settings can be seen. It may only close the question, and
  // the focus must return to the row that opened it.
  await page.mouse.click(200, 40)
  await question.waitFor({ state: 'detached' })
  expect(await language.evaluate((row) => row === document.activeElement)).toBe(true)
})

test('about the app: a legal text closes the dialogs, and the way back leads home', async () => {
  const page = await app.openHome()
  await page.getByRole('button', { name: 'My Space' }).click()
  await press(page, 'Further information')
  await press(page, 'Privacy policy')
  await page.waitForURL(/legal\/privacy/)
  // The dialogs must be gone and not just covered, so that "Back" leads to the dashboard and not
  // through them.
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  await page.getByRole('button', { name: 'Back' }).click()
  await page.waitForURL(/dashboard/)
})

test('staff change between organisations: each keeps what was begun there, the way back needs no password, and signing out forgets all', async () => {
  const page = await multi.open()
  const begun = page.getByRole('textbox', { name: 'Send a message' })
  await page.getByLabel('What’s your organization ID?').fill('tellimora')
  await page.keyboard.press('Enter')
  await multi.signIn(page)
  const openSwitch = () => page.getByRole('button', { name: 'Tenant wechseln' }).click()
  // Both organisations have a group with this id, so anything kept by the id alone would show up
  // in the wrong one.
  const openGroup = () => page.evaluate(() => void (location.hash = '/group/messages?groupId=g1'))
  await openGroup()
  await begun.fill('For the harbour')
  // The upload is held, so the files are still on their way when the change of organisation
  // begins.
  const onItsWay = await multi.hold('/multipart')
  // Builds the paste by hand, as files cannot be put on the clipboard of the system here. It must
  // bubble and be cancelable like a real one, so that the page can handle it in place of the
  // browser.
  await begun.evaluate((element) => {
    const clipboardData = new DataTransfer()
    for (const file of ['plan.pdf', 'list.pdf']) clipboardData.items.add(new File(['Words'], file))
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  await onItsWay.asked()
  const files = page.locator('.composer li')
  await openSwitch()
  const name = page.getByRole('textbox', { name: 'oder gib eine Tenant-ID ein' })
  await name.fill('nowhere')
  await name.press('Enter')
  await page.getByText("Tenant doesn't exist in this environment").waitFor()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click()
  await name.fill('hafenwerk')
  await press(page, 'Tenant wechseln')
  const password = page.getByRole('textbox', { name: 'Passwort für hafenwerk' })
  await password.fill(PASSWORD)
  // The upload ends while the password for the other organisation is being asked. The wait starts
  // together with the release, or the answer could slip by.
  await Promise.all([page.waitForResponse(/multipart/), onItsWay.release()])
  // Counts from just before the password is sent, so that searches made earlier don't matter.
  let searches = 0
  page.on('request', (request) => request.url().includes('app/search') && searches++)
  await password.press('Enter')
  await page.waitForURL(/dashboard/)
  await page.getByText('Hafenwerk').first().waitFor()
  expect(searches).toBe(0) // the form below would lead back to the way in
  await openGroup() // another one with the same id
  await page.getByText('Werkstatt').first().waitFor()
  await expect.poll(() => begun.textContent()).toBe('')
  // Neither the draft nor the files of the first organisation may appear here; both are looked for
  // again after the way back.
  expect(await files.count()).toBe(0)
  await begun.fill('For the yard')
  const written = () => page.evaluate(() => JSON.stringify(localStorage))
  // The draft must have been stored before the change below, since the check at the end would
  // otherwise prove nothing for this organisation.
  await expect.poll(written).toContain('For the yard')

  await openSwitch()
  // One press on the name is enough: no password is typed this time.
  await press(page, 'tellimora')
  await page.getByText('Tellimora Demo').first().waitFor()
  await page.getByText('Project Harbour').first().waitFor()
  await openGroup()
  await expect.poll(() => begun.textContent()).toBe('For the harbour')
  await expect.poll(() => files.count()).toBe(2)

  const stored = () => page.evaluate(() => localStorage.getItem('zv.switchTenantTokens'))
  // Shows that the tokens for changing back were there, so that their absence after signing out
  // means something.
  await expect.poll(stored).toBeTruthy()
  await multi.signOut(page, 'Half-written messages and comments')
  await expect.poll(stored).toBeNull()
  // Both drafts begin with these words, so this one check covers the two organisations.
  expect(await written()).not.toContain('For the ')
})
