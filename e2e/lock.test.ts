// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { refusal } from './devicePlugins'
import { providePhone, SYSTEMS } from './deviceStandIns'
import { PASSWORD, PHONE, START, useApp } from './support'

const app = useApp('dist-test/device')

const cover = (page: Page) => page.locator('.zv-lock')
const question = (page: Page) => page.getByText('Unlock with app password')
/**
 * Does not wait for the outcome, as the password can be refused as well as accepted.
 */
const enter = async (page: Page, password: string) => {
  await page.getByLabel('Enter your password to unlock').fill(password)
  await page.getByRole('button', { name: 'Unlock' }).click()
}

/** A chat in which something is half written, on a phone that recognises nobody yet. */
async function openLocked(system = SYSTEMS.Android) {
  const page = await app.openGroup('g1', { ...PHONE, ...system })
  await page.locator('.composer .ProseMirror').fill('Half a sentence')
  const phone = await providePhone(page)
  app.tenant().properties.biometricLock = { mandatoryEnabled: false, backupWithCodeEnabled: true }
  await page.reload() // takes the new record over
  // The first start after the change may or may not be locked already, so either sign will do.
  await cover(page).or(page.locator('.connected')).first().waitFor({ state: 'attached' })
  // The second reload is to begin with the new properties in localStorage; without this wait it
  // could come before they are stored.
  await page.waitForFunction(() => localStorage.getItem('zv.lastUsedTenantProperties')?.includes('biometricLock'))
  await page.reload()
  await cover(page).waitFor()
  return { page, phone }
}

test('the lock opens to the face or the password of the user, and everything is as it was', async () => {
  const { page, phone } = await openLocked()
  await question(page).waitFor()
  await enter(page, 'wrong password')
  await page.getByText('The password you entered is not correct').waitFor()
  await page.locator('.composer .ProseMirror').waitFor({ state: 'attached' }) // its code needs the line
  await page.context().setOffline(true)
  // Even the right password does not open the lock while the server cannot be reached. Escape,
  // pressed twice, may close the notice but not the cover.
  await enter(page, PASSWORD)
  await page.getByText('There is no internet connection').waitFor()
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  expect(await cover(page).isVisible()).toBe(true)

  await page.context().setOffline(false)
  await enter(page, PASSWORD)
  await cover(page).waitFor({ state: 'detached' })
  // The draft was typed before the two reloads and the lock; it must come back word for word.
  await expect.poll(() => page.locator('.composer .ProseMirror').textContent()).toBe('Half a sentence')
  expect(page.url()).toContain('group/messages')

  // Away: covered at once, also without a network; the face opens it.
  await page.context().setOffline(true)
  await phone.leave()
  await cover(page).waitFor()
  const questions: { answer(): void; fail(reason: Error): void }[] = []
  // Each call leaves its promise open and hands both ends to the test, which decides when and how
  // the face is answered.
  phone.recognise = () => new Promise<void>((answer, fail) => questions.push({ answer, fail }))
  await phone.comeBack()
  await expect.poll(() => questions.length).toBe(1)

  // Who leaves the app instead of answering finds the same question again.
  await phone.leave()
  // Refused after the user has left: although this reads as a cancel by the user, it must lead to
  // a second question and not to an open lock.
  questions[0]!.fail(refusal('Cancel button was pressed', 'userCancel'))
  await expect.poll(() => questions.length).toBe(2)
  expect(await cover(page).isVisible()).toBe(true)
  questions[1]!.answer()
  await cover(page).waitFor({ state: 'detached' })
})

test('an iPhone asks for the face again, however soon its user returns to the question', async () => {
  const { page, phone } = await openLocked(SYSTEMS.iOS)
  await question(page).waitFor()
  const questions: (() => void)[] = []
  phone.recognise = () =>
    new Promise((_answer, fail) => questions.push(() => fail(refusal('Authentication was canceled', 'systemCancel'))))
  await phone.leave()
  await phone.comeBack()
  await expect.poll(() => questions.length).toBe(1)

  // The system takes the question away before it tells that the user has gone, or afterwards.
  questions[0]!()
  await phone.leave()
  await phone.comeBack()
  await expect.poll(() => questions.length).toBe(2)
  await phone.leave()
  questions[1]!()
  await phone.comeBack()
  // One question per return, 3 by now, whether the refusal came before or after the leaving.
  await expect.poll(() => questions.length).toBe(3)
  expect(await question(page).isVisible()).toBe(false)
})

test('no way past the lock: restart, cancelling and an expired session', async () => {
  const { page } = await openLocked()
  // A delay that is written to the settings while the lock is closed must not open it on the next
  // start.
  await page.evaluate(() => localStorage.setItem('zv.screenLockDuration', '900'))
  await page.reload() // while it was locked
  await question(page).waitFor()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await question(page).waitFor()
  expect(await cover(page).isVisible()).toBe(true)

  // The next request for the user is refused once with 401. The cover goes then, but what appears
  // is the start page and not the chat.
  await app.cause('fail', { status: 401, times: 1, match: 'GET /service/user/v1/u4' })
  await page.reload()
  await page.waitForURL(START)
  await cover(page).waitFor({ state: 'detached' })
})

test('a forgotten password leads out, and then to a new one', async () => {
  const { page } = await openLocked()
  // The requests are cut off while the browser itself stays online, so the app has to learn from a
  // failed request that the server is out of reach.
  await page.route('**/service/**', (route) => route.abort()) // without the server there would be no way back in
  await page.getByRole('button', { name: 'Forgot password?' }).click()
  await page.getByText('you do not have an internet connection').waitFor()
  expect(await cover(page).isVisible()).toBe(true)
  await page.unroute('**/service/**')
  await page.getByRole('button', { name: 'Forgot password?' }).click()
  await page.waitForURL(START)
  await page.getByText('tom@demo.example').waitFor()
  await cover(page).waitFor({ state: 'detached' })
  // The way out was the user's own choice, so no notice about an ended session may be shown.
  expect(await page.getByText('Please sign in again').count()).toBe(0)
})

test('who turns the lock on is asked from the next return on', async () => {
  const page = await app.openHome(SYSTEMS.iOS)
  const phone = await providePhone(page)
  await page.reload()
  await page.locator('[id^=header-my-space-button]:visible').click()
  await page.getByRole('button', { name: 'Settings & notifications' }).click()
  await page.getByRole('button', { name: 'Screen lock' }).click()
  const lock = page.getByRole('switch', { name: 'Touch ID required' })
  // The delays are offered once the switch is on.
  expect(await page.getByRole('radio').first().isVisible()).toBe(false)
  await lock.click()
  await page.getByRole('radio', { name: 'After 1 minute' }).click()

  await phone.leave()
  await phone.comeBack()
  // With a minute of delay a return right away is not covered; with "Immediately" the same two
  // calls bring the question.
  await cover(page).waitFor({ state: 'detached' })
  await page.getByRole('radio', { name: 'Immediately' }).click()
  await phone.leave()
  await phone.comeBack()
  await enter(page, PASSWORD)
  await cover(page).waitFor({ state: 'detached' })
  // Unlocking opens the screen and leaves the setting on.
  expect(await lock.isChecked()).toBe(true)
})
